/*
 * Writes a CFF font anew with chosen glyphs in a given order, and can blank the font box of such a
 * font in place. Reading cuts the data into views, then follows the drawing of each chosen glyph
 * to mark the shared drawings that it calls and to add the glyphs that accented letters are made
 * of. Writing relies on what reading has checked and collected, so it may only follow a successful
 * read. Because dictionaries name the places of other tables, the sizes of these are known before
 * the final dictionary is made.
 */
#include "ordered_cff.h"

#include <algorithm>
#include <map>

#include "base/fonts/cff_writing.h"
#include "base/fonts/font_file.h"

namespace orvan::pdfobj {

namespace {

using fonts::add_entry;
using fonts::append_u16;
using fonts::CffKey;
using fonts::make_index;
using fonts::standard_names;
using fonts::Table;

// Values one after the other, as the format lists them.
struct Index {
    std::vector<Table> values;
    std::size_t end = 0;
};

// An index is a count of two bytes, the width of a place, one place more than there are values,
// and the values. Places count from 1, hence the "- 1" below: at 10, with two values and width 1,
// the places stand at 13 to 15 and "values" is 15. Places 1, 4 and 6 then give values at 16 and
// 19, and the end is 21.
std::optional<Index> read_index(const Table& data, std::size_t at) {
    Index index;
    const std::size_t count = data.u16(at);
    // An empty index has neither width nor places, only its count.
    if (count == 0) {
        index.end = at + 2;
        return index;
    }
    const std::size_t width = data.u8(at + 2);
    if (width < 1 || width > 4) return std::nullopt;
    const std::size_t places = at + 3;
    const std::size_t values = places + (count + 1) * width - 1;
    if (values > data.size()) return std::nullopt;
    const auto place = [&](std::size_t i) {
        std::size_t value = 0;
        for (std::size_t byte = 0; byte < width; ++byte)
            value = value << 8 | data.u8(places + i * width + byte);
        return value;
    };
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t begin = place(i), end = place(i + 1);
        if (begin < 1 || end < begin || values + end > data.size()) return std::nullopt;
        index.values.push_back(data.part(values + begin, end - begin));
    }
    index.end = values + place(count);
    return index;
}

// Operands stay undecoded so that entries can be copied to the new font byte for byte; numbers()
// decodes those that are needed.
struct Dictionary {
    std::vector<std::pair<CffKey, Bytes>> entries;  // with their operands as written

