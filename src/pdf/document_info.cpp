/*
 * Reads the Info dictionary of a PDF and changes four of its texts, keeping the XMP packet in
 * step. An update first loses what the document says already, then goes into the dictionary, and
 * the same texts go on to the packet. set_info does this for a document that is open;
 * apply_info_update wraps it for a whole file, with the checks for encryption and signatures ahead
 * of it and the writing after it. The table `fields` drives the loops that compare, write and
 * merge.
 */
#include "document_info.h"

#include "base/app_error.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"
#include "xmp_packet.h"

namespace orvan::pdf {

namespace {

// Ties a key of the dictionary to the member of PdfInfoUpdate that carries its text, so that one
// loop can treat all of them alike.
struct Field {
    const char* key;
    std::optional<std::string> PdfInfoUpdate::*text;
};

// A row added here is compared, written and merged without further code, but
// PdfInfoUpdate::empty() names its members itself and has to be extended as well.
constexpr Field fields[] = {{"/Title", &PdfInfoUpdate::title},
                            {"/Author", &PdfInfoUpdate::author},
                            {"/Subject", &PdfInfoUpdate::subject},
                            {"/Keywords", &PdfInfoUpdate::keywords}};

const char* const update_failure = "Could not update document metadata.";

// Null when the file has none that counts: one that stands in the trailer itself does not.
QPDFObjectHandle info_of(const pdfobj::Document& document) {
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    return info.isIndirect() && info.isDictionary() ? info : QPDFObjectHandle::newNull();
}

std::optional<std::string> entry(QPDFObjectHandle info, const char* key) {
    // This is where the null from info_of ends up: without a dictionary each entry is absent.
    if (!info.isDictionary()) return std::nullopt;
    return pdfobj::decode_info_text(info.getKey(key));
}

QPDFObjectHandle writable_info(const pdfobj::Document& document) {
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    if (info.isIndirect()) {
        // A reference that leads to something else is refused, not overwritten.
        if (!info.isDictionary()) throw AppError(update_failure);
        return info;
    }
    // Readers look for an object of its own; what stood in the trailer moves there.
    info = document.qpdf().makeIndirectObject(
        info.isDictionary() ? info.shallowCopy() : QPDFObjectHandle::newDictionary());
    // Until the trailer refers to the new object, changes to it would not belong to the document.
    document.trailer().replaceKey("/Info", info);
    return info;
}

void set_info_text_entry(QPDFObjectHandle info, const char* key, const std::string& text) {
    // An empty text removes the entry, so no empty string is left in the file.
    if (text.empty()) {
        info.removeKey(key);
    } else {
        info.replaceKey(key, QPDFObjectHandle::newString(pdfobj::encode_info_text(text)));
    }
}

void replace_packet(QPDFObjectHandle stream, const std::string& packet) {
    if (stream.getDict().hasKey("/Filter")) {
        pdfobj::replace_data(stream, as_bytes(packet));
    } else {  // for programs that know no PDF
        // Without filter and parameters the packet is stored as plain text, which a search through
        // the raw bytes can find.
        const QPDFObjectHandle none = QPDFObjectHandle::newNull();
        stream.replaceStreamData(packet, none, none);
    }
}

void set_in_packet(const pdfobj::Document& document, const InfoTexts& texts) {
    QPDFObjectHandle stream = document.catalog().getKey("/Metadata");
    // Without changed texts the packet stays untouched, even one that could not be rewritten.
    if (texts.empty() || !stream.isStream()) return;
    Bytes packet;
    pdfobj::append_decoded_data(packet, stream);
    if (const std::optional<std::string> changed = changed_xmp(as_text(packet), texts)) {
        replace_packet(stream, *changed);
    } else {  // people could still read in it what was cleared
        document.catalog().removeKey("/Metadata");
    }
}

// The update without what the document says already. People change one entry and send them all;
// the others stay as their program wrote them.
PdfInfoUpdate only_changes(const pdfobj::Document& document, PdfInfoUpdate update) {
    // Also one that nobody was shown: what was left empty is to be empty.
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    for (const Field& field : fields) {
        std::optional<std::string>& text = update.*field.text;
        // An absent entry equals an empty text. With the title "A" in the file, an update of title
        // "A" and author "B" keeps the author alone.
        if (text && *text == entry(info, field.key).value_or("")) text.reset();
    }
    return update;
}

// "1.7" out of "%PDF-1.7", which may stand behind some foreign bytes.
std::string header_version(std::string_view file) {
    constexpr std::string_view mark = "%PDF-";
    // The whole mark has to lie within the first 1024 bytes.
    const std::size_t start = file.substr(0, 1024).find(mark);
    if (start == std::string_view::npos) return "";
    const std::string_view rest = file.substr(start + mark.size(), 16);
    // Of "1.7\r\n" the "1.7" is left. Without a line end among the 16 characters all of them are
    // kept, as substr takes npos for the rest.
    return std::string(rest.substr(0, rest.find_first_of("\r\n")));
}

pdfobj::Document open_for_update(const SharedBytes& file) {
    const char* const refusal = "Metadata cannot be edited on an encrypted document.";
    try {
        auto document = pdfobj::Document::open(file);
        // Also for files that open without a password; both cases give the user the same text.
        if (document.encrypted()) throw AppError(refusal);
        return document;
    } catch (const pdfobj::PdfError& error) {
        throw AppError(error.kind() == pdfobj::PdfError::Kind::PasswordNeeded ? refusal
                                                                              : update_failure);
    }
}

}  // namespace

PdfInfoUpdate PdfInfoUpdate::merged_with(const PdfInfoUpdate& later) const {
    PdfInfoUpdate merged = *this;
    for (const Field& field : fields) {
        // A later empty text wins as well, as it stands for removal: title "A" merged with title
        // "" gives "".
        if (later.*field.text) merged.*field.text = later.*field.text;
    }
    return merged;
}

DocumentInfo read_document_info(const pdfobj::Document& document) {
    QPDFObjectHandle info = info_of(document);
    return {entry(info, "/Title"), entry(info, "/Author"), document.encrypted()};
}

DocumentProperties read_document_properties(const SharedBytes& file) {
    // Taken from the raw bytes ahead of parsing, so that a file that stays locked still has its
    // version.
    const std::string version = header_version(as_text(*file));
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        QPDFObjectHandle info = info_of(document);
        // The values go by position and have to follow the order of the members in
        // DocumentProperties.
        return {entry(info, "/Title"),        entry(info, "/Author"),  entry(info, "/Subject"),
                entry(info, "/Keywords"),     entry(info, "/Creator"), entry(info, "/Producer"),
                entry(info, "/CreationDate"), entry(info, "/ModDate"), version};
    } catch (const pdfobj::PdfError& error) {
        if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded) {
            throw AppError("Could not read the document.");
        }
        DocumentProperties locked;
        locked.version = version;
        return locked;
    }
}

