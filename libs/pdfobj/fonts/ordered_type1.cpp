/*
 * Rewrites a Type 1 program so that it holds only the requested letters, under new names, and the
 * parts that accented ones need. read() splits the program at "eexec", decrypts the hidden part
 * and notes where the lists of letters and shared drawings lie. set_box() changes the clear part,
 * and write() follows the calls inside the drawings, replaces both lists and has join() encrypt
 * everything again. The drawings themselves stay encrypted as they were and are decrypted only to
 * look for calls. The noted positions hold for a single write().
 */
#include "ordered_type1.h"

#include <algorithm>
#include <set>
#include <vector>

#include "../syntax.h"
#include "base/numbers.h"
#include "encodings.h"

namespace orvan::pdfobj {

namespace {

// Start values of the running key: this one for the whole part behind "eexec", the next for each
// single drawing inside it.
constexpr std::uint16_t program_key = 55665;
constexpr std::uint16_t drawing_key = 4330;

// The upper half of the key covers each byte: with 4330 the first is combined with 4330 >> 8 = 16.
// The encrypted byte then leads to the next key, here and in encrypted(), so both run through the
// same keys. The first `skipped` bytes are filler, which is dropped only after decrypting since
// the key depends on them. Shorter data gives an empty string.
std::string decrypted(std::string_view data, std::uint16_t key, std::size_t skipped) {
    std::string out;
    for (const char c : data) {
        const auto byte = static_cast<std::uint8_t>(c);
        out += static_cast<char>(byte ^ key >> 8);
        key = static_cast<std::uint16_t>((byte + key) * 52845 + 22719);
    }
    return out.substr(std::min(skipped, out.size()));
}

// Adds no filler; callers put it in front of the data themselves.
std::string encrypted(std::string_view data, std::uint16_t key) {
    std::string out;
    for (const char c : data) {
        const auto byte = static_cast<std::uint8_t>(static_cast<std::uint8_t>(c) ^ key >> 8);
        out += static_cast<char>(byte);
        key = static_cast<std::uint16_t>((byte + key) * 52845 + 22719);
    }
    return out;
}

// Without the frames that files on disk have around their parts.
std::string unframed(std::string_view program) {
    std::string out;
    std::size_t at = 0;
    while (at + 6 <= program.size() && program[at] == '\x80') {
        const auto byte = [&](std::size_t i) {
            return std::size_t{static_cast<std::uint8_t>(program[at + i])};
        };
        if (byte(1) == 3) break;
        // A frame has a mark, a kind and a size with the lowest byte first: 10 27 00 00 in hex
        // means 10000 bytes. Kind 3 ends the file and has no size. A size beyond the end takes
        // what is there and ends the loop.
        const std::size_t size = byte(2) | byte(3) << 8 | byte(4) << 16 | byte(5) << 24;
        out += program.substr(at + 6, size);
        at += 6 + size;
    }
    return out.empty() ? std::string(program) : out;
}

// Looks at the first four characters only, which is enough to tell hex digits from binary data
// behind "eexec".
bool is_hex(std::string_view text) {
    return std::ranges::all_of(text.substr(0, 4), [](char c) {
        return is_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
    });
}

// White space between digits is passed over, the first other character ends the data, and an odd
// last digit is dropped: "41 4" gives "A".
std::string from_hex(std::string_view text) {
    std::string digits;
    for (const char c : text) {
        if (is_white_space(c)) continue;
        if (!is_hex(std::string(4, c))) break;
        digits += c;
    }
    std::string out;
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2) {
        unsigned value = 0;
        std::from_chars(digits.data() + i, digits.data() + i + 2, value, 16);
        out += static_cast<char>(value);
    }
    return out;
}

struct Drawing {
    std::string name;  // "/a", or the number among those that several share
    std::string data;  // encrypted
};

// "/a 120 RD <120 bytes> ND", "dup 5 20 RD <20 bytes> NP", from `at` on. `end` is where the last
// one ends.
std::vector<Drawing> read_drawings(std::string_view text, std::size_t at, std::size_t& end) {
    std::vector<Drawing> drawings;
    // Takes the next word, which ends before white space or a slash. At least one character is
    // taken unless the text is at its end, so a leading slash belongs to the word and the loop
    // moves on.
    const auto word = [&] {
        at = skip_white_space(text, at);
        const std::size_t begin = at;
        if (at < text.size()) ++at;
        while (at < text.size() && !is_white_space(text[at]) && text[at] != '/')
            ++at;
        return text.substr(begin, at - begin);
    };
    for (end = at; at < text.size();) {
        std::string_view name = word();
        if (name == "dup") name = word();
        const bool is_name = name.starts_with('/') || (!name.empty() && is_digit(name[0]));
        if (!is_name) break;
        const auto size = parse_number<std::uint32_t>(word());
        const std::string_view reader = word();  // "RD" or "-|"
        // The size comes from the program, so it is checked against what remains behind the one
        // separator before anything is copied.
        if (!size || reader.empty() || *size > text.size() - std::min(text.size(), at + 1)) break;
        // Exactly one character separates the word from the data. Skipping more white space would
        // be wrong, as encrypted bytes can look like it.
        drawings.push_back({std::string(name), std::string(text.substr(at + 1, *size))});
        at += 1 + *size;
        // "ND", "|-", "NP", "|", "noaccess def", "noaccess put", "put"
        if (word() == "noaccess") word();
        // Set only behind a complete entry, so a word that ends the loop stays outside the range
        // that write() replaces.
        end = at;
    }
    return drawings;
}

// Which of the shared drawings a drawing calls, and which letters an accented one is made of.
struct Calls {
    std::set<std::size_t> shared;
    std::set<std::uint8_t> letters;  // by their codes in the standard encoding
};

// Runs through a drawing without drawing it, and keeps just enough of the stack to know the
// operands of calls. Shared drawings are followed once each: `calls.shared` also remembers which
// were visited, so drawings that call each other can't recurse forever.
void add_calls(std::string_view drawing, std::size_t skipped, const std::vector<Drawing>& shared,
               Calls& calls) {
    const std::string code = decrypted(drawing, drawing_key, skipped);
    std::vector<long> stack, results;
    const auto take = [](std::vector<long>& from) {
        if (from.empty()) return 0L;
        const long value = from.back();
        from.pop_back();
        return value;
    };
    // Beyond the end this gives 0, so a number that is cut off doesn't read outside the drawing.
    const auto byte = [&](std::size_t i) {
        return i < code.size() ? long{static_cast<std::uint8_t>(code[i])} : 0L;
    };
    for (std::size_t i = 0; i < code.size(); ++i) {
        const long value = byte(i);
        if (value >= 32) {
            if (value <= 246) {
                // Numbers take one, two or five bytes: 100 is -39, 248 followed by 10 is 256 + 10
                // + 108 = 374, and 251 followed by 0 is -108. 255 comes before a signed number of
                // four bytes, highest first.
                stack.push_back(value - 139);
            } else if (value <= 250) {
                stack.push_back((value - 247) * 256 + byte(++i) + 108);
            } else if (value <= 254) {
                stack.push_back(-(value - 251) * 256 - byte(++i) - 108);
            } else {
                stack.push_back(static_cast<std::int32_t>(static_cast<std::uint32_t>(
                    byte(i + 1) << 24 | byte(i + 2) << 16 | byte(i + 3) << 8 | byte(i + 4))));
                i += 4;
            }
        } else if (value == 10) {  // callsubr
            const auto number = static_cast<std::size_t>(take(stack));
            // A negative number becomes a huge one in the cast and fails the comparison.
            if (number < shared.size() && calls.shared.insert(number).second) {
                add_calls(shared[number].data, skipped, shared, calls);
            }
        } else if (value == 12) {
            const long second = byte(++i);
            if (second == 6 && stack.size() >= 2) {  // seac
                calls.letters.insert(static_cast<std::uint8_t>(take(stack)));
                calls.letters.insert(static_cast<std::uint8_t>(take(stack)));
            } else if (second == 12) {  // div
                const long divisor = take(stack);
                stack.push_back(divisor == 0 ? 0 : take(stack) / divisor);
            } else if (second == 16) {  // callothersubr
                // The arguments are kept for the "pop" commands that follow, whatever procedure is
                // called. With "12 1 3 callothersubr pop callsubr", 3 is the procedure, 1 the
                // count, and 12 comes back, so shared drawing 12 counts as called.
                take(stack);
                results.clear();
                for (long count = take(stack); count > 0 && !stack.empty(); --count)
                    results.push_back(take(stack));
            } else if (second == 17) {  // pop
                stack.push_back(take(results));
            } else {
                stack.clear();
            }
        } else if (value != 11) {  // return
            // Other commands use up their operands. A return leaves them alone.
            stack.clear();
        }
    }
}

class OrderedType1 {
  public:
    explicit OrderedType1(ByteView program) : program_(unframed(as_text(program))) {}

