import re
import subprocess

from webdriver import wait_for
from window_case import WindowCase

STRIP = '[data-testid="signed"]'


def make_certificate(folder):
    """ana.p12 with the password "secret", alone in its folder."""
    folder.mkdir()
    subprocess.run(
        """openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout ../key.pem \
               -out ../certificate.pem -days 3650 -subj '/CN=Ana' \
               -addext keyUsage=critical,digitalSignature &&
           openssl pkcs12 -export -inkey ../key.pem -in ../certificate.pem \
               -passout pass:secret -out ana.p12""",
        shell=True, cwd=folder, check=True, stderr=subprocess.DEVNULL)
    return folder / "ana.p12"


def put_card(desktop):
    """A software card with Ana's certificate; its key wants the PIN "1234" for each signature."""
    module = "/usr/lib/softhsm/libsofthsm2.so"
    desktop.environment["SOFTHSM2_CONF"] = str(desktop.folder / "softhsm.conf")
    desktop.environment["ORVANPDF_EID_PKCS11_MODULE"] = module
    write = f"pkcs11-tool --module {module} --login --pin 1234 --id 01 --write-object"
    subprocess.run(
        f"""mkdir tokens && echo "directories.tokendir = $PWD/tokens" > softhsm.conf &&
            softhsm2-util --init-token --free --label Card --pin 1234 --so-pin 5678 &&
            openssl req -x509 -newkey rsa:2048 -nodes -keyout key.pem -outform DER -out ana.der \
                -days 3650 -subj '/CN=Ana' -addext basicConstraints=CA:FALSE &&
            openssl pkey -in key.pem -outform DER -out key.der &&
            {write} key.der --type privkey --usage-sign --always-auth &&
            {write} ana.der --type cert""",
        shell=True, cwd=desktop.folder, env=desktop.environment, check=True, capture_output=True)


def with_emptied_page(signed):
    """The first page loses its content, in an update behind everything that was signed."""
    former = re.findall(rb"startxref\s+(\d+)", signed)[-1].decode()
    size = re.findall(rb"/Size (\d+)", signed)[-1].decode()
    page = b"\n3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>> endobj\n"
    table = (f"xref\n3 1\n{len(signed) + 1:010} 00000 n \n"
             f"trailer <</Size {size}/Root 1 0 R/Prev {former}>>\n"
             f"startxref\n{len(signed) + len(page)}\n%%EOF\n")
    return signed + page + table.encode()