void set_info(const pdfobj::Document& document, const PdfInfoUpdate& update) {
    const PdfInfoUpdate changes = only_changes(document, update);
    QPDFObjectHandle info = writable_info(document);
    InfoTexts texts;
    for (const Field& field : fields) {
        const std::optional<std::string>& text = changes.*field.text;
        if (!text) continue;
        set_info_text_entry(info, field.key, *text);
        // Removed entries go along as empty texts, so that the packet is to lose them too.
        texts[field.key] = *text;
    }
    set_in_packet(document, texts);
}

bool withdraw_standards_claim(const pdfobj::Document& document) {
    QPDFObjectHandle stream = document.catalog().getKey("/Metadata");
    if (!stream.isStream()) return false;
    Bytes packet;
    pdfobj::append_decoded_data(packet, stream);
    const auto changed = changed_xmp(as_text(packet), {{std::string(standards_claim), ""}});
    // Unlike in set_in_packet, a packet that cannot be rewritten stays where it is, and the answer
    // is false.
    if (!changed || *changed == as_text(packet)) return false;
    replace_packet(stream, *changed);
    return true;
}

SharedBytes apply_info_update(const SharedBytes& file, const PdfInfoUpdate& update) {
    const pdfobj::Document document = open_for_update(file);
    if (morvel::has_signatures(document)) {
        // Writing the file anew would break its signatures. If the update changes nothing, the
        // same bytes go back.
        if (!only_changes(document, update).empty())
            throw AppError(AppError::SignedDocumentReadOnly);
        return file;
    }
    set_info(document, update);
    try {
        return share(pdfobj::write_document(document));
    } catch (const std::exception&) {
        throw AppError(update_failure);
    }
}

}  // namespace orvan::pdf
