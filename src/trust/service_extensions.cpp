/*
 * Turns the extensions of a service's state in the trusted list into qualifications and a flag for
 * signatures. Each Qualifications element yields qualifiers with a tree of conditions, built by
 * descending through nested criteria lists to single key usages, policies and attributes. Whatever
 * isn't understood on the way becomes a condition of kind Unknown instead of being dropped, so
 * that a later judgement can't mistake it for a criterion that was met. Named uses are gathered
 * over all extensions before the flag is set.
 */
#include "service_extensions.h"

#include <algorithm>

namespace orvan::trust {

namespace {

constexpr std::string_view further_space = "http://uri.etsi.org/02231/v2/additionaltypes#";
constexpr std::string_view qualification_space =
    "http://uri.etsi.org/TrstSvc/SvcInfoExt/eSigDir-1999-93-EC-TrustedList/#";
constexpr std::string_view identifier_space = "http://uri.etsi.org/01903/v1.3.2#";

// Qualifiers and uses alike.
std::string short_name(std::string address) {
    constexpr std::string_view start = "http://uri.etsi.org/TrstSvc/TrustedList/SvcInfoExt/";
    return address.starts_with(start) ? address.substr(start.size()) : address;
}

// Skips the text nodes, such as the line breaks between elements, which would otherwise be read as
// criteria that nobody knows.
std::vector<xmlNode*> elements(const xmlNode* parent) {
    std::vector<xmlNode*> found;
    for (xmlNode* child = parent->children; child != nullptr; child = child->next)
        if (child->type == XML_ELEMENT_NODE) found.push_back(child);
    return found;
}

// "1.2.3" or "urn:oid:1.2.3"
Condition read_identifier(const xmlNode* node, Condition::Kind kind) {
    // None or several identifiers leave open which one is meant, so the condition stays Unknown.
    const auto found = children(node, identifier_space, "Identifier");
    if (found.size() != 1) return {};
    std::string text = text_in(found[0]);
    // The prefix has eight characters and may be in capitals: "URN:OID:1.2.3" becomes "1.2.3".
    // Only a copy is put in lower case, and a text without the prefix stays whole.
    std::string start = text.substr(0, 8);
    std::ranges::transform(start, start.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    if (start == "urn:oid:") text.erase(0, start.size());
    if (text.empty() || text.find_first_not_of("0123456789.") != std::string::npos) return {};
    return {kind, text};
}

// A bit that must not be set is expressed as None of that one bit, so the judge needs no separate
// kind for it. A value other than the four spellings is Unknown.
Condition read_key_usage_bit(xmlNode* node) {
    Condition bit{Condition::Kind::KeyUsage, attribute(node, "name")};
    const std::string value = text_in(node);
    if (value == "true" || value == "1") return bit;
    if (value == "false" || value == "0") return {Condition::Kind::None, "", {std::move(bit)}};
    return {};
}

// A criterion holds when everything in it does; an empty one says nothing.
template <typename Read>
Condition read_all(const xmlNode* node, const Read& read) {
    // An element that `read` doesn't recognise still adds its Unknown part. Leaving it out would
    // make the criterion easier to meet than the list says.
    Condition condition{Condition::Kind::All};
    for (xmlNode* part : elements(node))
        condition.parts.push_back(read(part));
    return condition.parts.empty() ? Condition{} : condition;
}

// Chooses by the element's name how its parts are read. The two namespaces matter, since an
// element with the right name from another one isn't recognised and ends as Unknown.
Condition read_criterion(const xmlNode* node) {
    const auto identifiers = [node](std::string_view space, std::string_view name,
                                    Condition::Kind kind) {
        return read_all(node, [&](const xmlNode* part) {
            return is_element(part, space, name) ? read_identifier(part, kind) : Condition{};
        });
    };
    if (is_element(node, qualification_space, "KeyUsage")) {
        return read_all(node, [](xmlNode* part) {
            return is_element(part, qualification_space, "KeyUsageBit") ? read_key_usage_bit(part)
                                                                        : Condition{};
        });
    }
    if (is_element(node, qualification_space, "PolicySet")) {
        return identifiers(qualification_space, "PolicyIdentifier", Condition::Kind::Policy);
    }
    if (is_element(node, further_space, "ExtendedKeyUsage")) {
        return identifiers(further_space, "KeyPurposeId", Condition::Kind::ExtendedKeyUsage);
    }
    if (is_element(node, further_space, "CertSubjectDNAttribute")) {
        return identifiers(further_space, "AttributeOID", Condition::Kind::SubjectAttribute);
    }
    return {};
}

// Lists may lie within lists, and each becomes one condition with its own assertion. For example,
// "all" of a policy set and a nested "none" gives All with two parts, the second of kind None. An
// assertion that is none of the three leaves the kind Unknown, whatever the parts are.
Condition read_criteria(xmlNode* list) {
    const std::string assertion = attribute(list, "assert");
    Condition condition;
    if (assertion == "all") condition.kind = Condition::Kind::All;
    if (assertion == "atLeastOne") condition.kind = Condition::Kind::AtLeastOne;
    if (assertion == "none") condition.kind = Condition::Kind::None;
    for (xmlNode* node : elements(list)) {
        // A description is meant for people. As a part it would be Unknown and could spoil the
        // whole list.
        if (is_element(node, qualification_space, "Description")) continue;
        if (is_element(node, qualification_space, "CriteriaList")) {
            condition.parts.push_back(read_criteria(node));
        } else if (is_element(node, qualification_space, "otherCriteriaList")) {
            // This element is a mere wrapper without an assertion, so its contents become parts of
            // the surrounding list.
            for (const xmlNode* other : elements(node))
                condition.parts.push_back(read_criterion(other));
        } else {
            condition.parts.push_back(read_criterion(node));
        }
    }
    // Returned as Unknown because All and None of no parts would hold for every certificate.
    return condition.parts.empty() ? Condition{} : condition;
}

Qualification read_qualification(const xmlNode* element) {
    Qualification qualification;
    for (const xmlNode* group : children(element, qualification_space, "Qualifiers")) {
        for (xmlNode* qualifier : children(group, qualification_space, "Qualifier")) {
            qualification.qualifiers.push_back(short_name(attribute(qualifier, "uri")));
        }
    }
    const auto criteria = children(element, qualification_space, "CriteriaList");
    // With no list of criteria, or more than one, the qualifiers stay but their condition remains
    // Unknown.
    if (criteria.size() == 1) qualification.condition = read_criteria(criteria[0]);
    return qualification;
}

// Without a use that is named, the service issues certificates for all of them.
class Uses {
  public:
    void add(const xmlNode* information) {
        for (const xmlNode* address : children(information, list_space, "URI")) {
            const std::string use = short_name(text_in(address));
            if (use == "ForeSignatures") has_signatures_ = true;
            if (use == "ForeSeals" || use == "ForWebSiteAuthentication") has_others_ = true;
        }
    }
    // Seals alone give false. Signatures together with seals give true, and so does a service that
    // names neither.
    bool include_signatures() const { return has_signatures_ || !has_others_; }

  private:
    bool has_signatures_ = false, has_others_ = false;
};

// They say nothing about who is qualified.
bool is_harmless(const xmlNode* extension) {
    return is_element(extension, list_space, "ExpiredCertsRevocationInfo") ||
           is_element(extension, further_space, "TakenOverBy");
}

}  // namespace

ServiceExtensions read_service_extensions(const xmlNode* state) {
    ServiceExtensions result;
    Uses uses;
    for (const xmlNode* group : children(state, list_space, "ServiceInformationExtensions")) {
        for (xmlNode* extension : children(group, list_space, "Extension")) {
            // An extension counts as critical unless it plainly says otherwise. The two kinds that
            // are understood are read either way.
            const std::string critical = attribute(extension, "Critical");
            for (const xmlNode* content : elements(extension)) {
                if (is_element(content, qualification_space, "Qualifications")) {
                    for (const xmlNode* element : elements(content))
                        result.qualifications.push_back(read_qualification(element));
                } else if (is_element(content, list_space, "AdditionalServiceInformation")) {
                    uses.add(content);
                } else if (critical != "false" && critical != "0" && !is_harmless(content)) {
                    // An empty qualification has an Unknown condition, which passes the doubt on
                    // to whoever judges the certificate.
                    result.qualifications.emplace_back();
                }
            }
        }
    }
    // Only now have all extensions been seen. A use named in a later one could have changed the
    // outcome.
    result.is_for_signatures = uses.include_signatures();
    return result;
}

}  // namespace orvan::trust
