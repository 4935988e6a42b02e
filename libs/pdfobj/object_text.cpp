/*
 * Writes QPDF objects as PDF text and gathers the objects they refer to. Each reference that is
 * written goes through the queue, which gives it its number in the new file and keeps the object
 * to be written later, so writing one object can add more to the queue. Nested values pass the
 * output and the key for strings along in a Target. The numbers of attached files are noted while
 * dictionaries are written, and decide later how those streams are encrypted.
 */
#include "object_text.h"

#include <algorithm>

#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

std::optional<ObjectId> ObjectQueue::add(QPDFObjectHandle reference) {
    ObjectId id = id_of(reference);
    if (id.number > largest_object_number && reference.isNull()) return std::nullopt;
    // The key is the number without the generation, so references that differ only in that share
    // one item.
    const auto [known, is_new] = numbers_.try_emplace(id.number, id.number);
    if (is_new) {
        items_.push_back(live_object(reference));
        // Counted after the item went in, so numbers start at 1: references to 12, 7 and 12 become
        // 1, 2 and 1.
        if (numbers_anew_) known->second = static_cast<std::uint32_t>(items_.size());
        items_.back().id.number = known->second;
        highest_number_ = std::max(highest_number_, known->second);
    }
    id.number = known->second;
    return id;
}

// A number has one live object, the one with the highest generation: the others were deleted.
// Some files refer to it by a wrong generation, which lenient readers overlook, so the reference
// stays as it is and the object stays with it. A generation that leads to nothing is a damaged one.
ObjectQueue::Item ObjectQueue::live_object(const QPDFObjectHandle& reference) const {
    const ObjectId id = id_of(reference);
    const std::vector<ObjectId>& listed = document_.listed();
    // No generation is above 65535, so the entry before this one is the highest of the number.
    // With 7 0, 7 2 and 9 0 listed, a reference to 7 0 arrives at 9 0 and steps back to 7 2. This
    // needs the list sorted by number, then generation.
    const auto after = std::upper_bound(listed.begin(), listed.end(), ObjectId{id.number, 65535});
    if (after == listed.begin() || std::prev(after)->number != id.number) return {id, reference};
    if (*std::prev(after) == id) return {id, reference};  // without parsing it
    QPDFObjectHandle live = document_.object(*std::prev(after));
    if (live.isNull()) return {id, reference};
    return {*std::prev(after), live};
}

bool is_signature(QPDFObjectHandle object) {
    return object.isDictionaryOfType("/Sig") && object.hasKey("/ByteRange") &&
           object.getKey("/Contents").isString();
}

// Copies the entries as they are stored instead of writing them anew. On false nothing has been
// added to the output or the queue, and the dictionary has to be written another way. Numbers and
// strings stay as they stand, so this fits only where the new file changes neither.
bool ObjectText::copy_dictionary(Bytes& out, const QPDFObjectHandle& object) {
    if (stored_ == nullptr) return false;
    std::vector<QPDFObjectHandle> references;
    const auto note_reference = [&](std::string_view word, bool) {
        const bool is_reference = is_digit(word.front()) && word.ends_with('R');
        if (is_reference) references.push_back(stored_->value(word));
    };
    const std::optional<RawValue> written = stored_->read(id_of(object), note_reference);
    // Signature dictionaries are left to write_dictionary, which gives their /Contents a form of
    // its own.
    if (!written || written->entries.empty() || written->find("/ByteRange")) return false;
    const char* const begin = written->entries.front().key.data();
    const std::string_view last = written->entries.back().value;
    const std::string_view entries(begin, last.data() + last.size());
    // A percent sign inside a string counts as well, which only costs the shortcut.
    const bool has_comments = entries.find('%') != entries.npos;  // these have to stay behind
    const bool leads_nowhere = !std::ranges::all_of(
        references, [&](const auto& reference) { return document_.lists(id_of(reference)); });
    if (has_comments || leads_nowhere) return false;
    append(out, "<<");
    append(out, entries);
    append(out, ">>");
    // Queued only now that the copy is certain. The numbers that come back are not used, as the
    // text already has its own.
    for (const QPDFObjectHandle& reference : references)
        queue_.add(reference);
    return true;
}

void ObjectText::write_object(Bytes& out, ObjectId id, QPDFObjectHandle object) {
    Target target{out};
    // Strings are encrypted with the id of the object around them, however deep they are nested.
    if (protection_ != nullptr) target.string_key = id;
    if (object.isStream()) {
        write_stream(target, id, object);
    } else {
        write_direct(target, object);
    }
}

void ObjectText::write_value(Target target, const QPDFObjectHandle& value) {
    if (!value.isIndirect()) return write_direct(target, value);
    const std::optional<ObjectId> id = queue_.add(value);
    // The queue refuses a reference that no reader would take, and null holds its place in an
    // array.
    if (!id) return append(target.out, "null");
    write_pdf_reference(target.out, *id);
}