    bool read() {
        const std::size_t end = program_.find("eexec");
        if (end == std::string::npos) return false;
        std::size_t begin = end + 5;
        while (begin < program_.size() && is_white_space(program_[begin]))
            ++begin;
        // The clear part keeps "eexec" and one line break, behind which join() puts the encrypted
        // data.
        clear_ = program_.substr(0, end + 5) + "\n";
        const std::string_view rest = std::string_view(program_).substr(begin);
        hidden_ = decrypted(is_hex(rest) ? from_hex(rest) : std::string(rest), program_key, 4);

        const std::size_t skip = hidden_.find("/lenIV");
        // Tells how many filler bytes each drawing begins with. Without a readable number it is 4.
        if (skip != std::string::npos) {
            const std::size_t at = skip_white_space(hidden_, skip + 6);
            skipped_ = static_cast<std::size_t>(std::clamp(
                parse_number<int>(hidden_.substr(at, hidden_.find_first_of(" \r\n", at) - at))
                    .value_or(4),
                0, 8));
        }
        letters_begin_ = hidden_.find("/CharStrings");
        if (letters_begin_ == std::string::npos) return false;
        const std::size_t first = hidden_.find('/', letters_begin_ + 1);
        if (first == std::string::npos) return false;
        letters_ = read_drawings(hidden_, first, letters_end_);
        const std::size_t subrs = hidden_.find("/Subrs");
        // find() returns the largest number when it finds nothing, so these comparisons also cover
        // a missing list. They keep the "dup" behind "/CharStrings" from being taken for a shared
        // drawing.
        if (subrs < letters_begin_) {
            const std::size_t begin_of_list = hidden_.find("dup", subrs);
            if (begin_of_list < letters_begin_) {
                shared_begin_ = begin_of_list;
                for (Drawing& drawing : read_drawings(hidden_, begin_of_list, shared_end_)) {
                    const auto number = parse_number<std::size_t>(drawing.name);
                    if (!number || *number > 0xFFFF) return false;
                    // The number decides the place, so gaps stay as drawings without data. The
                    // limit above keeps one large number from demanding huge memory.
                    if (*number >= shared_.size()) shared_.resize(*number + 1);
                    shared_[*number] = std::move(drawing);
                }
            }
        }
        return !letters_.empty();
    }

