/*
 * Reads from a certificate's extensions the web addresses where its revocation data or its
 * issuer's certificate can be had. Both readers let OpenSSL decode the extension, walk the decoded
 * list and pass its names to one filter, which copies the usable addresses out before the list is
 * freed.
 */
#include "revocation_sources.h"

#include <openssl/x509v3.h>

#include "../core/openssl.h"
#include "base/unicode.h"

namespace morvel {

namespace {

using AccessList = std::unique_ptr<AUTHORITY_INFO_ACCESS, Release<AUTHORITY_INFO_ACCESS_free>>;
using PointList = std::unique_ptr<CRL_DIST_POINTS, Release<CRL_DIST_POINTS_free>>;

// Names of other kinds, such as directory names, are skipped, and so is an address that is not
// UTF-8; neither stops the walk.
void add_uri(const GENERAL_NAME* name, std::vector<std::string>& urls) {
    if (name->type != GEN_URI) return;
    const ASN1_STRING* text = name->d.uniformResourceIdentifier;
    const std::string url(reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)),
                          static_cast<std::size_t>(ASN1_STRING_length(text)));
    if (orvan::is_utf8(url)) urls.push_back(url);
}

}  // namespace

std::vector<std::string> parse_authority_info_access(const Certificate& certificate,
                                                     AccessMethod method) {
    const int wanted = method == AccessMethod::Ocsp ? NID_ad_OCSP : NID_ad_ca_issuers;
    // Null when the extension is absent or cannot be decoded. OpenSSL counts a null stack as -1
    // elements, so the loop does not run and the result is empty.
    const AccessList list(static_cast<AUTHORITY_INFO_ACCESS*>(
        X509_get_ext_d2i(certificate.x509(), NID_info_access, nullptr, nullptr)));
    std::vector<std::string> urls;
    for (int i = 0; i < sk_ACCESS_DESCRIPTION_num(list.get()); ++i) {
        const ACCESS_DESCRIPTION* access = sk_ACCESS_DESCRIPTION_value(list.get(), i);
        if (OBJ_obj2nid(access->method) == wanted) add_uri(access->location, urls);
    }
    return urls;
}

std::vector<std::string> read_crl_distribution_points(const Certificate& certificate) {
    const PointList points(static_cast<CRL_DIST_POINTS*>(
        X509_get_ext_d2i(certificate.x509(), NID_crl_distribution_points, nullptr, nullptr)));
    std::vector<std::string> urls;
    for (int i = 0; i < sk_DIST_POINT_num(points.get()); ++i) {
        const DIST_POINT_NAME* name = sk_DIST_POINT_value(points.get(), i)->distpoint;
        // A point may carry no name at all, and type 0 is the full name; the other form is
        // relative to the CRL issuer and holds no address.
        if (name == nullptr || name->type != 0) continue;
        for (int j = 0; j < sk_GENERAL_NAME_num(name->name.fullname); ++j)
            add_uri(sk_GENERAL_NAME_value(name->name.fullname, j), urls);
    }
    return urls;
}

}  // namespace morvel
