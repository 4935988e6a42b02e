/*
 * Brings the properties of an XMP packet in line with texts for the Info dictionary and copies all
 * other bytes as they are. libxml2 only reports the tags; its place in the input leads back to the
 * packet, where each change is noted as a range with its new text. Then add_missing adds what the
 * packet lacked, and with_changes puts it all together. add_missing must follow the parsing, since
 * only then does written_ hold the properties that were found.
 */
#include "xmp_packet.h"

#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <set>
#include <span>
#include <vector>

#include "base/unicode.h"

namespace orvan::pdf {

namespace {

constexpr std::string_view rdf = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
constexpr std::string_view dublin_core = "http://purl.org/dc/elements/1.1/";
constexpr std::string_view adobe_pdf = "http://ns.adobe.com/pdf/1.3/";
constexpr std::string_view basic = "http://ns.adobe.com/xap/1.0/";
constexpr std::string_view pdf_a = "http://www.aiim.org/pdfa/ns/id/";
constexpr std::string_view pdf_ua = "http://www.aiim.org/pdfua/ns/id/";

// Where a packet repeats an entry of the Info dictionary.
struct Property {
    // The namespace decides and not the prefix, which a packet may choose freely.
    std::string_view space, name;
    std::string_view entry;
    std::string_view list;  // of RDF, around its texts
};

// The first ones are those that archives (PDF/A) compare with the dictionary.
constexpr std::size_t compared_count = 4;
// The order matters: add_missing writes only the first compared_count of these, while the others
// are changed or removed where they are found. Several may share an entry; the last nine are all
// ruled by the text for standards_claim.
constexpr Property properties[] = {{dublin_core, "title", "/Title", "Alt"},
                                   {dublin_core, "creator", "/Author", "Seq"},
                                   {dublin_core, "description", "/Subject", "Alt"},
                                   {adobe_pdf, "Keywords", "/Keywords", ""},
                                   {dublin_core, "subject", "/Keywords", "Bag"},
                                   {adobe_pdf, "Title", "/Title", ""},
                                   {adobe_pdf, "Author", "/Author", ""},
                                   {adobe_pdf, "Subject", "/Subject", ""},
                                   {basic, "Title", "/Title", ""},
                                   {basic, "Author", "/Author", ""},
                                   {basic, "Description", "/Subject", ""},
                                   {pdf_a, "part", standards_claim, ""},
                                   {pdf_a, "conformance", standards_claim, ""},
                                   {pdf_a, "amd", standards_claim, ""},
                                   {pdf_a, "corr", standards_claim, ""},
                                   {pdf_a, "rev", standards_claim, ""},
                                   {pdf_ua, "part", standards_claim, ""},
                                   {pdf_ua, "amd", standards_claim, ""},
                                   {pdf_ua, "corr", standards_claim, ""},
                                   {pdf_ua, "rev", standards_claim, ""}};

constexpr std::string_view blanks = " \t\r\n";

std::string_view view(const xmlChar* text) {
    // libxml2 gives null for a missing prefix or namespace.
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

std::string escaped(std::string_view text) {
    constexpr std::string_view special = "&<>\"'";
    // In the order of the characters in special, whose index is used here.
    constexpr const char* names[] = {"&amp;", "&lt;", "&gt;", "&quot;", "&apos;"};
    std::string out;
    for (const char c : text) {
        const std::size_t known = special.find(c);
        // XML has no other control characters.
        const bool exists = static_cast<unsigned char>(c) >= ' ' || blanks.find(c) != blanks.npos;
        if (known != special.npos) {
            out += names[known];
        } else if (exists) {
            out += c;
        }
    }
    return out;
}

std::string name_of(std::string_view prefix, std::string_view name) {
    return prefix.empty() ? std::string(name) : std::string(prefix) + ":" + std::string(name);
}

// An attribute within its tag, with the blanks before it; empty when there is none.
std::string_view attribute_in(std::string_view tag, std::string_view name) {
    // Goes from one quoted value to the next, so that a name within a value is not mistaken for an
    // attribute. In a tag with b="1" c="2", asking for c gives c="2" with the blank before it, and
    // cutting that out leaves no blank behind.
    for (std::size_t begin = tag.find_first_of(blanks); begin < tag.size();) {
        const std::size_t word = tag.find_first_not_of(blanks, begin);
        const std::size_t quote = tag.find_first_of("\"'", word);
        if (quote >= tag.size()) break;
        const std::size_t end = tag.find(tag[quote], quote + 1);
        if (end >= tag.size()) break;
        const std::string_view found = tag.substr(word, tag.find_first_of("= \t\r\n", word) - word);
        if (found == name) return tag.substr(begin, end + 1 - begin);
        begin = end + 1;
    }
    return {};
}

// Splits at commas and semicolons and skips empty pieces: "a, b;; c" gives a, b and c. The results
// are views into the text, which must outlive them.
std::vector<std::string_view> keywords_in(std::string_view text) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of(",;"), text.size());
        if (!is_all_white_space(text.substr(0, end))) words.push_back(trimmed(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return words;
}

// Serves for one packet and one call of make, as its fields gather what the parsing meets. Packet
// and texts are not copied and must outlive it.
class PacketChange {
  public:
    PacketChange(std::string_view packet, const InfoTexts& texts)
        : packet_(packet), texts_(texts) {}

    std::optional<std::string> make() {
        // libxml2 takes the size as an int.
        if (packet_.size() > std::numeric_limits<int>::max()) return std::nullopt;
        const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(
            xmlCreateMemoryParserCtxt(packet_.data(), static_cast<int>(packet_.size())),
            xmlFreeParserCtxt);
        if (!parser) return std::nullopt;
        parser_ = parser.get();
        // Nothing but the tags is looked at: no entities, no files, no tree.
        *parser->sax = {};
        // Without this number libxml2 takes the handler for one of the older interface and does
        // not call the functions with namespaces.
        parser->sax->initialized = XML_SAX2_MAGIC;
        parser->sax->startElementNs = [](void* self, const xmlChar* name, const xmlChar* prefix,
                                         const xmlChar* space, int, const xmlChar**, int count, int,
                                         const xmlChar** attributes) {
            static_cast<PacketChange*>(self)->begin_element({view(space), view(name), view(prefix)},
                                                            attributes,
                                                            static_cast<std::size_t>(count));
        };
        parser->sax->endElementNs = [](void* self, const xmlChar*, const xmlChar*, const xmlChar*) {
            static_cast<PacketChange*>(self)->end_element();
        };
        // libxml2 hands this back as the first argument of both functions, which cannot capture
        // anything themselves.
        parser->userData = this;
        // Many packets have a flaw that other programs read over.
        xmlCtxtUseOptions(parser.get(), XML_PARSE_RECOVER | XML_PARSE_NONET);
        // The result is not asked for: a packet with flaws will do if its tags are where they
        // should be and the end of its RDF was found.
        xmlParseDocument(parser.get());
        // The end is still 0 when there is no RDF element, or only an empty tag, which offers no
        // room for additions.
        if (is_elsewhere_ || end_of_rdf_ == 0) return std::nullopt;
        add_missing();
        return with_changes();
    }

  private:
    struct Name {
        std::string_view space, name, prefix;
    };
    struct Change {
        std::size_t begin, end;
        std::string text;
    };
    struct OpenProperty {
        const Property* property;
        std::size_t begin;  // of its tag
        std::string tag;
        std::string name;
    };

    // Before the closing > when an element begins, and behind it when it ends. A failure gives -1,
    // which becomes a huge number that the callers cut to the size of the packet.
    std::size_t place() const { return static_cast<std::size_t>(xmlByteConsumed(parser_)); }

    void begin_element(const Name& name, const xmlChar** attributes, std::size_t count) {
        // Raised before any return, because end_element lowers it for each element.
        ++depth_;
        const std::size_t end = std::min(place(), packet_.size());
        // XML allows no bare < within an attribute, so the last one before this place opens the
        // tag.
        const std::size_t begin = packet_.rfind('<', end);
        // Places are those of another text when the packet is in another encoding.
        is_elsewhere_ |= begin == packet_.npos ||
                         !packet_.substr(begin + 1).starts_with(name_of(name.prefix, name.name));
        if (is_elsewhere_) return;
        const std::string_view tag = packet_.substr(begin, end - begin);
        // All else is measured from this depth. With RDF at 2, descriptions are at 3 and their
        // properties at 4; what lies deeper, such as the items of a list, is replaced together
        // with its property.
        if (rdf_depth_ == 0 && name.space == rdf && name.name == "RDF") {
            rdf_depth_ = depth_;
            rdf_prefix_ = name.prefix;
        } else if (rdf_depth_ != 0 && depth_ == rdf_depth_ + 1) {
            // The first one found is kept for the description that add_missing writes. It is a
            // view into the packet and so stays valid.
            if (about_.empty()) about_ = attribute_in(tag, name_of(rdf_prefix_, "about"));
            // libxml2 gives five pointers for each attribute: name, prefix, namespace, and the
            // begin and end of its value.
            for (std::size_t i = 0; i < count; ++i)
                change_attribute(tag, begin,
                                 {view(attributes[5 * i + 2]), view(attributes[5 * i]),
                                  view(attributes[5 * i + 1])});
        } else if (rdf_depth_ != 0 && depth_ == rdf_depth_ + 2) {
            if (const Property* property = changed_property(name)) {
                // Only the beginning is known yet. The change is noted at the end tag, since it
                // replaces all that lies between.
                open_ = {property, begin, std::string(tag), name_of(name.prefix, name.name)};
            }
        }
    }

    void end_element() {
        const std::size_t end = std::min(place(), packet_.size());
        if (depth_ == rdf_depth_ + 2 && open_) {
            changes_.push_back({open_->begin, end, written_anew(*open_)});
            open_.reset();
        }
        // An element written as a single tag ends in "/>" and has no end tag to insert before.
        const bool has_end_tag = end >= 2 && packet_[end - 2] != '/';
        if (depth_ == rdf_depth_ && has_end_tag) end_of_rdf_ = packet_.rfind("</", end - 1);
        --depth_;
    }

    // Null also for a property whose entry is not in the texts: it stays as it is. An entry with
    // an empty text is another matter, as it removes the property.
    const Property* changed_property(const Name& name) const {
        const auto* const found = std::ranges::find_if(properties, [&](const Property& property) {
            return property.space == name.space && property.name == name.name;
        });
        return found != std::end(properties) && texts_.contains(found->entry) ? found : nullptr;
    }

    // Its new text; empty for what has to go, and for all but the first of its kind.
    std::string_view new_text(const Property& property) {
        // Call this once for each place found, since it takes note of the property. The note is
        // made for an empty text too, and goes by the row of the table: the titles of two
        // namespaces are both written.
        if (!written_.insert(&property).second) return {};
        return texts_.find(property.entry)->second;
    }

    void change_attribute(std::string_view tag, std::size_t tag_begin, const Name& name) {
        const Property* const property = changed_property(name);
        if (property == nullptr) return;
        const std::string full_name = name_of(name.prefix, name.name);
        const std::string_view old = attribute_in(tag, full_name);
        // The attribute found is a piece of the tag, so the distance of the pointers is its offset
        // there: 15 in a tag that begins at 200 makes 215.
        const std::size_t begin = tag_begin + static_cast<std::size_t>(old.data() - tag.data());
        const std::string_view text = new_text(*property);
        // The blank before the old attribute is part of the range, so a new one brings its own and
        // a removed one leaves none.
        changes_.push_back({begin, begin + old.size(),
                            text.empty() ? "" : " " + full_name + "=\"" + escaped(text) + "\""});
    }

    std::string written_anew(const OpenProperty& old) {
        const std::string_view text = new_text(*old.property);
        // Nothing is put in place of the element, which removes it with all its content.
        if (text.empty()) return "";
        // Its prefix may be known within its own tag only.
        const bool is_declared_here = old.tag.find("xmlns") != std::string::npos;
        return element(*old.property, old.name, text, is_declared_here);
    }

    std::string element(const Property& property, const std::string& name, std::string_view text,
                        bool declares) const {
        // For dc:title the prefix becomes ":dc" and the declaration xmlns:dc. A name without a
        // colon gets a plain xmlns.
        const std::size_t colon = name.find(':');
        const std::string prefix = colon == name.npos ? "" : ":" + name.substr(0, colon);
        const std::string declaration =
            declares ? " xmlns" + prefix + "=\"" + std::string(property.space) + "\"" : "";
        return "<" + name + declaration + ">" + content(property, text) + "</" + name + ">";
    }

    std::string content(const Property& property, std::string_view text) const {
        // A property with a list has its text in items. For the Bag, "a, b" makes two of them; Alt
        // and Seq get one with the whole text, so an author with a comma is not split.
        if (property.list.empty()) return escaped(text);
        const std::string list = name_of(rdf_prefix_, property.list);
        const std::string item = name_of(rdf_prefix_, "li");
        // The items of an Alt are told apart by language, and x-default is the one for readers
        // without a preference.
        const char* const language = property.list == "Alt" ? " xml:lang=\"x-default\"" : "";
        std::string items;
        for (const std::string_view part :
             property.list == "Bag" ? keywords_in(text) : std::vector{text}) {
            items += "<" + item + language + ">" + escaped(part) + "</" + item + ">";
        }
        return "<" + list + ">" + items + "</" + list + ">";
    }

    void add_missing() {
        std::string added;
        for (const Property& property : std::span(properties).first(compared_count)) {
            const auto text = texts_.find(property.entry);
            // An empty text asks for removal, so there is nothing to add for it.
            if (text == texts_.end() || text->second.empty() || written_.contains(&property))
                continue;
            // Each added element declares its prefix itself, so it does not matter whether the
            // packet knows it, or uses it for something else.
            const char* const prefix = property.space == dublin_core ? "dc" : "pdf";
            added += element(property, name_of(prefix, property.name), text->second, true);
        }
        if (added.empty()) return;
        const std::string description = name_of(rdf_prefix_, "Description");
        // The attribute that was kept still has its blank in front; the one made here needs its
        // own.
        const std::string about =
            about_.empty() ? " " + name_of(rdf_prefix_, "about") + "=\"\"" : std::string(about_);
        // Begin and end are the same, so nothing is replaced and the text goes in right before the
        // end tag of RDF.
        changes_.push_back({end_of_rdf_, end_of_rdf_,
                            "<" + description + about + ">" + added + "</" + description + ">\n"});
    }

    std::string with_changes() {
        // The copying below goes forward only. The ranges must rise and not overlap, or the length
        // up to the next change would wrap around.
        std::ranges::stable_sort(changes_, {}, &Change::begin);
        std::string out;
        std::size_t at = 0;
        for (const Change& change : changes_) {
            out += packet_.substr(at, change.begin - at);
            out += change.text;
            at = change.end;
        }
        // What follows the last change; without changes, this is the whole packet.
        return out + std::string(packet_.substr(at));
    }

    const std::string_view packet_;
    const InfoTexts& texts_;
    xmlParserCtxtPtr parser_ = nullptr;

    int depth_ = 0;
    int rdf_depth_ = 0;  // of the element around all descriptions
    std::string rdf_prefix_;
    // Still with its name and the blank before it, as attribute_in returns it.
    std::string_view about_;  // as an attribute: what all descriptions speak of
    std::size_t end_of_rdf_ = 0;
    std::optional<OpenProperty> open_;
    bool is_elsewhere_ = false;

    // By the address of the row in properties, which is the same for the whole run.
    std::set<const Property*> written_;
    std::vector<Change> changes_;
};

}  // namespace

std::optional<std::string> changed_xmp(std::string_view packet, const InfoTexts& texts) {
    return PacketChange(packet, texts).make();
}

}  // namespace orvan::pdf
