/*
 * Opens a PDF through QPDF and answers questions about its objects, numbers, encryption and
 * damage. open() calls parse(), which chooses how to go about the password, and read() then makes
 * one attempt with a fresh QPDF. Only when that finds damage, and recovery is allowed, does
 * recover() rebuild the table of objects and parse again. read() sets qpdf_ and input_ last, so
 * that an attempt that fails in it leaves nothing behind. Later answers rest on these two, and
 * costly ones are kept in mutable members.
 */
#include "document.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <new>
#include <qpdf/QPDFExc.hh>

#include "amendment.h"
#include "base/wiping_delete.h"
#include "file_input.h"
#include "page_tree.h"
#include "protection.h"
#include "rebuild.h"
#include "reference_scan.h"
#include "stored_objects.h"
#include "stream_decoders.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

namespace {

std::unique_ptr<QPDF> new_qpdf() {
    install_stream_decoders();
    auto qpdf = std::make_unique<QPDF>();
    // Warnings are only kept from being printed: has_damage() still collects them.
    qpdf->setSuppressWarnings(true);
    return qpdf;
}

// QPDF reports what it cannot read by many exception types; callers see one.
PdfError error_from(const std::exception& error) {
    const auto* known = dynamic_cast<const QPDFExc*>(&error);
    // The kinds must stay apart: PasswordNeeded makes parse_with_password() try the next form,
    // while Damaged makes open() try a recovery.
    if (known != nullptr && known->getErrorCode() == qpdf_e_password) {
        return {PdfError::Kind::PasswordNeeded, "the document needs a password"};
    }
    return {PdfError::Kind::Damaged, error.what()};
}

// The last number that /Size makes room for.
std::uint32_t reserved_number(QPDFObjectHandle trailer) {
    QPDFObjectHandle size = trailer.getKey("/Size");
    // A damaged /Size must not push new objects to numbers that no reader takes.
    const long long reserved = size.isInteger() ? size.getIntValue() - 1 : 0;
    // A /Size of 3 reserves up to number 2. A missing, zero or excessive one reserves nothing.
    return reserved < 0 || reserved > largest_object_number ? 0
                                                            : static_cast<std::uint32_t>(reserved);
}

// A file may well have none, and say so.
bool has_lost_its_pages(const Document& document) {
    QPDFObjectHandle root = document.catalog().getKey("/Pages");
    // Only a /Count that is there and zero counts as saying so. If it is missing or no number,
    // finding no page is a loss.
    const bool has_none = root.isDictionary() && number_of(root.getKey("/Count")) == 0;
    return !has_none && read_pages(document, 1).empty();
}

}  // namespace

// These stand here because the header only declares StoredObjects, and its unique_ptr needs the
// whole type to delete it.
Document::Document() = default;
Document::Document(Document&&) noexcept = default;
Document& Document::operator=(Document&&) noexcept = default;
Document::~Document() = default;

Document Document::open(SharedBytes bytes, const Options& options) {
    Document document;
    document.bytes_ = std::move(bytes);
    // A length beyond the end of the file means all of it.
    document.length_ = std::min(options.length.value_or(SIZE_MAX), document.bytes_->size());
    // Has to be set before parse(), as read() prepares QPDF's numbering by it.
    if (options.highest_old_number) document.free_numbers_ = {*options.highest_old_number};
    document.may_search_ = options.recover;
    try {
        document.parse(options, false);
    } catch (const PdfError& error) {
        // A rebuilt table helps neither against a missing password nor against a file that unfolds
        // to too much.
        if (error.kind() != PdfError::Kind::Damaged || !options.recover) throw;
        document.recover(options);
    }
    // Comes after any recovery, which replaces both the bytes and the QPDF.
    if (options.is_only_read && !document.encrypted()) {
        document.stored_ = std::make_unique<const StoredObjects>(document.qpdf(), document.bytes());
    }
    return document;
}

void Document::recover(const Options& options) {
    has_lost_table_ = true;
    std::optional<Bytes> rebuilt = with_rebuilt_table(bytes());
    // QPDF's own search passes over what is packed in object streams, but it can decrypt.
    if (!rebuilt) return parse(options, true);
    // The size must be taken before the next line moves the bytes away. They were made from the
    // shortened view, so all of them count now.
    length_ = rebuilt->size();
    bytes_ = share(std::move(*rebuilt));
    parse(options, false);
    // A rebuilt table can parse well and still lead to no page.
    if (has_lost_its_pages(*this))
        throw PdfError(PdfError::Kind::Damaged, "no page is left of the document");
}

