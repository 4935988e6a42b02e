#include "full_writer.h"

#include <openssl/evp.h>

#include <algorithm>

#include "base/deflate.h"
#include "base/large_bytes.h"
#include "number_room.h"
#include "object_text.h"
#include "placements.h"
#include "structure/dictionary_parts.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// Trailer entries that describe the old file, not the document.
constexpr const char* file_entries[] = {"/Size",   "/Root",    "/ID",   "/Encrypt",
                                        "/Prev",   "/XRefStm", "/Type", "/Index",
                                        "/Length", "/Filter",  "/W",    "/DecodeParms"};

// Here an office program keeps the paper that it made the file of. It ignores that itself once
// anything else in the file has changed, so it would only tell of what is gone.
constexpr const char* original_entries[] = {"/AdditionalStreams", "/DocChecksum"};

constexpr std::uint16_t objects_per_pack = 100;

// The objects of one object stream.
struct Pack {
    std::uint16_t count = 0;
    Bytes index;  // "number offset" pairs
    Bytes objects;
};

String file_id_of(ByteView content) {
    std::string digest(32, '\0');
    // To look for it takes longer than the digest of a small file.
    static const EVP_MD* const sha256 = EVP_MD_fetch(nullptr, "SHA256", nullptr);
    EVP_Digest(content.data(), content.size(), reinterpret_cast<unsigned char*>(digest.data()),
               nullptr, sha256, nullptr);
    return {digest.substr(0, 16), true};
}

// Rights that a signature over the former bytes gave to some readers. It is broken in a new file,
// and those readers would then refuse to fill in the form at all. False when there are none.
bool remove_usage_rights(const Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    QPDFObjectHandle permissions = entry_of(catalog, "/Perms");
    if (!permissions.isDictionary()) return false;
    for (const char* key : {"/UR", "/UR3"})
        permissions.removeKey(key);
    if (permissions.getKeys().empty()) catalog.removeKey("/Perms");
    return true;
}

class FullWriter {
  public:
    FullWriter(const Document& document, const WriteOptions& options, const StoredObjects* stored,
               bool makes_room = false)
        : document_(document),
          options_(options),
          makes_room_(makes_room),
          protection_(options.protection),
          // The keys of locked attachments are made of their numbers.
          queue_(document, makes_room && !document.has_locked_attachments()),
          text_(document, queue_, options.protection, stored) {}

    Bytes write() {
        // Room that stays unused costs nothing, growing would copy the whole file.
        reserve_for_file(out_, document_.bytes().size() / 2 * 3 + 65536);
        write_header();

        QPDFObjectHandle root = document_.catalog();
        // Some damaged files have the catalog itself in the trailer.
        if (!root.isIndirect()) root = document_.qpdf().makeIndirectObject(root);
        root_ = queue_.add(root).value();
        QpdfEntries trailer = document_.trailer().getDictAsMap();
        for (const char* key : file_entries)
            trailer.erase(key);
        for (const char* key : original_entries)
            trailer.erase(key);
        if (document_.has_locked_attachments()) {
            trailer["/Encrypt"] = document_.trailer().getKey("/Encrypt");
        }
        text_.write_plain_entries(kept_trailer_entries_, trailer);

        write_queued_objects();
        if (!options_.drop_unreachable) {
            queue_unreachable_objects();
            write_queued_objects();
        }
        if (options_.object_streams) {
            write_packs();
        } else if (placements_.is_sparse() && version() >= "1.5") {
            // Each unused number takes 20 bytes in a table, and next to nothing in a stream. To
            // leave them out makes poppler search the file for them.
            write_xref_stream(queue_.highest_number() + 1);
        } else {
            write_xref_table();
        }
        return std::move(out_);
    }

  private:
    std::string version() const {
        std::string version = document_.qpdf().getPDFVersion();
        if (options_.object_streams) version = std::max<std::string>(version, "1.5");
        if (protection_ != nullptr) {
            version = std::max<std::string>(version, protection_->revision() < 5 ? "1.6" : "1.7");
        }
        return version;
    }

    void write_header() {
        // The bytes above 127 tell file transfers that this is no text.
        append(out_, "%PDF-" + version() + "\n%\xE2\xE3\xCF\xD3\n");
    }

    void write_queued_objects() {
        Bytes text;
        while (!queue_.empty()) {
            auto [id, object] = queue_.next();
            text.clear();
            const bool is_copied = text_.copy_dictionary(text, object);
            // Signature values must be found as they are, outside of any compression.
            const bool is_packed = options_.object_streams && id.generation == 0 &&
                                   (is_copied || (!object.isStream() && !is_signature(object)));
            if (is_packed) {
                if (!is_copied) text_.write_plain_object(text, object);
                pack(id.number, text);
                continue;
            }
            begin_object(id);
            if (is_copied) {
                append(out_, text);
            } else {
                text_.write_object(out_, id, object);
            }
            append(out_, "\nendobj\n");
        }
    }

    void queue_unreachable_objects() {
        const ObjectId old_encryption = id_of(document_.trailer().getKey("/Encrypt"));
        for (QPDFObjectHandle object : document_.qpdf().getAllObjects()) {
            const bool describes_old_file =
                object.isStreamOfType("/XRef") || object.isStreamOfType("/ObjStm") ||
                (object.isDictionary() && object.hasKey("/Linearized")) ||
                id_of(object) == old_encryption;
            if (!describes_old_file) queue_.add(object);
        }
    }

