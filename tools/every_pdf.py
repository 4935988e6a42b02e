"""Tries something on every PDF below a folder: what the check_... tools have in common."""

import argparse
import os
import re
import sys
from collections import Counter
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path


def check_every_pdf(purpose, check, fine):
    """Reads the command line and prints a line for each file that fails, then how many ended how,
    with the reasons of refusals.

    check(pdf) answers (verdict, detail). Ends the program, with status 1 when there was any verdict
    that is not among the fine ones.
    """
    parser = argparse.ArgumentParser(description=purpose.splitlines()[0])
    parser.add_argument("folder", type=Path)
    parser.add_argument("-j", "--jobs", type=int, default=os.cpu_count())
    options = parser.parse_args()
    pdfs = sorted(options.folder.rglob("*.pdf"))
    if not pdfs:
        sys.exit(f"There are no PDF files in {options.folder}.")

    verdicts, refusals = Counter(), Counter()
    with ThreadPoolExecutor(options.jobs) as pool:
        for pdf, (verdict, detail) in zip(pdfs, pool.map(check, pdfs)):
            verdicts[verdict] += 1
            if verdict == "refused":
                refusals[re.sub(r"\d+", "N", detail.strip())] += 1
            if verdict not in fine:
                print(f"{verdict:24} {pdf.relative_to(options.folder)}  {detail}", flush=True)
    print()
    for verdict, count in verdicts.most_common():
        print(f"{count:6}  {verdict}")
    for reason, count in refusals.most_common():
        print(f"{count:12}  {reason}")
    sys.exit(0 if set(verdicts) <= fine else 1)
