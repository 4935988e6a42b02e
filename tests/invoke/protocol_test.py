"""The lines that orvanpdf-invoke reads and writes."""

import base64
import json
import os
import subprocess
import tempfile
import unittest
from pathlib import Path

TOOL = Path(os.environ["ORVAN_BUILD"]) / "orvanpdf-invoke"
SAMPLE = Path(__file__).parent.parent / "fixtures/sample.pdf"


class ToolCase(unittest.TestCase):
    settings = {}

    def setUp(self):
        self.tool = subprocess.Popen([TOOL], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                     text=True, env=os.environ | self.settings)
        self.addCleanup(self.tool.stdout.close)

    def send(self, line):
        self.tool.stdin.write((line if isinstance(line, str) else json.dumps(line)) + "\n")
        self.tool.stdin.flush()

    def ask(self, command, **args):
        self.send({"id": command, "command": command, "args": args})
        answer = json.loads(self.tool.stdout.readline())
        self.assertEqual(answer.pop("id"), command)
        return answer

    def finish(self):
        """Closes the input; answers all that the tool still says."""
        self.tool.stdin.close()
        answers = [json.loads(line) for line in self.tool.stdout]
        self.assertEqual(self.tool.wait(), 0)
        return answers


class Protocol(ToolCase):
    def test_answers_every_line_before_it_ends(self):
        self.send("no JSON")
        self.send({"id": 1, "command": "no_command"})
        for number in range(2, 52):
            self.send({"id": number, "command": "open_pdf",
                       "args": {"path": str(SAMPLE), "opId": str(number)}})
        answers = {answer["id"]: answer for answer in self.finish()}
        self.assertIn("error", answers[None])
        self.assertEqual(answers[1], {"id": 1, "unknown": True})
        self.assertEqual([answers[number]["ok"]["pageCount"] for number in range(2, 52)], [2] * 50)

    def test_bytes_travel_as_numbers_or_base64(self):
        document = self.ask("open_pdf", path=str(SAMPLE), opId="")["ok"]["id"]
        snapshot = self.ask("snapshot_document", documentId=document)["ok"]
        self.assertEqual(bytes(snapshot), SAMPLE.read_bytes())
        for form in snapshot, {"$bytes": base64.b64encode(bytes(snapshot)).decode()}:
            answer = self.ask("restore_document_from_bytes", documentId=document, bytes=form)
            self.assertEqual(len(answer["ok"]["pageSizes"]), 2)
        picture = self.ask("render_page", documentId=document, index=0, scale=0.5)["bytes"]
        self.assertEqual(base64.b64decode(picture)[:4], b"\x89PNG")
        self.assertEqual(self.finish(), [])


@unittest.skipIf(os.environ["ORVAN_SANITIZE"] == "ON", "keeps what is freed, to see who uses it")
class Memory(ToolCase):
    # Whoever looks up functions late saves registers meanwhile, with whatever was copied last.
    settings = {"LD_BIND_NOW": "1"}

    def holds(self, secret):
        """Whether the tool's memory does."""
        with open(f"/proc/{self.tool.pid}/maps") as areas, \
                open(f"/proc/{self.tool.pid}/mem", "rb") as memory:
            for area in areas:
                span, rights = area.split()[:2]
                begin, end = (int(place, 16) for place in span.split("-"))
                if "rw" not in rights:
                    continue
                memory.seek(begin)
                if secret in memory.read(end - begin):
                    return True
        return False

    def test_a_password_goes_with_its_document(self):
        password = "an unusual secret 4711"
        with tempfile.TemporaryDirectory() as folder:
            path = folder + "/a.pdf"
            subprocess.run(["qpdf", "--encrypt", password, "owner", "256", "--", SAMPLE, path],
                           check=True)
            document = self.ask("open_pdf", path=path, opId="", password=password)["ok"]["id"]
        self.assertTrue(self.holds(document.encode()))
        self.ask("render_page", documentId=document, index=0, scale=0.5)
        self.ask("close_pdf", documentId=document, padding=" " * 200)  # over the first line
        self.assertFalse(self.holds(password.encode()))
        self.finish()