    const Bytes* find(CffKey key) const {
        const auto found = std::ranges::find(entries, key, [](const auto& e) { return e.first; });
        return found == entries.end() ? nullptr : &found->second;
    }
    std::vector<std::size_t> numbers(CffKey key) const;
};

std::optional<Dictionary> read_dictionary(const Table& data) {
    Dictionary dictionary;
    std::size_t begin = 0;
    for (std::size_t at = 0; at < data.size();) {
        const std::uint8_t byte = data.u8(at);
        // Operands stand before their key, so what has gathered since "begin" belongs to this one.
        // Key 12 is continued by a second byte: 12 and 7 become 0xC07.
        if (byte <= 21) {
            const std::size_t key_size = byte == 12 ? 2 : 1;
            const auto key = static_cast<CffKey>(byte == 12 ? 0xC00 | data.u8(at + 1) : byte);
            dictionary.entries.emplace_back(key, to_bytes(data.part(begin, at - begin).bytes()));
            begin = at += key_size;
        } else if (byte == 30) {  // a decimal number ends with an F
            // Two digits share a byte, and the F may be in either half: in 30, 0x2A, 0x5F the last
            // byte ends the number, and the next operand starts after it.
            do
                ++at;
            while (at < data.size() && (data.u8(at) & 0xF) != 0xF && data.u8(at) >> 4 != 0xF);
            ++at;
        } else {
            at += byte == 28 ? 3 : byte == 29 ? 5 : byte >= 247 && byte <= 254 ? 2 : 1;
        }
    }
    // Operands that no key follows, or a number that runs past the end, make the dictionary
    // unreadable.
    if (begin != data.size()) return std::nullopt;
    return dictionary;
}

// Answers an empty list for a missing key, so callers check the count before they use a number.
// What is asked for here are places and sizes, so negative values become 0.
std::vector<std::size_t> Dictionary::numbers(CffKey key) const {
    std::vector<std::size_t> numbers;
    const Bytes* operands = find(key);
    if (operands == nullptr) return numbers;
    const Table data(*operands);
    for (std::size_t at = 0; at < data.size();) {
        const int byte = data.u8(at);
        int value = byte - 139;
        std::size_t size = 1;
        if (byte == 28) {
            value = data.i16(at + 1);
            size = 3;
        } else if (byte == 29) {
            value = static_cast<int>(data.u32(at + 1));
            size = 5;
        } else if (byte >= 247 && byte <= 250) {
            // Two bytes reach beyond what one can hold: 248 and 10 give 256 + 10 + 108 = 374, and
            // 252 and 10 give -374 in the branch below.
            value = (byte - 247) * 256 + data.u8(at + 1) + 108;
            size = 2;
        } else if (byte >= 251 && byte <= 254) {
            value = -(byte - 251) * 256 - data.u8(at + 1) - 108;
            size = 2;
        }
        numbers.push_back(static_cast<std::size_t>(std::max(value, 0)));
        at += size;
    }
    return numbers;
}

// What fonts say of themselves in words, how far they reach, and where their parts stand.
bool is_left_out(CffKey key) {
    using enum CffKey;
    // Several of these, such as the places and the font box, are written anew by OrderedCff;
    // copied as well, they would stand there twice, once with places of the old file.
    static constexpr CffKey keys[] = {
        Version,      Notice,   FullName,    FamilyName, Weight,   UniqueId,  Xuid,
        Charset,      Encoding, CharStrings, Private,    Subrs,    Copyright, PostScript,
        BaseFontName, Ros,      CidCount,    FdArray,    FdSelect, FontName,  FontBox};
    return std::ranges::find(keys, key) != std::end(keys);
}

// The standard encoding's code of a glyph name that all fonts know, as its number.
std::uint32_t standard_name_of(std::size_t code) {
    static constexpr struct {
        std::uint8_t first, last, name;
    } ranges[] = {{32, 126, 1},    {161, 175, 96},  {177, 180, 111}, {182, 189, 115},
                  {191, 191, 123}, {193, 200, 124}, {202, 203, 132}, {205, 208, 134},
                  {225, 225, 138}, {227, 227, 139}, {232, 235, 140}, {241, 241, 144},
                  {245, 245, 145}, {248, 251, 146}};
    // Code 101, an "e", is in the first range and gives 1 + 101 - 32 = 70. Codes outside the
    // ranges give 0, which add_part() takes for no name.
    for (const auto& [first, last, name] : ranges)
        if (code >= first && code <= last) return name + static_cast<std::uint32_t>(code) - first;
    return 0;
}

// Drawings that several glyphs share, and which of them are called.
struct Shared {
    std::vector<Table> drawings;
    std::vector<bool> used;

    explicit Shared(std::vector<Table> all = {})
        : drawings(std::move(all)), used(drawings.size()) {}

    // Those that nothing calls do nothing.
    Bytes index() const {
        // An uncalled drawing is cut down to a lone return but keeps its slot: calls name drawings
        // by number, and the offset in these numbers depends on the count.
        std::vector<Bytes> values;
        for (std::size_t i = 0; i < drawings.size(); ++i)
            values.push_back(used[i] ? to_bytes(drawings[i].bytes()) : Bytes{11});
        return make_index(values);
    }
};

// Follows a drawing as far as is needed to know what it calls.
class CallFinder {
  public:
    CallFinder(Shared& global, Shared& own) : global_(global), own_(own) {}

    // Stack, stem count and the end mark are shared by all depths, since a called drawing may
    // leave numbers for its caller, declare stems or end the whole glyph. The depth limit also
    // stops drawings that call themselves.
    void follow(const Table& code, int depth = 0) {
        constexpr int deepest = 10;
        if (depth > deepest) return;
        for (std::size_t at = 0; at < code.size() && !has_ended_;) {
            const int byte = code.u8(at++);
            if (byte == 28) {
                stack_.push_back(code.i16(at));
                at += 2;
            } else if (byte >= 32) {
                at += push(code, at, byte);
            } else if (byte == 10 || byte == 29) {
                call(byte == 10 ? own_ : global_, depth);
            } else if (byte == 11) {
                return;
            } else if (byte == 14) {
                // An accented letter names the two that it is made of.
                if (stack_.size() >= 4) parts.assign(stack_.end() - 2, stack_.end());
                // Ends the callers too, unlike a return, which only leaves the current drawing.
                has_ended_ = true;
            } else if (byte == 19 || byte == 20) {  // a bit for each stem
                // Numbers still on the stack are stems that were not declared by a command of
                // their own. Nine stems need (9 + 7) / 8 = 2 bytes of bits; if these were not
                // skipped, they would be read as commands.
                stems_ += stack_.size() / 2;
                stack_.clear();
                at += (stems_ + 7) / 8;
            } else {
                // Each stem takes two numbers. The glyph's width may stand before the first ones,
                // and the division drops it: five numbers are two stems.
                if (byte == 1 || byte == 3 || byte == 18 || byte == 23) stems_ += stack_.size() / 2;
                if (byte == 12) ++at;
                stack_.clear();
            }
        }
    }

