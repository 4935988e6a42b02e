// Signs a PDF from the command line, so that the library's signatures can be judged from outside.

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include <iostream>
#include <optional>

#include "arguments.h"
#include "base/file.h"
#include "morvel/core/errors.h"
#include "morvel/signer/sign_document.h"
#include "morvel/signer/software_signer.h"
#include "morvel/tsp/tsa_client.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/signed_pages.h"
#include "sign/document_bytes.h"
#include "sign/signable.h"
#include "signature_box.h"

namespace {

using morvel_sign::Arguments;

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
    if (text.ends_with('\n')) text.remove_suffix(1);
    if (text.ends_with('\r')) text.remove_suffix(1);
    morvel::SecretText password(text);
    OPENSSL_cleanse(bytes.data(), bytes.size());
    return password;
}

// Fields are told apart by their names, and the document may have any name already.
std::string new_field_name() {
    orvan::Bytes random(4);
    if (RAND_bytes(random.data(), static_cast<int>(random.size())) != 1) {
        throw std::runtime_error("no random source");
    }
    return "Signature-" + orvan::hex_lower(random);
}

// What the certificates of the chain take, and enough for all that stands around them.
std::size_t estimated_size(const morvel::Signer& signer) {
    std::size_t size = 8192;
    for (const orvan::Bytes& certificate : signer.certificate_chain_der()) {
        size += certificate.size();
    }
    return size;
}

// Through the same doors as in the window: what readers would take in different ways is written
// plainly or refused, and a signature that spoils others is never written.
void sign(const Arguments& arguments) {
    const morvel::SoftwareSigner signer = morvel::load_pkcs12_signer(
        read(arguments.key_file), read_password(arguments.password_file));
    morvel::SignerConfig config;
    config.field_name = new_field_name();
    orvan::pdf::Engine engine;
    const morvel::ComparerOf comparer = orvan::pdf::signed_pages_comparer(engine);
    orvan::pdf::engine_load_document(engine, "file", orvan::share(read(arguments.input)), {});
    const orvan::SharedBytes file = orvan::sign::document_to_sign(engine, "file");
    orvan::sign::require_signable({.bytes = file, .comparer = comparer}, config.field_name);
    config.reason = arguments.reason;
    config.location = arguments.location;
    config.content_size = estimated_size(signer);
    config.page_index = arguments.page - 1;
    if (arguments.rect) {
        config.appearance = morvel_sign::signature_box(file, arguments, signer);
    }
    std::optional<morvel::SignatureTimestamp> timestamp;
    if (arguments.tsa_url) {
        timestamp.emplace(
            morvel::TsaClient{.url = *arguments.tsa_url, .timeout = std::chrono::seconds(20)});
        config.timestamp_provider = timestamp->provider();
    }

    const auto signed_file = orvan::share(morvel::sign_document(file, signer, config));
    if (timestamp) timestamp->require_success();
    orvan::sign::require_sound_signatures({.bytes = signed_file, .comparer = comparer},
                                          config.field_name);
    try {
        orvan::write_file(arguments.output, *signed_file);
    } catch (const orvan::FileError& error) {
        throw std::runtime_error(arguments.output.string() + ": " + error.what());
    }
}

}  // namespace

int main(int count, char** words) {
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
