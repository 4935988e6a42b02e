#!/usr/bin/env bash
# Starts the program, with the file of the first argument if there is one.
set -euo pipefail
cd "$(dirname "$0")/.."
if [ $# -gt 0 ] && [ -n "$1" ]; then
    [ -f "$1" ] || { echo "There is no file $1" >&2; exit 1; }
    exec build/orvanpdf "$(realpath "$1")"
fi
exec build/orvanpdf
