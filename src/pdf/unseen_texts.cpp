/*
 * Tells which objects of a page belong to hidden layers, by means of a marked copy of the
 * document. Marking walks through the resources and puts a key on hidden layers and into the
 * content of hidden forms; load_marked writes the result and opens it with PDFium, where is_unseen
 * finds the key among the marks of an object. The copy is made once, at the first page with
 * something to mark, and serves all later pages.
 */
#include "unseen_texts.h"

#include "object_edit.h"
#include "page_content.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_layers.h"

namespace orvan::pdf {

namespace {

using pdfobj::entry_of;

// Without the slash, as PDFium wants it; the slash is added where the key is written.
constexpr const char* unseen_key = "OrvanUnseen";

// Marks what pages draw in hidden layers.
class Marking {
  public:
    explicit Marking(const pdfobj::Document& document) : shown_(document) {}

    bool has_marked() const { return has_marked_; }

    // Goes through nested forms with a list instead of recursion. visited_ ends circles of forms
    // that draw each other, and keeps one call from wrapping a shared form twice.
    void look_at(QPDFObjectHandle first) {
        std::vector<QPDFObjectHandle> open{first};
        while (!open.empty()) {
            QPDFObjectHandle resources = open.back();
            open.pop_back();
            // Direct resources have no number to be remembered by. Meeting them again does no
            // harm: their forms are remembered, and a layer just gets the same value again.
            if (resources.isIndirect() && !visited_.insert(pdfobj::id_of(resources)).second)
                continue;
            for (QPDFObjectHandle& layer : pdfobj::values_of(entry_of(resources, "/Properties"))) {
                if (layer.isDictionary() && !shown_.contains(layer)) mark(layer);
            }
            for (QPDFObjectHandle& form : pdfobj::values_of(entry_of(resources, "/XObject"))) {
                if (!form.isStream() || !visited_.insert(pdfobj::id_of(form)).second) continue;
                QPDFObjectHandle entries = form.getDict();
                if (!shown_.contains(entries.getKey("/OC"))) mark_content(form);
                open.push_back(entries.getKey("/Resources"));
            }
        }
    }

  private:
    void mark(QPDFObjectHandle layer) {
        layer.replaceKey('/' + std::string(unseen_key), QPDFObjectHandle::newString("1"));
        has_marked_ = true;
    }

    // Around all that the form draws, whatever marks that ends.
    void mark_content(QPDFObjectHandle form) {
        // An image has no operators that marks could be put around.
        if (!form.getDict().getKey("/Subtype").isNameAndEquals("/Form")) return;
        Bytes data;
        pdfobj::append_decoded_data(data, form);
        std::string content;
        std::size_t ends = 1;
        // Each EMC in the content may close one of the marks put in front, so there must be one
        // more than that: two EMC need three marks. An EMC within a string is counted too and
        // merely adds a mark.
        for (std::size_t at = 0; (at = as_text(data).find("EMC", at)) != std::string::npos; ++at)
            ++ends;
        for (std::size_t i = 0; i < ends; ++i)
            content += "/OC <</" + std::string(unseen_key) + " (1)>> BDC\n";
        content += as_text(data);
        pdfobj::replace_data(form, as_bytes(content));
        has_marked_ = true;
    }

    const pdfobj::ShownLayers shown_;
    pdfobj::ObjectSet visited_;
    bool has_marked_ = false;
};

}  // namespace

UnseenTexts::UnseenTexts(const PdfiumDocument& document) {
    try {
        objects_ = read_objects(document);
        // Without this entry a document has no layers, and load_marked then returns null for all
        // pages.
        if (entry_of(objects_->catalog(), "/OCProperties").isNull()) objects_.reset();
    } catch (const pdfobj::PdfError&) {
        objects_.reset();  // only PDFium can read it
    }
}

Page UnseenTexts::load_marked(std::size_t page) {
    if (!objects_) return nullptr;
    if (!marked_) {
        // The first pass only finds out whether this page needs the copy, but it already changes
        // objects_. The second one covers all pages and wraps the forms of this page once more,
        // which makes no difference to is_unseen.
        Marking marking(*objects_);
        marking.look_at(pdfobj::inherited(pdfobj::page_at(*objects_, page), "/Resources"));
        if (!marking.has_marked()) return nullptr;
        Marking all(*objects_);
        for (const QPDFObjectHandle& each : pdfobj::read_pages(*objects_))
            all.look_at(pdfobj::inherited(each, "/Resources"));
        marked_ = PdfiumDocument::load(share(pdfobj::write_document(*objects_)));
    }
    return marked_->load_page(page);
}

bool may_lie_in_layers(const Page& page) {
    const int count = FPDFPage_CountObjects(page.get());
    for (int i = 0; i < count; ++i) {
        FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
        // A form counts at once, since its layer may be named in its own dictionary or inside its
        // content, neither of which is looked at here.
        if (FPDFPageObj_GetType(object) == FPDF_PAGEOBJ_FORM) return true;
        if (has_mark(object, "/OC")) return true;
    }
    return false;
}

bool is_unseen(FPDF_PAGEOBJECT object) {
    for (int i = FPDFPageObj_CountMarks(object); i-- > 0;) {
        FPDF_PAGEOBJECTMARK mark = FPDFPageObj_GetMark(object, static_cast<unsigned long>(i));
        unsigned long size = 0;
        FPDFPageObjMark_GetParamBlobValue(mark, unseen_key, nullptr, 0, &size);
        // Both ways of marking give the key a string of one byte, so its size is enough to tell
        // that it is there. Without the key the size stays 0.
        if (size > 0 && mark_name(mark) == "OC") return true;
    }
    return false;
}

}  // namespace orvan::pdf
