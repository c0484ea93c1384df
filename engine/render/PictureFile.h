#pragma once
// Pictures as files. Rows from the bottom up in memory, as everywhere here.
#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct PixelPicture {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels; // RGBA; empty = none
};

namespace PictureFile {
PixelPicture Read(const std::string& path);
PixelPicture Decode(std::span<const uint8_t> file);
std::vector<uint8_t> EncodePng(int width, int height, std::span<const uint8_t> pixels); // any thread
} // namespace PictureFile
