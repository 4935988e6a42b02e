/*
 * Checks how the qualifications that a trust list gives a service change the verdict about a
 * certificate. The free functions build pieces of the extension's XML, and the fixture makes a
 * certificate with known claims and puts such XML into a list, which it signs and reads back as a
 * service. The tests then hand the qualifications of one of the service's states to
 * judge_qc_semantics together with the certificate. What the criteria fit or miss is decided by
 * the values in the fixture's claims.cnf, so the two have to change together.
 */
#include "trust/qualifications.h"

#include <gtest/gtest.h>

#include "build_paths.h"
#include "support/temp_folder.h"
#include "support/trust_list_server.h"
#include "trust/trust_list.h"

namespace orvan::trust {
namespace {

using test::replaced;
using namespace std::chrono_literals;
using Status = CheckStatus;

// As national lists write them.
std::string extension(const std::string& content) {
    // Marked as critical, so content that the reader does not know may not be passed over: the row
    // with `<New/>` expects Indeterminate.
    return "<ServiceInformationExtensions><Extension Critical=\"true\">" + content +
           "</Extension></ServiceInformationExtensions>";
}

// The prefixes q, x and t are declared on the outer element here. The pieces from key_usage,
// policy and other use them without declaring them, so they are of use only as criteria of this
// function.
std::string qualifications(const std::string& qualifier, const std::string& assertion,
                           const std::string& criteria) {
    return extension(
        "<q:Qualifications xmlns:q=\"http://uri.etsi.org/TrstSvc/SvcInfoExt/"
        "eSigDir-1999-93-EC-TrustedList/#\" xmlns:x=\"http://uri.etsi.org/01903/v1.3.2#\" "
        "xmlns:t=\"http://uri.etsi.org/02231/v2/additionaltypes#\"><q:QualificationElement>"
        "<q:Qualifiers><q:Qualifier uri=\"http://uri.etsi.org/TrstSvc/TrustedList/SvcInfoExt/" +
        qualifier + "\"/></q:Qualifiers><q:CriteriaList assert=\"" + assertion + "\">" + criteria +
        "</q:CriteriaList></q:QualificationElement></q:Qualifications>");
}

// The value is what the criterion asks of the bit: "false" fits a certificate in which the bit is
// not set.
std::string key_usage(const std::string& name, const std::string& value) {
    return "<q:KeyUsage><q:KeyUsageBit name=\"" + name + "\">" + value +
           "</q:KeyUsageBit></q:KeyUsage>";
}

// Writes the OID as a URN, while other() writes it bare, so the rows cover both spellings.
std::string policy(const std::string& oid) {
    return "<q:PolicySet><q:PolicyIdentifier><x:Identifier Qualifier=\"OIDAsURN\">urn:oid:" + oid +
           "</x:Identifier></q:PolicyIdentifier></q:PolicySet>";
}

std::string other(const std::string& group, const std::string& item, const std::string& oid) {
    return "<q:otherCriteriaList><t:" + group + "><t:" + item + "><x:Identifier>" + oid +
           "</x:Identifier></t:" + item + "></t:" + group + "></q:otherCriteriaList>";
}

class Qualifications : public testing::Test {
  protected:
    // The section that `SEQUENCE:claims` refers to is not in the here-document; it comes with the
    // fixture file appended to it. The rows below rely on the rest: nonRepudiation is the one key
    // usage, 1.2.3 is a policy and 1.2.4 is not, and the name has a country but no organisation.
    Qualifications() {
        test::run_in(folder_.path(), std::string("cat > claims.cnf << END\n"
                                                 "[req]\ndistinguished_name=name\n[name]\n[all]\n"
                                                 "keyUsage=nonRepudiation\n"
                                                 "extendedKeyUsage=1.2.3.4\n"
                                                 "certificatePolicies=0.4.0.194112.1.2,1.2.3\n"
                                                 "1.3.6.1.5.5.7.1.3=ASN1:SEQUENCE:claims\n"
                                                 "END\ncat ") +
                                         ORVAN_FIXTURES +
                                         "/qualified_claims.cnf >> claims.cnf\n"
                                         "openssl req -x509 -newkey ec -pkeyopt "
                                         "ec_paramgen_curve:P-256 -nodes -keyout key -out ana.pem "
                                         "-subj /C=RS/CN=Ana -config claims.cnf -extensions all");
    }

    // Here ana.pem comes from the constructor; signer.pem and stranger.pem have to be in the same
    // folder. A file without a certificate makes at(0) throw.
    morvel::Certificate certificate(const std::string& name) const {
        return morvel::Certificate::parse_file(read_file(folder_ / (name + ".pem"))).at(0);
    }

    // The first service of a list into which a text was put before another.
    TrustService service(const std::string& before, const std::string& text) const {
        // The marker is put back behind the text, so the list loses nothing, and an empty text
        // leaves it as it was.
        const std::string list =
            server_.sign(replaced(test::trust_list_text, before, text + before));
        const std::array signers{certificate("signer")};
        return read_trust_list(as_bytes(list), signers, std::chrono::sys_days(2026y / 3 / 1))
            .services.at(0);
    }

