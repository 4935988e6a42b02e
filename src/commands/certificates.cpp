#include "certificates.h"

#include "base/file.h"
#include "cert/certificate_file.h"

namespace orvan::commands {

namespace {

Bytes read_certificate_file(const std::string& path) {
    try {
        return read_file(path);
    } catch (const FileError&) {
        throw AppError(AppError::BadCertificate);
    }
}

}  // namespace

Answer load_certificate(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const morvel::SecretText password = arguments.take("password", take_secret);
    JsonWriter json;
    cert::write_certificate_info(
        json, cert::load_certificate_file(state.certs, read_certificate_file(path), password));
    return json_answer(json);
}

Answer unload_certificate(AppState& state, const Arguments& arguments) {
    state.certs.remove(arguments.text("certificateId"));
    return null_answer();
}

}  // namespace orvan::commands
