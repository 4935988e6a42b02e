/*
 * Turns a verification report into JSON for programs or into indented lines for people, and boils
 * it down to a single yes or no for the exit status. Both forms go through the signatures in the
 * report's order. They differ where something is missing: JSON keeps the key for a time-stamp or
 * revocation and writes null, while the text leaves the line out.
 */
#include "report.h"

#include <algorithm>

#include "base/json_writer.h"
#include "base/unicode.h"

namespace morvel_verify {

using morvel::SignatureVerification;

namespace {

void write(orvan::JsonWriter& json, const SignatureVerification& signature) {
    json.begin_object().key("field_name").value(signature.field_name).key("byte_range");
    json.list(signature.byte_range);
    json.key("subfilter").value(signature.subfilter);
    json.key("reason").value(signature.reason);
    json.key("signer_subject").value(signature.signer_subject);
    json.key("status").value(display_text(signature.status));
    json.key("summary").value(signature.summary);
    json.key("covers_whole_file").value(signature.covers_whole_file);
    json.key("modified_after_signing").value(signature.modified_after_signing);
    json.key("trusted").value(signature.trusted);
    json.key("signing_time_text").value(signature.signing_time_text);
    json.key("timestamp_time");
    // The text can be there although the time is not set. JSON then says null, whereas text_report
    // shows the text and marks it as not verified.
    signature.timestamp_time ? json.value(signature.timestamp_time_text) : json.null();
    json.key("revocation");
    signature.revocation ? json.value(display_text(*signature.revocation)) : json.null();
    json.end_object();
}

// Without a value there is no line; an empty string still gets one. Values may come from the
// signed file, so they pass through seen_text before they are shown.
void add_line(std::string& text, const char* label, const std::optional<std::string>& value) {
    if (value) text += "  " + std::string(label) + ": " + orvan::seen_text(*value) + "\n";
}

// The first test that holds decides. If the later changes could not be determined, the answer is
// "not known", whatever modified_after_signing says.
std::string later_changes(const SignatureVerification& signature) {
    if (signature.covers_whole_file) return "none, the signature covers the whole file";
    if (signature.suspicious_later_changes == morvel::Answer::NotDetermined) return "not known";
    if (signature.modified_after_signing) return "THE DOCUMENT WAS CHANGED AFTER SIGNING";
    return "only such as a signed document allows";
}

}  // namespace

std::string json_report(const morvel::VerificationReport& report) {
    orvan::JsonWriter json;
    json.begin_object().key("signatures").list(report.signatures, write).end_object();
    return json.text();
}

// The key "error" stands in place of "signatures", so a reader can tell from the key which of the
// two it got.
std::string json_error(const std::string& text) {
    orvan::JsonWriter json;
    json.begin_object().key("error").value(text).end_object();
    return json.text();
}

// One signature that fails is enough for false. An empty list gives true, as there is nothing to
// fail.
bool are_all_intact(const morvel::VerificationReport& report) {
    return std::ranges::all_of(report.signatures, [](const SignatureVerification& signature) {
        const bool is_sound = signature.status == morvel::SignatureStatus::Valid ||
                              signature.status == morvel::SignatureStatus::ValidUntrusted;
        // Both parts are needed: a signature with the status Valid still fails here if the
        // document was modified after signing.
        return is_sound && !signature.modified_after_signing;
    });
}

std::string text_report(const morvel::VerificationReport& report) {
    std::string text;
    for (const SignatureVerification& signature : report.signatures) {
        text += orvan::seen_text(signature.field_name) + ": " +
                std::string(display_text(signature.status)) + "\n";
        add_line(text, "signer", signature.signer_subject);
        add_line(text, "kind", signature.subfilter);
        add_line(text, "reason", signature.reason);
        add_line(text, "stated time", signature.signing_time_text);
        // Only the label tells whether the time was verified; the text is the same field in both
        // cases.
        add_line(text, signature.timestamp_time ? "time-stamp" : "time-stamp, not verified",
                 signature.timestamp_time_text);
        if (signature.revocation) {
            add_line(text, "revocation", display_text(*signature.revocation));
        }
        add_line(text, "later changes", later_changes(signature));
        // Each finding has its own line under the same label, and the empty line after them closes
        // the signature's block.
        for (const std::string& finding : signature.findings)
            add_line(text, "finding", finding);
        text += "\n";
    }
    return text + report.summary + "\n";
}

}  // namespace morvel_verify
