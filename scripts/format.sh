#!/usr/bin/env bash
# scripts/format.sh           lays out all sources as .clang-format says
# scripts/format.sh --check   changes nothing, and fails when a file differs
# Versions of the formatter differ in what they do; everybody takes this one.
set -eu
cd "$(dirname "$0")/.."
. scripts/prepare.sh
packages=(clang-format-14 git)
install_missing_packages
git ls-files >/dev/null # ends here, with the reason, when git does not know this folder

sources() { git ls-files -z --cached --others --exclude-standard '*.h' '*.cpp'; }
in_shares() { xargs -0 -r -P "$(nproc)" -n 60 clang-format-14 "$@"; }
if [ "${1:-}" != --check ]; then
    sources | in_shares -i
elif ! report=$(sources | in_shares --dry-run -Werror 2>&1); then
    sed 's/:.*//' <<<"$report" | sort -u | grep -Fxf <(git ls-files '*.h' '*.cpp') >&2 || say "$report"
    say "These files aren't formatted as .clang-format says; scripts/format.sh fixes that."
    exit 1
fi
