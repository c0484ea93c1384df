#include "engine/render/Texture.h"

#include "engine/core/Assets.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Render.h"

#include <algorithm>

Texture::Texture() = default;
Texture::~Texture() = default;

Ref<Texture> Texture::Create(int width, int height, std::span<const uint8_t> pixels)
{
    Ref<Texture> texture = NewAsset<Texture>();
    if (pixels.empty()) {
        const std::vector<uint8_t> white(size_t(std::max(width, 1)) * std::max(height, 1) * 4, 255);
        texture->SetPixels(std::max(width, 1), std::max(height, 1), white);
    } else if (!texture->SetPixels(width, height, pixels)) {
        DestroyNow(texture);
        return {};
    }
    return texture;
}

Ref<Texture> Texture::White()
{
    static Ref<Texture> white;
    if (!white) {
        white = Create(4, 4);
        white->name = "White";
    }
    return white;
}

bool Texture::SetPixels(std::span<const uint8_t> list) { return SetPixels(width, height, list, format); }

bool Texture::SetPixels(int newWidth, int newHeight, std::span<const uint8_t> list, Format newFormat)
{
    const size_t pixelSize = newFormat == Format::Coverage8 ? 1 : 4;
    if (newWidth <= 0 || newHeight <= 0 || newWidth > 8192 || newHeight > 8192) return false;
    if (list.size() != size_t(newWidth) * newHeight * pixelSize) return false;
    if (newFormat != format) gpu.reset();
    width = newWidth, height = newHeight, format = newFormat;
    pixels.assign(list.begin(), list.end());
    changedFrom = 0, changedTo = height;
    return true;
}

bool Texture::SetRows(int firstRow, std::span<const uint8_t> rows)
{
    const size_t row = size_t(width) * (format == Format::Coverage8 ? 1 : 4);
    if (firstRow < 0 || row == 0 || rows.size() % row != 0 || firstRow + int(rows.size() / row) > height) return false;
    if (pixels.empty()) return false;
    std::copy(rows.begin(), rows.end(), pixels.begin() + ptrdiff_t(row * firstRow));
    const int end = firstRow + int(rows.size() / row);
    if (changedTo <= changedFrom) changedFrom = firstRow, changedTo = end;
    else changedFrom = std::min(changedFrom, firstRow), changedTo = std::max(changedTo, end);
    return true;
}

Ref<RenderTarget> RenderTarget::Create(int width, int height)
{
    Ref<RenderTarget> target = NewAsset<RenderTarget>();
    target->width = std::clamp(width, 1, 8192);
    target->height = std::clamp(height, 1, 8192);
    return target;
}

std::vector<uint8_t> RenderTarget::Read() const
{
    return Render::Read(Ref<RenderTarget>(const_cast<RenderTarget*>(this)));
}

Ref<Sprite> Sprite::Create(Ref<Texture> texture)
{
    Ref<Sprite> sprite = NewAsset<Sprite>();
    sprite->texture = texture;
    if (texture) sprite->name = texture->name;
    return sprite;
}

Vec2 Sprite::Size() const
{
    if (part.width > 0 && part.height > 0) return {part.width, part.height};
    return texture ? Vec2{float(texture->Width()), float(texture->Height())} : Vec2{};
}

Area Sprite::Uv() const
{
    if (part.width <= 0 || part.height <= 0 || !texture) return {0, 0, 1, 1};
    const float w = float(texture->Width()), h = float(texture->Height());
    return {part.x / w, part.y / h, part.width / w, part.height / h};
}
