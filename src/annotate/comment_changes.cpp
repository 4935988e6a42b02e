/*
 * Lists the comments of an open PDF document and applies one mutation at a time to them. A
 * mutation has its words checked first, then the last signed revision is opened if there are
 * signatures, and then a CommentChange for the page edits the annotation objects within
 * pdf::amend_objects(). The threads that are returned are read anew from the changed objects. On a
 * signed document the objects of the signed revision must stay as they are, and what has been
 * added since is reported to the engine. The pages worth reading are kept with the document as a
 * set that grows by those that change.
 */
#include "comment_changes.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "comment_item.h"
#include "free_text_edit.h"
#include "morvel/verify/signature_fields.h"
#include "pdf/handlers/signed_look.h"
#include "pdf/object_edit.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/text_string.h"

namespace orvan::annotate {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::pdf_object_text;

namespace {

constexpr pdfobj::DrawnColor yellow{1, 0.82f, 0};
constexpr float highlight_opacity = 0.4f;
constexpr const char* read_failure = "Could not read the document.";
constexpr const char* comment_gone = "That comment no longer exists.";

// 0 to 1; what is no number counts as 0.
float in_page(float place) {
    // NaN fails the comparison and takes the second branch; std::clamp would pass it on.
    return place > 0 ? std::min(place, 1.0f) : 0.0f;
}

// 200 by 100 points, 24 to the right of the note and reaching 10 above its top: a note with right
// 120 and top 700 gets 144, 610, 344, 710.
QPDFObjectHandle popup_rect(const Rect& note) {
    return pdfobj::rect_array_object(
        {note.right + 24, note.top - 90, note.right + 224, note.top + 10});
}

// Whether an annotation stands for itself, as links, form fields and the windows of notes do not.
// Damaged files list anything, even pages.
bool is_markup(QPDFObjectHandle annotation) {
    QPDFObjectHandle subtype = entry_of(annotation, "/Subtype");
    return subtype.isName() && !subtype.isNameAndEquals("/Link") &&
           !subtype.isNameAndEquals("/Widget") && !subtype.isNameAndEquals("/Popup");
}

bool is_popup(QPDFObjectHandle annotation) {
    return annotation.isIndirect() && entry_of(annotation, "/Subtype").isNameAndEquals("/Popup");
}

// The document as the last signer has seen it: anybody may add comments to that, but change none of
// its own. Throws AppError where somebody who signed allows no comments.
pdfobj::Document last_signed(const pdf::EngineDocument& document) {
    try {
        // The end of the signature that reaches furthest: a byte range of 0, 1000, 3000, 500 ends
        // at 3000 + 500 = 3500. Opening the file with that length leaves out what was appended
        // afterwards.
        std::uint64_t length = 0;
        for (const morvel::ExtractedSignature& signature : morvel::signatures_in_order(
                 morvel::read_signature_fields(pdfobj::Document::open(document.file())).records)) {
            if (signature.limits.liberty != morvel::Liberty::Comment)
                throw AppError(AppError::SignedDocumentReadOnly);
            length =
                std::max<std::uint64_t>(length, signature.byte_range[2] + signature.byte_range[3]);
        }
        if (length > 0) return pdfobj::Document::open(document.file(), {.length = length});
    } catch (const pdfobj::PdfError&) {
        // A protected file can't be continued.
    }
    // Reached also when no signature gave a length, so a document that claims signatures without
    // readable ones is refused instead of being treated as unsigned.
    throw AppError(AppError::SignedDocumentReadOnly);
}

// One change to one page. The document and the signed revision are only referred to and must
// outlive the object; was_signed_ tells both that somebody has signed and which objects existed
// then.
class CommentChange {
  public:
    // `was_signed` is null where nobody has signed.
    CommentChange(const pdfobj::Document& document, std::size_t page_index,
                  const pdfobj::Document* was_signed)
        : document_(document),
          was_signed_(was_signed),
          page_(pdfobj::page_at(document, page_index)),
          frame_(pdfobj::displayed_media_frame(page_)) {}

