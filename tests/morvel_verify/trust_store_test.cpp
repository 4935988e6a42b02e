/*
 * Checks how certificate chains are ordered, verified up to a trust anchor and judged fit for
 * signing. One shell script makes all certificates once for the suite, and the tests refer to them
 * by file name. Most of them hang below "root" through "middle"; the others each break one rule or
 * lie at its edge. The tests only read the folder, so their order does not matter.
 */
#include "morvel/trust/trust_store.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/revocation_check.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"

namespace morvel {
namespace {

// new makes a key and a request; issue takes the subject's file, the issuer's file, a serial
// number and the extensions, where printf turns \n into line breaks. An issuer must therefore be
// issued before its subjects. The two roots share the name CN=Root but not the key, and last 50
// days where issued certificates last 100, which the cases on expiry rely on.
constexpr const char* authority_script = R"(
set -e
ca="basicConstraints=critical,CA:TRUE\nkeyUsage=critical,keyCertSign"
new() { openssl req -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout $1.key -subj "/CN=$2" -out $1.csr; }
issue() { printf "$4" > e.txt; openssl x509 -req -in $1.csr -CA $2.pem -CAkey $2.key -set_serial $3 -days 100 -extfile e.txt -out $1.pem; }
for root in root other; do
    openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout $root.key -subj "/CN=Root" \
        -days 50 -addext keyUsage=critical,keyCertSign -out $root.pem
done
new middle Middle; issue middle root 2 "$ca"
new leaf Leaf; issue leaf middle 3 "keyUsage=digitalSignature"
new mallory Mallory; issue mallory leaf 4 "keyUsage=digitalSignature"
new odd Odd; issue odd middle 5 "1.2.3.4=critical,DER:0500"
new qualified Qualified; issue qualified middle 6 "qcStatements=critical,DER:3000"
new reader Reader; issue reader middle 7 "keyUsage=keyEncipherment"
new server Server; issue server middle 13 "extendedKeyUsage=serverAuth"
new card Card; issue card middle 14 "extendedKeyUsage=serverAuth,1.3.6.1.5.5.7.3.36"
new clock Clock; issue clock middle 15 "extendedKeyUsage=timeStamping"
new web Web; issue web root 16 "$ca\nextendedKeyUsage=serverAuth"
new host Host; issue host web 17 "keyUsage=digitalSignature"
new narrow Narrow; issue narrow root 8 "$ca\nnameConstraints=critical,permitted;dirName:sec\n[sec]\nO=Own"
new stranger Stranger; issue stranger narrow 9 "keyUsage=digitalSignature"
new last Last; issue last root 10 "basicConstraints=CA:TRUE,pathlen:0\nkeyUsage=keyCertSign"
new below Below; issue below last 11 "$ca"
new far Far; issue far below 12 "keyUsage=digitalSignature"
openssl req -x509 -newkey rsa:512 -nodes -keyout weak.key -subj "/CN=Weak" -days 50 -out weak.pem
)";

class TrustStores : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // Owned by the suite, from before its first test until TearDownTestSuite.
        folder_ = new orvan::TempFolder;
        orvan::test::run_in(folder_->path(), authority_script);
    }
    static void TearDownTestSuite() { delete folder_; }

    // Keeps the order of the names, so that the tests can refer to a certificate by its place. Of
    // each file the first certificate counts, and a file without one throws.
    static std::vector<Certificate> certificates(const std::vector<std::string>& names) {
        std::vector<Certificate> result;
        for (const std::string& name : names) {
            result.push_back(
                Certificate::parse_file(orvan::read_file(*folder_ / (name + ".pem"))).at(0));
        }
        return result;
    }

    static orvan::TempFolder* folder_;
};
orvan::TempFolder* TrustStores::folder_;

TEST_F(TrustStores, OrdersAChainWithoutItsRoot) {
    // "other" comes before the real root and has the same name, while mallory was issued by the
    // leaf and so belongs to no chain that starts there.
    const auto pool = certificates({"other", "root", "middle", "mallory", "leaf"});
    EXPECT_EQ(build_certificate_chain(pool[4], pool), certificates({"leaf", "middle"}));
    // A root asked for by itself is its own chain; it is left out only above others.
    EXPECT_EQ(build_certificate_chain(pool[1], pool), certificates({"root"}));
    // Without a pool the issuer cannot be found, and the chain ends early without an error.
    EXPECT_EQ(build_certificate_chain(pool[4], {}), certificates({"leaf"}));
}

