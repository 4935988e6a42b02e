/*
 * Signs a PDF held in memory and hands back the signed bytes with a record of what was done. The
 * request becomes a signer configuration first, because later steps need the field name that is
 * settled there. The older signatures are judged next, and only then are the issuer chain and the
 * time-stamp server chosen and the signature made. Long-term data is added to the signed file
 * afterwards, from the evidence of a preflight or else online where it is wanted. The finished
 * file goes through a last check before the outcome is returned.
 */
#include "base/app_error.h"
#include "base/uuid.h"
#include "cert/signer_kind.h"
#include "ltv/validation_data.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/issuer_chain.h"
#include "morvel/signer/chain_override_signer.h"
#include "morvel/signer/sign_document.h"
#include "morvel/tsp/tsa_client.h"
#include "output_check.h"
#include "page_geometry.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"
#include "sign_pdf.h"
#include "signable.h"
#include "signature_appearance.h"
#include "trust/timestamp_server.h"

namespace orvan::sign {

namespace {

using portal_signing::AprLockMode;
using portal_signing::PreparedEvidence;
using portal_signing::SigningProfile;

// Puts the failed stage in front of an AppError's text. A step that succeeds hands its value
// through, and errors of other types pass unchanged.
template <typename Step>
auto with_context(const char* context, Step step) {
    try {
        return step();
    } catch (const AppError& error) {
        throw AppError(std::string(context) + error.what());
    }
}

bool is_empty_signature_field(QPDFObjectHandle widget) {
    // A widget apart from its field would have to be changed as well.
    const bool is_field = pdfobj::is_widget(widget) && widget.hasKey("/T");
    // A field may take entries such as /FT from its parent, so a look into the widget's own
    // dictionary alone would overlook them.
    const auto attribute = [&](const char* key) {
        return pdfobj::inherited_field_attribute(widget, key);
    };
    // /V holds the signature itself, so a field that has one is already signed.
    return is_field && attribute("/FT").isNameAndEquals("/Sig") && attribute("/V").isNull() &&
           attribute("/Lock").isNull() && attribute("/SV").isNull();
}

// Boxes are rounded on their way from the window.
bool holds(const Rect& one, const Rect& other) {
    // Slack on each side: a box from 10 to 100 still counts as lying in a field from 12 to 98.
    constexpr double points = 2;
    return one.left - points <= other.left && one.bottom - points <= other.bottom &&
           other.right <= one.right + points && other.top <= one.top + points;
}

// The widget where the document asks to be signed, if the signature's box was laid into it. One
// that wants more than a signature is left alone: it can lock fields or allow only some
// certificates. With `fills_it` the box has to take all of it.
std::optional<QPDFObjectHandle> find_asked_field(const pdfobj::Document& document, std::size_t page,
                                                 const morvel::RectPlacement& box, bool fills_it) {
    const Rect place{box.x1, box.y1, box.x2, box.y2};
    for (const auto& [position, widget] :
         pdfobj::page_annot_refs(pdfobj::page_at(document, page))) {
        const auto rect = pdfobj::read_rect(QPDFObjectHandle(widget).getKey("/Rect"));
        // A widget without a full name is passed over, because place_signature() takes that name
        // with value() and relies on its being there.
        if (!rect || !is_empty_signature_field(widget) || !pdfobj::qualified_field_name(widget))
            continue;
        // A /Rect may name any two opposite corners, while holds() counts on left before right and
        // bottom below top.
        const Rect field = rect->normalised();
        // Where each holds the other, no side differs by more than 2 points. The first match in
        // the page's order of annotations wins.
        if (holds(field, place) && (!fills_it || holds(place, field))) return widget;
    }
    return std::nullopt;
}

// Settles the page, the box and the drawing. Needs request.rect to be set, which make_config()
// tests before the call.
void place_signature(const SignRequest& request, const SharedBytes& file,
                     morvel::SignerConfig& config) {
    const pdfobj::Document document = pdfobj::Document::open(file);
    const std::vector<pdfobj::PageFrame> pages = with_context(
        "Invalid signature page geometry: ", [&] { return collect_page_frames(document); });
    // Pages count from 0, so a document of 3 pages takes 0 to 2.
    if (request.rect->page >= pages.size()) throw AppError("The signature page is out of range.");
    const pdfobj::PageFrame& page = pages[request.rect->page];
    config.page_index = static_cast<std::uint32_t>(request.rect->page);
    const morvel::RectPlacement box = with_context("Invalid signature placement: ", [&] {
        return normalize_signature_rect(page, request.rect->area);
    });
    // Portals expect the field itself where it was prepared.
    const bool fills_field = request.profile != SigningProfile::Standard;
    // The id and the name have to belong to the same field, so they change together. Without a
    // match, the new name from make_config() stays.
    if (const auto asked = find_asked_field(document, request.rect->page, box, fills_field)) {
        config.asked_field = pdfobj::id_of(*asked);
        config.field_name = pdfobj::qualified_field_name(*asked).value();
    }
    config.appearance = {
        std::make_shared<SignatureAppearance>(
            card_texts_now(request.signer_name, request.reason, request.location, request.language),
            page.quarter_turns),
        box};
}

morvel::SignerConfig make_config(const SignRequest& request, const SharedBytes& document) {
    morvel::SignerConfig config;
    // The random part keeps the name apart from those of earlier signatures. place_signature() may
    // replace it by the name of a prepared field, so it has to run after this line.
    config.field_name = "OrvanPDF-" + random_uuid().substr(0, 8);
    config.reason = request.reason;
    config.location = request.location;
    config.contact_info = request.contact_info;
    config.stated_time = morvel::current_time();
    config.content_size = 65536;
    // Both conditions count: Final under another profile does not lock the field.
    config.lock_field =
        request.profile == SigningProfile::Apr && request.apr_lock == AprLockMode::Final;
    if (request.visible && request.rect) place_signature(request, document, config);
    return config;
}

// With evidence, the server is the one settled in the preflight, and request.tsa_url is not looked
// at. No value means that sign() adds no time-stamp.
std::optional<morvel::TsaClient> choose_timestamp_server(const SignRequest& request,
                                                         const morvel::Signer& signer,
                                                         const PreparedEvidence* evidence) {
    if (!request.timestamp) return std::nullopt;
    if (evidence != nullptr) {
        if (!evidence->timestamp_server) return std::nullopt;
        return trust::strict_tsa_client(evidence->timestamp_server->url);
    }
    const auto url = trust::resolve_tsa_url(signer.certificate_der(), request.tsa_url);
    if (!url) return std::nullopt;
    return morvel::TsaClient{.url = *url, .timeout = std::chrono::seconds(20)};
}

// Checks in later years need the issuers, too: a signer that has only its own certificate gets them
// from the network, where they can be had.
std::vector<Bytes> choose_chain(const SignRequest& request, const morvel::Signer& signer,
                                const PreparedEvidence* evidence) {
    if (evidence != nullptr) return evidence->certificate_path;
    const std::vector<Bytes>& own = signer.certificate_chain_der();
    // A chain of two or more already has an issuer in it. Where no long-term data is wanted, the
    // signer's own chain is used as it is, however short.
    if (!request.embed_ltv || own.size() > 1) return own;
    std::vector<Bytes> chain;
    const auto certificate = morvel::Certificate::parse(signer.certificate_der());
    for (const morvel::Certificate& found : morvel::fetch_issuer_chain({}, certificate))
        chain.push_back(found.der());
    return chain;
}

// Finds the kind of AppError for a failed signing. Trouble with a time-stamp shows in the type of
// the error itself, a refusal by the device only in the exception nested inside it.
AppError::Kind remedy_for(const morvel::MorvelError& error) {
    if (const auto* timestamp = dynamic_cast<const morvel::TspError*>(&error)) {
        return timestamp->kind() == morvel::TspError::Kind::OutdatedServer
                   ? AppError::TimestampWorthless
                   : AppError::TimestampFailed;
    }
    try {
        // Throws the nested exception, if there is one, so that its type can be told by the
        // handlers below. With none it does nothing, and the answer is Msg.
        std::rethrow_if_nested(error);
    } catch (const cert::DeviceRefusal& refusal) {
        return refusal.remedy();
    } catch (const morvel::CryptoError&) {
        // Of a key that no device holds.
    }
    return AppError::Msg;
}

// The configuration is taken by value, since the time-stamp provider is added to this copy alone.
SharedBytes sign(const SharedBytes& file, const morvel::Signer& signer,
                 const std::optional<morvel::TsaClient>& server, morvel::SignerConfig config) {
    try {
        // Declared outside the if, because the object behind the provider has to last through
        // sign_document() and is asked for its result afterwards.
        std::optional<morvel::SignatureTimestamp> timestamp;
        if (server) config.timestamp_provider = timestamp.emplace(*server).provider();
        SharedBytes signed_file = share(morvel::sign_document(file, signer, config));
        // Whoever asked for a time-stamp relies on it.
        if (timestamp) timestamp->require_success();
        return signed_file;
    } catch (const morvel::MorvelError& error) {
        throw AppError("Signing failed: " + error.display(), remedy_for(error));
    }
}

}  // namespace

SigningOutcome sign_pdf_bytes(const SignRequest& request, const morvel::Signer& signer,
                              const SharedBytes& document,
                              const portal_signing::PreparedSigningOperation* prepared,
                              const morvel::ComparerOf& comparer,
                              const trust::TrustListSnapshot* trust_list) {
    if (request.profile == SigningProfile::Ceop && request.rect && request.rect->page != 0) {
        throw AppError("CEOP signatures must be placed on the first page.");
    }
    SigningOutcome outcome;
    outcome.profile = request.profile;
    outcome.apr_lock = request.apr_lock;
    if (prepared != nullptr) outcome.readiness = prepared->report;
    const morvel::SignerConfig config = make_config(request, document);
    outcome.field_name = config.field_name;
    // Comes before the chain, the server and the key are used, so that a document which takes no
    // signature is refused without them.
    require_signable({.bytes = document, .comparer = comparer}, outcome.field_name);

    // A preflight may come without evidence. Chain, server and long-term data are then chosen as
    // if there were no preflight, though its report still goes into the outcome.
    const PreparedEvidence* evidence =
        prepared != nullptr && prepared->evidence ? &*prepared->evidence : nullptr;
    const std::vector<Bytes> chain = choose_chain(request, signer, evidence);
    outcome.file = sign(document, morvel::ChainOverrideSigner(signer, chain),
                        choose_timestamp_server(request, signer, evidence), config);
    if (evidence != nullptr) {
        outcome.file = embed_prepared_ltv(outcome.file, outcome.field_name, *prepared);
        // The last check has to judge by the trusted list of the preflight, so that one takes the
        // place of the caller's.
        trust_list = prepared->trust_list.get();
    } else if (request.embed_ltv) {
        outcome.file = embed_online_ltv(outcome.file, outcome.field_name, chain, trust_list);
    }
    // Runs after the long-term data was added, so that it sees the file as the caller gets it.
    validate_signed_output(request, prepared, comparer, trust_list, outcome);
    return outcome;
}

}  // namespace orvan::sign
