#!/usr/bin/env bash
# Shows what the program says about the file of the first argument, or about a sample.
set -euo pipefail
cd "$(dirname "$0")/.."
file=$(realpath "${1:-tests/fixtures/sample.pdf}")
python3 - "$file" << 'PYTHON' | build/orvanpdf-invoke
import json, sys
for command, args in [("open_pdf", {"path": sys.argv[1], "opId": "run"}),
                      ("document_properties", {"path": sys.argv[1]})]:
    print(json.dumps({"id": command, "command": command, "args": args}))
PYTHON
