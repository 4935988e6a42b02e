/*
 * Signs in two passes, because a signature cannot cover its own bytes. First an incremental update
 * is written with a gap of fixed size for the signature; then everything around the gap is hashed,
 * and the signature goes into it as hex digits. Nothing may change its length or place after the
 * first pass, or the stated byte range would no longer fit. SignatureUpdate hands out object
 * numbers, builds the objects that refer to each other and collects them for writing. Errors of
 * the PDF libraries become CoreError on the way out.
 */
#include "sign_document.h"

#include <algorithm>
#include <qpdf/QPDFExc.hh>

#include "../appearance/appearance_objects.h"
#include "../cms/signed_data.h"
#include "../core/errors.h"
#include "../inspect/signature_inventory.h"
#include "form_registration.h"
#include "pdfobj/incremental_update.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reference_scan.h"
#include "signature_field.h"

namespace morvel {

namespace {

using orvan::pdfobj::Dictionary;
using orvan::pdfobj::Document;
using orvan::pdfobj::IncrementalUpdate;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::PdfError;
using orvan::pdfobj::SignedUpdate;
using orvan::pdfobj::Value;

// Bytes set aside for a time-stamp token, on top of the configured size.
constexpr std::size_t timestamp_size = 8192;

// A registry that is not enforced allows everything. Otherwise both algorithms must be listed, and
// the signature algorithm is reported first if neither is.
void check_algorithms(const AlgorithmRegistry& registry, const Signer& signer) {
    if (!registry.enforce) return;
    const auto check = [](const char* kind, const auto& allowed, auto algorithm) {
        if (std::ranges::find(allowed, algorithm) != allowed.end()) return;
        throw AlgorithmNotAllowed(std::string(kind) + " algorithm " +
                                  std::string(display_text(algorithm)) +
                                  " is not allowed by the algorithm registry");
    };
    check("signature", registry.allowed_signatures, signer.signature_algorithm());
    check("digest", registry.allowed_digests, signer.digest_algorithm());
}

// Encryption shows in two ways: the document opens and says so, or it does not open and the raw
// bytes are asked. Both end in the same message, so that an encrypted file is not reported as a
// broken one.
Document open_document(const orvan::SharedBytes& file) {
    const auto refuse_encrypted = [] {
        return CoreError::invalid_structure("encrypted documents cannot be signed");
    };
    try {
        Document document = Document::open(file);
        if (document.encrypted()) throw refuse_encrypted();
        return document;
    } catch (const PdfError& error) {
        if (orvan::pdfobj::is_encrypted(file)) throw refuse_encrypted();
        throw CoreError::object_library(error.what());
    }
}

// Builds the objects of one signature and keeps them in the order in which they are written.
class SignatureUpdate {
  public:
    // Numbers go on from the highest in the file: after 12 the first new object is 13. The
    // document and the configuration are held by reference and must outlive this object.
    SignatureUpdate(const Document& document, const SignerConfig& config)
        : document_(document), config_(config), last_number_(document.highest_number()) {}

    SignedUpdate write(std::size_t reserved_size);

  private:
    ObjectId new_id() { return {++last_number_, 0}; }
    void push(ObjectId id, Value object) { update_.push_pending_object(id, std::move(object)); }
    Dictionary field_at(ObjectId id) const;
    void take_dead_references();
    std::array<float, 4> add_appearance(AppearanceObjects& objects);

