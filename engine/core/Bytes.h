#pragma once
// Little-endian bytes, one value after another. Floats move as their bit patterns.
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

static_assert(std::endian::native == std::endian::little, "values are copied as they lie in memory");

class ByteWriter {
public:
    std::vector<uint8_t> bytes;

    template<class T>
    requires std::is_arithmetic_v<T>
    void Write(T value) { Raw(&value, sizeof value); }
    void Raw(const void* data, size_t size)
    {
        const auto* first = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), first, first + size);
    }
    void Length(uint32_t value); // 7 bits a byte, lowest first; the top bit says that more follow
    void Text(std::string_view text) { Length(static_cast<uint32_t>(text.size())), Raw(text.data(), text.size()); }
};

struct BytesEnded : std::runtime_error {
    BytesEnded() : std::runtime_error("the data ends too early") {}
};

class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : rest(bytes) {}

    size_t Left() const { return rest.size(); }
    template<class T>
    requires std::is_arithmetic_v<T> T Read() // throws BytesEnded
    {
        T value;
        Raw(&value, sizeof value);
        return value;
    }
    void Raw(void* to, size_t size)
    {
        if (size > rest.size()) throw BytesEnded();
        if (size) std::memcpy(to, rest.data(), size); // both may be null when there is nothing to copy
        rest = rest.subspan(size);
    }
    uint32_t Length();  // throws std::length_error after five bytes without an end
    std::string Text(); // tests the length before it reserves memory
    void Skip(size_t size);

private:
    std::span<const uint8_t> rest;
};
