/*
 * Looks for wanted words in the files attached to a PDF document and in the files that those
 * contain. A Search keeps a stack of files: add puts one there after checking size and depth, and
 * run takes the last one off and reads it as a PDF, an archive or text, which may add more. Found
 * words, files that can't be read and files that can't be searched in full gather in one answer,
 * which run hands over at the end. The count of bytes is shared by the whole search, and the
 * attachments have to be added before run.
 */
#include "attached_words.h"

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "base/archive.h"
#include "base/unicode.h"
#include "markup_words.h"
#include "pdf/pdfium_document.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/text_string.h"
#include "redact/reading/page_kind.h"
#include "redact/reading/page_letters.h"
#include "redact/sayings/file_texts.h"
#include "redact/traces/attached_files.h"
#include "redact/words/text_readings.h"

namespace orvan::redact {

namespace {

// 512 MiB of everything taken in, packed and unpacked. The count isn't lowered when a file is
// done, so an archive that unpacks to far more than its own size comes to a stop.
constexpr std::size_t most_bytes = 1 << 29;  // of all files together
// An attached file has depth 0, so depth 6 is still read and depth 7 is reported as closed.
constexpr int deepest = 6;                   // files within each other

// Its words can't be told.
struct IsClosed {};

struct File {
    std::string name;  // with those of the files that it is in: "letters.zip/ana.eml"
    Bytes data;
    int depth = 0;
    std::vector<std::string> charsets = {};  // that its words may be written in
    bool is_guessed = false;                 // it may be a mere word as well
};

// Tar has its mark at byte 257 instead of at the start. The size is checked first because substr
// throws when it begins behind the end.
bool is_archive(std::string_view data) {
    static constexpr std::array<std::string_view, 7> beginnings{
        "PK\x03\x04", "7z\xBC\xAF", "Rar!", "\x1F\x8B", "BZh", "\xFD\x37zXZ", "\x28\xB5\x2F\xFD"};
    constexpr std::size_t tar_mark = 257;
    return std::ranges::any_of(beginnings, [&](auto mark) { return data.starts_with(mark); }) ||
           (data.size() > tar_mark && data.substr(tar_mark).starts_with("ustar"));
}

bool has_byte_order_mark(std::string_view data) {
    return data.starts_with("\xFF\xFE") || data.starts_with("\xFE\xFF");
}

// Those that a file names, and others for files that don't say in which letters they are written.
std::vector<std::string> charsets_of(const File& file) {
    // The three defaults or those that the file came with count as well, so a file without its own
    // gets at most five more. Each costs another decoding and search of the whole text.
    constexpr std::size_t most = 8;
    std::vector<std::string> charsets = file.charsets;
    if (charsets.empty()) charsets = {"windows-1250", "windows-1251", "windows-1252"};
    const std::string_view text = as_text(file.data);
    for (const std::string_view mark : {"charset=", "encoding=", "\\ansicpg"}) {
        for (std::size_t place = text.find(mark); place != text.npos && charsets.size() < most;
             place = text.find(mark, place + 1)) {
            const std::size_t begin = text.find_first_not_of("\"'", place + mark.size());
            const std::size_t end = text.find_first_of("\"'; \r\n\\>?", begin);
            if (begin == text.npos) break;
            std::string name(text.substr(begin, end - begin));
            // "\ansicpg1250" gives "windows-1250", which is among the defaults and so isn't added
            // twice.
            if (mark.front() == '\\') name = "windows-" + name;
            if (std::ranges::find(charsets, name) == charsets.end()) charsets.push_back(name);
        }
    }
    return charsets;
}

std::vector<std::string> likely_texts(const std::string& bytes,
                                      const std::vector<std::string>& charsets) {
    std::vector<std::string> texts{pdfobj::decode_text(bytes)};
    // UTF-8 or a byte order mark settles the matter, and one reading is enough. Otherwise each
    // charset gives one more; where decoding fails, the text is empty and nothing is found in it.
    if (has_byte_order_mark(bytes) || is_utf8(bytes)) return texts;
    for (const std::string& charset : charsets)
        texts.push_back(decoded(bytes, charset.c_str()).value_or(""));
    return texts;
}

// Neither letters of any character set nor what programs put between them.
bool is_text(std::string_view data) {
    // Bytes from 0x80 on pass whether char is signed or not, being either negative or above the
    // blank. Escape passes because the ISO-2022 charsets switch letters with it.
    return std::ranges::none_of(data, [](char c) {
        return c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r' && c != '\f' && c != '\x1B';
    });
}

class Search {
  public:
    // A wanted word with U+1EA1 raises last_letter_ from 0x6FF to 0x1EA1; words in Latin or
    // Cyrillic letters below that leave it as it is.
    explicit Search(const Words& wanted) : wanted_(wanted) {
        for (const std::u32string& word : wanted)
            last_letter_ = std::max(last_letter_, std::ranges::max(word));
    }

