import re
import subprocess

from webdriver import wait_for
from window_case import WindowCase, with_table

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


def updated(pdf, objects):
    """With these new objects, behind all that was signed."""
    former = re.findall(rb"startxref\s+(\d+)", pdf)[-1].decode()
    table = "xref\n"
    for number, content in objects.items():
        pdf += b"\n"
        table += f"{number} 1\n{len(pdf):010} 00000 n \n"
        pdf += f"{number} 0 obj {content} endobj\n".encode()
    end = f"trailer <</Size 99/Root 1 0 R/Prev {former}>>\nstartxref\n{len(pdf)}\n%%EOF\n"
    return pdf + (table + end).encode()


def signed_for_comments(folder):
    """By Ana, who allows comments and an answer."""
    make_certificate(folder / "keys")
    place, room = "[0 0000000000 0000000000 0000000000]", "0" * 8000
    pdf = with_table(
        "%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[4 0 R 6 0 R]"
        "/DR<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>"
        "/Perms<</DocMDP 5 0 R>>>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
        "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[4 0 R 6 0 R]>> endobj\n"
        "4 0 obj <</Type/Annot/Subtype/Widget/FT/Sig/T(a)/F 2/Rect[0 0 0 0]/V 5 0 R>> endobj\n"
        "5 0 obj <</Type/Sig/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached/Reference[<<"
        "/Type/SigRef/TransformMethod/DocMDP/TransformParams<</Type/TransformParams/P 3/V/1.2>>>>]"
        f"/ByteRange{place}/Contents<{room}>>> endobj\n"
        "6 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/Rect[100 700 300 720]/DA(/F 12 Tf 0 g)>> "
        "endobj\ntrailer".encode())
    begin = pdf.index(room.encode()) - 1
    end = begin + len(room) + 2
    parts = f"[0 {begin:010} {end:010} {len(pdf) - end:010}]"
    pdf = pdf.replace(place.encode(), parts.encode())
    value = subprocess.run(
        "openssl cms -sign -binary -outform DER -signer certificate.pem -inkey key.pem",
        shell=True, cwd=folder, input=pdf[:begin] + pdf[end:], check=True, capture_output=True).stdout
    return pdf[:begin + 1] + value.hex().encode().ljust(len(room), b"0") + pdf[end - 1:]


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
        self.wait_for_finding("commented", "What came later is marked pink on page 1.")
        self.desktop.press("ctrl+z")
        self.wait_for_finding("unchanged", "signed by “Ana”")

        later = self.desktop.folder / "later.pdf"
        page_without_text = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>"
        later.write_bytes(updated(content, {3: page_without_text}))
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

    def test_an_answer_given_here_is_told_like_any_that_came_later(self):
        signed = signed_for_comments(self.desktop.folder)
        self.file.write_bytes(signed)
        page = self.open(self.file)
        self.wait_for_finding("unchanged", "signed by “Ana”")
        page.wait('[data-field="name"]')
        self.click_with_mouse('[data-field="name"]')
        self.desktop.type("Mia")
        self.desktop.press("ctrl+s")
        self.wait_for_finding("filled", "What came later is marked pink on page 1.")
        page.wait('.later-marks[aria-label="Added after “Ana” signed"]')
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertTrue(self.file.read_bytes().startswith(signed))
        self.wait_for_finding("filled", "What came later is marked pink on page 1.")
        self.desktop.press("Escape", "ctrl+z")
        self.wait_for_finding("unchanged", "signed by “Ana”")
        page.wait_gone(".later-marks")

    def test_a_point_that_came_later_is_plainly_marked(self):
        point = "<</Type/Annot/Subtype/Stamp/F 4/Rect[300 500 310 510]/AP<</N 8 0 R>>>>"
        look = ("<</Type/XObject/Subtype/Form/BBox[0 0 10 10]/Length 18>>"
                "stream\n4.8 4.8 .4 .4 re f\nendstream")
        page_with_point = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[4 0 R 6 0 R 7 0 R]>>"
        signed = signed_for_comments(self.desktop.folder)
        self.file.write_bytes(updated(signed, {3: page_with_point, 7: point, 8: look}))
        page = self.open(self.file)
        self.wait_for_finding("commented", "What came later is marked pink on page 1.")
        page.wait('.later-marks[aria-label="Added after “Ana” signed"]')
        for _ in range(3):  # however small the page is
            page.click("zoom-out")
            frame = page.run("""const { x, y } = document.querySelector('.later-marks .frame')
                                  .getBoundingClientRect();
                                return [x - 3, y - 3]""")
            pink = [pixel for row in self.desktop.seen(*frame, 20, 20) for pixel in row
                    if min(pixel[0], pixel[2]) > pixel[1] + 60]
            self.assertGreater(len(pink), 50)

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
