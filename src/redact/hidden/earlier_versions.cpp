#include "earlier_versions.h"

#include <algorithm>
#include <array>
#include <set>

#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "wording.h"

namespace orvan::redact {

namespace {

constexpr std::size_t most_versions = 100;

// Just past each mark at which the file once ended, the newest first.
std::vector<std::size_t> former_ends(std::string_view file) {
    constexpr std::string_view mark = "%%EOF";
    std::vector<std::size_t> ends;
    for (std::size_t place = file.rfind(mark); place != file.npos && place > 0;
         place = file.rfind(mark, place - 1)) {
        ends.push_back(place + mark.size());
        if (ends.size() > most_versions) break;
    }
    if (!ends.empty()) ends.erase(ends.begin());
    return ends;
}

// What an object says by itself: texts and data, but not when it was changed.
std::set<std::string> sayings(QPDFObjectHandle object) {
    static constexpr std::array<std::string_view, 4> dates{"/ModDate", "/M", "/CreationDate",
                                                           "/ID"};
    constexpr std::size_t most_parts = 100'000;
    std::set<std::string> found;
    std::vector<QPDFObjectHandle> open{object};
    for (std::size_t parts = 0; !open.empty() && parts < most_parts; ++parts) {
        QPDFObjectHandle part = open.back();
        open.pop_back();
        if (part.isString() && !part.getStringValue().empty()) found.insert(part.getStringValue());
        if (part.isStream()) {
            Bytes data;
            pdfobj::append_stored_data(data, part);
            if (!data.empty()) found.insert(std::string(as_text(data)));
            part = part.getDict();
        }
        const auto add = [&](const QPDFObjectHandle& inner) {
            if (!QPDFObjectHandle(inner).isIndirect()) open.push_back(inner);
        };
        if (part.isArray()) std::ranges::for_each(part.getArrayAsVector(), add);
        if (!part.isDictionary()) continue;
        for (const auto& [key, value] : part.getDictAsMap())
            if (std::ranges::find(dates, key) == dates.end()) add(value);
    }
    return found;
}

// Programs pack objects into these, and read them when they open the file.
bool is_packing(QPDFObjectHandle object) {
    QPDFObjectHandle type = object.isStream() ? object.getDict().getKey("/Type") : object;
    return type.isNameAndEquals("/ObjStm") || type.isNameAndEquals("/XRef");
}

bool is_same_place(const QPDFXRefEntry& a, const QPDFXRefEntry& b) {
    if (a.getType() != b.getType()) return false;
    if (a.getType() == 1) return a.getOffset() == b.getOffset();
    return a.getType() != 2 || (a.getObjStreamNumber() == b.getObjStreamNumber() &&
                                a.getObjStreamIndex() == b.getObjStreamIndex());
}

bool says_more(const pdfobj::Document& earlier, const pdfobj::Document& present) {
    const auto now = present.qpdf().getXRefTable();
    for (const auto& [id, entry] : earlier.qpdf().getXRefTable()) {
        const auto same = now.find(id);
        if (entry.getType() == 0) continue;
        if (same != now.end() && is_same_place(entry, same->second)) continue;
        QPDFObjectHandle before = earlier.qpdf().getObject(id);
        if (is_packing(before)) continue;
        const std::set<std::string> left = sayings(present.qpdf().getObject(id));
        const std::set<std::string> said = sayings(before);
        if (!std::ranges::includes(left, said)) return true;
    }
    return false;
}

}  // namespace

std::optional<HiddenDataFinding> find_earlier_versions(
    const SharedBytes& file, const std::optional<pdfobj::Password>& password) {
    const std::vector<std::size_t> ends = former_ends(as_text(*file));
    if (ends.empty()) return std::nullopt;
    pdfobj::Document::Options options{.password = password, .leave_attachments_locked = true};
    std::size_t count = 0;
    try {
        const pdfobj::Document present = pdfobj::Document::open(file, options);
        options.recover = false;
        for (const std::size_t end : ends) {
            options.length = end;
            try {
                count += says_more(pdfobj::Document::open(file, options), present) ? 1 : 0;
            } catch (const pdfobj::PdfError&) {
                // Files for the web have such a mark near their beginning.
            }
        }
    } catch (const pdfobj::PdfError&) {
        return std::nullopt;
    }
    if (count == 0) return std::nullopt;
    HiddenDataFinding finding{HiddenDataCategory::EarlierVersions};
    finding.count = count;
    finding.detail = counted(count, "earlier version", "earlier versions") +
                     " of this document. What was changed or deleted since can still be read in "
                     "the file.";
    return finding;
}

}  // namespace orvan::redact
