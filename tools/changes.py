"""Changes of every kind to an open document, for the tool that tries them on damaged files.

Each function gets `attempt`, which calls a command for the document and answers None when it is
refused, the random source, and the index of a page. Those that change the number of pages answer
by how many it has grown.
"""

from program import ROOT

SAMPLE = ROOT / "tests/fixtures/sample.pdf"
WHOLE_PAGE = {"x": 0, "y": 0, "width": 1, "height": 1}
TYPED = "Уговор 12,50 čšž"


def some_place(random):
    return {name: random.random() * 0.6 for name in ("x", "y", "width", "height")}


def after(answer, more):
    return more if answer is not None else 0


def rotate(attempt, _random, page):
    attempt("rotate_pages", indices=[page], delta=90)


def duplicate(attempt, _random, page):
    return after(attempt("duplicate_pages", indices=[page]), 1)


def delete(attempt, _random, page):
    return after(attempt("delete_pages", indices=[page]), -1)


def insert_blank(attempt, _random, page):
    answer = attempt("insert_blank_page", atIndex=page, widthPts=300, heightPts=400)
    return after(answer, 1)


def insert_file(attempt, _random, page):
    answer = attempt("insert_pages_from_file", atIndex=page, path=str(SAMPLE))
    return answer["insertedCount"] if answer else 0


def replace(attempt, _random, page):
    answer = attempt("replace_pages", start=page, count=1, path=str(SAMPLE))
    return answer["insertedCount"] - 1 if answer else 0


def crop(attempt, random, page):
    attempt("crop_pages", indices=[page], rect=some_place(random))


def edit_text(attempt, random, page):
    layout = attempt("extract_text_layout", page=page)
    blocks = layout["blocks"] if layout else []
    for block in random.sample(blocks, min(len(blocks), 2)):
        words = "".join(run["text"] for run in block["runs"]).split()
        run = {"text": " ".join([*words[:3], TYPED, *words[4:]]), "color": None,
               "fontSize": None, "fontFlags": None, "fontFamily": None}
        attempt("apply_text_edit", page=page, edit={
            "blockId": block["id"], "objectIds": block["objectIds"], "alignment": None,
            "newRuns": [run]})


def replace_words(attempt, _random, _page):
    attempt("replace_all", query="e", replacement="čše", matchCase=False, wholeWord=False)


def recognise(attempt, random, page):
    attempt("run_ocr", onProgress={"$channel": "progress"}, spec={
        "pages": [page], "languages": ["eng"],
        "output": random.choice(["searchable", "editable"])})


def black_out(attempt, random, page):
    attempt("apply_redactions", redactions=[{"page": page, "rect": some_place(random)}])


def mark_for_redaction(attempt, random, page):
    attempt("add_redact_mark", page=page, rect=some_place(random))
    attempt("add_redact_page_marks", pages=[page])
    attempt("clear_redact_marks", page=None)


def sanitise(attempt, _random, _page):
    attempt("find_hidden_data")
    attempt("sanitize_document")


def comment(attempt, _random, page):
    by = {"text": TYPED, "author": "Ana"}
    answer = attempt("mutate_comments",
                     op={"kind": "addNote", "page": page, "x": 0.5, "y": 0.5, **by})
    attempt("mutate_comments",
            op={"kind": "addHighlight", "page": page, "quads": [WHOLE_PAGE], **by})
    threads = answer["summary"]["threads"] if answer else []
    for thread in threads[-3:]:
        place = {name: thread["root"][name] for name in ("page", "annotIndex")}
        for op in ({"kind": "reply", **by}, {"kind": "edit", "text": "B"},
                   {"kind": "setStatus", "resolved": True, "author": "Ana"},
                   {"kind": "move", "x": 0.1, "y": 0.1}, {"kind": "delete"}):
            attempt("mutate_comments", op=op | place)


def link(attempt, random, page):
    attempt("add_link", page=page, rect=some_place(random), url="https://example.org")
    attempt("list_links", page=page)
    attempt("remove_link", page=page, index=0)


def set_bookmarks(attempt, _random, page):
    former = attempt("list_bookmarks") or []
    attempt("set_bookmarks", bookmarks=[{"title": TYPED, "page": page, "children": former}])


def stamp(attempt, _random, page):
    attempt("apply_watermark", spec={
        "kind": "text", "text": TYPED, "opacity": 0.5, "rotationDeg": 30, "scale": 1,
        "behind": True, "placement": "tile", "pages": [page]})
    attempt("apply_header_footer", spec={
        "footerCenter": TYPED, "fontSize": 10, "color": [0, 0, 0, 255], "marginPts": 20,
        "pages": [page], "startNumber": 1})
    attempt("remove_header_footer")


def make_fields(attempt, random, page):
    for kind in ("text", "checkbox", "radioButton", "comboBox"):
        attempt("create_form_field", page=page, rect=some_place(random), kind=kind, opts={})
    form = attempt("list_form_fields")
    fields = [field for field in form["fields"] if field["page"] == page] if form else []
    if fields:
        place = {name: fields[0][name] for name in ("page", "annotIndex")}
        attempt("update_form_field", **place, props={"name": "Ana.Marija", "tooltip": TYPED})
        attempt("move_form_field", **place, rect=some_place(random))
        attempt("duplicate_form_field", **place)
        attempt("delete_form_field", **place)
    attempt("set_form_tab_order", page=page, mode={"mode": "rows"})


def fill_fields(attempt, random, _page):
    form = attempt("list_form_fields")
    fields = form["fields"] if form else []
    if not fields:
        return
    attempt("set_form_scripts_enabled", enabled=True)
    values = [{"kind": "text", "value": TYPED + "\n2"}, {"kind": "checked", "checked": True},
              {"kind": "selection", "indices": [0, 1]}]
    for field in random.sample(fields, min(len(fields), 3)):
        for value in values:
            attempt("commit_and_recompute", page=field["page"], annotIndex=field["annotIndex"],
                    patch=value)
    attempt("reset_form_fields")


CHANGES = [rotate, duplicate, delete, insert_blank, insert_file, replace, crop, edit_text,
           replace_words, recognise, black_out, mark_for_redaction, sanitise, comment, link,
           set_bookmarks, stamp, make_fields, fill_fields]