    std::vector<int> parts;  // codes of the standard encoding

  private:
    std::size_t push(const Table& code, std::size_t at, int byte) {
        if (byte <= 246) {
            stack_.push_back(byte - 139);
            return 0;
        }
        // A number with a fraction: the first two bytes are its whole part, and the other two are
        // passed over.
        if (byte == 255) {
            stack_.push_back(code.i16(at));
            return 4;
        }
        stack_.push_back(byte <= 250 ? (byte - 247) * 256 + code.u8(at) + 108
                                     : -(byte - 251) * 256 - code.u8(at) - 108);
        return 1;
    }

    void call(Shared& shared, int depth) {
        if (stack_.empty()) return;
        const std::size_t count = shared.drawings.size();
        // Calls store their number less this middle, so that small numbers serve more drawings.
        // With 300 drawings, -100 on the stack calls number 7.
        const int middle = count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
        const auto number = static_cast<std::size_t>(stack_.back() + middle);
        stack_.pop_back();
        // A sum below zero has wrapped to a huge number, so this one test catches both ends.
        if (number >= count) return;
        shared.used[number] = true;
        follow(shared.drawings[number], depth + 1);
    }

    Shared& global_;
    Shared& own_;
    std::vector<int> stack_;
    std::size_t stems_ = 0;
    bool has_ended_ = false;
};

// Call read() once, and write() only if it answered true. Names and CIDs are held by reference and
// the tables are views of the data, so these have to outlive the object.
class OrderedCff {
    using enum CffKey;

  public:
    OrderedCff(ByteView data, const std::vector<std::uint32_t>& glyphs,
               const std::vector<std::string>& names, const std::vector<std::uint32_t>& cids,
               const LetterBox& box)
        : data_(data), glyphs_(glyphs), names_(names), cids_(cids), box_(box) {}

    bool read() {
        // Byte 2 is the header's length, where the first index begins. The next three follow
        // without gaps, so each is read from the end of the one before.
        const auto font_names = read_index(data_, data_.u8(2));
        const auto dictionaries = font_names ? read_index(data_, font_names->end) : std::nullopt;
        if (!dictionaries || dictionaries->values.size() != 1) return false;
        auto strings = read_index(data_, dictionaries->end);
        auto shared = strings ? read_index(data_, strings->end) : std::nullopt;
        auto top = read_dictionary(dictionaries->values[0]);
        if (!shared || !top) return false;
        strings_ = std::move(strings->values);
        shared_ = Shared(std::move(shared->values));
        top_ = std::move(*top);
        const std::vector<std::size_t> place = top_.numbers(CharStrings);
        auto drawings = place.size() == 1 ? read_index(data_, place[0]) : std::nullopt;
        if (!drawings) return false;
        drawings_ = std::move(drawings->values);
        // Glyph numbers are used as indexes without further checks from here on.
        for (const std::uint32_t glyph : glyphs_)
            if (glyph >= drawings_.size()) return false;
        has_cids_ = top_.find(Ros) != nullptr;
        if (!(has_cids_ ? read_parts() : read_names())) return false;
        // A font without CIDs counts as having one part, whose settings its top dictionary names.
        // This keeps own_ in step with the parts.
        for (const Dictionary& part : has_cids_ ? parts_ : std::vector{top_})
            own_.push_back(read_shared(part));
        // Counts by index because add_part() may append to glyphs_ meanwhile. The appended glyphs
        // are followed in turn, so what they call is marked as well.
        for (std::size_t i = 0; i < glyphs_.size(); ++i) {
            const std::uint32_t glyph = glyphs_[i];
            const std::size_t part = has_cids_ ? part_of_[glyph] : 0;
            if (part >= own_.size()) return false;
            CallFinder finder(shared_, own_[part]);
            finder.follow(drawings_[glyph]);
            // Parts are found by glyph name, which fonts with CIDs do not have.
            for (const int code : finder.parts)
                if (!has_cids_) add_part(static_cast<std::size_t>(code));
        }
        return true;
    }