    const Document& document_;
    const SignerConfig& config_;
    std::uint32_t last_number_;
    IncrementalUpdate update_;
};

// Answers a copy, which the caller may change; the document keeps its own.
Dictionary SignatureUpdate::field_at(ObjectId id) const {
    const Value value = orvan::pdfobj::from_qpdf(document_.object(id));
    const Dictionary* const field = value.as<Dictionary>();
    if (field == nullptr) throw CoreError::acro_form("the field to sign is not a dictionary");
    return *field;
}

// Other programs give the numbers of missing objects to new ones, such as the font of the next
// signature. It would then be what the document refers to: its outline, or a page. Only who signs
// first can prevent that.
void SignatureUpdate::take_dead_references() {
    if (has_signatures(document_)) return;
    for (const std::uint64_t number : orvan::pdfobj::find_dead_references(document_)) {
        // Higher numbers are left out: new_id() gives those to new objects, and a null object
        // could end up with the same one. The test also makes the cast lossless.
        if (number <= document_.highest_number())
            push({static_cast<std::uint32_t>(number), 0}, nullptr);
    }
}

// Answers the widget's rectangle.
std::array<float, 4> SignatureUpdate::add_appearance(AppearanceObjects& objects) {
    // Reads no further than the page that is wanted. The index is widened before 1 is added, as
    // the largest 32-bit index would otherwise wrap to 0 pages.
    const std::vector<QPDFObjectHandle> pages =
        orvan::pdfobj::read_pages(document_, std::size_t{config_.page_index} + 1);
    if (config_.page_index >= pages.size()) {
        // People count pages from 1, so index 4 is reported as page 5.
        throw CoreError::invalid_structure(
            "Page " + std::to_string(std::uint64_t{config_.page_index} + 1) + " not found");
    }
    const QPDFObjectHandle page = pages[config_.page_index];
    const orvan::Rect box = orvan::pdfobj::media_box(page);
    const auto height = static_cast<float>(box.height());

    std::string date = display_text(config_.shown_time);  // 2026-03-01T09:05:00Z
    // Gives "2026-03-01 09:05:00 UTC". The first replacement keeps the length, so the Z is still
    // at 19 for the second.
    date.replace(10, 1, " ").replace(19, 1, " UTC");
    const AppearanceDetails details{std::nullopt, config_.reason, config_.location, date,
                                    config_.contact_info};
    const Placement& placement = config_.appearance->placement;
    std::array<float, 4> rect = placement_to_rect(placement, height);
    if (std::holds_alternative<BoxPlacement>(placement)) {  // counted from the page's own corner
        // The rectangle is left, bottom, right, top, so even places move sideways and odd ones up.
        // With a page corner at (10, 20), {50, 50, 150, 100} becomes {60, 70, 160, 120}.
        for (std::size_t i = 0; i < 4; ++i) {
            rect[i] += static_cast<float>(i % 2 == 0 ? box.left : box.bottom);
        }
    }
    Appearance look = build_visible_appearance(*config_.appearance, details,
                                               {height, orvan::pdfobj::quarter_turns(page)});
    if (config_.asked_field) {  // which can be larger: viewers fit the look into it
        const auto field =
            orvan::pdfobj::read_rect(document_.object(*config_.asked_field).getKey("/Rect"));
        if (!field) throw CoreError::acro_form("the field to sign has no place");
        const auto [left, bottom, right, top] = field->normalised();
        // The look is drawn from the corner of `rect`, so the field's edges are expressed relative
        // to it. A field {100, 200, 300, 260} and a `rect` starting at (120, 210) give the box
        // {-20, -10, 180, 50}.
        look.bbox = {static_cast<float>(left) - rect[0], static_cast<float>(bottom) - rect[1],
                     static_cast<float>(right) - rect[0], static_cast<float>(top) - rect[1]};
    }
    // These objects get their numbers here and not from new_id(), so the counter has to be moved
    // past them. If it stands at 15 and there are three, the next new object is 19.
    objects = make_appearance_objects(look, last_number_ + 1);
    last_number_ += static_cast<std::uint32_t>(objects.objects.size());
    return rect;
}

// Numbers are given out before the objects are built, because field, signature, page and form
// refer to each other. The catalog is a copy that the version check and the form registration may
// change, so it is pushed after both.
SignedUpdate SignatureUpdate::write(std::size_t reserved_size) {
    if (!document_.catalog().isIndirect()) {
        throw CoreError::invalid_structure("trailer missing /Root");
    }
    // Each byte of the signature takes two hex digits: 100 bytes need 200.
    update_ = new_incremental_update(document_, 2 * reserved_size);
    Dictionary catalog = *orvan::pdfobj::from_qpdf(document_.catalog()).as<Dictionary>();
    if (config_.lock_field) {
        require_field_lock_version(document_.qpdf().getPDFVersion(), catalog);
    }

    const ObjectId signature_id = new_id();
    const ObjectId lock_id = config_.lock_field ? new_id() : ObjectId();
    AppearanceObjects appearance;
    std::array<float, 4> rect{};
    if (config_.appearance) rect = add_appearance(appearance);
    const std::optional<ObjectId>& asked = config_.asked_field;
    // An existing field keeps its number. The new version then takes its place, and the references
    // to it from page and form still hold.
    const ObjectId field_id = asked ? *asked : new_id();

    std::optional<ChangedObject> page;
    // The widget of an existing field needs no new entry on a page.
    if (!asked) page = add_widget_to_page(document_, config_.page_index, field_id);
    // The last number is taken in any case, and remains unused if the form is already an object of
    // its own.
    ChangedObject form = register_signature_field(
        document_, catalog, asked ? std::nullopt : std::optional(field_id), new_id());
    // An existing field also keeps its own /Rect, so `rect` matters for new fields alone.
    Dictionary field = asked ? sign_field(field_at(*asked), signature_id)
                             : make_signature_field(config_, signature_id, rect);
    if (config_.lock_field) field.set("Lock", lock_id);
    if (config_.appearance) field.set("AP", Dictionary{{"N", appearance.form}});
    if (page) field.set("P", page->id);

    take_dead_references();
    update_.signature_id = signature_id;
    push(signature_id, make_signature_dictionary(config_, update_.root));
    push(field_id, std::move(field));
    if (config_.lock_field) push(lock_id, make_field_lock());
    for (auto& [id, object] : appearance.objects)
        push(id, std::move(object));
    push(update_.root, std::move(catalog));
    push(form.id, std::move(form.dictionary));
    if (page) push(page->id, std::move(page->dictionary));
    // Has to be last: the byte range depends on the length of all that was pushed.
    return patch_byte_range_and_contents(update_);
}

// open_document() stands outside the try block because it translates its errors itself. Damage
// gets its own error here, other PDF errors pass on their text.
SignedUpdate write_update(const orvan::SharedBytes& file, const SignerConfig& config,
                          std::size_t reserved_size) {
    const Document document = open_document(file);
    try {
        return SignatureUpdate(document, config).write(reserved_size);
    } catch (const PdfError& error) {
        if (error.kind() == PdfError::Kind::Damaged) throw CoreError::no_valid_xref();
        throw CoreError::invalid_structure(error.what());
    } catch (const QPDFExc& error) {  // objects are only read when they are asked for
        throw CoreError::object_library(error.what());
    }
}

}  // namespace

Bytes sign_document(const orvan::SharedBytes& file, const Signer& signer,
                    const SignerConfig& config) {
    // Comes first, so that a forbidden algorithm is refused before the file is opened, a key is
    // used or a time stamp is fetched.
    if (config.algorithm_registry) check_algorithms(*config.algorithm_registry, signer);
    const std::size_t reserved_size =
        config.content_size + (config.timestamp_provider ? timestamp_size : 0);
    SignedUpdate update = write_update(file, config, reserved_size);

    // All but the angle brackets of /Contents and what stands between them: what /ByteRange says.
    const std::size_t digits_start = update.contents_offset - file->size();
    const ByteView appended = update.appended;
    // `contents_offset` counts from the start of the whole file, `digits_start` from that of the
    // update. With a file of 1000 bytes, an offset of 1201 and 400 digits, the digits start at
    // 201: the brackets are at 200 and 601, so the update is hashed up to 199 and again from 602.
    const Bytes digest = compute_digest(signer.digest_algorithm(),
                                        {*file, appended.first(digits_start - 1),
                                         appended.subspan(digits_start + update.contents_len + 1)});
    const Bytes cms = build_cms_signed_data({signer, config.timestamp_provider, config.signing_time,
                                             config.unsigned_signing_time, config.pkcs7_detached},
                                            digest);
    // Must be checked before the digits are copied: a longer signature would run over the closing
    // bracket and the objects behind it.
    if (cms.size() > reserved_size) throw CoreError::signature_too_large(cms.size(), reserved_size);

    // The digits that are left over stay the zeros that they are.
    std::ranges::copy(orvan::hex_upper(cms),
                      update.appended.begin() + static_cast<std::ptrdiff_t>(digits_start));
    // The old bytes come first and unchanged, since the offsets in the update count from their
    // start.
    Bytes signed_file;
    signed_file.reserve(file->size() + update.appended.size());
    orvan::append(signed_file, *file);
    orvan::append(signed_file, update.appended);
    return signed_file;
}

}  // namespace morvel