class Signing(WindowCase):
    def go_to(self, test_id):
        """With the Tab key alone."""
        for _ in range(40):
            self.press_in_page("Tab")
            if self.page.run("return document.activeElement.dataset.testid") == test_id:
                return
        self.fail(f"Tab does not lead to {test_id}")

    def sign(self):
        self.page.click("sign")
        self.desktop.confirm("Save")
        self.page.click("dialog-confirm")
        self.page.wait('[data-testid="sign-result"]')

    def top_of_page(self):
        return self.page.run("return document.querySelector('.viewer .page').getBoundingClientRect().top")

    def wait_for_finding(self, finding, words):
        self.page.wait(f'{STRIP} [data-finding="{finding}"]')
        self.assertIn(words, self.page.text(STRIP))

    def test_a_signed_document_tells_whether_it_is_still_the_same(self):
        certificate = make_certificate(self.desktop.folder / "keys")
        page = self.open(self.file)
        page.click("tool-sign")
        self.choose_certificate(certificate)
        self.desktop.drag((500, 500), (800, 620))
        page.wait(".box-preview")
        page.run("document.querySelector('.viewer').scrollTop += 150")
        top = self.top_of_page()
        self.sign()
        self.wait_for_finding("unchanged", "signed by “Ana”")
        wait_for("the page in its place", lambda: abs(self.top_of_page() - top) <= 1)
        self.assertEqual(page.text('[data-testid="tab"]'), "contract (signed).pdf")

        signed = self.desktop.folder / "contract (signed).pdf"
        verdict = subprocess.run(["pdfsig", "-nocert", signed], capture_output=True, text=True).stdout
        self.assertIn("Signature is Valid.", verdict)
        content = signed.read_bytes()
        self.assertTrue(content.startswith(self.file.read_bytes()))

        self.click_with_mouse(".signature-box")
        page.wait('.signature[aria-current="true"]')

        # What is drawn on it now was not signed, and is told at once.
        page.click("tool-comments")
        page.click("draw-rectangle")
        self.desktop.drag((500, 350), (700, 420))
        self.wait_for_finding("changed", "what you have drawn")
        self.desktop.press("ctrl+z")
        self.wait_for_finding("unchanged", "signed by “Ana”")

        later = self.desktop.folder / "later.pdf"
        later.write_bytes(with_emptied_page(content))
        self.desktop.run(str(later))
        self.wait_for_finding("changed", "Changed after it was signed by “Ana”")
        page.click("side-pages")
        page.click("organise-pages")
        page.wait_gone(".viewer")
        self.wait_for_finding("changed", "Changed after it was signed by “Ana”")
        self.desktop.press("Escape")
        damaged = self.desktop.folder / "damaged.pdf"
        damaged.write_bytes(content.replace(b"(Sample)", b"(Simple)", 1))
        self.desktop.run(str(damaged))
        self.wait_for_finding("broken", "Not what “Ana” signed")

    def test_a_click_where_the_document_asks_for_a_signature_fills_that_place(self):
        self.file.write_bytes(
            b"%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>> endobj\n"
            b"2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
            b"3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R]>> endobj\n"
            b"4 0 obj <</Type/Annot/Subtype/Widget/FT/Sig/T(Buyer)/Rect[50 200 350 300]/P 3 0 R>> "
            b"endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n")
        certificate = make_certificate(self.desktop.folder / "keys")
        page = self.open(self.file)
        page.click("tool-sign")
        self.choose_certificate(certificate)
        page.wait(".sign-box")
        self.click_with_mouse(".form-field")
        page.wait(".area-frame")

        def width_of(selector):
            return page.run(
                "return document.querySelector(arguments[0]).getBoundingClientRect().width", selector)
        self.assertAlmostEqual(width_of(".area-frame"), width_of(".form-field"), delta=3)

        self.sign()
        signed = self.desktop.folder / "contract (signed).pdf"
        verdict = subprocess.run(["pdfsig", "-nocert", signed], capture_output=True, text=True).stdout
        self.assertIn("Signature Field Name: Buyer", verdict)
        self.assertIn("Total document signed", verdict)

    def test_what_is_found_late_moves_nothing(self):
        put_card(self.desktop)
        page = self.open(self.file)
        page.run("""window.places = new Set();
                    const watch = () => {
                      const button = document.querySelector('[data-testid="put-box"]');
                      if (button) places.add(button.getBoundingClientRect().top);
                      requestAnimationFrame(watch);
                    };
                    watch()""")
        page.click("tool-sign")
        page.wait('.certificates[aria-busy="false"] [data-testid="certificate"]')
        self.assertEqual(page.run("return places.size"), 1)

    def test_the_keyboard_alone_signs_with_a_card(self):
        put_card(self.desktop)
        page = self.open(self.file)
        self.wait_for_picture(1)
        press = self.desktop.press
        self.go_to("tool-sign")
        press("Return")
        page.wait('[data-testid="certificate"]')
        self.go_to("certificate")
        press("space")
        self.go_to("put-box")
        press("Return", "Up", "shift+Left")
        self.go_to("sign")
        press("Return")
        self.desktop.confirm("Save")
        page.wait('[data-testid="pin"]')
        self.desktop.type("9999")
        press("Return")
        page.wait('[data-testid="dialog-error"]')
        self.assertIn("That PIN was wrong.", page.text('[data-testid="dialog-error"]'))
        self.desktop.type("1234")
        press("Return")
        page.wait('[data-testid="sign-result"]')
        self.wait_for_finding("unchanged", "signed by “Ana”")
        page.wait(".signature-box")
        self.go_to("close-tool")  # the focus is where one can go on

        signed = self.desktop.folder / "contract (signed).pdf"
        verdict = subprocess.run(["pdfsig", "-nocert", signed], capture_output=True, text=True).stdout
        self.assertIn("Signature is Valid.", verdict)
        self.assertIn("Total document signed", verdict)
