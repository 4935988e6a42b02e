"""A desktop of its own for each test: display, message bus and home folder."""

import fcntl
import os
import re
import select
import shutil
import socket
import struct
import subprocess
import tempfile
import time
from pathlib import Path

from close_request import request_close
from webdriver import PATIENCE_SECONDS, Page, wait_for

BUILD = Path(os.environ["ORVAN_BUILD"])
PROGRAM = str(BUILD / "orvanpdf-e2e")


def is_open(port):
    with socket.socket() as probe:
        return probe.connect_ex(("127.0.0.1", port)) == 0


class Desktop:
    def __init__(self):
        self.folder = Path(tempfile.mkdtemp(prefix="orvanpdf-e2e-"))
        self.environment = {
            **os.environ, "HOME": str(self.folder), "XDG_DATA_HOME": str(self.folder / "data"),
            "XDG_CACHE_HOME": str(self.folder / "cache"),
            "XDG_CONFIG_HOME": str(self.folder / "config"), "NO_AT_BRIDGE": "1", "LC_ALL": "C.UTF-8"}
        self._processes = []
        self._start_display()
        self._start_bus()

    def close(self):
        for process in reversed(self._processes):
            process.terminate()
            process.wait()
        shutil.rmtree(self.folder, ignore_errors=True)

    def start(self, *command, **options):
        process = subprocess.Popen(command, env=self.environment, **options)
        self._processes.append(process)
        return process

    def _start_display(self):
        read_end, write_end = os.pipe()
        # By itself the server starts anew whenever its last client leaves, as xdotool does, and
        # turns away a program that connects in that moment.
        self.start("Xvfb", "-displayfd", str(write_end), "-screen", "0", "1400x900x24", "-r",
                   "-noreset", "-nolisten", "tcp", "-fbdir", str(self.folder),
                   pass_fds=[write_end], stderr=subprocess.DEVNULL)
        os.close(write_end)
        with os.fdopen(read_end) as numbers:
            self.environment["DISPLAY"] = ":" + numbers.readline().strip()

    def _start_bus(self):
        bus = self.start("dbus-daemon", "--session", "--nofork", "--print-address",
                          stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        self.environment["DBUS_SESSION_BUS_ADDRESS"] = bus.stdout.readline().strip()
        bus.stdout.close()

    def open(self, *arguments):
        """Starts the program under the control of a driver; answers its page."""
        # Each of them takes a port that was free a moment before: other tests wait meanwhile.
        turn = os.open(Path(__file__).parent, os.O_RDONLY)
        try:
            fcntl.flock(turn, fcntl.LOCK_EX)
            with socket.create_server(("127.0.0.1", 0)) as probe:
                port = probe.getsockname()[1]
            self.start("WebKitWebDriver", f"--port={port}", "--host=127.0.0.1")
            wait_for("the driver", lambda: is_open(port))
            return Page(port, PROGRAM, [str(argument) for argument in arguments])
        finally:
            os.close(turn)

    def request_close(self):
        request_close(self.environment["DISPLAY"], int(self._window()))

    def click(self, x, y, button=1, times=1):
        """At a place of the window, in its pixels."""
        self._control("mousemove", "--window", self._window(), str(round(x)), str(round(y)))
        self._control("click", "--repeat", str(times), "--delay", "50", str(button))

    def drag(self, start, end, button=1):
        """From one place of the window to another."""
        at = ["mousemove", "--window", self._window()]
        middle = [(a + b) // 2 for a, b in zip(start, end)]
        self._control(*at, *map(str, start), "mousedown", str(button), *at, *map(str, middle),
                      *at, *map(str, end), "mouseup", str(button))

    def drop(self, files, x, y):
        """Drags files from another program to a place of the window."""
        source = self.start(str(BUILD / "drag-source"), *map(str, files), stdout=subprocess.PIPE)
        self._control("search", "--sync", "--onlyvisible", "--pid", str(source.pid))

        def is_dropped():  # a busy program may not have noticed the pointer in time
            self._control("mousemove", "10", "10", "mousedown", "1", "mousemove", "60", "60",
                          "sleep", "0.1", "mousemove", "--window", self._window(),
                          str(round(x) - 9), str(round(y)), "sleep", "0.2",
                          "mousemove", "--window", self._window(), str(round(x)), str(round(y)),
                          "sleep", "0.3", "mouseup", "1")
            has_ended = select.select([source.stdout], [], [], 5)[0]
            return has_ended and source.stdout.readline() == b"dropped\n"

        wait_for("the drop", is_dropped)
        source.stdout.close()

    def _window(self):
        return self.wait_for_window(".*OrvanPDF")

    def press(self, *keys):
        self._control("key", *keys)

    def type(self, text):
        self._control("type", text)

    def copy(self, kind, path):
        """Puts a file's contents on the clipboard, as another program does."""
        self.start("xclip", "-quiet", "-selection", "clipboard", "-t", kind, "-i", str(path),
                    stderr=subprocess.DEVNULL)
        offered = ["xclip", "-selection", "clipboard", "-t", "TARGETS", "-o"]
        wait_for("the copied " + kind, lambda: kind in subprocess.run(
            offered, env=self.environment, capture_output=True, text=True).stdout)

    def offer_screenshot(self, picture):
        """Answers requests for one with this picture, as desktops do that allow nothing else."""
        self._offer("screenshot-portal", picture)

    def prefer(self, colour_scheme, contrast):
        """What desktops tell programs, as numbers; 0 is for no wish."""
        self._offer("settings-portal", colour_scheme, contrast)

    def _offer(self, portal, *arguments):
        process = self.start(str(BUILD / portal), *map(str, arguments), stdout=subprocess.PIPE)
        process.stdout.readline()
        process.stdout.close()

    def ink(self, left, top, width, height):
        """Left, top, right and bottom of what is dark in a part of the window; None for no ink."""
        dark = [(column, row) for row, pixels in enumerate(self.seen(left, top, width, height))
                for column, pixel in enumerate(pixels) if max(pixel) < 110]
        columns, rows = zip(*dark) if dark else ((), ())
        return dark and [min(columns), min(rows), max(columns), max(rows)]

    def seen(self, left, top, width, height):
        """Rows of pixels (red, green, blue) in a part of the window."""
        window = self._window()
        # The pointer is in the picture, too. Outside of the window it would take the keyboard away.
        self._control("mousemove", "--window", window, "5", "5")
        place = self._control("getwindowgeometry", "--shell", window)
        x, y = (int(re.search(rf"^{name}=(-?\d+)", place, re.M)[1]) for name in "XY")
        screen = (self.folder / "Xvfb_screen0").read_bytes()
        header = struct.unpack(">25I", screen[:100])  # of the format that xwd writes
        row_length, start = header[12], header[0] + 12 * header[19] + 4 * round(x + left)
        for row in range(round(height)):
            at = start + (round(y + top) + row) * row_length
            pixels = screen[at:at + 4 * round(width)]
            yield list(zip(pixels[2::4], pixels[1::4], pixels[::4]))

    def capture_screen(self, output):
        return subprocess.run([BUILD / "screencapture", "-i", output], env=self.environment,
                              timeout=PATIENCE_SECONDS)

    def wait_for_window(self, title):
        """Its number; a window gets the title of its document a moment after showing it."""
        return wait_for(f"the window {title}", lambda: self._number_of(title))

    def _number_of(self, title):
        try:
            return self.find_window(title)
        except subprocess.CalledProcessError:  # not there, or another went during the search
            return ""

    def find_window(self, title):
        return self._control("search", "--onlyvisible", "--name", f"^{title}$").strip()

    def confirm(self, title):
        """Takes what a dialog proposes, which overlooks keys while it looks for completions."""
        self.wait_for_window(title)

        def is_gone():
            self.press("Return")
            # Pressed again too early, the key would answer the question behind the dialog.
            patience = time.monotonic() + 3
            while time.monotonic() < patience:
                if not self._number_of(title):
                    return True
            return False
        wait_for(f"the end of the window {title}", is_gone)

    def resize_window(self, title, width, height):
        self._control("windowsize", self.wait_for_window(title), str(width), str(height))

    def _control(self, *arguments):
        return subprocess.run(["xdotool", *arguments], env=self.environment, check=True,
                              timeout=PATIENCE_SECONDS, stdout=subprocess.PIPE, text=True).stdout

    def run(self, *arguments, cwd=None):
        """Starts the program a further time, to its end."""
        return subprocess.run([PROGRAM, *arguments], env=self.environment, cwd=cwd,
                              timeout=PATIENCE_SECONDS, capture_output=True, text=True)
