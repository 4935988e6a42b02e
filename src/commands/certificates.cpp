/*
 * Answers commands that look for certificates in a file, in the system or on a card. Loading one
 * hands state.certs to the loader and answers with the certificate's details; the listing commands
 * do not touch state.certs. The ids that a listing writes are the ones the matching load command
 * takes.
 */
#include <algorithm>

#include "base/file.h"
#include "card/card_certificates.h"
#include "card/scan_report.h"
#include "cert/certificate_file.h"
#include "cert/system_certificates.h"
#include "command.h"

namespace orvan::commands {

namespace {

// A path that cannot be read is reported as a bad certificate, so the user does not get a separate
// file error.
Bytes read_certificate_file(const std::string& path) {
    try {
        return read_file(path);
    } catch (const FileError&) {
        throw AppError(AppError::BadCertificate);
    }
}

// Without a modulePath the card functions get an empty string.
std::string module_path(const Arguments& arguments) {
    return arguments.optional_text("modulePath").value_or("");
}

}  // namespace

Answer load_certificate(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const morvel::SecretText password = arguments.take("password", take_secret);
    // The file is read only after both arguments have been accepted.
    return written_answer(
        cert::write_certificate_info,
        cert::load_certificate_file(state.certs, read_certificate_file(path), password));
}

Answer unload_certificate(AppState& state, const Arguments& arguments) {
    state.certs.remove(arguments.text("certificateId"));
    return null_answer();
}

Answer list_system_certificates(AppState&, const Arguments&) {
    const auto write = [](JsonWriter& json, const cert::SystemCertificate& certificate) {
        json.object({{"certificateId", certificate.details.id},
                     {"details", certificate.details, cert::write_certificate_info},
                     {"isAvailable", certificate.is_available}});
    };
    return list_answer(cert::list_system_certificates(), write);
}

Answer check_system_certificate_availability(AppState&, const Arguments& arguments) {
    const std::vector<std::string> ids = arguments.texts("certificateIds");
    // Listed once, before the ids are gone through, so that one state of the system answers for
    // them all.
    const std::vector<cert::SystemCertificate> present = cert::list_system_certificates();
    return list_answer(ids, [&](JsonWriter& json, const std::string& id) {
        // An id that is not listed and one that is listed but not available both give false. With
        // A available and B unknown, the ids A, B, A give true, false, true.
        const bool is_available = std::ranges::any_of(present, [&](const auto& certificate) {
            return certificate.details.id == id && certificate.is_available;
        });
        json.object({{"certificateId", id}, {"isAvailable", is_available}});
    });
}

Answer load_system_certificate(AppState& state, const Arguments& arguments) {
    return written_answer(
        cert::write_certificate_info,
        cert::load_system_certificate(state.certs, arguments.text("certificateId")));
}

Answer list_card_certificates(AppState& state, const Arguments& arguments) {
    const auto write = [](JsonWriter& json, const card::CardCertificate& certificate) {
        json.object({{"slotId", certificate.slot_id},
                     {"certId", certificate.details.id},
                     {"tokenLabel", certificate.token_label},
                     {"details", certificate.details, cert::write_certificate_info}});
    };
    return list_answer(card::list_card_certificates(state.card_modules, module_path(arguments)),
                       write);
}

// slotId and certId together name the certificate, as list_card_certificates writes them.
Answer load_card_certificate(AppState& state, const Arguments& arguments) {
    return written_answer(
        cert::write_certificate_info,
        card::load_card_certificate(state.card_modules, state.certs, module_path(arguments),
                                    arguments.unsigned_number("slotId"), arguments.text("certId")));
}

Answer card_scan_report(AppState& state, const Arguments& arguments) {
    return value_answer(card::card_scan_report(state.card_modules, module_path(arguments),
                                               arguments.text("language")));
}

}  // namespace orvan::commands