TEST_F(TrustStores, VerifiesChains) {
    struct Case {
        // The chain starts with the certificate in question, and each issuer follows its subject.
        // The anchor may be left out, as in most cases.
        std::vector<std::string> anchors, chain;
        int days;            // from now
        const char* result;  // the anchor's name, or the beginning of the error
    };
    // The index in a message counts along the chain, and an anchor that is not in it comes next:
    // after leaf and middle the root has index 2. At 60 days only that root is past its 50 days;
    // at 101 all three are, and the leaf is named first. An anchor ends the chain wherever it
    // stands, so mallory behind the trusted middle does no harm. In the path length case "last"
    // allows no authority below it, yet "below" is one.
    for (const Case& test : {
             Case{{"root"}, {"leaf", "middle"}, 0, "CN=Root"},
             Case{{"other", "root"}, {"leaf", "middle"}, 0, "CN=Root"},  // names alone do not count
             Case{{"root"}, {"leaf", "middle", "root"}, 0, "CN=Root"},
             Case{{"middle"}, {"leaf", "middle", "mallory"}, 0, "CN=Middle"},
             Case{{"leaf"}, {"leaf"}, 0, "CN=Leaf"},
             Case{{}, {}, 0, "certificate chain is empty"},
             Case{{},
                  {"leaf", "middle"},
                  0,
                  "untrusted root: no trust anchor found for issuer CN=Root"},
             Case{{"other"}, {"leaf", "middle"}, 0, "signature verification failed: ECDSA P-256"},
             Case{{"root"},
                  {"leaf", "root"},
                  0,
                  "chain broken at index 0: expected issuer CN=Middle"},
             Case{{"root"}, {"leaf", "middle"}, -1, "certificate at index 0 is not yet valid"},
             Case{{"root"}, {"leaf", "middle"}, 60, "certificate at index 2 is expired"},
             Case{{"root"}, {"leaf", "middle"}, 101, "certificate at index 0 is expired"},
             // Whoever has a certificate is not thereby an authority.
             Case{
                 {"root"},
                 {"mallory", "leaf", "middle"},
                 0,
                 "signature verification failed: intermediate at index 1 failed extension "
                 "validation: X.509 extension validation error: IntermediateCa certificate missing "
                 "basicConstraints CA:TRUE"},
             Case{{"leaf"},
                  {"mallory"},
                  0,
                  "signature verification failed: certificate at index 1: invalid CA certificate"},
             Case{{"root"},
                  {"odd", "middle"},
                  0,
                  "signature verification failed: certificate at index 0: unhandled critical"},
             Case{{"root"}, {"qualified", "middle"}, 0, "CN=Root"},
             Case{{"root"},
                  {"stranger", "narrow"},
                  0,
                  "signature verification failed: certificate at index 0: permitted subtree"},
             Case{{"root"},
                  {"far", "below", "last"},
                  0,
                  "signature verification failed: certificate at index 2: path length"},
             Case{{"weak"}, {"weak"}, 0, "unsupported signature algorithm: RSA key of only 512"},
         }) {
        const auto anchors = certificates(test.anchors);
        std::string result;
        try {
            // The shift in days is added to the present time, as the certificates were made just
            // now. At -1 they are not valid yet.
            result = verify_chain_against_trust_store(anchors, certificates(test.chain),
                                                      current_time() + std::chrono::days(test.days))
                         .subject_text();
        } catch (const TrustError& error) {
            result = error.what();
        }
        // Only the beginning is compared, which leaves the rest of an error's wording open.
        EXPECT_TRUE(result.starts_with(test.result)) << result;
    }
}

// Checks the purpose of a certificate besides its chain, with the pool supplying the issuers.
TEST_F(TrustStores, LetsOnlyASigningCertificateSign) {
    const auto anchors = certificates({"root"});
    const auto pool =
        certificates({"middle", "leaf", "card", "reader", "server", "clock", "host", "web"});
    // The leaf may sign by its key usage. The card names serverAuth like the server does, but also
    // a further purpose, and that makes the difference.
    for (const std::size_t person : {1, 2})
        EXPECT_EQ(verify_signer(anchors, pool[person], pool, current_time()), anchors[0]);
    // The reader may only encipher keys, the server and the clock have other purposes. The host
    // has the same key usage as the leaf and fails through its issuer: web is limited to
    // serverAuth, and that binds what it issues.
    for (const std::size_t other : {3, 4, 5, 6})
        EXPECT_THROW(verify_signer(anchors, pool[other], pool, current_time()), TrustError);
}

}  // namespace
}  // namespace morvel
