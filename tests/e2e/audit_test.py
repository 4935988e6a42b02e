from pathlib import Path

from forms_test import order_form
from signing_test import make_certificate
from webdriver import wait_for
from window_case import WindowCase, pages_of_text

AXE = Path(__file__).parents[2] / "ui/node_modules/axe-core/axe.min.js"
# Once nothing moves any more: what is half faded in has hardly any contrast.
FAULTS = """
    const rules = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'];
    return Promise.allSettled(document.getAnimations().map((one) => one.finished))
        .then(() => axe.run(document, { runOnly: rules, resultTypes: ['violations'] }))
        .then(({ violations }) => violations.flatMap(({ id, nodes }) =>
            nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 300)} ${failureSummary}`)))"""
OPEN = "dialog, .tool-panel, .menu"


class Audit(WindowCase):
    """Every part of the window by the rules of WCAG 2.1 AA, as far as a program can judge them."""

    def audit(self, part):
        if self.page.run("return !window.axe"):
            self.page.run(AXE.read_text())
        for fault in self.page.run(FAULTS):
            self.faults.setdefault(fault, part)

    def close_all(self):
        def is_closed():
            if self.page.count(OPEN):
                self.press_in_page("Escape")
            return not self.page.count(OPEN)
        wait_for("the end of all dialogs and panels", is_closed)

    def audit_tools(self, menu):
        page = self.page
        page.click(menu)
        page.wait(".menu")
        self.audit(menu)
        tools = page.run("""return [...document.querySelectorAll('.menu :is([data-testid^=tool-], [data-testid=preferences])')]
            .filter((one) => !one.matches('[aria-disabled=true]')).map((one) => one.dataset.testid)""")
        self.assertTrue(tools)
        for tool in tools:
            if page.count(".menu") == 0:
                page.click(menu)
            page.click(tool)
            page.wait_gone(".menu")
            page.wait("dialog, .tool-panel, [data-testid=notice]")
            self.audit(tool)
            self.close_all()

    def audit_all(self, language, colour_scheme, contrast):
        self.faults = {}
        self.desktop.prefer(colour_scheme, contrast)
        page = self.open()
        page.run("localStorage.setItem('language', arguments[0]); setTimeout(() => location.reload())", language)
        page.wait(f'[lang^="{language}"] [data-testid="start-page"]')
        self.desktop.resize_window(".*OrvanPDF", 1024, 768)
        self.audit("start page")
        self.file.write_bytes(order_form())
        self.desktop.run(str(self.file))
        page.wait('[data-field="name"]')
        self.audit("form")
        menus = page.run("""return [...document.querySelectorAll('.rail [aria-haspopup], [data-testid="menu"]')]
            .map((one) => one.dataset.testid)""")
        self.assertGreater(len(menus), 4)
        for menu in menus:
            self.audit_tools(menu)
        for side in ("side-search", "side-bookmarks", "side-signatures"):
            page.click(side)
            page.wait(f'[data-testid="{side}"][aria-pressed="true"]')
            self.audit(side)
        self.assertEqual(self.faults, {})

    def test_light(self):
        self.audit_all("en", 2, 0)

    def test_dark_in_serbian(self):
        self.audit_all("sr", 1, 0)

    def test_high_contrast(self):
        self.audit_all("en", 2, 1)
