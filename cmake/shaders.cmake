# Writes the files of engine/render/shaders into a source file: cmake -D FOLDER=... -D OUTPUT=... -P cmake/shaders.cmake
file(GLOB files ${FOLDER}/*.glsl)
set(list)
foreach(file ${files})
  cmake_path(GET file STEM LAST_ONLY name)
  file(READ ${file} text)
  string(APPEND list "    {\"${name}\", R\"glsl(${text})glsl\"},\n")
endforeach()
file(WRITE ${OUTPUT} "#include \"engine/render/ShaderText.h\"

namespace {
constexpr ShaderFile files[] = {
${list}};
} // namespace
constinit const std::span<const ShaderFile> shaderFiles = files;
")
