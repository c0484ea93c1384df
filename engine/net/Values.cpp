#include "engine/net/Values.h"

void PutText(ByteWriter& out, std::string_view text)
{
    out.Write(uint32_t(text.size()));
    out.Raw(text.data(), text.size());
}

std::string TakeText(ByteReader& in, size_t longest)
{
    const auto length = in.Read<uint32_t>();
    if (length > in.Left()) throw BytesEnded();
    if (length > longest) throw BadMessage("a text is too long");
    std::string text(length, '\0');
    in.Raw(text.data(), length);
    return text;
}

uint32_t TakeCount(ByteReader& in, size_t smallestElement)
{
    const auto count = in.Read<uint32_t>();
    if (count > in.Left() / smallestElement) throw BytesEnded();
    return count;
}

void SkipValue(ByteReader& in)
{
    switch (ValueCode(in.Read<uint8_t>())) {
    case ValueCode::None: return;
    case ValueCode::Bool:
    case ValueCode::Byte: return in.Skip(1);
    case ValueCode::Int32:
    case ValueCode::Float32: return in.Skip(4);
    case ValueCode::Int64:
    case ValueCode::Float64: return in.Skip(8);
    case ValueCode::Text: return in.Skip(in.Read<uint32_t>());
    case ValueCode::Vector: return in.Skip(12);
    case ValueCode::Quaternion:
    case ValueCode::Colour: return in.Skip(16);
    case ValueCode::Bools: return in.Skip(TakeCount(in, 1));
    case ValueCode::Int32s:
    case ValueCode::Floats: return in.Skip(size_t{TakeCount(in, 4)} * 4);
    case ValueCode::Texts:
        for (uint32_t left = TakeCount(in, 4); left > 0; --left) in.Skip(in.Read<uint32_t>());
        return;
    }
    throw BadMessage("a value has an unknown type");
}

void PutProps(ByteWriter& out, const PropMap& props)
{
    out.Write(uint16_t(props.size()));
    for (const auto& [key, value] : props) {
        PutText(out, key);
        std::visit(
            [&]<class T>(const T& v) {
                if constexpr (std::is_same_v<T, std::monostate>) out.Write(uint8_t(ValueCode::None));
                else PutValue(out, v);
            },
            value);
    }
}

static ColourBytes (*colourWriter)(Colour) = [](Colour colour) { return std::bit_cast<ColourBytes>(colour); };
static Colour (*colourReader)(const ColourBytes&) = [](const ColourBytes& bytes) {
    return std::bit_cast<Colour>(bytes);
};

bool RegisterType(uint8_t code, ColourBytes (*writer)(Colour), Colour (*reader)(const ColourBytes&))
{
    static bool registered = false;
    if (registered || code != uint8_t(ValueCode::Colour) || !writer || !reader) return false;
    colourWriter = writer;
    colourReader = reader;
    return registered = true;
}

void wire::Type<Colour>::Put(ByteWriter& out, const Colour& value)
{
    const ColourBytes bytes = colourWriter(value);
    out.Raw(bytes.data(), bytes.size());
}

Colour wire::Type<Colour>::Take(ByteReader& in)
{
    ColourBytes bytes;
    in.Raw(bytes.data(), bytes.size());
    const Colour value = colourReader(bytes);
    for (float part : {value.r, value.g, value.b, value.a})
        if (!std::isfinite(part)) throw NotFinite();
    return value;
}

static PropValue TakeProp(ByteReader& in)
{
    switch (ValueCode(in.Read<uint8_t>())) {
    case ValueCode::None: return {};
    case ValueCode::Bool: return wire::Type<bool>::Take(in);
    case ValueCode::Byte: return in.Read<uint8_t>();
    case ValueCode::Int32: return in.Read<int32_t>();
    case ValueCode::Int64: return in.Read<int64_t>();
    case ValueCode::Float32: return in.Read<float>();
    case ValueCode::Float64: return in.Read<double>();
    case ValueCode::Text: return TakeText(in, 4 << 10);
    default: throw BadMessage("a property has an unknown type");
    }
}

static bool IsFinite(const PropValue& value)
{
    const auto* single = std::get_if<float>(&value);
    const auto* wide = std::get_if<double>(&value);
    return (!single || std::isfinite(*single)) && (!wide || std::isfinite(*wide));
}

void DropNotFinite(PropMap& props)
{
    std::erase_if(props, [](const auto& entry) { return !IsFinite(entry.second); });
}

PropMap TakeProps(ByteReader& in)
{
    PropMap props;
    for (int left = in.Read<uint16_t>(); left > 0; --left) {
        std::string key = TakeText(in, 256);
        PropValue value = TakeProp(in);
        if (IsFinite(value)) props.insert_or_assign(std::move(key), std::move(value));
    }
    return props;
}

static size_t SizeOf(const PropMap::value_type& entry)
{
    const auto* text = std::get_if<std::string>(&entry.second);
    return entry.first.size() + 13 + (text ? text->size() : 0);
}

size_t SizeOf(const PropMap& props)
{
    size_t size = 0;
    for (const auto& entry : props) size += SizeOf(entry);
    return size;
}

void Merge(PropMap& into, const PropMap& changes)
{
    for (const auto& [key, value] : changes)
        if (std::holds_alternative<std::monostate>(value)) into.erase(key);
        else into.insert_or_assign(key, value);
}

bool MergeWithin(size_t most, PropMap& into, size_t& size, const PropMap& changes)
{
    size_t merged = size;
    for (const auto& entry : changes) {
        if (const auto old = into.find(entry.first); old != into.end()) merged -= SizeOf(*old);
        if (!std::holds_alternative<std::monostate>(entry.second)) merged += SizeOf(entry);
    }
    if (merged > most) return false;
    Merge(into, changes);
    size = merged;
    return true;
}