    void apply(const AddNote& note) {
        // The icon is 20 by 18 points, turned into fractions of the page: on one 600 wide the
        // width is 20 / 600 = 0.033. The lower bound of 1 keeps a page without extent from causing
        // a division by zero.
        const NormRect icon{in_page(note.x), in_page(note.y),
                            static_cast<float>(20 / std::max(frame_.width(), 1.0)),
                            static_cast<float>(18 / std::max(frame_.height(), 1.0))};
        const Rect rect = pdfobj::norm_rect_to_pdf(frame_, icon);
        QPDFObjectHandle annotation = new_comment(note.text, note.author);
        annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
        annotation.replaceKey("/Subj", pdfobj::text_object("Sticky Note"));
        annotation.replaceKey("/Name", QPDFObjectHandle::newName("/Comment"));
        annotation.replaceKey("/C", color_object());

        // Note and popup refer to each other, so both have to be indirect objects before the links
        // are set; direct ones can't form a ring.
        QPDFObjectHandle popup =
            new_object(QPDFObjectHandle::parse("<</Type/Annot/Subtype/Popup/Open false>>"));
        popup.replaceKey("/Rect", popup_rect(rect));
        popup.replaceKey("/Parent", annotation);
        annotation.replaceKey("/Popup", popup);
        // What is new on signed pages has to look alike to all.
        if (was_signed_) pdfobj::set_appearance(annotation, new_note_form());
        pdfobj::append_page_annots(page_, annotation);
        pdfobj::append_page_annots(page_, popup);
    }

    void apply(const AddHighlight& highlight) {
        std::vector<Rect> areas;
        for (const NormRect& quad : highlight.quads)
            areas.push_back(pdfobj::norm_rect_to_pdf(frame_, quad));
        QPDFObjectHandle annotation = new_comment(highlight.text, highlight.author);
        annotation.replaceKey("/Subtype", QPDFObjectHandle::newName("/Highlight"));
        pdfobj::set_areas(annotation, areas, true);
        annotation.replaceKey("/Subj", pdfobj::text_object("Highlight"));
        annotation.replaceKey("/C", color_object());
        annotation.replaceKey("/CA", QPDFObjectHandle::newReal(pdf_real(highlight_opacity)));
        annotation.replaceKey("/F", QPDFObjectHandle::newInteger(4));  // print
        // areas[0] exists because check_words() has refused a highlight without quads. /Rect is
        // read back after set_areas(), so the form is made for the rectangle that the annotation
        // really has.
        const Rect all = pdfobj::read_rect(annotation.getKey("/Rect")).value_or(areas[0]);
        pdfobj::set_appearance(annotation, pdfobj::new_highlight_form(document_, all, areas, yellow,
                                                                      highlight_opacity));
        pdfobj::append_page_annots(page_, annotation);
    }

    void apply(const Reply& reply) {
        // find() is enough even for a signed comment: the reply points to it through /IRT and
        // leaves the target itself unchanged.
        QPDFObjectHandle target = find(reply.annot_index);
        if (target.getKey("/Rect").isNull()) throw AppError(comment_gone);
        add_answer(target, reply.text, reply.author);
    }

    void apply(const EditComment& edit) {
        QPDFObjectHandle target = find_changeable(edit.annot_index);
        target.replaceKey("/Contents", pdfobj::text_object(edit.text));
        target.removeKey("/RC");  // the old words with their formatting, which viewers prefer
        set_modified(target);
        // Free text shows its words on the page, so the drawn appearance has to follow /Contents
        // or the old words would stay visible.
        if (target.getKey("/Subtype").isNameAndEquals("/FreeText")) {
            redraw_free_text(document_, page_, target, edit.text);
        }
    }

    // A status is itself an answer to the comment. The first call for an author adds it, later
    // ones rewrite it, and reopening stores "None" instead of removing it.
    void apply(const SetStatus& status) {
        QPDFObjectHandle target = find(status.annot_index);
        const std::string state = status.resolved ? "Completed" : "None";
        QPDFObjectHandle annotation = state_by(status.author, target);
        if (annotation.isNull()) {
            if (target.getKey("/Rect").isNull()) throw AppError(AppError::InvalidPdf);
            annotation = add_answer(target, state, status.author);
            annotation.replaceKey("/StateModel", pdfobj::text_object("Review"));
        }
        // The comment itself is not changed, so the check is for the state alone: one that was
        // there when somebody signed can't be rewritten, while a new one may be added even to a
        // signed comment.
        require_changeable(annotation);
        annotation.replaceKey("/State", pdfobj::text_object(state));
        annotation.replaceKey("/Contents", pdfobj::text_object(state));
        set_modified(annotation);
    }