    void begin_object(ObjectId id) {
        placements_.add(id, out_.size());
        append_integer(out_, id.number);
        out_.push_back(' ');
        append_integer(out_, id.generation);
        append(out_, " obj\n");
    }

    void pack(std::uint32_t number, ByteView text) {
        Pack& pack = open_pack_;
        placements_.add_packed(number, static_cast<std::uint32_t>(packs_.size() + 1), pack.count);
        append_integer(pack.index, number);
        pack.index.push_back(' ');
        append_integer(pack.index, pack.objects.size());
        pack.index.push_back(' ');
        append(pack.objects, text);
        pack.objects.push_back('\n');
        if (++pack.count == objects_per_pack) close_pack();
    }

    void close_pack() {
        if (open_pack_.count == 0) return;
        Dictionary dictionary{{"Type", Name{"ObjStm"}},
                              {"N", int{open_pack_.count}},
                              {"First", open_pack_.index.size()},
                              {"Filter", Name{"FlateDecode"}}};
        append(open_pack_.index, open_pack_.objects);
        packs_.push_back({std::move(dictionary), deflate(open_pack_.index)});
        open_pack_ = {};
    }

    // The streams stand at the end, as only now it is known which numbers are free for them.
    void write_packs() {
        close_pack();
        std::uint32_t number = queue_.highest_number() + 1;
        placements_.number_streams(number);
        for (Stream& pack : packs_) {
            const ObjectId id{number++, 0};
            if (protection_ != nullptr) pack.data = protection_->encrypt_stream(id, pack.data);
            pack.dictionary.set("Length", pack.data.size());
            begin_object(id);
            write_pdf_object(out_, std::exchange(pack, {}));
            append(out_, "\nendobj\n");
        }
        write_xref_stream(number);
    }

    // What a trailer and the dictionary of a cross-reference stream have in common.
    void write_trailer_entries() {
        const String changed_id = file_id_of(out_);
        String first_id = changed_id;
        QPDFObjectHandle old_ids = document_.trailer().getKey("/ID");
        if (old_ids.isArray() && old_ids.getArrayItem(0).isString()) {
            first_id.bytes = old_ids.getArrayItem(0).getStringValue();
        }
        if (protection_ != nullptr && protection_->depends_on_file_id()) {
            first_id.bytes = protection_->first_file_id();
        }
        Dictionary entries{
            {"Size", placements_.size()}, {"Root", root_}, {"ID", Array{first_id, changed_id}}};
        if (protection_ != nullptr) entries.set("Encrypt", protection_->dictionary());
        write_pdf_entries(out_, entries);
        append(out_, kept_trailer_entries_);
    }

    void write_xref_table() {
        placements_.complete();
        if (makes_room_) leave_room(out_, 0, placements_.size());
        const std::size_t offset = out_.size();
        placements_.write_table(out_);
        append(out_, "trailer\n<<");
        write_trailer_entries();
        append(out_, ">>\nstartxref\n" + std::to_string(offset) + "\n%%EOF\n");
    }

    void write_xref_stream(std::uint32_t number) {
        if (makes_room_) leave_room(out_, 0, std::uint64_t{number} + 1);
        const std::size_t offset = out_.size();
        begin_object({number, 0});  // lists itself too
        placements_.complete();
        Dictionary entries{{"Type", Name{"XRef"}}, {"Filter", Name{"FlateDecode"}}};
        const Bytes rows = deflate(placements_.stream_rows(entries));
        entries.set("Length", rows.size());
        append(out_, "<<");
        write_pdf_entries(out_, entries);
        write_trailer_entries();
        append(out_, ">>\nstream\n");
        append(out_, rows);
        append(out_, "\nendstream\nendobj\nstartxref\n" + std::to_string(offset) + "\n%%EOF\n");
    }

    const Document& document_;
    const WriteOptions& options_;
    bool makes_room_;
    const Protection* protection_;
    ObjectQueue queue_;
    ObjectText text_;
    Placements placements_;
    Pack open_pack_;
    std::vector<Stream> packs_;
    ObjectId root_;
    Bytes kept_trailer_entries_;
    Bytes out_;
};

}  // namespace

Bytes write_document(const Document& document, const WriteOptions& options) {
    if (document.has_locked_attachments() && (options.protection || options.object_streams)) {
        throw PdfError(PdfError::Kind::Unsupported, "the document's attachments are locked");
    }
    WriteOptions wanted = options;
    // A file of many small objects would become several times as large when it is unpacked, and
    // whoever read it knows packed ones.
    const bool was_packed = document.trailer().hasKey("/W");
    wanted.object_streams |= was_packed && !document.has_locked_attachments();
    try {
        const bool is_as_stored = !remove_usage_rights(document) && options.protection == nullptr;
        Bytes file =
            FullWriter(document, wanted, is_as_stored ? document.stored() : nullptr).write();
        if (!options.keeps_numbers && lacks_room(file)) {
            file = FullWriter(document, wanted, nullptr, true).write();
        }
        document.require_readable();
        return file;
    } catch (const PdfError&) {
        throw;
    } catch (const std::runtime_error& error) {
        throw PdfError(PdfError::Kind::Damaged, error.what());
    }
}

}  // namespace orvan::pdfobj
