#pragma once

#include "base/file.h"
#include "http_server.h"
#include "key_files.h"

namespace orvan::test {

// A time-stamp authority on the loopback interface that answers with openssl's tool. Its
// certificate is issued by authority.pem of the folder.
class TimestampAuthority {
  public:
    explicit TimestampAuthority(const std::filesystem::path& folder)
        : folder_(folder),
          server_([this](const ServedRequest& request) { return reply(request); }) {
        make_key_file(folder, "tsa");
        run_in(folder, R"(
set -e
echo 01 > serial.txt
cat > tsa.ext << END
keyUsage=critical,digitalSignature
extendedKeyUsage=critical,timeStamping
END
openssl x509 -req -in tsa.csr -CA authority.pem -CAkey authority.key -extfile tsa.ext -days 36500 \
    -out tsa.pem
cat > tsa.cnf << END
[tsa]
default_tsa = tsa1
[tsa1]
serial = serial.txt
default_policy = 1.2.3.4
other_policies = 1.2.3.5
digests = sha256, sha384, sha512
signer_digest = sha256
ess_cert_id_alg = sha256
END
)");
    }

    std::string url() const { return server_.url("/tsa"); }

  private:
    ServedReply reply(const ServedRequest& request) {
        write_file(folder_ / "request.tsq", request.body);
        run_in(folder_,
               "openssl ts -reply -config tsa.cnf -queryfile request.tsq -signer tsa.pem "
               "-inkey tsa.key -chain authority.pem -out reply.tsr");
        return {.body = read_file(folder_ / "reply.tsr")};
    }

    std::filesystem::path folder_;
    HttpServer server_;
};

}  // namespace orvan::test
