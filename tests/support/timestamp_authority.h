#pragma once

#include "base/file.h"
#include "http_server.h"
#include "key_files.h"

namespace orvan::test {

// A time-stamp authority on the loopback interface that answers with openssl's tool. Its
// certificate is issued by authority.pem of the folder and names a list of revoked ones, which is
// here too.
class TimestampAuthority {
  public:
    explicit TimestampAuthority(const std::filesystem::path& folder)
        : folder_(folder),
          server_([this](const ServedRequest& request) { return reply(request); }) {
        make_key_file(folder, "tsa");
        run_in(folder, "list=" + server_.url("/crl") + R"(
set -e
echo 01 > serial.txt
cat > tsa.ext << END
keyUsage=critical,digitalSignature
extendedKeyUsage=critical,timeStamping
crlDistributionPoints=URI:$list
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
cat > revoked.cnf << END
[ca]
default_ca = own
[own]
database = revoked.txt
crlnumber = revoked.number
default_md = sha256
END
echo 01 > revoked.number
)");
        publish_list("");
    }

    // As openssl writes it: "260301090000Z,keyCompromise"
    void revoke(const std::string& time_and_reason) {
        publish_list("R\t350101000000Z\t" + time_and_reason +
                     "\t$(openssl x509 -in tsa.pem -noout -serial | sed s/serial=//)"
                     "\tunknown\t/CN=tsa\n");
    }

    // From now on it stamps with a certificate that has ended.
    void let_expire() {
        make_expired_certificate(folder_,
                                 "-req -in tsa.csr -CA authority.pem -CAkey authority.key "
                                 "-extfile tsa.ext -out tsa.pem");
    }

    std::string url() const { return server_.url("/tsa"); }

  private:
    void publish_list(const std::string& entry) {
        run_in(folder_, "printf \"" + entry + R"(" > revoked.txt
openssl ca -config revoked.cnf -gencrl -keyfile authority.key -cert authority.pem -crldays 36500 |
    openssl crl -outform DER -out revoked.der)");
    }

    ServedReply reply(const ServedRequest& request) {
        if (request.path == "/crl") return {.body = read_file(folder_ / "revoked.der")};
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
