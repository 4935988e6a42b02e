#!/usr/bin/env bash
# Starts the program, with the file of the first argument if there is one.
set -euo pipefail
cd "$(dirname "$0")/.."
file=${1:-}
[ -z "$file" ] || [ -r "$file" ] || { echo "There is no readable file $file" >&2; exit 1; }
