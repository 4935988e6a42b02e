#!/usr/bin/env python3
"""Lists where morvel-verify and pdfsig disagree about the signatures of the given PDFs.

usage: compare_with_pdfsig.py [--all] FILE.pdf ...

pdfsig looks at each signature by itself and checks no time-stamps, so these are left out, and so is
what was changed after signing. --all prints every verdict.
"""
import json
import re
import subprocess
import sys
from pathlib import Path

VERIFY = Path(__file__).parent.parent / "build" / "morvel-verify"
AGREEMENT = {
    "Signature is Valid.": ("VALID", "VALID (untrusted)"),
    "Digest Mismatch.": ("INVALID",),
    "Signature is Invalid.": ("INVALID",),
}


def run(*command):
    return subprocess.run(command, capture_output=True, timeout=60).stdout.decode(errors="replace")


def pdfsig_verdicts(path):
    verdicts = {}
    for part in run("pdfsig", "-nocert", path).split("Signature #")[1:]:
        name = re.search(r"- Signature Field Name: (.*)", part)
        verdict = re.search(r"- Signature Validation: (.*)", part)
        if verdict and "Signature Type: unknown" not in part:
            verdicts[name.group(1) if name else ""] = verdict.group(1)
    return verdicts


def our_verdicts(path):
    report = json.loads(run(VERIFY, "--json", path))
    return {s["field_name"]: s for s in report.get("signatures", [])}, report.get("error")


def main():
    show_all = "--all" in sys.argv
    agreed = differing = 0
    for path in (a for a in sys.argv[1:] if a != "--all"):
        theirs = pdfsig_verdicts(path)
        if not theirs:
            continue
        ours, error = our_verdicts(path)
        for name, verdict in theirs.items():
            signature = ours.get(name, {"status": "none", "summary": error or "not listed"})
            agrees = signature["status"] in AGREEMENT.get(verdict, ())
            agreed += agrees
            differing += not agrees
            if show_all or not agrees:
                print(f"{Path(path).name}\n  {name}: pdfsig: {verdict}\n    {signature['summary']}")
    print(f"{agreed} agree, {differing} differ")


main()
