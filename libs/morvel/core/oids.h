/*
 * Object identifiers as dotted text, the form that read_oid returns and der_oid takes. They are
 * plain character pointers, so compare them with a std::string or std::string_view; comparing two
 * pointers would compare addresses.
 */
#pragma once

namespace morvel {

// The names of what signatures hold.
constexpr const char* data_oid = "1.2.840.113549.1.7.1";
constexpr const char* signed_data_oid = "1.2.840.113549.1.7.2";
constexpr const char* content_type_oid = "1.2.840.113549.1.9.3";
constexpr const char* message_digest_oid = "1.2.840.113549.1.9.4";
constexpr const char* signing_time_oid = "1.2.840.113549.1.9.5";
constexpr const char* algorithm_protection_oid = "1.2.840.113549.1.9.52";
constexpr const char* signing_certificate_oid = "1.2.840.113549.1.9.16.2.12";
constexpr const char* timestamp_token_oid = "1.2.840.113549.1.9.16.2.14";
constexpr const char* signing_certificate_v2_oid = "1.2.840.113549.1.9.16.2.47";

}  // namespace morvel
