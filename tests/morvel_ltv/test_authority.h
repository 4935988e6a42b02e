/*
 * Builds a small certificate authority in a temporary folder and answers OCSP, CRL and issuer
 * requests for it over HTTP. The constructor writes the OpenSSL configuration, makes the
 * authority's key and issues three certificates; after that index.txt is the single record of the
 * signer's status. The methods that change the status rewrite that file, and serve() runs OpenSSL
 * on it when a request comes in, so a change shows in the next answer made. The public switches
 * choose for each service whether it answers, fails or hangs.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <memory>
#include <mutex>
#include <string>

#include "base/file.h"
#include "morvel/core/certificate.h"
#include "support/http_server.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"

namespace morvel {

// A certificate authority with an OCSP responder and a CRL on the loopback interface; OpenSSL makes
// every answer. The authority issued the certificate of "signer", which names both addresses and a
// third one, where the authority's own certificate is.
class TestAuthority {
  public:
    // Works gives a real answer, Fails gives HTTP 404, and Hangs asks the server to hold the
    // request, which is how time limits are tested.
    enum class Service { Works, Fails, Hangs };

    TestAuthority()
        : server_([this](const orvan::ServedRequest& request) { return serve(request); }) {
        // The section names signer, responder and other must match the names given to issue(),
        // which passes them to OpenSSL as -extensions. The server already runs at this point,
        // since its address goes into the signer's certificate.
        write("ca.cnf",
              "[ca]\ndefault_ca=own\n[own]\ndatabase=index.txt\ncrlnumber=crlnumber\n"
              "default_md=sha256\ncertificate=ca.pem\nprivate_key=ca.key\n"
              "[signer]\nkeyUsage=critical,digitalSignature\nauthorityInfoAccess=OCSP;URI:" +
                  server_.url("/ocsp") + ",caIssuers;URI:" + server_.url("/issuer") +
                  "\ncrlDistributionPoints=URI:" + server_.url("/crl") +
                  "\n[responder]\nextendedKeyUsage=OCSPSigning\nnoCheck=ignored\n[other]\nkeyUsage="
                  "digitalSignature\n");
        write("crlnumber", "01\n");
        write("index.txt", "");
        run("openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout ca.key "
            "-out ca.pem -days 3650 -subj '/CN=Authority' "
            "-addext keyUsage=critical,keyCertSign,cRLSign");
        // OpenSSL takes this serial as decimal, while index.txt holds it in hexadecimal: 4096 is
        // the 1000 written by list_signer. Change both together, or the responder and the list no
        // longer find the signer.
        issue("signer", "4096");
        issue("responder", "4097");
        issue("other", "4098");
        list_signer("V", "");
    }

    Certificate certificate(const std::string& name) const {
        return Certificate::parse_file(orvan::read_file(folder_ / (name + ".pem"))).front();
    }

    // The signer's certificate is on record as good, or revoked at a time like "260301090000Z".
    void set_good() { list_signer("V", ""); }
    // The time and the reason share one field of index.txt, as in "260301000000Z,keyCompromise".
    void revoke(const std::string& time, const std::string& reason = "keyCompromise") {
        list_signer("R", time + "," + reason);
    }
    // With an empty index the responder answers "unknown" for the signer, which is neither good
    // nor revoked.
    void forget_signer() { write("index.txt", ""); }

    void run(const std::string& command) const { orvan::test::run_in(folder_.path(), command); }
    const std::filesystem::path& folder() const { return folder_.path(); }
    int request_count() const { return server_.request_count(); }

    // How the next requests are answered.
    Service ocsp = Service::Works;
    Service crl = Service::Works;
    Service issuer = Service::Works;
    // Names the certificate and key files that sign the responses; "other" gives a signer without
    // the OCSPSigning usage.
    std::string ocsp_signer = "responder";
    // Needs an earlier OCSP request that was answered, because response.der is sent again as that
    // request left it.
    bool replay_ocsp = false;  // the response to an earlier request

  private:
    void write(const std::string& name, const std::string& text) const {
        std::ofstream(folder_ / name) << text;
    }

    void issue(const std::string& name, const std::string& serial) const {
        run("openssl req -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout " + name +
            ".key -subj '/CN=" + name + "' -out " + name + ".csr && openssl x509 -req -in " + name +
            ".csr -CA ca.pem -CAkey ca.key -set_serial " + serial + " -days 365 -extfile ca.cnf " +
            "-extensions " + name + " -out " + name + ".pem");
    }

    // Writes the whole index as one line with tabs between its six fields. For a good certificate
    // the revocation field is empty, but its tab must stay or the later fields shift.
    void list_signer(const std::string& status, const std::string& revocation) const {
        write("index.txt",
              status + "\t350101000000Z\t" + revocation + "\t1000\tunknown\t/CN=signer\n");
    }

    orvan::ServedReply serve(const orvan::ServedRequest& request) {
        const bool asks_ocsp = request.path == "/ocsp";
        const bool asks_issuer = request.path == "/issuer";
        // A path other than /ocsp and /issuer counts as a request for the list.
        const Service service = asks_ocsp ? ocsp : asks_issuer ? issuer : crl;
        if (service == Service::Hangs) return {.hang = true};
        if (service == Service::Fails) return {.status = 404};
        if (asks_issuer) return {.body = orvan::read_file(folder_ / "ca.pem")};
        // The answers below go through files with fixed names, so requests handled at the same
        // time would overwrite each other's. Hanging, failing and issuer requests return before
        // the lock and do not wait for OpenSSL.
        const std::lock_guard lock(mutex_);
        if (!asks_ocsp) {
            // The list is made anew for each request and so reflects index.txt as it is now; a
            // cached copy in the client does not.
            run("openssl ca -config ca.cnf -gencrl -crldays 7"
                " | openssl crl -outform DER -out crl.der");
            return {.body = orvan::read_file(folder_ / "crl.der")};
        }
        if (!replay_ocsp) {
            orvan::write_file(folder_ / "request.der", request.body);
            run("openssl ocsp -index index.txt -CA ca.pem -rsigner " + ocsp_signer + ".pem -rkey " +
                ocsp_signer +
                ".key -ndays 7 -reqin request.der -respout "
                "response.der");
        }
        return {.body = orvan::read_file(folder_ / "response.der")};
    }

    orvan::TempFolder folder_;
    std::mutex mutex_;
    // Declared last so that it starts after, and is destroyed before, the folder and the mutex its
    // handler uses.
    orvan::HttpServer server_;
};

}  // namespace morvel
