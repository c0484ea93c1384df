// bake_sounds FOLDER: makes each sound once, as 16-bit samples, so that no start of the game has to.
#include "content/sounds/Recipes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>

int main(int count, char** words)
{
    if (count != 2) return std::fputs("bake_sounds FOLDER\n", stderr), 2;
    for (const SoundRecipe& recipe : SoundRecipes()) {
        const std::vector<int16_t> samples = synthesis::SixteenBits(recipe.make());
        const std::filesystem::path path = std::filesystem::path(words[1]) / (recipe.name + std::string(".pcm"));
        std::filesystem::create_directories(path.parent_path());
        std::ofstream file(path, std::ios::binary);
        file.write(reinterpret_cast<const char*>(samples.data()), std::streamsize(samples.size() * 2));
        if (!file.flush()) return std::fprintf(stderr, "%s can't be written.\n", path.c_str()), 1;
    }
}
