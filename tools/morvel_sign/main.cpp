// Signs a PDF from the command line, so that the library's signatures can be judged from outside.

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include <iostream>
#include <optional>

#include "arguments.h"
#include "base/file.h"
#include "morvel/changes/revisions.h"
#include "morvel/core/errors.h"
#include "morvel/signer/sign_document.h"
#include "morvel/signer/software_signer.h"
#include "morvel/tsp/tsa_client.h"
#include "morvel/verify/signature_fields.h"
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

// Readers repair a damaged file each in their own way: people would sign one text and see another.
// What is signed already is only extended.
void require_one_reading(const orvan::SharedBytes& file) {
    if (morvel::list_signature_fields(file).records.empty() && morvel::has_trap(file)) {
        throw std::runtime_error(
            "readers can take the document in different ways; save it anew before it is signed");
    }
}

void sign(const Arguments& arguments) {
    const morvel::SoftwareSigner signer = morvel::load_pkcs12_signer(
        read(arguments.key_file), read_password(arguments.password_file));
    const orvan::SharedBytes file = orvan::share(read(arguments.input));

    morvel::SignerConfig config;
    config.field_name = new_field_name();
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

    const orvan::Bytes update = morvel::make_signature_update(file, signer, config);
    if (timestamp) timestamp->require_success();
    require_one_reading(file);
    try {
        orvan::write_joined_file(arguments.output, {*file, update});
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
