#include "engine/render/Shaders.h"

#include "engine/core/Event.h"
#include "engine/core/Log.h"
#include "engine/render/Gl.h"
#include "engine/render/ShaderText.h"
#include "tests/engine/render/RenderTest.h"

using ShadersTest = OffScreenTest;

namespace {
std::vector<int> VariantsOf(ShaderKind kind) // all that the game can ask for
{
    const bool lit = IsLit(kind) || kind == ShaderKind::Decal;
    std::vector<int> all;
    for (int variant = 0; variant < shaderVariants; ++variant) {
        const int switches = variant % variantFine;
        if (switches & ~VariantBits(kind) || (LampPlaces(variant) && !lit)) continue;
        if (variant & variantSoftShadows && !(variant & variantShadows)) continue;
        if (variant & variantFine && !CanBeFine(kind, variant)) continue;
        all.push_back(variant);
    }
    return all;
}
} // namespace

// Programs are built when something first needs them: a slip would show when the first car brakes.
class ShadersOfKinds : public OffScreenTest, public testing::WithParamInterface<int> {}; // shared out among processors
TEST_P(ShadersOfKinds, AreBuiltInEveryVariantThatTheGameCanAskFor)
{
    struct Listener {
        std::string heard;
        Listener() { onLog.Add<&Listener::Hear>(this); }
        ~Listener() { onLog.Remove<&Listener::Hear>(this); }
        void Hear(std::string_view text, std::string_view, LogKind) { heard += std::string(text) + "\n"; }
    } listener;
    for (int kind = GetParam(); kind < int(ShaderKind::Count); kind += 4)
        for (const int variant : VariantsOf(ShaderKind(kind))) {
            Shaders::Use(ShaderKind(kind), variant);
            ASSERT_EQ(listener.heard, "") << "kind " << kind << ", variant " << variant;
        }
}
INSTANTIATE_TEST_SUITE_P(All, ShadersOfKinds, testing::Range(0, 4));

TEST_F(ShadersTest, ASlipIsNamedWithItsFileAndLine)
{
    const std::string file = ShaderText::File("Veil.frag"); // with a line before it that says which it is
    const std::string text = ShaderText::Of(ShaderKind::Veil, 0).head + file + "float slip = nothing;\n";
    const char* const source = text.c_str();
    const GLuint shader = gl.CreateShader(GL_FRAGMENT_SHADER);
    gl.ShaderSource(shader, 1, &source, nullptr);
    gl.CompileShader(shader);
    char message[2000] = "";
    gl.GetShaderInfoLog(shader, sizeof message, nullptr, message);
    gl.DeleteShader(shader);
    const auto line = std::to_string(std::count(file.begin(), file.end(), '\n'));
    EXPECT_TRUE(ShaderText::NameFiles(message).starts_with("shaders/Veil.frag.glsl:" + line + "(")) << message;

    EXPECT_EQ(ShaderText::NameFiles("ERROR: 0:1007: '' : syntax error\n0(1012) : error\n0:3(1): error\n3 errors"),
              "shaders/Air.glsl:7: '' : syntax error\nshaders/Air.glsl:12) : error\n0:3(1): error\n3 errors");
}
