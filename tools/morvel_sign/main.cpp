// Signs a PDF from the command line as the window does, so that its signatures can be judged from
// outside.

#include <openssl/crypto.h>

#include <iostream>

#include "arguments.h"
#include "base/file.h"
#include "forms/drawn_fields.h"
#include "morvel/core/errors.h"
#include "morvel/signer/software_signer.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/signed_pages.h"
#include "sign/document_bytes.h"
#include "sign/page_geometry.h"
#include "sign/sign_pdf.h"
#include "sign/signable.h"

namespace {

using morvel_sign::Arguments;

// Puts the path before the error, as three different files are read through here and the user has
// to know which one failed.
orvan::Bytes read(const std::filesystem::path& path) {
    try {
        return orvan::read_file(path);
    } catch (const orvan::FileError& error) {
        throw std::runtime_error(path.string() + ": " + error.what());
    }
}

// The file's text without the line end that editors leave.
morvel::SecretText read_password(const std::filesystem::path& path) {
    orvan::Bytes bytes = read(path);
    std::string_view text = orvan::as_text(bytes);
    // At most one line end goes: "secret\r\n" gives "secret", while a second empty line would stay
    // part of the password.
    if (text.ends_with('\n')) text.remove_suffix(1);
    if (text.ends_with('\r')) text.remove_suffix(1);
    // The text looks into the bytes, so the password is made before they are wiped.
    // OPENSSL_cleanse is used because a compiler may drop a plain memset on memory that is not
    // read again.
    morvel::SecretText password(text);
    OPENSSL_cleanse(bytes.data(), bytes.size());
    return password;
}

// As the window shows the document, so that all other programs show the same.
orvan::SharedBytes document_to_sign(orvan::pdf::Engine& engine, const Arguments& arguments) {
    const orvan::SharedBytes file = orvan::share(read(arguments.input));
    // Comes before the engine loads anything, so a protected file is refused first. The fields can
    // be drawn only once the document is loaded.
    orvan::sign::require_unprotected(file);
    orvan::pdf::engine_load_document(engine, "file", file, {});
    orvan::forms::draw_opened_fields(engine, "file");
    return orvan::sign::document_to_sign(engine, "file");
}

// Call it only when a rect is given. Width and height become the opposite corner: 10,20,200,50
// turns into 10,20,210,70.
orvan::SignatureRect place_on_page(const orvan::SharedBytes& document, const Arguments& arguments) {
    const auto [x, y, width, height] = *arguments.rect;
    const auto frames = orvan::sign::collect_page_frames(orvan::pdfobj::Document::open(document));
    // Cannot wrap around, since read_arguments refuses page 0.
    const std::size_t page = arguments.page - 1;
    if (page >= frames.size()) return {page, {}};  // signing tells
    return {page, orvan::pdfobj::pdf_rect_to_norm(frames[page], {x, y, x + width, y + height})};
}

void sign(const Arguments& arguments) {
    const morvel::SoftwareSigner signer = morvel::load_pkcs12_signer(
        read(arguments.key_file), read_password(arguments.password_file));
    const auto certificate = morvel::Certificate::parse(signer.certificate_der());
    orvan::pdf::Engine engine;
    const orvan::SharedBytes document = document_to_sign(engine, arguments);
    orvan::sign::SignRequest request;
    // A certificate without a common name is shown with its whole subject.
    request.signer_name = certificate.common_name().value_or(certificate.subject_text());
    request.reason = arguments.reason;
    request.location = arguments.location;
    request.visible = arguments.rect.has_value();
    if (request.visible) request.rect = place_on_page(document, arguments);
    request.timestamp = arguments.tsa_url.has_value();
    request.tsa_url = arguments.tsa_url;
    request.embed_ltv = false;
    const auto outcome = orvan::sign::sign_pdf_bytes(request, signer, document, nullptr,
                                                     orvan::pdf::signed_pages_comparer(engine));
    // Written only after signing has succeeded, so a failure before this leaves an existing output
    // file as it was.
    try {
        orvan::write_file(arguments.output, *outcome.file);
    } catch (const orvan::FileError& error) {
        throw std::runtime_error(arguments.output.string() + ": " + error.what());
    }
}

}  // namespace

int main(int count, char** words) {
    // A UsageError ends in the second handler, which prints its text. Every error caught here
    // gives exit code 1.
    try {
        sign(morvel_sign::read_arguments(count, words));
        return 0;
    } catch (const morvel::MorvelError& error) {
        std::cerr << "morvel-sign: " << error.display() << '\n';
    } catch (const std::exception& error) {
        std::cerr << "morvel-sign: " << error.what() << '\n';
    }
    return 1;
}