// Each attempt needs a QPDF and an input of its own, since a QPDF opens only one file.
void Document::read(const char* password, bool search, bool is_key) {
    auto qpdf = new_qpdf();
    auto input = std::make_shared<FileInput>(bytes(), *qpdf);
    // At this point the numbers are known only if the caller gave highest_old_number.
    if (free_numbers_) {
        // For the first new number QPDF parses every object. Asked before it has a file, it is done
        // with that at once, and does not do it again.
        qpdf->getObjectCount();
        // New objects are numbered from the highest one that it has met. No file has an object with
        // this generation.
        qpdf->getObject(static_cast<int>(free_numbers_->above), 65535);
        input->remember_places();
    }
    qpdf->setPasswordIsHexKey(is_key);
    // Without `search` a broken table has to fail here. If QPDF repaired it silently, open() would
    // never get to rebuild it with recover().
    qpdf->setAttemptRecovery(search && may_search_);
    try {
        qpdf->processInputSource(input, password);
        input->limit_damage();
        qpdf->getRoot();  // throws where there is none
        // Where /Encrypt refers to an object that is missing, QPDF takes the file for unencrypted
        // and would hand out its data still encrypted. getKey() would hide such an entry, so the
        // map is asked.
        if (qpdf->getTrailer().getDictAsMap()["/Encrypt"].isIndirect() && !qpdf->isEncrypted())
            throw PdfError(PdfError::Kind::Damaged, "the key to the document is lost");
        // From here on QPDF may repair what it meets later, such as a stream with a wrong /Length.
        qpdf->setAttemptRecovery(may_search_);
    } catch (const std::bad_alloc&) {
        // A lack of memory says nothing about the file and must not set off a recovery.
        throw;
    } catch (const std::exception& error) {
        // For an endless input, whatever QPDF has thrown is passed over in favour of the error
        // below. The PdfError thrown above comes through here too and stays Damaged, with its own
        // text.
        if (!input->is_endless()) throw error_from(error);
    }
    if (input->is_endless()) {
        throw PdfError(PdfError::Kind::Endless, "the document unfolds to too much");
    }
    qpdf_ = std::move(qpdf);
    input_ = std::move(input);
}

void Document::parse(const Options& options, bool search) {
    try {
        if (options.password) return parse_with_password(*options.password, search);
        read(nullptr, search);
    } catch (const PdfError& error) {
        // A password that was given and is wrong is reported, even where the file could be opened
        // without one.
        const bool may_do_without = options.leave_attachments_locked && !options.password;
        if (error.kind() != PdfError::Kind::PasswordNeeded || !may_do_without) throw;
        parse_around_attachments(search);
    }
}

void Document::parse_with_password(const Password& given, bool search) {
    wipe_freed_memory();
    // A key is taken as it is: there are no other forms to try, and password() stays empty.
    if (given.is_key) {
        read(given.text.c_str(), search, true);
        return;
    }
    for (const std::string& form : password_forms(given.text)) {
        try {
            read(form.c_str(), search);
            password_ = form;
            return;
        } catch (const PdfError& error) {
            // Only a refused password leads on to the next form. Damage ends the loop, so that
            // open() can recover the file and try all forms again.
            if (error.kind() != PdfError::Kind::PasswordNeeded) throw;
        }
    }
    throw PdfError(PdfError::Kind::PasswordNeeded, "the password does not open the document");
}

// With any key QPDF opens every file; what is not encrypted comes out right.
void Document::parse_around_attachments(bool search) {
    const std::string any_key(64, '0');
    read(any_key.c_str(), search, true);
    int revision = 0;
    int permissions = 0;
    int version = 0;
    auto streams = QPDF::e_unknown;
    auto strings = QPDF::e_unknown;
    auto attachments = QPDF::e_unknown;
    qpdf_->isEncrypted(revision, permissions, version, streams, strings, attachments);
    // Before version 4 one method covers the whole file, so attachments can't be the only thing
    // encrypted. If streams or strings are encrypted, they have been read with a wrong key and are
    // of no use.
    if (version < 4 || streams != QPDF::e_none || strings != QPDF::e_none) {
        throw PdfError(PdfError::Kind::PasswordNeeded, "the document needs a password");
    }
    // Without this flag is_locked() answers false for every stream.
    has_locked_attachments_ = true;
}

