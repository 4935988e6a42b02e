/*
 * Judges whether a certificate is a qualified one for signatures, with its key in a protected
 * device, from its own statements and from the qualifications a list gives. Conditions are
 * evaluated recursively to true, false or nothing; Qualifiers gathers the names from those that
 * hold, corrects the certificate's claims with them and remembers whether something stayed open.
 * judge_qc_semantics() turns the outcome into Fail, Pass or Indeterminate.
 */
#include "qualifications.h"

#include <openssl/x509.h>

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <set>

#include "morvel/core/errors.h"
#include "morvel/core/openssl.h"
#include "morvel/ltv/certificate_role.h"
#include "qc_statements.h"

namespace orvan::trust {

namespace {

using morvel::Certificate;
using Status = CheckStatus;

// Nothing where it cannot be told.
using Verdict = std::optional<bool>;

Verdict has_key_usage(const Certificate& certificate, const std::string& name) {
    // The list's names in the order of the purposes.
    constexpr std::array<std::string_view, 9> names{
        "digitalSignature", "nonRepudiation", "keyEncipherment", "dataEncipherment", "keyAgreement",
        "keyCertSign",      "crlSign",        "encipherOnly",    "decipherOnly"};
    const auto found = std::ranges::find(names, name);
    const auto usage = morvel::read_key_usage(certificate);
    // A certificate that names no purposes is good for all of them, and yet has no such bits.
    if (found == names.end() || !usage) return std::nullopt;
    // The place in `names` is the purpose's number, so the order above must match KeyPurpose:
    // nonRepudiation stands at 1.
    return usage->has(static_cast<morvel::KeyPurpose>(found - names.begin()));
}

Verdict has_subject_attribute(const Certificate& certificate, const std::string& oid) {
    using Object = std::unique_ptr<ASN1_OBJECT, morvel::Release<ASN1_OBJECT_free>>;
    // The 1 accepts only dotted identifiers, not names; what cannot be parsed gives null and so no
    // verdict.
    const Object type(OBJ_txt2obj(oid.c_str(), 1));
    if (!type) return std::nullopt;
    // The search starts after -1, thus at the first entry; 0 is a hit and a negative result means
    // absent.
    return X509_NAME_get_index_by_OBJ(X509_get_subject_name(certificate.x509()), type.get(), -1) >=
           0;
}

Verdict holds(const Condition& condition, const Certificate& certificate);

// One part with the decisive verdict is enough for it; the other one needs all of them.
Verdict combine(const std::vector<Condition>& parts, const Certificate& certificate,
                bool decisive) {
    // Without parts this is the answer: All and None hold, AtLeastOne does not.
    Verdict result = !decisive;
    for (const Condition& part : parts) {
        const Verdict verdict = holds(part, certificate);
        // An empty verdict equals neither bool and only clears the result, as a later part may
        // still decide: for All, nothing and false give false, nothing and true give nothing.
        if (verdict == decisive) return decisive;
        if (!verdict) result = std::nullopt;
    }
    return result;
}

Verdict holds(const Condition& condition, const Certificate& certificate) {
    const auto has_value = [&](const std::vector<std::string>& values) {
        return std::ranges::find(values, condition.value) != values.end();
    };
    // The try is inside the recursion, so a damaged extension leaves open just the part that reads
    // it, and combine() can still decide by the others.
    try {
        switch (condition.kind) {
            case Condition::Kind::All:
                return combine(condition.parts, certificate, false);
            case Condition::Kind::AtLeastOne:
                return combine(condition.parts, certificate, true);
            case Condition::Kind::None: {
                const Verdict any = combine(condition.parts, certificate, true);
                return any ? Verdict(!*any) : std::nullopt;
            }
            case Condition::Kind::KeyUsage:
                return has_key_usage(certificate, condition.value);
            case Condition::Kind::Policy:
                return has_value(read_policies(certificate));
            case Condition::Kind::ExtendedKeyUsage:
                return has_value(read_extended_key_usage(certificate));
            case Condition::Kind::SubjectAttribute:
                return has_subject_attribute(certificate, condition.value);
            case Condition::Kind::Unknown:
                break;
        }
    } catch (const std::runtime_error&) {
        // The certificate's extension is damaged.
    }
    return std::nullopt;
}

// A name may be known and still change nothing: the two StatusAsInCert names appear in no
// correct() call, so the certificate's claim stands.
bool is_known_qualifier(std::string_view name) {
    constexpr std::array<std::string_view, 13> names{
        "NotQualified",
        "QCStatement",
        "QCForESig",
        "QCForESeal",
        "QCForWSA",
        "QCWithSSCD",
        "QCNoSSCD",
        "QCSSCDStatusAsInCert",
        "QCWithQSCD",
        "QCNoQSCD",
        "QCForLegalPerson",
        "QCQSCDStatusAsInCert",
        "QCQSCDManagedOnBehalf",
    };
    return std::ranges::find(names, name) != names.end();
}

// All that the list says of one certificate.
class Qualifiers {
  public:
    Qualifiers(std::span<const Qualification> qualifications, const Certificate& certificate) {
        for (const Qualification& qualification : qualifications) {
            const Verdict applies = holds(qualification.condition, certificate);
            if (applies == true) {
                // Names given by several qualifications count once in the set; contradicting ones
                // both stay, for correct() to find.
                names_.insert(qualification.qualifiers.begin(), qualification.qualifiers.end());
            }
            // It might have applied, and its names are missing from the set, so the result may not
            // pass as certain.
            if (!applies) is_clear_ = false;
        }
        if (!std::ranges::all_of(names_, is_known_qualifier)) is_clear_ = false;
    }

