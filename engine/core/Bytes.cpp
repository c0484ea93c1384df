#include "engine/core/Bytes.h"

void ByteWriter::Length(uint32_t value)
{
    for (; value >= 0x80; value >>= 7) bytes.push_back(static_cast<uint8_t>(value | 0x80));
    bytes.push_back(static_cast<uint8_t>(value));
}

uint32_t ByteReader::Length()
{
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {
        const auto byte = Read<uint8_t>();
        value |= static_cast<uint32_t>(byte & 0x7f) << shift;
        if (byte < 0x80) return value;
    }
    throw std::length_error("a length is longer than 5 bytes");
}

std::string ByteReader::Text()
{
    const uint32_t length = Length();
    if (length > Left()) throw BytesEnded();
    std::string text(reinterpret_cast<const char*>(rest.data()), length);
    rest = rest.subspan(length);
    return text;
}

void ByteReader::Skip(size_t size)
{
    if (size > Left()) throw BytesEnded();
    rest = rest.subspan(size);
}