    // "/FontBBox{-168 -218 1000 898}readonly def"
    void set_box(const LetterBox& box) {
        const std::size_t key = clear_.find("/FontBBox");
        if (key == std::string::npos) return;
        // Without an opening bracket `begin` is the largest number, so the test below leaves the
        // text alone in that case too.
        const std::size_t begin = clear_.find_first_of("{[", key);
        const std::size_t end = clear_.find_first_of("}]", key);
        if (end == std::string::npos || begin >= end) return;
        std::string edges;
        for (const int edge : {box.left, box.bottom, box.right, box.top})
            edges += (edges.empty() ? "" : " ") + std::to_string(edge);
        clear_.replace(begin + 1, end - begin - 1, edges);
    }

    // `names` leads from old names to new ones, both without a slash. It is taken by value because
    // parts of accented letters are added on the way. A requested letter that the program lacks
    // gives none; only ".notdef" may be missing.
    std::optional<Type1Program> write(std::map<std::string, std::string> names) {
        Calls calls;
        std::map<std::string, std::string> kept;  // drawings by new names
        std::vector<std::string> open{"/.notdef"};
        for (const auto& [old, name] : names)
            open.push_back("/" + old);
        std::set<std::string> done;
        // A list of letters still to visit, which parts of accented letters join. `done` keeps
        // each from being handled twice.
        while (!open.empty()) {
            const std::string name = open.back();
            open.pop_back();
            if (!done.insert(name).second) continue;
            const auto letter = std::ranges::find(letters_, name, &Drawing::name);
            if (letter == letters_.end()) {
                if (name == "/.notdef") continue;
                return std::nullopt;
            }
            // Letters are collected for one drawing at a time, while the shared ones add up over
            // all, since they are needed later.
            calls.letters.clear();
            add_calls(letter->data, skipped_, shared_, calls);
            // Accented letters find their parts by the names of the standard encoding.
            for (const std::uint8_t code : calls.letters) {
                // The code leads to a character, and the part is the letter whose name stands for
                // the same character.
                const char32_t character = character_of_code(BaseEncoding::Standard, code);
                const auto part = std::ranges::find_if(letters_, [&](const Drawing& drawing) {
                    return character_of_glyph_name(drawing.name.substr(1)) == character;
                });
                if (part == letters_.end()) return std::nullopt;
                names[part->name.substr(1)] = part->name.substr(1);
                open.push_back(part->name);
            }
            const auto renamed = names.find(name.substr(1));
            kept["/" + (renamed == names.end() ? name.substr(1) : renamed->second)] = letter->data;
        }

        std::string letters = "/CharStrings " + std::to_string(kept.size()) + " dict dup begin\n";
        // The map is sorted, so the letters are written in the order of their new names.
        for (const auto& [name, data] : kept)
            letters += name + " " + std::to_string(data.size()) + " RD " + data + " ND\n";
        // The letters are replaced first because they lie behind the shared drawings: the other
        // way round, a list of another length would shift their noted positions.
        hidden_.replace(letters_begin_, letters_end_ - letters_begin_, letters);
        if (shared_end_ > shared_begin_) {
            // Unused shared drawings can't simply be left out, since calls go by number. They
            // shrink to a lone return behind the usual filler: 5 bytes where the filler has 4.
            const std::string nothing =
                encrypted(std::string(skipped_, '\0') + '\x0B', drawing_key);  // return
            std::string shared;
            for (std::size_t i = 0; i < shared_.size(); ++i) {
                constexpr std::size_t always_there = 4;  // for flexes and hints
                const bool is_used = i < always_there || calls.shared.contains(i);
                const std::string& data =
                    is_used && !shared_[i].data.empty() ? shared_[i].data : nothing;
                shared += "dup " + std::to_string(i) + " " + std::to_string(data.size()) + " RD " +
                          data + " NP\n";
            }
            hidden_.replace(shared_begin_, shared_end_ - shared_begin_, shared);
        }
        return join();
    }

