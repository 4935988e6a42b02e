"""How long a window takes from its start to the first page, on a display of its own."""

import os
import subprocess
import tempfile
import time
from contextlib import contextmanager
from pathlib import Path

WIDTH, HEIGHT, BYTES_PER_PIXEL = 1400, 900, 4
# Within the page, and clear of what stands beside it.
LEFT, RIGHT, TOP, BOTTOM = 500, 900, 250, 800
QUIET_SECONDS = 2


@contextmanager
def display(folder):
    """Answers the environment for programs; the picture on the screen is a file in the folder."""
    read_end, write_end = os.pipe()
    server = subprocess.Popen(
        ["Xvfb", "-displayfd", str(write_end), "-screen", "0", f"{WIDTH}x{HEIGHT}x24",
         "-fbdir", folder, "-nolisten", "tcp"], pass_fds=[write_end], stderr=subprocess.DEVNULL)
    os.close(write_end)
    with os.fdopen(read_end) as numbers:
        name = ":" + numbers.readline().strip()
    try:
        # Without a message bus, no copy that runs already takes the file over.
        yield {**os.environ, "DISPLAY": name, "HOME": folder, "XDG_DATA_HOME": folder,
               "XDG_CACHE_HOME": folder, "DBUS_SESSION_BUS_ADDRESS": "unix:path=/nowhere"}
    finally:
        server.terminate()
        server.wait()


def middle_of_screen(screen):
    """The pixels stand at the end of the file, row by row."""
    row = WIDTH * BYTES_PER_PIXEL
    screen.seek((TOP - HEIGHT) * row, os.SEEK_END)
    rows = screen.read((BOTTOM - TOP) * row)
    return b"".join(rows[start + LEFT * BYTES_PER_PIXEL:start + RIGHT * BYTES_PER_PIXEL]
                    for start in range(0, len(rows), 10 * row))


def first_page_time(*command):
    """The page is there when nothing changes any more where it stands."""
    with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as folder, \
            display(folder) as environment, \
            open(Path(folder) / "Xvfb_screen0", "rb", buffering=0) as screen:
        shown = middle_of_screen(screen)
        start = time.perf_counter()
        changed = None
        program = subprocess.Popen(command, env=environment, stderr=subprocess.DEVNULL)
        try:
            while changed is None or time.perf_counter() < changed + QUIET_SECONDS:
                if program.poll() is not None:
                    raise RuntimeError("the program has ended before it showed a page")
                now = middle_of_screen(screen)
                if now != shown:
                    shown, changed = now, time.perf_counter()
                time.sleep(0.003)
            return changed - start
        finally:
            program.terminate()
            program.wait()
