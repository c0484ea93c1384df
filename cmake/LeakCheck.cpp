// Part of every program of a build with sanitizers.
#include <sanitizer/lsan_interface.h>

extern "C" {
int __real_main(int, char**);

// Leaks are looked for when main ends: scenes, assets and pools live as long as the program, and a moment later the
// lists that hold them are gone.
int __wrap_main(int count, char** words)
{
    const int code = __real_main(count, words);
    __lsan_do_leak_check();
    return code;
}

// Drivers stay loaded: what they still hold is then no leak, and what they lose is told under their name.
int dlclose(void*) { return 0; }
// Fontconfig holds what it needs by offsets, which the search for leaks doesn't follow.
const char* __lsan_default_suppressions()
{
    return "leak:_dri.so\nleak:libEGL\nleak:libLLVM\nleak:libdbus\nleak:libfontconfig\n";
}
const char* __lsan_default_options() { return "print_suppressions=0"; }
}