  private:
    // Its own encoding goes, since documents say how codes lead to names.
    void drop_encoding() {
        // The definition ends at the nearest closing word behind the last "put" before
        // "currentdict end"; an earlier one could cut a list of codes in the middle. `end` equal
        // to `begin` means that none was found, and then the text stays as it is.
        const std::size_t begin = clear_.find("/Encoding");
        if (begin == std::string::npos) return;
        std::size_t end = begin;
        for (const std::string_view last : {"readonly def", "\ndef", "\rdef", " def"}) {
            // Each code has a "put" of its own.
            const std::size_t last_put =
                clear_.rfind(" put", clear_.find("currentdict end", begin));
            const std::size_t from =
                last_put == std::string::npos || last_put < begin ? begin : last_put;
            const std::size_t found = clear_.find(last, from);
            if (found == std::string::npos) continue;
            const std::size_t behind = found + last.size();
            if (end == begin || behind < end) end = behind;
        }
        if (end > begin) clear_.replace(begin, end - begin, "/Encoding StandardEncoding def");
    }

    Type1Program join() {
        // Has to come before the length of the clear part is taken.
        drop_encoding();
        // The words for reading and storing drawings are those of the program.
        const auto uses = [&](std::string_view word) {
            return hidden_.find("/" + std::string(word)) != std::string::npos;
        };
        std::string definitions;
        // write() uses RD, ND and NP, but a program may define "-|", "|-" and "|" instead. Missing
        // words are defined right behind the "begin" of the private dictionary, ahead of the
        // drawings that need them.
        if (!uses("RD")) {
            definitions += "/RD{string currentfile exch readstring pop}executeonly def\n";
        }
        if (!uses("ND")) definitions += "/ND{noaccess def}executeonly def\n";
        if (!uses("NP")) definitions += "/NP{noaccess put}executeonly def\n";
        const std::size_t begin = hidden_.find("/Private");
        const std::size_t body = hidden_.find("begin", begin);
        if (!definitions.empty() && body != std::string::npos) {
            hidden_.insert(body + 5, "\n" + definitions);
        }
        const std::size_t close = hidden_.find("closefile");
        // Drops what was decrypted behind the end, such as the zeros of the old trailer.
        if (close != std::string::npos) hidden_.resize(close + 9);
        hidden_ += "\n";
        // The four spaces are the filler that readers drop. The first becomes 0x20 ^ 0xD9 = 0xF9,
        // neither white space nor a hex digit, so the data is recognised as binary.
        const std::string secret = encrypted("    " + hidden_, program_key);
        std::string trailer;
        // Eight lines of 64 zeros and "cleartomark" make 8 * 65 + 12 = 532 bytes.
        for (int i = 0; i < 8; ++i)
            trailer += std::string(64, '0') + "\n";
        trailer += "cleartomark\n";
        Type1Program program;
        program.lengths[0] = clear_.size();
        program.lengths[1] = secret.size();
        program.lengths[2] = trailer.size();
        program.data = to_bytes(clear_ + secret + trailer);
        return program;
    }

    std::string program_;
    std::string clear_, hidden_;
    // Filler bytes at the start of each drawing, between 0 and 8.
    std::size_t skipped_ = 4;
    std::vector<Drawing> letters_, shared_;
    // Positions in `hidden_` as read() left it. Both shared ones stay 0 where there is no such
    // list, and write() then adds none.
    std::size_t letters_begin_ = 0, letters_end_ = 0, shared_begin_ = 0, shared_end_ = 0;
};

}  // namespace

std::optional<Type1Program> ordered_type1(ByteView program,
                                          const std::map<std::string, std::string>& names,
                                          const LetterBox& box) {
    // read() has to succeed first, since the other two work on the parts it fills, and the box has
    // to be set before write() joins them.
    OrderedType1 type1(program);
    if (!type1.read()) return std::nullopt;
    type1.set_box(box);
    return type1.write(names);
}

}  // namespace orvan::pdfobj
