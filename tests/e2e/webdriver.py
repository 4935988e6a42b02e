"""A small client of WebKitWebDriver: finds things in the program's page and uses them."""

import json
import time
import urllib.error
import urllib.request

ELEMENT = "element-6066-11e4-a52e-4f735466cecf"
PATIENCE_SECONDS = 90


class DriverError(Exception):
    pass


def wait_for(what, condition):
    """Answers the first true result of the condition."""
    end = time.monotonic() + PATIENCE_SECONDS
    while time.monotonic() < end:
        result = condition()
        if result:
            return result
        time.sleep(0.02)
    raise AssertionError(f"waited in vain for {what}")


class Page:
    """The page in the window of one running program."""

    def __init__(self, port, program, arguments):
        self._address = f"http://127.0.0.1:{port}/session"
        options = {"binary": program, "args": arguments}
        session = self._call("", {"capabilities": {"alwaysMatch": {
            "webkitgtk:browserOptions": options}}})
        self._address += "/" + session["sessionId"]

    def _call(self, path, body):
        request = urllib.request.Request(
            self._address + path, json.dumps(body).encode(), {"Content-Type": "application/json"})
        try:
            with urllib.request.urlopen(request, timeout=PATIENCE_SECONDS) as response:
                return json.load(response)["value"]
        except urllib.error.HTTPError as error:
            raise DriverError(error.read().decode()) from None

    def run(self, script, *arguments):
        return self._call("/execute/sync", {"script": script, "args": arguments})

    def count(self, selector):
        while True:
            try:
                return self.run("return document.querySelectorAll(arguments[0]).length", selector)
            except DriverError as error:
                if "before the unload event" not in str(error):  # then the page is loaded anew
                    raise

    def text(self, selector):
        return self.run("return document.querySelector(arguments[0])?.textContent ?? ''", selector)

    def wait(self, selector):
        wait_for(selector, lambda: self.count(selector))

    def wait_gone(self, selector):
        wait_for(f"the end of {selector}", lambda: not self.count(selector))

    def click(self, test_id):
        self._use(f'[data-testid="{test_id}"]:not(:disabled)',
                  lambda element: self._call(f"/element/{element}/click", {}))

    def write(self, test_id, text):
        def write(element):
            self._call(f"/element/{element}/clear", {})
            self._call(f"/element/{element}/value", {"text": text})
        self._use(f'[data-testid="{test_id}"]', write)

    def _use(self, selector, action):
        """As soon as there is such an element; again if the page replaces it in that moment."""
        def has_used():
            try:
                found = self._call("/element", {"using": "css selector", "value": selector})
                action(found[ELEMENT])
                return True
            except DriverError as error:
                if "no such element" in str(error) or "stale element" in str(error):
                    return False
                raise
        wait_for(selector, has_used)