// The offsets in the table must fit the text: the first line has 9 bytes, object 1 starts there
// and has 43, object 2 starts at 52 and has 44, and so the table begins at 96. Whoever changes the
// text must count again. The /Count of 0 lets require_readable() accept a document without pages.
Document Document::create_empty() {
    return open(
        share(to_bytes("%PDF-1.7\n"
                       "1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                       "2 0 obj<</Type/Pages/Kids[]/Count 0>>endobj\n"
                       "xref\n0 3\n"
                       "0000000000 65535 f \n"
                       "0000000009 00000 n \n"
                       "0000000052 00000 n \n"
                       "trailer<</Size 3/Root 1 0 R>>\nstartxref\n96\n%%EOF\n")));
}

bool Document::is_restricted() const {
    const bool allows_all =
        qpdf_->allowPrintHighRes() && qpdf_->allowExtractAll() && qpdf_->allowModifyAll();
    // Whoever has opened the file with the owner's password is bound by none of the limits.
    return !allows_all && !qpdf_->ownerPasswordMatched();
}

bool Document::has_given_up() const {
    return input_->has_given_up();
}

// QPDF forgets its warnings once it has handed them over. They are therefore gathered in
// has_damage_, which stays true once it is set.
bool Document::has_damage() const {
    // Programs on poppler repeat an entry in the forms that they fill in: the last one counts.
    for (const QPDFExc& warning : qpdf_->getWarnings())
        has_damage_ |= warning.getMessageDetail().find("duplicated key") == std::string::npos;
    return has_damage_;
}

void Document::require_readable() const {
    // Asked first, since after giving up pages may look missing that are there.
    if (has_given_up()) {
        throw PdfError(PdfError::Kind::Damaged, "too much of the document is damaged");
    }
    if (has_lost_its_pages(*this)) {
        throw PdfError(PdfError::Kind::Damaged, "no page is left of the document");
    }
}

ByteView Document::bytes() const {
    // The file may be longer than the part that was asked for, so use this view rather than
    // shared_bytes() to stay within that part.
    return ByteView(*bytes_).first(length_);
}

QPDFObjectHandle Document::object(ObjectId id) const {
    return object_of(*qpdf_, id);
}

bool Document::is_locked(QPDFObjectHandle stream) const {
    if (!has_locked_attachments_ || !stream.isStream()) return false;
    const std::vector<StreamFilter> filters = read_filters(stream.getDict().getDictAsMap());
    return std::ranges::any_of(filters, [](StreamFilter filter) {
        if (!filter.name.isNameAndEquals("/Crypt") || !filter.parameters.isDictionary())
            return false;
        // A /Crypt filter without a name means /Identity, which leaves the data as it is.
        QPDFObjectHandle name = filter.parameters.getKey("/Name");
        return name.isName() && !name.isNameAndEquals("/Identity");
    });
}

ByteView Document::locked_data(QPDFObjectHandle stream) const {
    // For a stream QPDF gives the place where its data starts. A negative one, for a stream that
    // isn't from the file, turns into a huge number here and is refused below.
    const std::uint64_t start = static_cast<std::uint64_t>(stream.getParsedOffset());
    QPDFObjectHandle length = stream.getDict().getKey("/Length");
    // Without a usable /Length the size is too large on purpose, so that the check refuses it.
    const std::uint64_t size = length.isInteger() ? length.getUIntValue() : SIZE_MAX;
    // Written as a subtraction because start + size could overflow. The first half keeps the
    // subtraction from going below zero.
    if (start > length_ || size > length_ - start) {
        throw PdfError(PdfError::Kind::Damaged, "a locked attachment is damaged");
    }
    return bytes().subspan(start, size);
}

const std::vector<ObjectId>& Document::listed() const {
    if (!listed_) {
        listed_.emplace();
        for (const auto& [id, entry] : qpdf_->getXRefTable()) {
            // Type 0 marks free entries. The map is sorted by number and generation, and this
            // order is what lists() and free_numbers() rely on.
            if (entry.getType() == 0 || id.getObj() <= 0) continue;
            listed_->push_back(
                {static_cast<std::uint32_t>(id.getObj()), static_cast<std::uint16_t>(id.getGen())});
        }
    }
    return *listed_;
}

