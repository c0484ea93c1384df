#!/usr/bin/env bash
# scripts/clang.sh: clang 14 compiles the game, too, as the README promises.
set -eu
cd "$(dirname "$0")/.."
. scripts/prepare.sh
packages+=(clang-14)
preset=clang build_folder=build-clang
install_missing_packages
configure
build game room_server
