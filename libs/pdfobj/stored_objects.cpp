/*
 * Finds objects through the cross-reference table and reads their dictionaries straight from the
 * text of the file or of an object stream. Whatever looks unusual on the way gives no value, which
 * sends the caller to QPDF. Results of dictionary and opened object streams are kept in mutable
 * maps, so even const calls must not run in several threads at once. Single entries become QPDF
 * objects through value, which handles the simple kinds itself and has QPDF parse the others.
 */
#include "stored_objects.h"

#include <algorithm>

#include "base/numbers.h"
#include "operand.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// Usual dictionaries take some hundred bytes. In damaged files each could go on to the end.
constexpr std::size_t longest_dictionary = 4096;

std::optional<RawValue> read_dictionary(std::string_view text, std::size_t at,
                                        const WordVisitor& visit) {
    std::optional<RawValue> value = read_raw_value(text, at, visit);
    // With a repeated key, readers could disagree about which entry counts. The visitor was
    // already handed on by then, so it may have seen words of a dictionary that is refused here.
    const bool is_sound = value && !value->repeats_key && text.substr(value->begin, 2) == "<<";
    return is_sound ? std::move(value) : std::nullopt;
}

// "12 0 R" at `at`, which then moves behind it.
std::optional<ObjectId> take_reference(std::string_view text, std::size_t& at) {
    std::size_t end = at;
    const auto number = read_number(text, end, &end);
    const auto generation = read_number(text, end, &end);
    end = skip_space(text, end);
    if (!number || !generation || text.substr(end, end_of_word(text, end) - end) != "R") {
        return std::nullopt;
    }
    // Only now does the position move: after a failure the caller reads the same text again as a
    // plain number, as in "[12 0 5]".
    at = end + 1;
    // No object has a higher number.
    if (*number > largest_object_number || *generation > UINT16_MAX) return ObjectId();
    return ObjectId{static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)};
}

}  // namespace

StoredObjects::StoredObjects(QPDF& qpdf, ByteView file)
    : qpdf_(qpdf), file_(as_text(file)), table_(qpdf.getXRefTable()) {}

const RawValue* StoredObjects::dictionary(ObjectId id) const {
    // The empty entry goes in first, so a refusal is remembered as well and not tried again. Map
    // entries stay in place, which keeps the returned pointers valid as others are added.
    const auto [entry, is_new] = known_.try_emplace(id);
    if (is_new) entry->second = read(id);
    return entry->second ? &*entry->second : nullptr;
}

std::optional<RawValue> StoredObjects::read(ObjectId id, const WordVisitor& visit) const {
    const auto row = table_.find(QPDFObjGen(static_cast<int>(id.number), id.generation));
    if (row == table_.end()) return std::nullopt;
    // Type 2 lies in an object stream, type 1 at an offset in the file; free entries have neither.
    if (row->second.getType() == 2) return read_packed(row->second.getObjStreamNumber(), id, visit);
    if (row->second.getType() != 1) return std::nullopt;
    const auto offset = static_cast<std::size_t>(row->second.getOffset());
    // An offset behind the end gives an empty text, where substr alone would throw.
    const std::string_view text = file_.substr(std::min(offset, file_.size()), longest_dictionary);
    const std::optional<ObjectStart> start = read_object_start(text, 0);
    // In a damaged table the offset can lead to another object.
    if (!start || start->id != id) return std::nullopt;
    std::optional<RawValue> value = read_dictionary(text, start->value, visit);
    // Anything but endobj counts as a stream here, so unexpected words are left to QPDF, too.
    const bool is_stream =
        value && !text.substr(skip_space(text, value->end)).starts_with("endobj");
    return is_stream ? std::nullopt : std::move(value);
}

StoredObjects::Pack::Pack(QPDFObjectHandle stream) : objects(stream) {
    for (const auto& [number, place] : objects.objects())
        places[number] = place;
}

std::optional<RawValue> StoredObjects::read_packed(int stream, ObjectId id,
                                                   const WordVisitor& visit) const {
    auto known = packs_.find(stream);
    if (known == packs_.end()) known = packs_.emplace(stream, qpdf_.getObject(stream, 0)).first;
    const Pack& pack = known->second;
    const auto place = pack.places.find(id.number);
    if (place == pack.places.end()) return std::nullopt;
    // Objects in an object stream have no header and cannot be streams, so the dictionary starts
    // at once and what follows it is not checked.
    return read_dictionary(pack.objects.text().substr(place->second, longest_dictionary), 0, visit);
}

QPDFObjectHandle StoredObjects::object(ObjectId id) const {
    return object_of(qpdf_, id);
}

QPDFObjectHandle StoredObjects::value(std::string_view text) const {
    if (text.starts_with('/')) return QPDFObjectHandle::newName(name_operand(text));
    if (text.starts_with('(')) return QPDFObjectHandle::newString(string_operand(text));
    std::size_t at = 0;
    const auto next = [&]() -> std::optional<QPDFObjectHandle> {
        // Has to come before the integer, or "12 0 R" would be read as 12.
        if (const auto reference = take_reference(text, at)) return object(*reference);
        const std::string_view word = text.substr(at, end_of_word(text, at) - at);
        at += word.size();
        if (const auto integer = parse_number<long long>(word))
            return QPDFObjectHandle::newInteger(*integer);
        // Takes "0.5", ".5" and "12.", but no sign: "-1.5" goes to QPDF's parser.
        const bool is_real = word.find_first_not_of("0123456789.") == word.npos &&
                             std::ranges::count(word, '.') == 1 && word != ".";
        if (!is_real) return std::nullopt;
        return QPDFObjectHandle::newReal(std::string(word));
    };
    const auto parse = [&] { return QPDFObjectHandle::parse(&qpdf_, std::string(text)); };
    if (!text.starts_with('[')) {
        const std::optional<QPDFObjectHandle> value = next();
        return value ? *value : parse();
    }
    std::vector<QPDFObjectHandle> items;
    // The text must hold its closing bracket, as no other end is checked.
    for (at = skip_space(text, 1); text[at] != ']'; at = skip_space(text, at)) {
        const std::optional<QPDFObjectHandle> item = next();
        // One name, string or nested array among the items, and QPDF parses the whole array from
        // its beginning.
        if (!item) return parse();
        items.push_back(*item);
    }
    return QPDFObjectHandle::newArray(items);
}

}  // namespace orvan::pdfobj
