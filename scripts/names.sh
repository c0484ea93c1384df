#!/usr/bin/env bash
# scripts/names.sh: after a whole build, tells which names at file scope are twice in a folder.
# Sources compile in batches, and the next new file moves some to others: only then a clash between two batches shows.
set -eu
cd "$(dirname "$0")/../build"

# Reads all batches of a folder as one source; named is the object of the first one.
read_folder() {
    local batches=("${1%_0_cxx.cxx.o}"_[0-9]*_cxx.cxx)
    [ ${#batches[@]} -gt 1 ] || return 0
    local command
    command=$(ninja -t commands "$1" | tail -n 1)
    printf "#include \"$PWD/%s\"\n" "${batches[@]}" | bash -c "${command%% -MD *} -fsyntax-only -w -x c++ -"
}
export -f read_folder
printf '%s\n' CMakeFiles/*/Unity/*_0_cxx.cxx | xargs -P "$(nproc)" -I{} bash -c 'read_folder {}.o'