    Bytes write() {
        std::vector<Bytes> strings, drawings;
        for (const std::uint32_t glyph : glyphs_)
            drawings.push_back(to_bytes(drawings_[glyph].bytes()));
        // Fills "strings", so it has to run before their index is made.
        const Bytes charset = make_charset(strings);
        const Bytes strings_index = make_index(strings);
        const Bytes shared_index = shared_.index();
        const Bytes drawings_index = make_index(drawings);

        Bytes start{1, 0, 4, 4};
        append(start, make_index({to_bytes("Letters")}));
        // The dictionary is as long with the places as without them.
        const auto header_size = [&](const Bytes& top) {
            return start.size() + make_index({top}).size() + strings_index.size() +
                   shared_index.size();
        };
        // Places depend on the dictionary's length, and the dictionary holds the places. A trial
        // with zeros gives the length, and with it where the charset begins.
        const std::size_t begin = header_size(make_top({}));
        Places places;
        places.charset = begin;
        places.drawings = places.charset + charset.size();
        std::size_t end = places.drawings + drawings_index.size();
        Bytes rest;
        if (has_cids_) {
            const Bytes select = make_select();
            places.select = end;
            append(rest, select);
            std::vector<Bytes> parts;
            for (std::size_t i = 0; i < parts_.size(); ++i) {
                const Dictionary& part = parts_[i];
                // Taken before add_private() appends to "rest", as the settings will start at its
                // present end.
                const std::size_t at = end + rest.size();
                const std::size_t size = add_private(rest, part, own_[i]);
                Bytes& bytes = parts.emplace_back();
                for (const auto& [key, operands] : part.entries)
                    if (!is_left_out(key)) add_entry(bytes, key, operands);
                add_entry(bytes, Private, {size, at});
            }
            places.parts = end + rest.size();
            append(rest, make_index(parts));
        } else {
            places.own = end;
            places.own_size = add_private(rest, top_, own_[0]);
        }
        // The order here has to match the sums above, or the dictionary points to the wrong
        // tables.
        Bytes out = start;
        append(out, make_index({make_top(places)}));
        append(out, strings_index);
        append(out, shared_index);
        append(out, charset);
        append(out, drawings_index);
        append(out, rest);
        return out;
    }

  private:
    struct Places {
        std::size_t charset = 0, drawings = 0, select = 0, parts = 0, own = 0, own_size = 0;
    };

    // The way goes from code to name to glyph. A glyph that is not yet chosen goes to the end, so
    // the order asked for stays as it is; a name that the font lacks is passed over.
    void add_part(std::size_t code) {
        const std::uint32_t name = standard_name_of(code);
        const auto found = std::ranges::find(name_of_, name);
        if (name == 0 || found == name_of_.end()) return;
        const auto glyph = static_cast<std::uint32_t>(found - name_of_.begin());
        if (std::ranges::find(glyphs_, glyph) == glyphs_.end()) glyphs_.push_back(glyph);
    }

    // Private gives first the size and then the place of the settings, and the place of Subrs
    // counts from where these settings start. Whatever is missing or unreadable counts as no
    // shared drawings.
    Shared read_shared(const Dictionary& owner) const {
        const auto place = owner.numbers(Private);
        if (place.size() != 2) return Shared();
        const auto settings = read_dictionary(data_.part(place[1], place[0]));
        const auto subrs = settings ? settings->numbers(Subrs) : std::vector<std::size_t>();
        auto shared = subrs.empty() ? std::nullopt : read_index(data_, place[1] + subrs[0]);
        return shared ? Shared(std::move(shared->values)) : Shared();
    }

    // Fonts with CIDs have settings for each of several groups of glyphs.
    bool read_parts() {
        const auto place = top_.numbers(FdArray), select = top_.numbers(FdSelect);
        const auto parts = place.size() == 1 ? read_index(data_, place[0]) : std::nullopt;
        if (!parts || select.size() != 1) return false;
        for (const Table& part : parts->values) {
            auto dictionary = read_dictionary(part);
            if (!dictionary) return false;
            parts_.push_back(std::move(*dictionary));
        }
        part_of_.resize(drawings_.size());
        const std::size_t at = select[0];
        if (data_.u8(at) == 0) {
            for (std::size_t i = 0; i < part_of_.size(); ++i)
                part_of_[i] = data_.u8(at + 1 + i);
            return true;
        }
        if (data_.u8(at) != 3) return false;
        // A range has its first glyph in two bytes and its part in one, and ends where the next
        // begins. With starts 0 and 5 and a closing 12, glyphs 5 to 11 get the second part. The
        // end is capped at the number of drawings.
        for (std::size_t i = 0; i < data_.u16(at + 1); ++i) {
            const std::size_t range = at + 3 + i * 3;
            const std::size_t end = std::min<std::size_t>(data_.u16(range + 3), part_of_.size());
            for (std::size_t glyph = data_.u16(range); glyph < end; ++glyph)
                part_of_[glyph] = data_.u8(range + 2);
        }
        return true;
    }

