#include "traces.h"

#include "pdfobj/fonts/font_cutting.h"
#include "pdfobj/fonts/to_unicode.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/usage.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectId;
using pdfobj::ObjectSet;
using Codes = std::vector<bool>;

// `value` is an object or stands in one.
void drop_entries(QPDFObjectHandle value, const ObjectSet& dropped) {
    if (value.isStream()) value = value.getDict();
    if (value.isArray()) {
        for (QPDFObjectHandle item : value.getArrayAsVector()) {
            if (!item.isIndirect()) drop_entries(item, dropped);
        }
    }
    if (!value.isDictionary()) return;
    for (const auto& [key, entry] : value.getDictAsMap()) {
        QPDFObjectHandle names = entry;
        if ((key == "/XObject" || key == "/Font") && names.isDictionary()) {
            for (const auto& [name, object] : names.getDictAsMap()) {
                if (dropped.contains(id_of(object))) names.removeKey(name);
            }
        } else if (!names.isIndirect()) {
            drop_entries(names, dropped);
        }
    }
}

void cut_text_map(QPDFObjectHandle font, const Codes& codes) {
    QPDFObjectHandle map = font.getKey("/ToUnicode");
    Bytes text;
    if (!map.isStream() || !pdfobj::append_decoded_data(text, map)) return;
    const auto cut = pdfobj::cut_to_unicode(as_text(text), codes);
    if (!cut) return;
    // Another font may use the old one.
    QPDFObjectHandle own = map.copyStream();
    pdfobj::replace_data(own, as_bytes(*cut));
    font.replaceKey("/ToUnicode", own);
}

void cut_glyph_names(QPDFObjectHandle font, const Codes& codes) {
    QPDFObjectHandle differences = entry_of(font.getKey("/Encoding"), "/Differences");
    if (!differences.isArray()) return;
    QPDFObjectHandle remaining = QPDFObjectHandle::newArray();
    std::size_t code = 0, next = codes.size();
    for (QPDFObjectHandle item : differences.getArrayAsVector()) {
        if (item.isInteger()) code = static_cast<std::size_t>(item.getIntValue());
        if (!item.isName()) continue;
        if (code < codes.size() && codes[code]) {
            if (code != next) {
                remaining.appendItem(QPDFObjectHandle::newInteger(static_cast<long long>(code)));
            }
            remaining.appendItem(item);
            next = code + 1;
        }
        ++code;
    }
    QPDFObjectHandle encoding = font.getKey("/Encoding").shallowCopy();
    encoding.replaceKey("/Differences", remaining);
    font.replaceKey("/Encoding", encoding);
}

class FontTraces {
  public:
    FontTraces(const pdfobj::Document& document, const pdfobj::Usage& usage)
        : document_(document), usage_(usage) {}

    void cut(const ObjectSet& fonts) {
        for (const ObjectId& id : fonts) {
            QPDFObjectHandle font = document_.object(id);
            const auto codes = usage_.codes.find(id.number);
            if (!font.isDictionary() || codes == usage_.codes.end()) continue;
            cut_text_map(font, codes->second);
            cut_glyph_names(font, codes->second);
            const ObjectId program = id_of(pdfobj::font_file(font));
            if (program.number != 0) programs_.insert(program);
        }
        if (!programs_.empty()) cut_programs();
    }

  private:
    void cut_programs() {
        std::map<ObjectId, std::vector<pdfobj::FontUse>> uses;
        for (const auto& [number, codes] : usage_.codes) {
            QPDFObjectHandle font = document_.object({number, 0});
            if (!font.isDictionary()) continue;
            const ObjectId program = id_of(pdfobj::font_file(font));
            if (programs_.contains(program)) uses[program].push_back({font, codes});
        }
        for (const auto& [program, fonts] : uses) {
            Bytes data;
            QPDFObjectHandle stream = document_.object(program);
            if (usage_.whole_font_files.contains(program.number) ||
                !pdfobj::append_decoded_data(data, stream)) {
                continue;
            }
            const auto glyphs = pdfobj::used_glyphs(data, fonts);
            const auto cut = glyphs ? pdfobj::cut_font(data, *glyphs) : std::nullopt;
            if (!cut) continue;
            pdfobj::replace_data(stream, *cut);
            if (stream.getDict().hasKey("/Length1")) {
                stream.getDict().replaceKey(
                    "/Length1", QPDFObjectHandle::newInteger(static_cast<long long>(cut->size())));
            }
        }
    }

    const pdfobj::Document& document_;
    const pdfobj::Usage& usage_;
    ObjectSet programs_;
};

}  // namespace

void remove_traces(const pdfobj::Document& document, const ObjectSet& taken,
                   const ObjectSet& fonts) {
    if (taken.empty() && fonts.empty()) return;
    pdfobj::Usage usage;
    pdfobj::UsageSurvey survey(usage);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        survey.add_page(page);
    survey.add_rest(document, pdfobj::reachable_objects(document));

    ObjectSet unused;
    for (const ObjectId& id : taken) {
        const bool is_drawn =
            usage.images.contains(id.number) || usage.followed.contains(id.number);
        if (!is_drawn) unused.insert(id);
    }
    ObjectSet cut;
    for (const ObjectId& id : fonts) {
        if (usage.whole_fonts.contains(id.number)) continue;
        cut.insert(id);
        if (!usage.codes.contains(id.number)) unused.insert(id);
    }
    FontTraces(document, usage).cut(cut);
    if (unused.empty()) return;
    for (const ObjectId& id : document.listed())
        drop_entries(document.object(id), unused);
}

}  // namespace orvan::redact