    void apply(const DeleteComment& deletion) {
        QPDFObjectHandle target = find_changeable(deletion.annot_index);
        std::multimap<pdfobj::ObjectId, QPDFObjectHandle> answers;
        for (const auto& [position, annotation] : pdfobj::page_annot_refs(page_)) {
            if (!is_markup(annotation) && !is_popup(annotation)) continue;
            QPDFObjectHandle above = entry_of(annotation, "/IRT");
            if (!above.isIndirect()) above = entry_of(annotation, "/Parent");
            if (above.isIndirect()) answers.emplace(id_of(above), annotation);
        }
        // Doubles as the record of what has been visited, so replies that form a ring can't keep
        // the walk going. With note 10, reply 11 to it, reply 12 to 11 and popup 13 of 10, it
        // grows from {10} to {10, 11, 12, 13}.
        pdfobj::ObjectSet removed{id_of(target)};
        std::vector<QPDFObjectHandle> left{target};
        while (!left.empty()) {
            QPDFObjectHandle annotation = left.back();
            left.pop_back();
            const auto [begin, end] = answers.equal_range(id_of(annotation));
            for (auto answer = begin; answer != end; ++answer) {
                if (removed.insert(id_of(answer->second)).second) left.push_back(answer->second);
            }
            // A popup need not name its /Parent, so it is also looked up from the annotation's
            // side.
            QPDFObjectHandle popup = popup_of(annotation);
            if (!popup.isNull()) removed.insert(id_of(popup));
        }
        pdfobj::remove_annots_from_page(page_, removed);
        pdfobj::erase_objects(document_, removed);
    }

    void apply(const MoveComment& move) {
        QPDFObjectHandle target = find_changeable(move.annot_index);
        const std::optional<Rect> stored = pdfobj::read_rect(target.getKey("/Rect"));
        if (!stored) throw AppError(AppError::InvalidPdf);
        // Files may store the corners in any order; the shift below needs the same corner of both
        // rectangles.
        const Rect old = stored->normalised();
        // Only x and y are replaced, so the size as displayed stays. Going through the frame makes
        // the move follow what the user sees, also on a rotated page.
        NormRect place = pdfobj::pdf_rect_to_norm(frame_, old);
        place.x = in_page(move.x);
        place.y = in_page(move.y);
        const Rect rect = pdfobj::norm_rect_to_pdf(frame_, place);
        target.replaceKey("/Rect", pdfobj::rect_array_object(rect));
        // Points are stored in page coordinates and must shift as /Rect does: from left 100,
        // bottom 500 to 130, 480 the offset is 30, -20. The appearance needs no redrawing, as
        // viewers fit it into /Rect.
        pdfobj::move_points(target, {rect.left - old.left, rect.bottom - old.bottom});
        set_modified(target);
        QPDFObjectHandle popup = popup_of(target);
        if (!popup.isNull()) popup.replaceKey("/Rect", popup_rect(rect));
    }

  private:
    // It is an object of its own from now on, whatever it was in the file.
    QPDFObjectHandle find(std::uint64_t position) {
        QPDFObjectHandle list = entry_of(page_, "/Annots");
        const int count = list.isArray() ? list.getArrayNItems() : 0;
        if (position >= static_cast<std::uint64_t>(count)) throw AppError(comment_gone);
        const int index = static_cast<int>(position);
        QPDFObjectHandle annotation = list.getArrayItem(index);
        if (!is_markup(annotation)) throw AppError(comment_gone);
        if (!annotation.isIndirect()) {
            // Making it an object of its own would rewrite its entry in /Annots, which the signed
            // page already has.
            if (was_signed_) throw AppError(AppError::SignedDocumentReadOnly);
            // Replies name their target by reference, and the checks and the deletion go by object
            // id, so a direct dictionary can't stay one.
            annotation = new_object(annotation);
            list.setArrayItem(index, annotation);
        }
        return annotation;
    }