    // The folder is put before the name as it stands, so it has to be empty or end in a slash.
    void add_files_of(const pdfobj::Document& document, const std::string& folder, int depth) {
        for (const auto& [name, stream] : attached_files(document)) {
            Bytes data;
            const std::string path = folder + name;
            const bool is_open =
                !document.is_locked(stream) && pdfobj::append_decoded_data(data, stream);
            if (is_open)
                add({path, std::move(data), depth});
            else
                answer_.closed.push_back(path);
        }
    }

    // Moves the answer out, so a Search is good for one run.
    AttachedWords run() {
        while (!open_.empty()) {
            // Taken off the stack before it is read, because reading pushes files onto open_,
            // which may move its elements and leave a reference to the last one dangling.
            const File file = std::move(open_.back());
            open_.pop_back();
            try {
                read(file);
            } catch (const IsClosed&) {
                // Words found and files added before the failure stay. A mere guess isn't
                // reported, or an ordinary word in a text would make the file look damaged.
                if (!file.is_guessed) answer_.closed.push_back(file.name);
            }
        }
        return std::move(answer_);
    }

  private:
    void read(const File& file) {
        const std::string_view data = as_text(file.data);
        constexpr std::size_t farthest_beginning = 1024;
        if (data.substr(0, farthest_beginning).find("%PDF-") != data.npos) {
            read_pdf(file);
        } else if (is_archive(data)) {
            unpack(file);
        } else {
            unpack_data_in(file);
            read_text(file);
        }
    }

    void add(File file) {
        bytes_ += file.data.size();
        // Taking the bytes off again keeps bytes_ at or below most_bytes, which the subtraction in
        // read_entry relies on, and leaves room for smaller files that come later.
        if (bytes_ > most_bytes || file.depth > deepest) {
            bytes_ -= file.data.size();
            answer_.closed.push_back(file.name);
            return;
        }
        open_.push_back(std::move(file));
    }

    void look_in(std::string_view utf8) {
        for_each_word(code_points(utf8), [&](const std::u32string& word, std::size_t, std::size_t) {
            answer_.found.merge(found_in(word, wanted_));
        });
    }

    // Also in the other ways in which a program may have written the words.
    void look_in_text(const std::string& text, const std::vector<std::string>& charsets) {
        const std::size_t first = text.find_first_not_of(" \t\r\n");
        const bool has_tags = text.find('<') != text.npos;
        // The index is valid here: a text with a "<" has a first letter that isn't blank.
        const bool is_markup = has_tags && text[first] == '<';
        const std::string words = has_tags ? words_of_markup(text) : text;
        look_in(words);
        // In plain text a "<" need not begin a tag, and words_of_markup drops "b c" from "a <b c>
        // d". So such a text is searched as it stands too.
        if (has_tags && !is_markup) look_in(text);
        for (const std::string& reading : other_readings(words))
            for (const std::string& likely : likely_texts(reading, charsets))
                look_in(decoded_letters(likely));
    }

