#include "engine/render/PictureFile.h"

#include "engine/core/Files.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_NO_STDIO
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

#include <cstring>

PixelPicture PictureFile::Read(const std::string& path)
{
    std::vector<uint8_t> file;
    if (!Files::ReadBytes(path, file)) return {};
    return Decode(file);
}

PixelPicture PictureFile::Decode(std::span<const uint8_t> file)
{
    PixelPicture picture;
    int channels = 0;
    uint8_t* rows = stbi_load_from_memory(file.data(), int(file.size()), &picture.width, &picture.height, &channels, 4);
    if (!rows) return {};
    const size_t row = size_t(picture.width) * 4;
    picture.pixels.resize(row * picture.height);
    for (int y = 0; y < picture.height; ++y)
        std::memcpy(&picture.pixels[row * y], rows + row * (picture.height - 1 - y), row);
    stbi_image_free(rows);
    return picture;
}

std::vector<uint8_t> PictureFile::EncodePng(int width, int height, std::span<const uint8_t> pixels)
{
    std::vector<uint8_t> file;
    const size_t row = size_t(width) * 4;
    if (width <= 0 || height <= 0 || pixels.size() != row * height) return file;
    const auto take = [](void* out, void* data, int size) {
        auto& bytes = *static_cast<std::vector<uint8_t>*>(out);
        const uint8_t* from = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), from, from + size);
    };
    std::vector<uint8_t> topDown(pixels.size());
    for (int y = 0; y < height; ++y) std::memcpy(&topDown[row * y], pixels.data() + row * (height - 1 - y), row);
    if (!stbi_write_png_to_func(take, &file, width, height, 4, topDown.data(), int(row))) file.clear();
    return file;
}