std::vector<ObjectId> Document::read_so_far() const {
    const std::vector<std::uint64_t> places = input_->places();
    // Type 1 is an object with a place of its own in the file. The search needs the places in
    // ascending order.
    const auto is_read = [&](const QPDFXRefEntry& entry) {
        return entry.getType() == 1 &&
               std::ranges::binary_search(places, static_cast<std::uint64_t>(entry.getOffset()));
    };
    const std::map<QPDFObjGen, QPDFXRefEntry> table = qpdf_->getXRefTable();
    std::vector<ObjectId> read;
    int stream_number = 0;
    bool is_stream_read = false;
    for (const auto& [id, entry] : table) {
        // Type 2 lies in an object stream and counts as read when that stream is, along with all
        // its neighbours. The answer is kept for the following entries, which often lie in the
        // same stream.
        if (entry.getType() == 2 && entry.getObjStreamNumber() != stream_number) {
            stream_number = entry.getObjStreamNumber();
            const auto stream = table.find(QPDFObjGen(stream_number, 0));
            // An object stream that the table lacks counts as not read.
            is_stream_read = stream != table.end() && is_read(stream->second);
        }
        if (entry.getType() == 2 ? !is_stream_read : !is_read(entry)) continue;
        read.push_back(
            {static_cast<std::uint32_t>(id.getObj()), static_cast<std::uint16_t>(id.getGen())});
    }
    return read;
}

bool Document::lists(ObjectId id) const {
    return std::binary_search(listed().begin(), listed().end(), id);
}

const FreeNumbers& Document::free_numbers() const {
    if (!free_numbers_) {
        const std::uint32_t used = listed().empty() ? 0 : listed().back().number;
        // With 40 as the highest number in use and a /Size of 51, new objects start above 50.
        const std::uint32_t reserved = std::max(used, reserved_number(trailer()));
        // Whoever amended the document has looked already.
        const std::optional<std::uint32_t> taken = first_taken_number(bytes());
        // The result is kept, so objects added later don't change it.
        free_numbers_ = taken ? FreeNumbers{reserved, *taken} : find_free_numbers(*this, reserved);
    }
    return *free_numbers_;
}

QPDFObjectHandle object_of(QPDF& qpdf, ObjectId id) {
    // QPDF's numbers are of type int, and no object has the number 0.
    if (id.number == 0 || id.number > INT_MAX) return QPDFObjectHandle::newNull();
    const QPDFObjGen name(static_cast<int>(id.number), id.generation);
    QPDFObjectHandle object = qpdf.getObject(name);
    // An object that is there comes back with its number. For a missing one a null is put in its
    // place below, but not beyond the largest number, as QPDF numbers new objects from the highest
    // it has met.
    if (object.isIndirect() || id.number > largest_object_number) return object;
    qpdf.replaceObject(name, QPDFObjectHandle::newNull());
    return qpdf.getObject(name);
}

ObjectId id_of(QPDFObjectHandle object) {
    if (!object.isIndirect()) return {};
    return {static_cast<std::uint32_t>(object.getObjectID()),
            static_cast<std::uint16_t>(object.getGeneration())};
}

std::optional<double> number_of(QPDFObjectHandle object) {
    if (object.isInteger()) return static_cast<double>(object.getIntValue());
    if (!object.isReal()) return std::nullopt;
    const std::string text = object.getRealValue();
    // PDF allows a plus sign, which from_chars refuses: "+.5" has to give 0.5.
    const char* begin = text.data() + (text.starts_with('+') ? 1 : 0);
    double value = 0;
    const auto result =
        std::from_chars(begin, text.data() + text.size(), value, std::chars_format::fixed);
    // Also reached when a number is too large for a double.
    if (result.ec != std::errc{}) return std::nullopt;
    return value;
}

bool is_encrypted(const SharedBytes& bytes) {
    const auto qpdf = new_qpdf();
    try {
        qpdf->processInputSource(std::make_shared<FileInput>(*bytes, *qpdf));
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        // Without its password a file is not opened, yet its trailer has been read.
    }
    QPDFObjectHandle trailer = qpdf->getTrailer();
    // The trailer is not set if reading failed before it, so that is checked first. A damaged file
    // whose trailer was still read gets a proper answer.
    return trailer.isInitialized() && trailer.isDictionary() && trailer.hasKey("/Encrypt");
}

}  // namespace orvan::pdfobj
