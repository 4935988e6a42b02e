#pragma once

#include <string>

#include "openssl_tool.h"

namespace orvan::test {

inline constexpr const char* key_file_script = R"(
set -e
test -f authority.pem || openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes \
    -keyout authority.key -out authority.pem -days 36500 -subj '/O=Test/CN=Test authority' \
    -addext keyUsage=critical,keyCertSign,cRLSign
openssl genpkey -algorithm $key -out "$name.key"
openssl req -new -utf8 -key "$name.key" -subj "/CN=$name/O=Test" -out "$name.csr"
cat > extensions.txt << END
keyUsage=critical,digitalSignature,nonRepudiation
subjectKeyIdentifier=hash
authorityKeyIdentifier=keyid
END
openssl x509 -req -in "$name.csr" -CA authority.pem -CAkey authority.key \
    -extfile extensions.txt -days 36500 -out "$name.pem"
openssl pkcs12 -export $export_options -inkey "$name.key" -in "$name.pem" \
    -certfile authority.pem -passout pass:secret -out "$name.p12"
)";

// Makes NAME.p12 (password "secret") in the folder: a new key, its certificate and that of the
// authority that issued it. Leaves authority.pem, NAME.key and NAME.pem beside it.
//
// `key` is what follows "-algorithm" of openssl genpkey; `export_options` choose the protection.
inline void make_key_file(const std::filesystem::path& folder, const std::string& name,
                          const std::string& key = "EC -pkeyopt ec_paramgen_curve:P-256",
                          const std::string& export_options = "") {
    run_in(folder, "name='" + name + "'; key='" + key + "'; export_options='" + export_options +
                       "'" + key_file_script);
}

}  // namespace orvan::test