    // A yellow sheet, through which signed words can be read.
    QPDFObjectHandle new_note_form() const {
        // The rectangle starts at 0.5 and is 19 by 17; with half of the 1 point line outside it on
        // each side, the sheet fills the 20 by 18 form exactly. Multiply can only darken what lies
        // beneath.
        const std::string content =
            "/GS0 gs " + pdfobj::drawn_color(yellow, "rg") + "0.6 0.4 0 RG 1 w 0.5 0.5 19 17 re B";
        return pdfobj::new_form_xobject(
            document_, pdfobj::opacity_ext_gstate_resources(1, "Multiply"), content, 20, 18);
    }

    QPDFObjectHandle find_changeable(std::uint64_t position) {
        QPDFObjectHandle annotation = find(position);
        require_changeable(annotation);
        return annotation;
    }

    // An object id that the signed revision already knows belongs to something that was signed.
    // What was added later is unknown there and may change.
    void require_changeable(QPDFObjectHandle annotation) const {
        if (was_signed_ && !was_signed_->object(id_of(annotation)).isNull())
            throw AppError(AppError::SignedDocumentReadOnly);
    }

    QPDFObjectHandle new_object(QPDFObjectHandle value) {
        return document_.qpdf().makeIndirectObject(value);
    }

    QPDFObjectHandle new_comment(const std::string& text, const std::string& author) {
        return new_object(pdfobj::new_markup_annotation_dict(text, author));
    }

    // It has the place of what it answers, where other programs would paint one more icon if it had
    // no appearance.
    QPDFObjectHandle add_answer(QPDFObjectHandle target, const std::string& text,
                                const std::string& author) {
        QPDFObjectHandle answer = new_comment(text, author);
        QPDFObjectHandle rect = target.getKey("/Rect");
        answer.replaceKey("/Rect", rect.isIndirect() ? rect : rect.shallowCopy());
        // Over signed words there may be nothing, not even an empty look: it is read with what it
        // answers.
        constexpr long long as_notes_but_hidden = 30;
        // The sum of the PDF flags hidden 2, print 4, no zoom 8 and no rotate 16.
        if (was_signed_) answer.replaceKey("/F", QPDFObjectHandle::newInteger(as_notes_but_hidden));
        answer.replaceKey("/IRT", target);
        pdfobj::set_appearance(answer, pdfobj::new_form_xobject(
                                           document_, QPDFObjectHandle::newDictionary(), "", 1, 1));
        pdfobj::append_page_annots(page_, answer);
        return answer;
    }

    // Null when this author has given the comment no state yet.
    QPDFObjectHandle state_by(const std::string& author, QPDFObjectHandle target) {
        for (const auto& [position, annotation] : pdfobj::page_annot_refs(page_)) {
            // The first match in the page's order is taken. A state without an author matches
            // nobody, not even an empty name.
            if (is_review_state(annotation) &&
                id_of(entry_of(annotation, "/IRT")) == id_of(target) &&
                pdf_object_text(entry_of(annotation, "/T")) == author) {
                return annotation;
            }
        }
        return QPDFObjectHandle::newNull();
    }

    // Null also for what only claims to be one.
    static QPDFObjectHandle popup_of(QPDFObjectHandle annotation) {
        QPDFObjectHandle popup = entry_of(annotation, "/Popup");
        return is_popup(popup) ? popup : QPDFObjectHandle::newNull();
    }

    static void set_modified(QPDFObjectHandle annotation) {
        annotation.replaceKey("/M", QPDFObjectHandle::newString(pdfobj::pdf_date_now()));
    }

    static QPDFObjectHandle color_object() {
        return pdfobj::number_array({yellow.begin(), yellow.end()});
    }