    bool read_names() {
        const auto place = top_.numbers(Charset);
        const std::size_t at = place.empty() ? 0 : place[0];
        name_of_.resize(drawings_.size());
        // Place 0 stands for a list built into the format, in which glyph and name have the same
        // number. It has 229 names, so a font with more glyphs is refused. Places 1 and 2 are
        // other built-in lists, which are not read.
        if (at == 0) {  // all standard names
            for (std::size_t i = 0; i < name_of_.size(); ++i)
                name_of_[i] = static_cast<std::uint32_t>(i);
            return name_of_.size() <= 229;
        }
        if (at < 3) return false;
        const int format = data_.u8(at);
        if (format > 2) return false;
        std::size_t next = at + 1;
        // Glyph 0 is not listed, so the names start with glyph 1. Formats 1 and 2 store runs: name
        // 34 with 25 more names 26 glyphs, 34 to 59.
        for (std::size_t glyph = 1; glyph < name_of_.size() && next < data_.size();) {
            std::uint32_t name = data_.u16(next);
            std::size_t more = 0;
            if (format == 1) more = data_.u8(next + 2);
            if (format == 2) more = data_.u16(next + 2);
            next += format == 0 ? 2 : format == 1 ? 3 : 4;
            for (std::size_t i = 0; i <= more && glyph < name_of_.size(); ++i)
                name_of_[glyph++] = name++;
        }
        return true;
    }

    Bytes make_charset(std::vector<Bytes>& strings) {
        Bytes out;
        if (has_cids_) {
            // These become the first two strings, which make_top() refers to by number.
            strings = {to_bytes("Adobe"), to_bytes("Identity")};
            if (!cids_.empty()) {
                out.push_back(0);
                for (std::size_t i = 1; i < cids_.size(); ++i)
                    append_u16(out, cids_[i]);
                return out;
            }
            // One run from CID 1, so that each glyph's CID is its new number: with five glyphs, 1
            // and three more cover 1 to 4.
            out.push_back(2);
            append_u16(out, 1);
            append_u16(out, glyphs_.size() < 2 ? 0 : glyphs_.size() - 2);
            return out;
        }
        out.push_back(0);
        for (std::size_t i = 1; i < glyphs_.size(); ++i) {
            const std::uint32_t old = name_of_[glyphs_[i]];
            // Glyphs that add_part() appended lie beyond the given names and keep their old ones,
            // as does a glyph whose new name is empty.
            const bool is_new = i < names_.size() && !names_[i].empty();
            if (!is_new && old < standard_names) {
                append_u16(out, old);
                continue;
            }
            // Takes the number before the string is added, so that it is the string's own place in
            // the list.
            append_u16(out, standard_names + strings.size());
            // Has a meaning only for an old name outside the standard ones. With a new name it is
            // not looked at.
            const std::size_t string = old - standard_names;
            strings.push_back(is_new                     ? to_bytes(names_[i])
                              : string < strings_.size() ? to_bytes(strings_[string].bytes())
                                                         : Bytes());
        }
        return out;
    }

    Bytes make_top(const Places& places) const {
        Bytes out;
        // The format wants this entry first, as it marks a font with CIDs.
        if (has_cids_) add_entry(out, Ros, {standard_names, standard_names + 1, 0});
        for (const auto& [key, operands] : top_.entries)
            if (!is_left_out(key)) add_entry(out, key, operands);
        Bytes edges;  // in short numbers: some readers take long ones for positive
        for (const int edge : {box_.left, box_.bottom, box_.right, box_.top}) {
            edges.push_back(28);
            append_u16(edges, fonts::as_u16(edge));
        }
        add_entry(out, FontBox, edges);
        add_entry(out, Charset, {places.charset});
        add_entry(out, CharStrings, {places.drawings});
        if (has_cids_) {
            // One more than the highest CID, not just the number of glyphs: three glyphs with CIDs
            // 0, 5 and 9 give 10.
            std::size_t count = glyphs_.size();
            for (const std::uint32_t cid : cids_)
                count = std::max<std::size_t>(count, cid + 1);
            add_entry(out, CidCount, {count});
            add_entry(out, FdArray, {places.parts});
            add_entry(out, FdSelect, {places.select});
        } else {
            add_entry(out, Private, {places.own_size, places.own});
        }
        return out;
    }

