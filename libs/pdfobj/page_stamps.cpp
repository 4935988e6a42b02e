/*
 * Puts further content behind what a page paints, in the graphics state that the page began with.
 * A content is first scanned for what it leaves open: saved states, marked content, a text object,
 * settings made outside any "q". From this come the operators that close it, and a "q" of our own
 * goes in front. If something inside the text has to be mended, the text is rewritten; otherwise
 * the page's own streams are set between two small ones, which pages with the same ends share.
 */
#include "page_stamps.h"

#include <vector>

#include "content_stream.h"
#include "stream_data.h"

namespace orvan::pdfobj {

namespace {

// What a content leaves open at its end.
struct OpenEnds {
    bool changes_state = false;  // outside of all "q" and "Q"
    std::size_t states = 0;
    std::size_t marks = 0;
    bool text = false;
    std::vector<std::size_t> stray_restores;  // "Q" without "q", which viewers pass over
    std::size_t last_operation = 0;           // where it ends
    bool breaks_off = false;

    bool is_clean() const {
        return !changes_state && states == 0 && marks == 0 && !text && stray_restores.empty() &&
               !breaks_off;
    }
    // Has one "Q" more than there are open states, for the "q" that goes in front: one state left
    // open gives two. "ET" comes first, as a text object may not hold a "Q".
    std::string closing() const {
        std::string closing = text ? "\nET" : "";
        for (std::size_t i = 0; i <= states; ++i)
            closing += "\nQ";
        for (std::size_t i = 0; i < marks; ++i)
            closing += "\nEMC";
        return closing + '\n';
    }
};

OpenEnds read_open_ends(std::string_view content) {
    OpenEnds ends;
    const auto visit = [&](const Operation& operation) {
        const std::string_view name = operation.name;
        ends.last_operation = operation.end;
        if (name == "q") {
            ++ends.states;
        } else if (name == "Q") {
            if (ends.states > 0) {
                --ends.states;
            } else {
                // The end lies just behind the operator, so one less is the "Q" itself, which
                // closed() can blank without shifting other offsets.
                ends.stray_restores.push_back(operation.end - 1);
            }
        } else if (name == "BDC" || name == "BMC") {
            ++ends.marks;
        } else if (name == "EMC") {
            if (ends.marks > 0) --ends.marks;
        } else {
            if (name == "BT" || name == "ET") ends.text = name == "BT";
            // Settings made inside a "q" vanish at its "Q", so only those at depth 0 count.
            if (ends.states == 0) ends.changes_state = true;
        }
        return true;
    };
    ends.breaks_off = !for_each_operation(content, visit);
    return ends;
}

// What viewers pass over would end our own state, or swallow what follows.
std::string closed(const std::string& content, const OpenEnds& ends) {
    std::string text = content.substr(0, ends.last_operation);
    for (const std::size_t restore : ends.stray_restores)
        text[restore] = ' ';
    return "q\n" + text + ends.closing();
}

}  // namespace

std::string with_state_restored(std::string content) {
    const OpenEnds ends = read_open_ends(content);
    return ends.is_clean() ? std::move(content) : closed(content, ends);
}

QPDFObjectHandle own_content_array(QPDFObjectHandle page) {
    QPDFObjectHandle contents = page.getKey("/Contents");
    QPDFObjectHandle array = QPDFObjectHandle::newArray();
    // The streams themselves are not copied; a page without contents gets an empty array.
    if (contents.isStream()) array.appendItem(contents);
    for (int i = 0; contents.isArray() && i < contents.getArrayNItems(); ++i)
        array.appendItem(contents.getArrayItem(i));
    return array;
}

QPDFObjectHandle PageStamps::shared_stream(const std::string& text) {
    const auto found = shared_streams_.find(text);
    if (found != shared_streams_.end()) return found->second;
    return shared_streams_.emplace(text, new_stream(document_, as_bytes(text))).first->second;
}

// A stamp begins with the state that the page began with.
void PageStamps::restore_state_behind(QPDFObjectHandle page) {
    const PageContent content = page_content(page);
    const OpenEnds ends = read_open_ends(content.text);
    if (ends.is_clean()) return;
    if (content.whole && (ends.breaks_off || !ends.stray_restores.empty()))
        return set_page_content(document_, page, {closed(content.text, ends)});
    QPDFObjectHandle streams = own_content_array(page);
    streams.insertItem(0, shared_stream("q\n"));
    streams.appendItem(shared_stream(ends.closing()));
    page.replaceKey("/Contents", streams);
}

void PageStamps::append(QPDFObjectHandle page, const std::string& content) {
    // Has to come first, as it may replace /Contents, which is read again below.
    restore_state_behind(page);
    QPDFObjectHandle streams = own_content_array(page);
    streams.appendItem(new_stream(document_, as_bytes(content)));
    page.replaceKey("/Contents", streams);
}

}  // namespace orvan::pdfobj
