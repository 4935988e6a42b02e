#include "revocation_sources.h"

#include <algorithm>

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "base/unicode.h"

namespace morvel {

namespace {

constexpr std::uint8_t uri_tag = 0x86;

void add_uri(const DerTlv& name, std::vector<std::string>& urls) {
    const std::string_view text = orvan::as_text(name.value);
    if (name.tag == uri_tag && orvan::is_utf8(text)) urls.emplace_back(text);
}

// DistributionPoint ::= SEQUENCE { [0] { [0] fullName } }
void add_distribution_point(ByteView content, std::vector<std::string>& urls) {
    try {
        DerFields fields(content);
        if (!fields.next_is(explicit_0_tag)) return;
        DerFields point(fields.take("distributionPoint").value);
        if (!point.next_is(explicit_0_tag)) return;
        DerFields names(point.take("fullName").value);
        while (!names.empty())
            add_uri(names.take("GeneralName"), urls);
    } catch (const DerError&) {
        // What was found before stays.
    }
}

}  // namespace

std::vector<std::string> parse_authority_info_access(const Certificate& certificate,
                                                     AccessMethod method) {
    const Bytes wanted =
        der_oid(method == AccessMethod::Ocsp ? "1.3.6.1.5.5.7.48.1" : "1.3.6.1.5.5.7.48.2");
    const auto extension = certificate.extension("1.3.6.1.5.5.7.1.1");
    if (!extension) return {};
    try {
        std::vector<std::string> urls;
        DerFields descriptions(DerFields(*extension).take(sequence_tag, "AIA", "AIA").value);
        while (!descriptions.empty()) {
            const DerTlv description = descriptions.take("AccessDescription");
            if (description.tag != sequence_tag) continue;
            DerFields fields(description.value);
            const DerTlv type = fields.take("accessMethod");
            if (type.tag != oid_tag || !std::ranges::equal(type.whole, wanted)) continue;
            if (!fields.empty()) add_uri(fields.take("accessLocation"), urls);
        }
        return urls;
    } catch (const DerError&) {
        return {};
    }
}

std::vector<std::string> read_crl_distribution_points(const Certificate& certificate) {
    const auto extension = certificate.extension("2.5.29.31");
    if (!extension) return {};
    try {
        std::vector<std::string> urls;
        DerFields points(DerFields(*extension).take(sequence_tag, "points", "points").value);
        while (!points.empty()) {
            const DerTlv point = points.take("DistributionPoint");
            if (point.tag == sequence_tag) add_distribution_point(point.value, urls);
        }
        return urls;
    } catch (const DerError&) {
        return {};
    }
}

}  // namespace morvel