    // The certificate's own claim, unless the list knows better. Nothing for a contradiction.
    Verdict correct(bool claim, std::initializer_list<const char*> yes,
                    std::initializer_list<const char*> no) const {
        // The list can raise a claim as well as lower it: QCForESig makes a false one true,
        // QCForESeal a true one false, and both together give nothing.
        const bool is_so = has_any(yes), is_not = has_any(no);
        if (is_so && is_not) return std::nullopt;
        return is_so || (claim && !is_not);
    }

    bool is_clear() const { return is_clear_; }

  private:
    bool has_any(std::initializer_list<const char*> names) const {
        return std::ranges::any_of(names, [&](const char* name) { return names_.contains(name); });
    }

    std::set<std::string> names_;
    bool is_clear_ = true;
};

}  // namespace

Status judge_qc_semantics(const Certificate& certificate,
                          std::span<const Qualification> qualifications) {
    QcSemantics claims;
    try {
        claims = evaluate_qc_semantics(certificate);
    } catch (const morvel::DerError&) {
        // Damaged statements or policies fail at once; the list is not even consulted.
        return Status::Fail;
    }
    const Qualifiers listed(qualifications, certificate);
    // The policy in the last place is taken as claimed: the list has no say in it.
    const std::array<Verdict, 4> verdicts{
        listed.correct(claims.qc_compliance, {"QCStatement"}, {"NotQualified"}),
        listed.correct(claims.qc_sscd, {"QCWithSSCD", "QCWithQSCD", "QCQSCDManagedOnBehalf"},
                       {"QCNoSSCD", "QCNoQSCD"}),
        listed.correct(claims.for_signatures, {"QCForESig"},
                       {"QCForESeal", "QCForWSA", "QCForLegalPerson"}),
        claims.qcp_n_qscd_policy,
    };
    // One false is enough, even when other verdicts or the list are open. A certificate with all
    // four claims fails when the list adds QCNoQSCD.
    if (std::ranges::count(verdicts, Verdict(false)) > 0) return Status::Fail;
    const bool is_certain =
        listed.is_clear() && std::ranges::count(verdicts, Verdict(std::nullopt)) == 0;
    return is_certain ? Status::Pass : Status::Indeterminate;
}

}  // namespace orvan::trust
