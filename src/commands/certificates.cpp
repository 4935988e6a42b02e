#include <algorithm>

#include "base/file.h"
#include "card/card_certificates.h"
#include "card/scan_report.h"
#include "cert/certificate_file.h"
#include "cert/system_certificates.h"
#include "command.h"

namespace orvan::commands {

namespace {

Bytes read_certificate_file(const std::string& path) {
    try {
        return read_file(path);
    } catch (const FileError&) {
        throw AppError(AppError::BadCertificate);
    }
}

std::string module_path(const Arguments& arguments) {
    return arguments.optional_text("modulePath").value_or("");
}

}  // namespace

Answer load_certificate(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const morvel::SecretText password = arguments.take("password", take_secret);
    return written_answer(
        cert::write_certificate_info,
        cert::load_certificate_file(state.certs, read_certificate_file(path), password));
}

Answer unload_certificate(AppState& state, const Arguments& arguments) {
    state.certs.remove(arguments.text("certificateId"));
    return null_answer();
}

Answer list_system_certificates(AppState&, const Arguments&) {
    JsonWriter json;
    json.begin_array();
    for (const cert::SystemCertificate& certificate : cert::list_system_certificates()) {
        json.begin_object();
        json.key("certificateId").value(certificate.details.id);
        json.key("details");
        cert::write_certificate_info(json, certificate.details);
        json.key("isAvailable").value(certificate.is_available);
        json.end_object();
    }
    return json_answer(json.end_array());
}

Answer check_system_certificate_availability(AppState&, const Arguments& arguments) {
    const std::vector<std::string> ids = arguments.texts("certificateIds");
    const std::vector<cert::SystemCertificate> present = cert::list_system_certificates();
    JsonWriter json;
    json.begin_array();
    for (const std::string& id : ids) {
        const bool is_available = std::ranges::any_of(present, [&](const auto& certificate) {
            return certificate.details.id == id && certificate.is_available;
        });
        json.begin_object();
        json.key("certificateId").value(id);
        json.key("isAvailable").value(is_available);
        json.end_object();
    }
    return json_answer(json.end_array());
}

Answer load_system_certificate(AppState& state, const Arguments& arguments) {
    return written_answer(
        cert::write_certificate_info,
        cert::load_system_certificate(state.certs, arguments.text("certificateId")));
}

Answer list_card_certificates(AppState& state, const Arguments& arguments) {
    JsonWriter json;
    json.begin_array();
    for (const card::CardCertificate& certificate :
         card::list_card_certificates(state.card_modules, module_path(arguments))) {
        json.begin_object();
        json.key("slotId").value(certificate.slot_id);
        json.key("certId").value(certificate.details.id);
        json.key("tokenLabel").value(certificate.token_label);
        json.key("details");
        cert::write_certificate_info(json, certificate.details);
        json.end_object();
    }
    return json_answer(json.end_array());
}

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