    // Such as the parts of an e-mail.
    void unpack_data_in(const File& file) {
        // Short data that is neither a file nor UTF-8 is most likely an ordinary word that
        // happened to unpack, so up to 512 bytes of it are dropped without a report. Between 65
        // and 512 bytes, data without control characters is still searched.
        constexpr std::size_t longest_word = 64, smallest_picture = 512;
        const std::vector<std::string> charsets = charsets_of(file);
        for (const std::string& data : packed_data(as_text(file.data))) {
            const bool is_file = is_archive(data) || data.starts_with("%PDF-");
            const bool is_words = is_text(data) && (is_utf8(data) || data.size() > longest_word);
            // A word such as "H4tUabcd" can begin like these, and they are never locked.
            const bool is_guessed = data.starts_with("\x1F\x8B") || data.starts_with("BZh");
            if (is_file || is_words)
                add({file.name, to_bytes(data), file.depth + 1, charsets, is_guessed});
            else if (data.size() > smallest_picture)
                answer_.unsearched.push_back(file.name);
        }
    }

    void read_text(const File& file) {
        const std::string data(as_text(file.data));
        const std::vector<std::string> charsets = charsets_of(file);
        // UTF-16 text is full of zero bytes, which is_text refuses, so the byte order mark is
        // enough by itself.
        const bool is_plain = has_byte_order_mark(data) || is_text(data);
        // An RTF file passes as plain text even with pictures, which are usually written in
        // hexadecimal digits, so they need a check of their own.
        const bool has_pictures =
            data.starts_with("{\\rtf") &&
            (data.find("\\pict") != data.npos || data.find("\\objdata") != data.npos);
        if (!is_plain || has_pictures) answer_.unsearched.push_back(file.name);
        if (!is_plain) look_in(wide_words(data, last_letter_));
        for (const std::string& likely :
             likely_texts(is_plain ? data : narrow_words(data), charsets))
            is_plain ? look_in_text(likely, charsets) : look_in(likely);
    }

    void read_pdf(const File& file) {
        const SharedBytes bytes = share(file.data);
        // Errors of both kinds become IsClosed, so that run reports this one file and goes on with
        // the others.
        try {
            if (!read_pages(pdf::PdfiumDocument::load(bytes)))
                answer_.unsearched.push_back(file.name);
            const pdfobj::Document document = pdfobj::Document::open(bytes);
            visit_texts(document, [&](TextPlace, const std::string& text) {
                look_in(text);
                return std::nullopt;
            });
            add_files_of(document, file.name + "/", file.depth + 1);
            read_annotations(document);
        } catch (const pdfobj::PdfError&) {
            throw IsClosed();
        } catch (const AppError&) {
            throw IsClosed();
        }
    }

    // False when words may stand there that nobody can search for.
    bool read_pages(const pdf::PdfiumDocument& document) {
        bool is_searched = true;
        for (std::size_t page = 0; document.page_size(page); ++page) {
            // Searched even on a page that turns out to be only an image, and the loop goes on
            // behind such a page: it changes the result, not the search.
            look_in(utf8_of(read_codes(document, page)));
            is_searched &= !document.load_page(page) ||
                           page_nature(document, page).kind != PageKind::ImageOnly;
        }
        return is_searched;
    }

    void read_annotations(const pdfobj::Document& document) {
        constexpr std::size_t all_pages = SIZE_MAX;
        for (const pdf::AnnotationText& text :
             pdf::read_annotation_texts(document, 0, all_pages, pdf::CharBoxes::Ink)) {
            std::string words = text.told;
            for (const pdf::TextBlock& block : text.drawn) {
                // The line break keeps the words of two blocks apart. Runs are joined without one,
                // since a word may be split between them.
                words += '\n';
                for (const pdf::TextRun& run : block.runs)
                    words += run.text;
            }
            look_in(words);
        }
    }

