#pragma once
#include "engine/core/Fields.h"
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct GpuTexture;

// A picture: rows from the bottom up, four bytes a pixel (red, green, blue, alpha) or one byte of coverage.
class Texture : public Asset {
public:
    enum class Filter : uint8_t { Point, Linear };
    enum class Wrap : uint8_t { Clamp, Repeat };
    enum class Format : uint8_t { Rgba8, Coverage8 }; // coverage reads as white with that alpha

    Filter filter = Filter::Linear;
    Wrap wrap = Wrap::Clamp;
    bool mipLevels = false;

    Texture();
    ~Texture() override;

    static Ref<Texture> Create(int width, int height, std::span<const uint8_t> pixels = {}); // no pixels: white
    static Ref<Texture> White();

    int Width() const { return width; }
    int Height() const { return height; }
    Format PixelFormat() const { return format; }
    std::span<const uint8_t> Pixels() const { return pixels; }

    // Replaces the whole picture; false = the number of bytes does not fit, unchanged.
    bool SetPixels(std::span<const uint8_t> pixels);
    bool SetPixels(int width, int height, std::span<const uint8_t> pixels, Format format = Format::Rgba8);
    // Replaces some rows; the rest stays on the graphics card as it is.
    bool SetRows(int firstRow, std::span<const uint8_t> rows);

protected:
    int width = 0, height = 0;
    Format format = Format::Rgba8;

private:
    friend class GpuStore;
    std::vector<uint8_t> pixels;
    int changedFrom = 0, changedTo = 0; // rows that the graphics card does not have yet
    std::unique_ptr<GpuTexture> gpu;
};

// A picture that cameras draw into.
class RenderTarget : public Texture {
public:
    static Ref<RenderTarget> Create(int width, int height);
    std::vector<uint8_t> Read() const; // RGBA, rows from the bottom up; empty without graphics
};

// A picture for the interface: a part of a texture with pivot and borders.
class Sprite : public Asset {
public:
    Ref<Texture> texture;
    Area part;              // pixels from the bottom left; empty = the whole texture
    Vec2 pivot{0.5f, 0.5f}; // 0 to 1
    Vec4 borders;           // pixels: left, bottom, right, top; those parts keep their size when stretched
    float pixelsPerUnit = 100;

    static Ref<Sprite> Create(Ref<Texture> texture);
    Vec2 Size() const; // pixels
    Area Uv() const;   // of the part, 0 to 1

    FIELDS(Asset, texture, part, pivot, borders, pixelsPerUnit)
};
