"""The program without its window, for the tools that try it on many files, and how qpdf judges
what it writes."""

import json
import subprocess
import threading
from pathlib import Path

ROOT = Path(__file__).parent.parent


class Refused(Exception):
    """The program answered a command with an error."""


class Program:
    """One run of the command tool, killed when its time in seconds is up."""

    def __init__(self, time_limit, build="build", stderr=subprocess.DEVNULL, environment=None):
        self.process = subprocess.Popen([ROOT / build / "orvanpdf-invoke"], stdin=subprocess.PIPE,
                                        stdout=subprocess.PIPE, stderr=stderr, env=environment,
                                        text=True)
        self.timed_out = False
        self.timer = threading.Timer(time_limit, self.stop)
        self.timer.start()

    def stop(self):
        self.timed_out = True
        self.process.kill()

    def call(self, command, **args):
        """The answer. Raises Refused, and OSError or ValueError when the program has gone."""
        self.process.stdin.write(json.dumps({"command": command, "args": args}) + "\n")
        self.process.stdin.flush()
        answer = json.loads(self.process.stdout.readline())
        while "channel" in answer:  # news of its progress
            answer = json.loads(self.process.stdout.readline())
        if "error" in answer:
            raise Refused(f"{command}: {answer['error']}")
        return answer.get("ok", answer.get("bytes"))

    def end(self):
        """None, or how the program ended if not well."""
        try:
            self.process.stdin.close()
        except OSError:
            pass
        status = self.process.wait()
        self.timer.cancel()
        if self.timed_out:
            return "hang"
        return f"crash ({status})" if status != 0 else None


def damage(pdf):
    """0 sound, 1 with warnings, 2 with errors, as qpdf sees it."""
    try:
        status = subprocess.run(["qpdf", "--check", pdf], stdout=subprocess.DEVNULL,
                                stderr=subprocess.DEVNULL, timeout=60, check=False).returncode
    except subprocess.TimeoutExpired:
        return 2
    return {0: 0, 3: 1}.get(status, 2)