    // The raw format takes data of no other known format as a single entry. A text that is only
    // packed with gzip needs it, as there is no archive inside.
    void unpack(const File& file) {
        const Archive archive(archive_read_new());
        if (!archive) throw std::bad_alloc();
        // None of those for which libarchive starts other programs.
        for (const auto* support :
             {&archive_read_support_filter_gzip, &archive_read_support_filter_bzip2,
              &archive_read_support_filter_xz, &archive_read_support_filter_zstd,
              &archive_read_support_format_zip, &archive_read_support_format_7zip,
              &archive_read_support_format_rar, &archive_read_support_format_rar5,
              &archive_read_support_format_tar, &archive_read_support_format_raw}) {
            (*support)(archive.get());
        }
        // Entries go onto the stack one by one, so those before a damaged one are still searched.
        // IsClosed from read_entry is no runtime_error and passes through.
        try {
            require(archive_read_open_memory(archive.get(), file.data.data(), file.data.size()),
                    archive.get());
            for (archive_entry* entry = nullptr;;) {
                const int result = archive_read_next_header(archive.get(), &entry);
                if (result == ARCHIVE_EOF) break;
                require(result, archive.get());
                const char* const name = archive_entry_pathname_utf8(entry);
                // A name can hold a wanted word even when the file does not. It is null when
                // libarchive can't give it in UTF-8.
                if (name) look_in(name);
                const std::string path = file.name + "/" + (name ? name : "");
                Bytes entry_data = read_entry(archive.get(), path);
                // When no filter fits, the raw format hands back the very bytes that went in.
                // Adding them would unpack the same data again and again until the depth runs out.
                if (entry_data == file.data) return;  // it only begins like an archive
                add({path, std::move(entry_data), file.depth + 1});
            }
        } catch (const std::runtime_error&) {
            throw IsClosed();
        }
    }

    // Words are looked for in damaged data as well, as far as it can be read.
    Bytes read_entry(archive* archive, const std::string& name) {
        Bytes contents;
        bool is_damaged = false;
        bool has_failed = false;
        while (true) {
            const void* data = nullptr;
            std::size_t size = 0;
            // Begins as the present length, so that a result without a block changes nothing: the
            // size is 0 and the resize keeps what is there.
            auto offset = static_cast<la_int64_t>(contents.size());
            const int result = archive_read_data_block(archive, &data, &size, &offset);
            if (result == ARCHIVE_EOF) break;
            // A wrong checksum is a warning or, in later releases, a failure. It comes with the
            // last of the data; behind any other failure there is no end.
            const bool is_partial = result == ARCHIVE_WARN || result == ARCHIVE_FAILED;
            // A failure followed by the end is accepted and the data kept; a failure followed by
            // anything else gives the entry up.
            if (has_failed || (result != ARCHIVE_OK && !is_partial)) fail(archive);
            has_failed = result == ARCHIVE_FAILED;
            is_damaged |= is_partial;
            // With 400 MiB counted, 112 MiB are left for this entry, which add counts only later.
            // The check comes before the resize, so that a wrong offset can't claim memory, and it
            // subtracts because a sum could overflow.
            const std::size_t room = most_bytes - bytes_;
            if (offset < 0 || static_cast<std::size_t>(offset) > room ||
                size > room - static_cast<std::size_t>(offset)) {
                throw IsClosed();
            }
            contents.resize(static_cast<std::size_t>(offset));  // files can have holes
            const auto* const bytes = static_cast<const std::uint8_t*>(data);
            contents.insert(contents.end(), bytes, bytes + size);
        }
        if (is_damaged) answer_.unsearched.push_back(name);
        return contents;
    }

    const Words& wanted_;
    char32_t last_letter_ = 0x6FF;  // a name may stand there in Cyrillic, or its neighbours
    std::vector<File> open_;
    std::size_t bytes_ = 0;
    AttachedWords answer_;
};

}  // namespace

AttachedWords read_attachments(const pdfobj::Document& document, const Words& wanted) {
    Search search(wanted);
    search.add_files_of(document, "", 0);
    return search.run();
}

}  // namespace orvan::redact