void ObjectText::write_direct(Target target, QPDFObjectHandle value) {
    Bytes& out = target.out;
    switch (value.getTypeCode()) {
        case ot_boolean:
            return append(out, value.getBoolValue() ? "true" : "false");
        case ot_integer:
            return append_integer(out, value.getIntValue());
        case ot_real:
            return append(out, value.getRealValue());
        case ot_name:
            return append_name(out, name_text(value.getName()));
        case ot_string:
            return write_string(target, value.getStringValue());
        case ot_array:
            return write_array(target, value);
        case ot_dictionary:
            return write_dictionary(target, value);
        // Null ends up here, and so does whatever type has no case above.
        default:
            return append(out, "null");
    }
}

void ObjectText::write_array(Target target, QPDFObjectHandle array) {
    target.out.push_back('[');
    for (const QPDFObjectHandle& item : array.getArrayAsVector()) {
        // The first item still finds the bracket as the last byte and gets no blank before it.
        if (target.out.back() != '[') target.out.push_back(' ');
        write_value(target, item);
    }
    target.out.push_back(']');
}

void ObjectText::write_dictionary(Target target, QPDFObjectHandle dictionary) {
    QpdfEntries entries = dictionary.getDictAsMap();
    append(target.out, "<<");
    // The signature value is written in hexadecimal and past write_string, so it stays unencrypted
    // even in a protected file. It is erased from the copy so that write_entries does not write it
    // a second time.
    if (entries.contains("/ByteRange") && is_signature(dictionary)) {
        append(target.out, "/Contents ");
        append_hexadecimal_string(target.out, dictionary.getKey("/Contents").getStringValue());
        entries.erase("/Contents");
    }
    write_entries(target, entries);
    append(target.out, ">>");
}

void ObjectText::write_entries(Target target, const QpdfEntries& entries) {
    for (const auto& [key, const_value] : entries) {
        QPDFObjectHandle value = const_value;
        // A reference with a wrong generation reads as null too, but is kept when the queue finds
        // a live object for it.
        if (value.isNull() && !queue_.finds(value)) continue;  // the same as no entry
        // Noted before write_value queues the files, by their numbers in the source document,
        // which kind_of looks up. So a file counts as an attachment even if its stream lacks the
        // type.
        if (key == "/EF" && value.isDictionary()) {
            for (const auto& [name, file] : value.getDictAsMap()) {
                attachments_.insert(id_of(file).number);
            }
        }
        append_name(target.out, name_text(key));
        target.out.push_back(' ');
        write_value(target, value);
    }
}

void ObjectText::write_string(Target target, const std::string& bytes) {
    if (target.string_key) {
        append_literal_string(target.out, protection_->encrypt_string(*target.string_key, bytes));
    } else {
        append_literal_string(target.out, bytes);
    }
}

Protection::StreamKind ObjectText::kind_of(QPDFObjectHandle stream) const {
    if (stream.isStreamOfType("/Metadata")) return Protection::StreamKind::Metadata;
    if (stream.isStreamOfType("/EmbeddedFile") || attachments_.contains(id_of(stream).number)) {
        return Protection::StreamKind::Attachment;
    }
    return Protection::StreamKind::Ordinary;
}

void ObjectText::write_stream(Target target, ObjectId id, QPDFObjectHandle stream) {
    QpdfEntries entries = stream.getDict().getDictAsMap();
    entries.erase("/Length");  // may refer to an object, which then goes
    stream_data_.clear();
    // Locked data is taken over together with its crypt filter entry; for other data that entry
    // goes, and new protection may add another below.
    if (document_.is_locked(stream)) {
        append(stream_data_, document_.locked_data(stream));
    } else {
        remove_crypt_filter(entries);
        append_stored_data(stream_data_, stream);
    }
    if (protection_ != nullptr) {
        // Both steps come before the dictionary is written: the filter has to be among its
        // entries, and encryption can change the length. The key goes by the new id, the kind by
        // the source number.
        const Protection::StreamKind kind = kind_of(stream);
        if (const auto filter = protection_->crypt_filter(kind)) add_crypt_filter(entries, *filter);
        stream_data_ = protection_->encrypt_stream(id, stream_data_, kind);
    }

    Bytes& out = target.out;
    append(out, "<<");
    write_entries(target, entries);
    append(out, "/Length ");
    // Counts the data alone: 100 bytes give 100, without the newline before "endstream".
    append_integer(out, stream_data_.size());
    append(out, ">>\nstream\n");
    append(out, stream_data_);
    append(out, "\nendstream");
}

}  // namespace orvan::pdfobj