    // Declared before the server, which gets its path: the folder is there first and goes last.
    TempFolder folder_;
    test::TrustListServer server_{folder_.path()};
};

// The verdict for the fixture's certificate is Pass without qualifications, so a Fail or an
// Indeterminate comes from the row's extension.
TEST_F(Qualifications, DecideAboutTheCertificatesThatTheyMean) {
    const std::string bit = key_usage("nonRepudiation", "true");
    // In the rows with NotQualified and known criteria, Fail means that the criteria fitted and
    // Pass that they did not. In the nested list the key usage fits, but the inner "none" does not
    // hold because the certificate has policy 1.2.3; so the outer "all" does not hold either, and
    // the verdict stays Pass. An unknown criterion gives Indeterminate only while it can still
    // decide: beside policy 1.2.4, which already misses, "all" is false whatever `<q:New/>` means.
    const struct {
        const char* name;
        std::string extensions;
        Status expected;
    } cases[] = {
        {"none", "", Status::Pass},
        {"excepted", qualifications("NotQualified", "all", bit), Status::Fail},
        {"only for seals", qualifications("QCForESeal", "all", bit), Status::Fail},
        {"only for web sites", qualifications("QCForWSA", "all", bit), Status::Fail},
        {"no device", qualifications("QCNoSSCD", "all", bit), Status::Fail},
        {"as the certificate says", qualifications("QCSSCDStatusAsInCert", "all", bit),
         Status::Pass},
        {"confirmed", qualifications("QCForESig", "all", bit), Status::Pass},
        {"a qualifier of later times", qualifications("QCForMars", "all", bit),
         Status::Indeterminate},
        {"another purpose",
         qualifications("NotQualified", "all", key_usage("digitalSignature", "true")),
         Status::Pass},
        {"not that purpose",
         qualifications("NotQualified", "all", key_usage("digitalSignature", "false")),
         Status::Fail},
        {"its policy", qualifications("NotQualified", "all", policy("1.2.3")), Status::Fail},
        {"one of two does not fit",
         qualifications("NotQualified", "all", policy("1.2.3") + policy("1.2.4")), Status::Pass},
        {"one of two is enough",
         qualifications("NotQualified", "atLeastOne", policy("1.2.3") + policy("1.2.4")),
         Status::Fail},
        {"none fits", qualifications("NotQualified", "none", policy("1.2.4")), Status::Fail},
        {"one fits, none should", qualifications("NotQualified", "none", policy("1.2.3")),
         Status::Pass},
        {"a list in the list",
         qualifications(
             "NotQualified", "all",
             bit + "<q:CriteriaList assert=\"none\">" + policy("1.2.3") + "</q:CriteriaList>"),
         Status::Pass},
        {"extended key usage",
         qualifications("NotQualified", "all",
                        other("ExtendedKeyUsage", "KeyPurposeId", "1.2.3.4")),
         Status::Fail},
        {"the name has a country",
         qualifications("NotQualified", "all",
                        other("CertSubjectDNAttribute", "AttributeOID", "2.5.4.6")),
         Status::Fail},
        {"the name has no organisation",
         qualifications("NotQualified", "all",
                        other("CertSubjectDNAttribute", "AttributeOID", "2.5.4.10")),
         Status::Pass},
        {"a criterion that nobody knows",
         qualifications("NotQualified", "all",
                        "<q:otherCriteriaList><t:Weather>fair</t:Weather></q:otherCriteriaList>"),
         Status::Indeterminate},
        {"it does not matter", qualifications("NotQualified", "all", policy("1.2.4") + "<q:New/>"),
         Status::Pass},
        {"no criteria", qualifications("NotQualified", "all", ""), Status::Indeterminate},
        {"an extension that must be understood", extension("<New/>"), Status::Indeterminate},
    };
    for (const auto& [name, extensions, expected] : cases) {
        // The text goes into the service's current information, which is the last of its states;
        // hence states.back() below.
        const TrustService listed = service("</ServiceInformation>", extensions);
        EXPECT_EQ(
            judge_qc_semantics(certificate("ana"), listed.states.back().extensions.qualifications),
            expected)
            << name;
        // An ordinary certificate does not become a qualified one by any of them.
        EXPECT_EQ(judge_qc_semantics(certificate("stranger"),
                                     listed.states.back().extensions.qualifications),
                  Status::Fail)
            << name;
    }
}

// The qualification stands in a history entry, so it counts up to the last day of 2024 and no
// longer from 2025-01-01, when the current state begins.
TEST_F(Qualifications, HoldForTheirStateOfTheService) {
    const TrustService listed =
        service("</ServiceHistoryInstance>",
                qualifications("NotQualified", "all", key_usage("nonRepudiation", "true")));
    const auto judge = [&](std::chrono::year_month_day date) {
        // The state is used at once, so judge takes only dates at which the service has one.
        const auto* state = listed.state_at(std::chrono::sys_days(date));
        return judge_qc_semantics(certificate("ana"), state->extensions.qualifications);
    };
    EXPECT_EQ(judge(2024y / 12 / 31), Status::Fail);
    EXPECT_EQ(judge(2025y / 1 / 1), Status::Pass);
}

// One use that covers signatures is enough, also beside others; a service named only for seals and
// web sites is not for signatures.
TEST_F(Qualifications, ServicesNameTheUsesOfTheirCertificates) {
    const auto is_for_signatures = [&](std::initializer_list<const char*> uses) {
        std::string text;
        // The copy into a std::string is needed, since two plain character pointers cannot be
        // joined with +.
        for (const std::string use : uses) {
            text +=
                "<AdditionalServiceInformation><URI>http://uri.etsi.org/TrstSvc/TrustedList/"
                "SvcInfoExt/" +
                use + "</URI></AdditionalServiceInformation>";
        }
        // All uses share a single Extension element.
        return service("</ServiceInformation>", extension(text))
            .states.back()
            .extensions.is_for_signatures;
    };
    EXPECT_TRUE(is_for_signatures({"RootCA-QC"}));
    EXPECT_TRUE(is_for_signatures({"ForeSeals", "ForeSignatures"}));
    EXPECT_FALSE(is_for_signatures({"ForeSeals", "ForWebSiteAuthentication"}));
}

}  // namespace
}  // namespace orvan::trust