    const pdfobj::Document& document_;
    const pdfobj::Document* was_signed_;
    QPDFObjectHandle page_;
    pdfobj::PageFrame frame_;
};

void check_words(const CommentMutation& mutation) {
    std::visit(
        [](const auto& change) {
            // Found by member, so a new kind of mutation with `text` or `quads` is checked without
            // being named here. A highlight has both and needs both; a status, a move and a
            // deletion have neither and pass.
            if constexpr (requires { change.text; }) {
                if (is_all_white_space(change.text)) {
                    throw AppError("Comment text can't be empty.");
                }
            }
            if constexpr (requires { change.quads; }) {
                if (change.quads.empty()) throw AppError("Nothing to highlight.");
            }
        },
        mutation);
}

// What is new on the pages of a signed document is seen there, though nobody has signed it.
void show_new(pdf::EngineDocument& document, const pdfobj::Document& objects,
              const std::set<std::size_t>& pages, const pdfobj::Document& was_signed) {
    std::vector<pdf::PagePlace> places;
    for (const std::size_t index : pages) {
        QPDFObjectHandle page = pdfobj::page_at(objects, index);
        // Measured against the visible page, whereas mutations and CommentItem use the media box.
        const auto frame = pdfobj::displayed_visible_frame(page);
        for (const auto& [position, annotation] : pdfobj::page_annot_refs(page)) {
            const auto rect = pdfobj::read_rect(entry_of(annotation, "/Rect"));
            if (!rect || !is_markup(annotation) || !was_signed.object(id_of(annotation)).isNull())
                continue;
            places.push_back({index, pdfobj::pdf_rect_to_norm(frame, rect->normalised())});
        }
    }
    pdf::show_added(document, pdf::Added::Comments, std::move(places));
}

struct CommentedPages {
    std::set<std::size_t> indexes;
};

// Where comments stood when somebody last looked at all pages, and every page that has changed
// since. `objects` are those of the document as it stands in the engine.
std::set<std::size_t> commented_pages(pdf::EngineDocument& document,
                                      const pdfobj::Document& objects) {
    // `known` is empty at the first call, which looks at all pages. Later calls add the changed
    // ones: from {0, 4} and a change on page 7 comes {0, 4, 7}. Pages are not taken out again,
    // which costs a needless look but loses no comment.
    const auto [known, changed] = document.kept<CommentedPages>();
    CommentedPages pages = known ? *known : CommentedPages{find_commented_pages(objects)};
    for (std::size_t page = 0; known && page < document.known_pages()->size(); ++page) {
        const pdfobj::ObjectId& id = (*document.known_pages())[page];
        // The search relies on changed.all being sorted.
        if (std::ranges::binary_search(changed.all, id)) pages.indexes.insert(page);
    }
    document.keep(std::make_shared<const CommentedPages>(pages));
    return pages.indexes;
}

}  // namespace

std::vector<CommentThread> list_comments(pdf::EngineDocument& document) {
    const pdfobj::Document objects = pdf::read_objects(document, read_failure);
    return list_threads(objects, Wanted::Comments, commented_pages(document, objects));
}

std::vector<CommentThread> list_markup(pdf::EngineDocument& document) {
    // Unlike list_comments(), this also brings lines, and visible drawings that have neither words
    // nor answers.
    const pdfobj::Document objects = pdf::read_objects(document, read_failure);
    return list_threads(objects, Wanted::AllMarkup, commented_pages(document, objects));
}

std::vector<CommentThread> list_signed_markup(const pdf::EngineDocument& document,
                                              std::uint64_t length) {
    pdfobj::Document::Options options{.length = length, .is_only_read = true};
    if (document.protection()) options.password = document.protection()->key();
    try {
        const auto objects = pdfobj::Document::open(document.file(), options);
        // Searched afresh, because the kept set describes the document as it stands now and not as
        // it was at this length.
        return list_threads(objects, Wanted::AllMarkup, find_commented_pages(objects));
    } catch (const pdfobj::PdfError&) {
        throw AppError(read_failure);
    }
}

std::vector<CommentThread> mutate_comments(pdf::EngineDocument& document,
                                           const CommentMutation& mutation) {
    check_words(mutation);  // before a large document is read
    std::optional<pdfobj::Document> was_signed;
    if (document.has_signatures()) was_signed.emplace(last_signed(document));
    const pdfobj::Document changed = pdf::amend_objects(
        document, "Could not serialize the document.",
        [&](const pdfobj::Document& objects, const pdfobj::Document& before) {
            // The result is dropped; the call is made for the set it keeps. It takes the objects
            // as they were before, so that the call after the change has only altered pages to
            // add.
            commented_pages(document, before);  // from then on only changed pages count
            const auto apply = [&](const auto& change) {
                CommentChange(objects, change.page, was_signed ? &*was_signed : nullptr)
                    .apply(change);
            };
            std::visit(apply, mutation);
        });
    const std::set<std::size_t> pages = commented_pages(document, changed);
    if (was_signed) show_new(document, changed, pages, *was_signed);
    return list_threads(changed, Wanted::Comments, pages);
}

}  // namespace orvan::annotate
