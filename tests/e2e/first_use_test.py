from webdriver import wait_for
from window_case import WindowCase, page_numbers

THUMBNAILS = '[data-testid="thumbnails"]'


def thumbnail(number):
    return f'{THUMBNAILS} [data-page="{number}"]'


class FirstUse(WindowCase):
    """What people do in their first minutes, with mouse and keyboard."""

    def setUp(self):
        super().setUp()
        self.fill_with_pages(30)
        self.open(self.file)
        self.wait_for_picture(1)

    def selected(self):
        return self.page.run("""return [...document.querySelectorAll('[role=option]')]
            .filter((page) => page.ariaSelected === 'true').map((page) => +page.dataset.page)""")

    def wait_for_selected(self, *numbers):
        wait_for(f"selected pages {numbers}", lambda: self.selected() == list(numbers))

    def test_typing_replaces_the_page_number(self):
        self.click_with_mouse("#page-number")
        self.desktop.press("5", "Return")
        self.wait_for_page_number("5")
        self.desktop.press("ctrl+l", "1", "2", "Escape")
        self.wait_for_page_number("5")
        self.desktop.press("ctrl+l", "1", "2", "Return")
        self.wait_for_page_number("12")

    def test_the_menu_of_a_page_stays_when_the_button_is_released(self):
        self.click_with_mouse(thumbnail(2), button=3)
        self.click_with_mouse('.menu [data-testid="delete-pages"]')
        self.page.wait('[data-testid="tab-unsaved"]')
        self.page.click("save")
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page_numbers(self.file)[:3], [1, 3, 4])

    def test_after_a_click_in_the_toolbar_the_keys_are_the_pages_own(self):
        def zoom():
            return self.page.text('[data-testid="zoom"]')
        before = zoom()
        self.click_with_mouse('[data-testid="zoom-in"]')
        wait_for("a larger page", lambda: zoom() != before)
        enlarged = zoom()
        self.desktop.press("space", "Down")
        wait_for("the view to move", lambda: self.page.run(
            "return document.querySelector('[data-testid=\"viewer\"]').scrollTop") > 300)
        self.assertEqual(zoom(), enlarged)

    def test_pages_by_keyboard(self):
        # The number is there as soon as it is typed.
        self.press_in_page("ctrl+l", "9", "Return")
        self.page.run("document.querySelector(arguments[0]).focus()", THUMBNAILS)
        self.desktop.press("Right")
        self.wait_for_selected(10)
        self.desktop.press("Delete", "Delete")
        wait_for("two pages less", lambda: self.page.text('[data-testid="page-count"]') == "of 28")
        self.wait_for_selected(10)
        self.desktop.press("ctrl+z")
        wait_for("a page back", lambda: self.page.text('[data-testid="page-count"]') == "of 29")
        self.wait_for_selected(10)
        self.desktop.press("ctrl+s")
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page_numbers(self.file)[8:11], [9, 11, 12])

    def test_without_a_selection_the_page_being_read_is_meant(self):
        self.desktop.press("ctrl+l", "7", "Return")
        self.wait_for_page_number("7")
        self.page.click("delete-pages")
        self.page.wait('[data-testid="tab-unsaved"]')
        self.page.click("save")
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page_numbers(self.file)[5:8], [6, 8, 9])

    def test_deleting_several_pages_leads_to_the_next_one(self):
        self.click_with_mouse(thumbnail(2))
        self.desktop.press("shift+Down", "Delete")
        self.wait_for_selected(2)
        self.wait_for_page_number("2")

    def test_the_menu_of_a_page_by_keyboard(self):
        self.click_with_mouse(thumbnail(2))
        self.desktop.press("shift+F10")
        self.page.wait('.menu [data-testid="delete-pages"]')
        self.desktop.press("Escape")
        self.page.wait_gone(".menu")
        self.page.run("document.querySelector('[data-testid=\"viewer\"]').focus()")
        self.desktop.press("shift+F10")
        self.page.wait('.menu [data-testid="page-selectAll"]')

    def test_escape_leads_out_of_the_large_pages(self):
        self.click_with_mouse('[data-testid="organise-pages"]')
        self.page.wait(".side-panel.large")
        # Keys overtake the mouse in a busy web view, and before its release Escape ends a drag.
        self.page.run("addEventListener('pointerup', () => window.isReleased = true, true)")
        self.click_with_mouse(thumbnail(3))
        wait_for("the release", lambda: self.page.run("return window.isReleased"))
        self.desktop.press("Escape")
        self.wait_for_selected()
        self.desktop.press("Escape")
        self.page.wait_gone(".side-panel.large")
        self.wait_for_page_number("3")
