#pragma once

#include <optional>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

namespace orvan::pdfobj {

// A text string's characters by its byte-order mark (UTF-16BE, UTF-8), else as UTF-8 when the
// bytes are valid UTF-8 (older files of this program), else PDFDocEncoding. Never fails: what
// cannot be decoded becomes U+FFFD.
std::string decode_text(const std::string& bytes);

// The text of a string or name object; none for any other.
std::optional<std::string> pdf_object_text(QPDFObjectHandle object);

// ASCII as it is, everything else as UTF-16BE with its mark: what every reader understands.
std::string encode_text(const std::string& utf8);
QPDFObjectHandle text_object(const std::string& utf8);

// An entry of the document information. None for what is not a string, is empty or only white
// space.
std::optional<std::string> decode_info_text(QPDFObjectHandle object);

// Always UTF-16BE with its mark, ASCII too.
std::string encode_info_text(const std::string& utf8);

// "D:20261225093000+01'00'", in the given offset from UTC.
std::string format_pdf_date(std::int64_t unix_seconds, int utc_offset_minutes = 0);

// The same in the local time of that moment.
std::string local_pdf_date(std::int64_t unix_seconds);
std::string pdf_date_now();

// Seconds since 1970 in UTC; parts that are missing count as their smallest value, a missing zone
// as UTC. None for what is no date.
std::optional<std::int64_t> parse_pdf_date(const std::string& text);

}  // namespace orvan::pdfobj
