from portal_services import PortalServices
from window_case import WindowCase

CHECKS = '[data-testid="portal-checks"]'


class Portals(WindowCase):
    def setUp(self):
        super().setUp()
        self.services = PortalServices(self.desktop)
        self.addCleanup(self.services.close)

    def begin(self, purpose):
        """The tool for signing, with a time-stamp and the card's certificate."""
        page = self.open(self.file)
        page.wait('[data-testid="tool-sign"]')
        page.run("""localStorage.setItem('signing', JSON.stringify(
                        {hasTimestamp: true, timestampServer: arguments[0]}));
                    document.documentElement.dataset.former = '';
                    setTimeout(() => location.reload())""", f"{self.services.url}/tsa")
        page.wait_gone("[data-former]")
        page.click("tool-sign")
        page.click("certificate")
        page.run("""const field = document.querySelector('[data-testid="signing-purpose"]');
                    field.value = arguments[0];
                    field.dispatchEvent(new Event('change', {bubbles: true}))""", purpose)
        return page

    def scroll_and_click(self, test_id):
        """No further than needed, as with the keyboard: the end of the form must not cover it."""
        self.page.run("""document.querySelector(`[data-testid="${arguments[0]}"]`)
                             .scrollIntoView({block: 'nearest'})""", test_id)
        self.page.click(test_id)

    def check(self):
        self.scroll_and_click("check-for-portal")
        self.page.wait(f'{CHECKS} li')

    def test_from_the_check_to_a_qualified_signature(self):
        page = self.begin("ceop")
        self.check()  # too early: there is no box
        self.assertEqual(page.count(f'{CHECKS} li:not([data-status="pass"])'), 1)
        self.assertIn("Place the signature box", page.text(CHECKS))
        self.scroll_and_click("put-box")
        page.wait_gone(f'{CHECKS} li')
        self.check()
        self.assertEqual(page.count(f'{CHECKS} li:not([data-status="pass"])'), 0, page.text(CHECKS))
        page.click("sign")
        self.desktop.confirm("Save")
        page.write("pin", "1234")
        page.click("dialog-confirm")
        page.wait('[data-testid="sign-result"]')
        page.click("show-signatures")
        page.wait(".signature")
        self.assertIn("Yes, equal to one by hand", page.text(".signature"))
        self.assertIn("Verified", page.text(".signature"))

    def test_without_the_trusted_list_portals_are_out_of_reach(self):
        self.desktop.environment["ORVANPDF_TRUST_LIST_URL"] = ""
        page = self.begin("euprava")
        page.wait('[data-testid="portal-obstacle"]')
        self.assertIn("no address is set", page.text('[data-testid="portal-obstacle"]'))
        self.assertEqual(page.count('[data-testid="sign"]:not(:disabled)'), 0)
