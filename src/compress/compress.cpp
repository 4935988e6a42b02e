/*
 * Makes a PDF smaller by packing its streams anew and, at the lossy levels, by shrinking pictures
 * and cutting fonts down to the glyphs in use. Compression first lists the streams and surveys
 * what the pages use; then the crew's workers, each with a document of its own, work out the new
 * streams. These come back as text and bytes, and only the calling thread puts them into the main
 * document, which it then writes. Whenever the result would be unreliable or no smaller, the
 * caller gets the file it gave.
 */
#include "compress.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <mutex>
#include <qpdf/QPDFExc.hh>
#include <set>

#include "base/forked_server.h"
#include "crew.h"
#include "memory_share.h"
#include "pdfobj/fonts/font_cutting.h"
#include "pdfobj/fonts/to_unicode.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/shrinking.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/stream_packing.h"
#include "pdfobj/usage.h"
#include "references.h"

namespace orvan::compress {

namespace {

using pdfobj::ObjectId;

// One gibibyte, used both as the size of the pool that the workers share and as the amount asked
// of ForkedServer.
constexpr std::uint64_t memory_for_pictures = std::uint64_t{1} << 30;

// How far pictures may be reduced: the resolution to keep at the size they are shown, and the JPEG
// quality.
struct Loss {
    double dots_per_inch = 0;
    int jpeg_quality = 0;
};

// No value means that nothing may be lost. run then also skips the page survey and the cutting of
// fonts, so Light only repacks. Strong leaves the switch for the return below it.
std::optional<Loss> loss_of(Level level) {
    switch (level) {
        case Level::Light:
            return std::nullopt;
        case Level::Medium:
            return Loss{150, 75};
        case Level::Strong:
            break;
    }
    return Loss{100, 60};
}

bool is_image(QPDFObjectHandle stream) {
    return stream.getDict().getKey("/Subtype").isNameAndEquals("/Image");
}

// A new form of a stream, free of the document that it was made from: the dictionary is text, in
// which references are good in every copy of the file.
struct NewStream {
    // Unparsed from a worker's document and parsed again in put_in for the main one, because
    // object handles belong to the document they came from.
    std::string dictionary;
    Bytes data;
};

// A guess at the memory that is needed to make a stream smaller.
std::uint64_t unpacked_size(const pdfobj::PackedStream& stream) {
    constexpr std::uint64_t bytes_per_pixel = 8;  // three channels, as they were and as they become
    const std::optional<pdfobj::PixelSize> size = pdfobj::pixel_size(stream.entries);
    // A picture of 1000 by 500 pixels counts as 4,000,000 bytes. The 64-bit factor stands first,
    // so the whole product is computed in 64 bits. Anything without a pixel size counts as ten
    // times its packed length.
    if (size) return bytes_per_pixel * size->width * size->height;
    return 10 * std::uint64_t{stream.data.size()};
}

// Whether the parser had to give up on parts of an object. Viewers make other things of these, so
// writing the document anew could lose what they show.
bool has_unreadable_objects(const pdfobj::Document& document) {
    // qpdf collects warnings as it reads objects, so this tells something only after the reachable
    // objects have been walked, which the constructor does. The phrases are matched against the
    // wording of qpdf's messages and depend on it.
    for (const QPDFExc& warning : document.qpdf().getWarnings()) {
        for (const char* sign : {"while reading object", "error reading object", "giving up",
                                 "inserting key", "using null", "deeply nested"}) {
            if (warning.getMessageDetail().find(sign) != std::string::npos) return true;
        }
    }
    return false;
}

// The state of one compression, for a single call of run. The file, the options' decoder and the
// progress callback are held by reference and have to outlive it.
class Compression {
  public:
    Compression(const SharedBytes& file, const Options& options, const Progress& progress)
        : file_(file),
          loss_(loss_of(options.level)),
          protection_(options.protection),
          jpeg2000_(options.jpeg2000),
          progress_(progress),
          document_(pdfobj::Document::open(
              file, {.password = options.password, .leave_attachments_locked = true})),
          crew_(file, options.password),
          objects_(pdfobj::reachable_objects(document_)) {}

    Result run();