    // Format 0, a byte for each glyph in the new order. Part numbers need no change, since write()
    // keeps the parts in their order.
    Bytes make_select() const {
        Bytes out{0};
        for (const std::uint32_t glyph : glyphs_)
            out.push_back(part_of_[glyph]);
        return out;
    }

    // Settings for the drawings, and behind them what several share. Answers the settings' size.
    std::size_t add_private(Bytes& out, const Dictionary& owner, const Shared& shared) const {
        const auto place = owner.numbers(Private);
        if (place.size() != 2) return 0;
        const auto settings = read_dictionary(data_.part(place[1], place[0]));
        if (!settings) return 0;
        Bytes bytes;
        for (const auto& [key, operands] : settings->entries)
            if (key != Subrs) add_entry(bytes, key, operands);
        if (shared.drawings.empty()) {
            append(out, bytes);
            return bytes.size();
        }
        constexpr std::size_t entry_size = 6;
        // The shared drawings follow directly behind the settings, and the place has to count this
        // entry too: 20 bytes of settings before it give 26.
        add_entry(bytes, Subrs, {bytes.size() + entry_size});
        append(out, bytes);
        append(out, shared.index());
        return bytes.size();
    }

    const Table data_;
    // By new number; grows in read().
    std::vector<std::uint32_t> glyphs_;
    const std::vector<std::string>& names_;
    const std::vector<std::uint32_t>& cids_;
    const LetterBox box_;
    std::vector<Table> strings_, drawings_;
    Shared shared_;
    std::vector<Shared> own_;  // by part
    Dictionary top_;
    bool has_cids_ = false;
    std::vector<Dictionary> parts_;
    std::vector<std::uint8_t> part_of_;   // by glyph
    std::vector<std::uint32_t> name_of_;  // likewise
};

}  // namespace

std::optional<Bytes> ordered_cff(ByteView data, const std::vector<std::uint32_t>& glyphs,
                                 const std::vector<std::string>& names,
                                 const std::vector<std::uint32_t>& cids, const LetterBox& box) {
    OrderedCff cff(data, glyphs, names, cids, box);
    if (!cff.read()) return std::nullopt;
    return cff.write();
}

// Overwrites the box with zeros of the same total length, so that no place named elsewhere in the
// font moves. Data that cannot be read is left as it is.
void drop_cff_box(Bytes& data) {
    const Table table(data);
    const auto font_names = read_index(table, table.u8(2));
    const auto dictionaries = font_names ? read_index(table, font_names->end) : std::nullopt;
    if (!dictionaries || dictionaries->values.empty()) return;
    const Table top = dictionaries->values[0];
    const auto entries = read_dictionary(top);
    if (!entries) return;
    // Entries keep the file's order and their operands' exact bytes, so adding up lengths leads to
    // each entry's place in the data.
    auto at = static_cast<std::size_t>(top.bytes().data() - data.data());
    for (const auto& [key, operands] : entries->entries) {
        constexpr std::uint8_t zero = 139, decimal = 30;
        constexpr std::size_t edges = 4;
        if (key == CffKey::FontBox && operands.size() >= edges) {
            // Three short zeros, and one that fills the rest.
            const std::size_t rest = operands.size() - (edges - 1);
            // For 12 bytes of operands, three take the short zeros and nine are left: a 30, seven
            // bytes of zero digits and 0x0F as the end. A single byte left over is a short zero
            // too.
            std::fill_n(data.begin() + static_cast<std::ptrdiff_t>(at), edges - 1, zero);
            const std::size_t last = at + edges - 1;
            std::fill_n(data.begin() + static_cast<std::ptrdiff_t>(last), rest, std::uint8_t{0});
            data[last] = rest == 1 ? zero : decimal;
            if (rest > 1) data[last + rest - 1] = 0x0F;
        }
        at += operands.size() + (key >= CffKey::Copyright ? 2 : 1);
    }
}

}  // namespace orvan::pdfobj