  private:
    void collect_streams();
    bool survey_pages();
    void collect_fonts();
    std::optional<pdfobj::PackedStream> smaller(const pdfobj::Document& document, ObjectId id);
    std::optional<pdfobj::PackedStream> smaller_image(const pdfobj::PackedStream& image,
                                                      ObjectId id);
    std::optional<pdfobj::PackedStream> smaller_font(const pdfobj::Document& document,
                                                     const pdfobj::PackedStream& program,
                                                     ObjectId id);
    void cut_to_unicode_maps();
    void put_in(ObjectId id, const NewStream& stream);
    // done_ is a plain counter, so calls must not overlap.
    void step() { progress_(++done_, total_); }

    const SharedBytes& file_;
    const std::optional<Loss> loss_;
    const pdfobj::Protection* const protection_;
    const pdfobj::Jpeg2000Decoder& jpeg2000_;
    const Progress& progress_;
    std::size_t done_ = 0;
    std::size_t total_ = 0;

    // Has to be declared before objects_, which is initialised from it and holds handles into it.
    pdfobj::Document document_;
    Crew crew_;
    const std::vector<QPDFObjectHandle> objects_;
    std::vector<ObjectId> streams_;  // the largest first, so that the crew ends together
    // Pictures that serve as the /SMask of another stream.
    std::set<ObjectId> soft_masks_;
    pdfobj::Usage usage_;
    std::map<ObjectId, std::vector<ObjectId>> fonts_of_program_;  // that can be cut
    // Atomic because several workers count here at once.
    std::atomic<std::uint64_t> images_recompressed_{0};
    MemoryPool memory_{memory_for_pictures};
    // Guards cut_programs_ while the crew works. The stream list, the usage and the font table are
    // complete by then and are only read, so they need no lock.
    std::mutex mutex_;
    std::vector<ObjectId> cut_programs_;
};

void Compression::collect_streams() {
    std::vector<std::pair<long long, ObjectId>> by_length;
    for (QPDFObjectHandle object : objects_) {
        if (!object.isStream()) continue;
        QPDFObjectHandle dictionary = object.getDict();
        // Programs that know no PDF look for the metadata in the file's plain bytes.
        if (dictionary.getKey("/Type").isNameAndEquals("/Metadata")) continue;
        QPDFObjectHandle length = dictionary.getKey("/Length");
        // Lengths are negated so that an ascending sort puts the largest first: 9000 and 500
        // become -9000 and -500. A length that is not a direct or resolvable integer counts as 0
        // and goes last. Equal lengths are ordered by id, which keeps the order the same from run
        // to run.
        by_length.emplace_back(length.isInteger() ? -length.getIntValue() : 0,
                               pdfobj::id_of(object));
        QPDFObjectHandle soft_mask = dictionary.getKey("/SMask");
        if (soft_mask.isStream()) soft_masks_.insert(pdfobj::id_of(soft_mask));
    }
    std::ranges::sort(by_length);
    for (const auto& [length, id] : by_length)
        streams_.push_back(id);
}

// False when the file has other pages for each who reads it: so damaged are its tables that it
// depends on what was read before.
bool Compression::survey_pages() {
    // Pages in a row share letterheads and fonts, so one worker takes several.
    constexpr std::size_t pages_at_once = 16;
    const std::size_t count = pdfobj::read_pages(document_).size();
    // Rounded up, so that 40 pages make 3 portions, the last of 8 pages. They are added to the
    // total that run has already set.
    const std::size_t portions = (count + pages_at_once - 1) / pages_at_once;
    total_ += portions;

    // Each worker has a slot of its own in these three lists, so the survey needs no lock; the
    // results are merged afterwards.
    std::vector<pdfobj::Usage> usages(crew_.size());
    std::vector<std::optional<pdfobj::UsageSurvey>> surveys(crew_.size());
    std::vector<std::vector<QPDFObjectHandle>> pages(crew_.size());
    std::atomic<bool> all_agree = true;
    crew_.run(
        portions,
        [&](const pdfobj::Document& document, std::size_t portion, std::size_t worker) {
            // Set up with a worker's first portion, from that worker's own document. A worker that
            // gets no portion reads no pages and leaves an empty usage.
            if (!surveys[worker]) {
                surveys[worker].emplace(usages[worker]);
                pages[worker] = pdfobj::read_pages(document);
            }
            // A page count unlike the main document's would make the page indices meaningless, so
            // the portion is dropped and run gives the file back.
            if (pages[worker].size() != count) {
                all_agree = false;
                return;
            }
            const std::size_t end = std::min((portion + 1) * pages_at_once, count);
            for (std::size_t page = portion * pages_at_once; page < end; ++page) {
                surveys[worker]->add_page(pages[worker][page]);
            }
        },
        [this] { step(); });
    for (const pdfobj::Usage& usage : usages)
        usage_.merge(usage);
    // Works on the merged usage, so it has to follow the loop above.
    pdfobj::UsageSurvey(usage_).add_rest(document_, objects_);
    return all_agree;
}

// Groups fonts by the program they share, so that one cut keeps the glyphs of all of them. Left
// out are fonts without recorded codes, fonts without a program of their own (object number 0) and
// programs that the survey marked as needed whole.
void Compression::collect_fonts() {
    for (const QPDFObjectHandle& object : objects_) {
        if (!usage_.codes.contains(pdfobj::id_of(object).number)) continue;
        const ObjectId program = pdfobj::id_of(pdfobj::font_file(object));
        if (program.number == 0 || usage_.whole_font_files.contains(program.number)) continue;
        fonts_of_program_[program].push_back(pdfobj::id_of(object));
    }
}

std::optional<pdfobj::PackedStream> Compression::smaller_font(const pdfobj::Document& document,
                                                              const pdfobj::PackedStream& program,
                                                              ObjectId id) {
    const std::optional<pdfobj::UnpackedStream> unpacked =
        pdfobj::unpack(program, pdfobj::Predictor::Undo);
    // A program that cannot be unpacked in full is left as it is.
    if (!unpacked || !unpacked->rest.empty()) return std::nullopt;
    std::vector<pdfobj::FontUse> uses;
    for (const ObjectId font : fonts_of_program_.at(id)) {
        uses.push_back({document.object(font), usage_.codes.at(font.number)});
    }
    const std::optional<pdfobj::UsedGlyphs> used = pdfobj::used_glyphs(unpacked->data, uses);
    if (!used) return std::nullopt;
    const std::optional<Bytes> cut = pdfobj::cut_font(unpacked->data, *used);
    if (!cut) return std::nullopt;

    pdfobj::PackedStream out{program.entries, {}, {}};
    pdfobj::pack_plain(out, *cut, QPDFObjectHandle::newNull());
    // /Length1 gives the length of the unpacked font program, so it has to follow the cut.
    if (out.entries.contains("/Length1")) {
        out.entries["/Length1"] = QPDFObjectHandle::newInteger(static_cast<long long>(cut->size()));
    }
    // Most fonts hold hardly more than their text needs already.
    constexpr double worthwhile = 0.9;
    // Compares packed sizes: a program of 100,000 bytes is replaced only when the cut one takes
    // 90,000 or fewer.
    const double limit = worthwhile * static_cast<double>(program.data.size());
    if (static_cast<double>(out.data.size()) > limit) return std::nullopt;
    return out;
}

// Drops entries for codes that are not used from the /ToUnicode maps of fonts whose programs were
// cut. It must run after the crew has ended, as it reads cut_programs_ without the lock.
void Compression::cut_to_unicode_maps() {
    std::map<ObjectId, int> users;
    for (QPDFObjectHandle object : objects_) {
        if (object.isDictionary()) ++users[pdfobj::id_of(object.getKey("/ToUnicode"))];
    }
    for (const ObjectId program : cut_programs_) {
        for (const ObjectId font : fonts_of_program_.at(program)) {
            QPDFObjectHandle map = document_.object(font).getKey("/ToUnicode");
            const std::vector<bool>& codes = usage_.codes.at(font.number);
            const bool pairs_of_bytes = codes.size() > 256;
            // A map that several fonts share is left whole, since the codes here are those of one
            // font and the others may need more. So are the maps of fonts with at most 256 codes.
            if (!map.isStream() || !pairs_of_bytes || users[pdfobj::id_of(map)] > 1) continue;
            Bytes text;
            if (!pdfobj::append_decoded_data(text, map)) continue;
            const std::optional<std::string> cut = pdfobj::cut_to_unicode(as_text(text), codes);
            if (cut) pdfobj::replace_data(map, as_bytes(*cut));
        }
    }
}

std::optional<pdfobj::PackedStream> Compression::smaller_image(const pdfobj::PackedStream& image,
                                                               ObjectId id) {
    // Bilevel pictures are handled before the usage is looked at, so neither their size on the
    // page nor the resolution limit matters for them.
    if (pdfobj::is_bilevel(image.entries)) return pdfobj::shrink_bilevel(image);
    const auto use = usage_.images.find(id.number);
    const std::optional<pdfobj::PixelSize> size = pdfobj::pixel_size(image.entries);
    // A soft mask with fewer pixels would give what it cuts out another outline.
    if (!size || use == usage_.images.end() || use->second.unclear || soft_masks_.contains(id)) {
        return std::nullopt;
    }
    const auto pixels = [&](double points, std::uint32_t there) {
        // A point is 1/72 inch, so a picture shown 144 points wide at 150 dots per inch needs 300
        // pixels. The clamp keeps at least one pixel and never asks for more than there are: with
        // only 200, the answer is 200.
        const double needed = std::ceil(points / 72 * loss_->dots_per_inch);
        return static_cast<std::uint32_t>(std::clamp(needed, 1.0, static_cast<double>(there)));
    };
    // The largest size at which the picture is shown decides, so that it stays sharp enough
    // everywhere it is used.
    const pdfobj::PixelSize needed{pixels(use->second.largest.width, size->width),
                                   pixels(use->second.largest.height, size->height)};
    return pdfobj::shrink_image(image, {needed, loss_->jpeg_quality, jpeg2000_});
}

// With every pixel as it was.
pdfobj::PackedStream repacked(const pdfobj::PackedStream& image) {
    // Tries to pack the samples anew and falls back to repacking the stream when that gives
    // nothing.
    std::optional<pdfobj::PackedStream> samples = pdfobj::repack_samples(image);
    return samples ? std::move(*samples) : pdfobj::repack(image);
}

// Runs on the workers, with the worker's own document. Lossy shrinking is tried first for
// pictures, then cutting for fonts, and repacking is what remains when neither gives a result. No
// value means that the stream stays as it is.
std::optional<pdfobj::PackedStream> Compression::smaller(const pdfobj::Document& document,
                                                         ObjectId id) {
    QPDFObjectHandle stream = document.object(id);
    if (!stream.isStream()) return std::nullopt;
    std::optional<pdfobj::PackedStream> original = pdfobj::read_stream(stream);
    if (!original) return std::nullopt;
    // Held until the method returns, so the share covers every step below that unpacks the stream.
    const MemoryShare memory(memory_, unpacked_size(*original));
    if (loss_ && is_image(stream)) {
        if (std::optional<pdfobj::PackedStream> image = smaller_image(*original, id)) {
            // All pixels of a drawing can take less than fewer and paler ones.
            pdfobj::PackedStream whole = repacked(*original);
            // On a tie the lossless form wins, and it is not counted as recompressed.
            if (whole.data.size() <= image->data.size()) return whole;
            ++images_recompressed_;
            return image;
        }
    }
    // The table is empty at the Light level and for PDF/A-1 files, so font programs are then
    // merely repacked.
    if (fonts_of_program_.contains(id)) {
        if (std::optional<pdfobj::PackedStream> font = smaller_font(document, *original, id)) {
            const std::lock_guard lock(mutex_);
            cut_programs_.push_back(id);
            return font;
        }
    }
    // Taken now because the next statement may move the original away.
    const std::size_t size = original->data.size();
    pdfobj::PackedStream result =
        is_image(stream) ? repacked(*original) : pdfobj::repack(std::move(*original));
    if (result.data.size() >= size) return std::nullopt;
    return result;
}

void Compression::put_in(ObjectId id, const NewStream& stream) {
    QPDFObjectHandle object = document_.object(id);
    // Parsed with the main document as context, so that references in the text lead to its
    // objects.
    QPDFObjectHandle dictionary = QPDFObjectHandle::parse(&document_.qpdf(), stream.dictionary);
    object.replaceDict(dictionary);
    // The buffer only looks at the data, which stays until the document is written.
    const auto data =
        std::make_shared<Buffer>(const_cast<std::uint8_t*>(stream.data.data()), stream.data.size());
    object.replaceStreamData(data, dictionary.getKey("/Filter"), dictionary.getKey("/DecodeParms"));
}

// The first standard for archives allows no packed objects, and fonts have to list their letters.
bool says_it_is_pdf_a1(const pdfobj::Document& document) {
    Bytes packet;
    pdfobj::append_decoded_data(packet, document.catalog().getKey("/Metadata"));
    const std::string_view text = as_text(packet);
    const std::size_t part = text.find("pdfaid:part");
    // Looks at the first digit after the name: pdfaid:part="1" gives true, a 2 gives false. When
    // the name is missing, the min turns npos into the end of the text, no digit is found and the
    // answer is false.
    const std::size_t number = text.find_first_of("0123456789", std::min(part, text.size()));
    return number != text.npos && text[number] == '1';
}

// The order matters: streams are listed before the survey, fonts are collected from the survey's
// usage, and the crew needs both. The counts in the result are given only with a file that did get
// smaller.
Result Compression::run() {
    ForkedServer::allow_memory(memory_for_pictures);
    if (has_unreadable_objects(document_)) return {file_};
    const std::optional<pdfobj::Protection> own_protection = pdfobj::Protection::of(document_);
    const bool is_pdf_a1 = says_it_is_pdf_a1(document_);
    collect_streams();
    // One step for each stream and one for writing the file. With 100 streams and 40 pages at a
    // lossy level, the survey's 3 portions bring the total to 104.
    total_ = streams_.size() + 1;
    if (loss_) {
        if (!survey_pages()) return {file_};
        if (!is_pdf_a1) collect_fonts();
    }

    // Sized once, so each worker fills the slot of its own index without a lock and the bytes stay
    // in place for the buffers that put_in makes.
    std::vector<std::optional<NewStream>> new_streams(streams_.size());
    crew_.run(
        streams_.size(),
        [&](const pdfobj::Document& document, std::size_t index, std::size_t) {
            std::optional<pdfobj::PackedStream> stream = smaller(document, streams_[index]);
            if (!stream) return;
            // The filters go into the entries before these are unparsed, since the dictionary's
            // text is all that put_in learns about the packing.
            pdfobj::store_filters(stream->entries, stream->filters);
            new_streams[index] = {QPDFObjectHandle::newDictionary(stream->entries).unparse(),
                                  std::move(stream->data)};
        },
        [this] { step(); });
    for (std::size_t i = 0; i < streams_.size(); ++i) {
        if (new_streams[i]) put_in(streams_[i], *new_streams[i]);
    }
    // Has to follow put_in, which would otherwise overwrite a cut map with its uncut, repacked
    // form.
    cut_to_unicode_maps();
    merge_equal_streams(objects_);

    const bool packs_objects = !document_.has_locked_attachments() && !is_pdf_a1;
    // Protection from the options takes precedence over the file's own, which is kept when none is
    // given; without either the file is written unprotected.
    Bytes smaller_file =
        pdfobj::write_document(document_, {.protection = protection_      ? protection_
                                                         : own_protection ? &*own_protection
                                                                          : nullptr,
                                           .object_streams = packs_objects});
    step();
    if (smaller_file.size() >= file_->size()) return {file_};
    return {share(std::move(smaller_file)), images_recompressed_, cut_programs_.size()};
}

}  // namespace

// Turns qpdf's exceptions, from opening the file as well as from the work itself, into a PdfError
// of kind Damaged. Other exceptions pass through unchanged.
Result compress(const SharedBytes& file, const Options& options, const Progress& progress) {
    try {
        return Compression(file, options, progress).run();
    } catch (const QPDFExc& error) {
        throw pdfobj::PdfError(pdfobj::PdfError::Kind::Damaged, error.what());
    }
}

}  // namespace orvan::compress
