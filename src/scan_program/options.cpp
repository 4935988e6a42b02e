/*
 * Translates between the options of a SANE scanner and the program's units, resolutions and page
 * sizes. Each reader and setter looks its option up by name through find() and takes a missing one
 * as nothing to read or nothing to do. apply() goes from the source through colour mode, depth and
 * resolution to the page's extent, as each step may change what the later ones find. Writes end in
 * set(), which throws AppError when the scanner refuses; the options written before that keep
 * their new values.
 */
#include "options.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "base/app_error.h"

namespace orvan::scan {

namespace {

// Ignores the case of `text` only, so `word` must be in lower case. An empty word is found in any
// text.
bool contains(std::string text, std::string_view word) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text.find(word) != std::string::npos;
}

bool is_feeder(const std::string& source) {
    return contains(source, "feeder") || contains(source, "adf");
}

bool is_duplex(const std::string& text) {
    return contains(text, "duplex");
}

// Fixed-point and whole numbers share the type SANE_Word; only the option's type tells how to read
// one.
double number_from(const SANE_Option_Descriptor& option, SANE_Word word) {
    return option.type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

// The first that has one of the words; the first words count most.
std::optional<std::string> choose(const std::vector<std::string>& choices,
                                  std::initializer_list<std::string_view> words) {
    // The words are the outer loop: with "Normal" and "Flatbed" to choose from, "flatbed" before
    // "normal" gives "Flatbed", though it comes second. The choice is returned in the scanner's
    // own spelling, which is what can be set.
    for (const std::string_view word : words) {
        const auto found = std::ranges::find_if(
            choices, [&](const std::string& choice) { return contains(choice, word); });
        if (found != choices.end()) return *found;
    }
    return std::nullopt;
}

std::optional<std::string> source_for(std::vector<std::string> sources, Unit unit,
                                      bool both_sides) {
    std::erase_if(sources, [&](const std::string& source) {
        return is_feeder(source) != (unit == Unit::Feeder);
    });
    // None leaves the source as it is, also for a scanner that offers no choice of sources.
    if (sources.empty()) return std::nullopt;
    // The empty word matches everything, so a source with an unfamiliar name is still taken, the
    // first one.
    if (unit == Unit::Flatbed) return choose(sources, {"flatbed", "normal", ""});
    // Compares is_duplex() of each source with `both_sides`: of "ADF Front" and "ADF Duplex", true
    // takes the second. Without a match the first feeder source has to do, and set_both_sides()
    // may still settle the sides.
    const auto fits = std::ranges::find(sources, both_sides, is_duplex);
    return fits == sources.end() ? sources.front() : *fits;
}

}  // namespace

std::string failure_text(SANE_Status status) {
    switch (status) {
        case SANE_STATUS_DEVICE_BUSY:
            return "The scanner is busy.";
        case SANE_STATUS_JAMMED:
            return "Paper is jammed in the scanner.";
        case SANE_STATUS_NO_DOCS:
            return "The document feeder is empty.";
        case SANE_STATUS_COVER_OPEN:
            return "The scanner's cover is open.";
        case SANE_STATUS_ACCESS_DENIED:
            return "You have no permission to use this scanner.";
        case SANE_STATUS_IO_ERROR:
            return "The connection to the scanner is broken.";
        case SANE_STATUS_NO_MEM:
            return "There is not enough memory to scan.";
        default:
            return "The scanner reported an error.";
    }
}

std::optional<Options::Option> Options::find(const std::string& name) const {
    SANE_Int count = 0;
    // Option 0 holds the number of options, itself included, so the others run from 1 to count -
    // 1.
    if (sane_control_option(scanner_, 0, SANE_ACTION_GET_VALUE, &count, nullptr) !=
        SANE_STATUS_GOOD) {
        return std::nullopt;
    }
    for (SANE_Int index = 1; index < count; ++index) {
        const SANE_Option_Descriptor* option = sane_get_option_descriptor(scanner_, index);
        // Options may lack a name, and comparing a string with null is undefined, hence the order
        // of these checks. An inactive option counts as missing.
        if (option && option->name && name == option->name && SANE_OPTION_IS_ACTIVE(option->cap)) {
            return Option{index, option};
        }
    }
    return std::nullopt;
}

std::vector<std::string> Options::choices(const std::string& name) const {
    const auto option = find(name);
    std::vector<std::string> texts;
    // The constraint is a union: its type must be checked before a member is read. The list of
    // strings ends with a null pointer.
    if (!option || option->descriptor->constraint_type != SANE_CONSTRAINT_STRING_LIST) return texts;
    for (auto text = option->descriptor->constraint.string_list; *text; ++text)
        texts.emplace_back(*text);
    return texts;
}

std::optional<double> Options::number(const std::string& name) const {
    const auto option = find(name);
    SANE_Word word = 0;
    // The driver writes as many bytes as the option's size says, so an option with several values
    // would run over `word`.
    if (!option || option->descriptor->size != sizeof word ||
        sane_control_option(scanner_, option->index, SANE_ACTION_GET_VALUE, &word, nullptr) !=
            SANE_STATUS_GOOD) {
        return std::nullopt;
    }
    return number_from(*option->descriptor, word);
}

std::optional<Options::Range> Options::range(const std::string& name) const {
    const auto option = find(name);
    if (!option || option->descriptor->constraint_type != SANE_CONSTRAINT_RANGE) {
        return std::nullopt;
    }
    const SANE_Range& limits = *option->descriptor->constraint.range;
    return Range{number_from(*option->descriptor, limits.min),
                 number_from(*option->descriptor, limits.max)};
}

std::vector<Unit> Options::units() const {
    const std::vector<std::string> sources = choices("source");
    std::vector<Unit> units;
    // all_of() is true for an empty list, so a scanner without sources needs the second check to
    // count as a flatbed.
    if (!std::ranges::all_of(sources, is_feeder) || sources.empty()) units.push_back(Unit::Flatbed);
    if (std::ranges::any_of(sources, is_feeder)) units.push_back(Unit::Feeder);
    return units;
}

std::vector<std::uint32_t> Options::resolutions() const {
    const auto option = find("resolution");
    if (!option) return {};
    std::vector<std::uint32_t> found;
    if (option->descriptor->constraint_type == SANE_CONSTRAINT_WORD_LIST) {
        const SANE_Word* words = option->descriptor->constraint.word_list;
        // The first word is the number of those that follow.
        for (SANE_Word i = 1; i <= words[0]; ++i) {
            const double value = number_from(*option->descriptor, words[i]);
            if (value >= 1) found.push_back(static_cast<std::uint32_t>(std::lround(value)));
        }
    } else if (const auto limits = range("resolution")) {
        // A range would allow too many values to list. One from 50 to 600 gives 75 up to 600,
        // without 1200.
        for (const std::uint32_t usual : {75, 100, 150, 200, 300, 400, 600, 1200}) {
            if (usual >= limits->min && usual <= limits->max) found.push_back(usual);
        }
    }
    // With no list, or a range that holds none of the usual values, the present setting is the
    // only one offered.
    if (found.empty()) {
        const double fixed = number("resolution").value_or(0);
        if (fixed >= 1) found.push_back(static_cast<std::uint32_t>(std::lround(fixed)));
    }
    // unique() removes only neighbours that are equal, so sorting comes first.
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

double Options::resolution(const char* direction) const {
    const std::optional<double> own = number(std::string(direction) + "-resolution");
    return own ? *own : number("resolution").value_or(0);
}

// How many of the option's own units make a centimetre. For pixels this follows the present
// resolution: 300 to the inch gives about 118. It is 0 when the resolution is not known.
double Options::units_per_cm(const std::string& name, const std::string& direction) const {
    const auto option = find(name);
    if (option && option->descriptor->unit == SANE_UNIT_PIXEL) {
        return resolution(direction.c_str()) / 2.54;
    }
    return 10;  // millimetres
}

double Options::extent_cm(const std::string& direction) const {
    const auto end = range("br-" + direction);
    const double scale = units_per_cm("br-" + direction, direction);
    // 0 stands for an unknown size; the check also keeps the division below from a scale of 0.
    if (!end || scale <= 0) return 0;
    const auto start = range("tl-" + direction);
    return (end->max - (start ? start->min : 0)) / scale;
}

// Describes the options as they stand now and does not select `unit`, so that has to happen
// before. Scanning both sides may be offered as a source of its own or as a separate option.
UnitAbilities Options::abilities(Unit unit) const {
    const auto sources = choices("source");
    const bool in_source = std::ranges::any_of(
        sources, [](const std::string& source) { return is_feeder(source) && is_duplex(source); });
    const bool in_option = find("duplex") || choose(choices("adf-mode"), {"duplex"}).has_value();
    return {unit, resolutions(), extent_cm("x"), extent_cm("y"),
            unit == Unit::Feeder && (in_source || in_option)};
}

// `value` must point to as many bytes as the option's size says. An option that software cannot
// set is passed over without an error.
void Options::set(const Option& option, void* value) {
    if (!SANE_OPTION_IS_SETTABLE(option.descriptor->cap)) return;
    SANE_Int info = 0;
    const SANE_Status status =
        sane_control_option(scanner_, option.index, SANE_ACTION_SET_VALUE, value, &info);
    if (status != SANE_STATUS_GOOD) throw AppError(failure_text(status));
}

void Options::set_text(const std::string& name, const std::string& text) {
    const auto option = find(name);
    if (!option || option->descriptor->type != SANE_TYPE_STRING) return;
    // Drivers may write the text that they took instead.
    std::string buffer = text;
    // At least the option's full size, filled up with zeros, and never less than the text with its
    // final zero: "Color" for an option of 10 bytes takes 10, for one of 3 bytes 6.
    buffer.resize(std::max<std::size_t>(text.size() + 1, option->descriptor->size));
    set(*option, buffer.data());
}

void Options::set_number(const std::string& name, double value) {
    const auto option = find(name);
    if (!option || option->descriptor->size != sizeof(SANE_Word)) return;
    // A value out of range is moved to the nearest limit, not refused: 1200 becomes 600 where that
    // is the maximum.
    if (const auto limits = range(name)) value = std::clamp(value, limits->min, limits->max);
    SANE_Word word = option->descriptor->type == SANE_TYPE_FIXED
                         ? SANE_FIX(value)
                         : static_cast<SANE_Word>(std::lround(value));
    set(*option, &word);
}

void Options::set_both_sides(bool both_sides) {
    const auto option = find("duplex");
    // A SANE_Bool is one word as well, so true goes through set_number() as 1.
    if (option && option->descriptor->type == SANE_TYPE_BOOL) set_number("duplex", both_sides);
    const auto mode = choose(choices("adf-mode"), {both_sides ? "duplex" : "simplex"});
    if (mode) set_text("adf-mode", *mode);
}

void Options::select_unit(Unit unit, bool both_sides) {
    const auto source = source_for(choices("source"), unit, both_sides);
    if (source) set_text("source", *source);
    // Comes after the source, since selecting the feeder may be what makes these options active.
    if (unit == Unit::Feeder) set_both_sides(both_sides);
}

void Options::set_extent(const std::string& direction, double centimetres) {
    const std::string end = "br-" + direction;
    const auto start = range("tl-" + direction);
    // The area begins at the smallest start, and the size is counted from there: 21 cm from 0 puts
    // the end at 210 for an option in millimetres.
    const double first = start ? start->min : 0;
    set_number("tl-" + direction, first);
    set_number(end, first + centimetres * units_per_cm(end, direction));
}

void Options::apply(Unit unit, const PageSettings& settings) {
    select_unit(unit, settings.both_sides);
    const auto mode = settings.gray ? choose(choices("mode"), {"gray", "grey"})
                                    : choose(choices("mode"), {"color", "colour"});
    if (mode) set_text("mode", *mode);
    // Looked up only after the mode is set, which may change the depths on offer. Without a list
    // that contains 8, the depth stays as it is.
    const auto depth = find("depth");
    if (depth && depth->descriptor->constraint_type == SANE_CONSTRAINT_WORD_LIST) {
        const SANE_Word* depths = depth->descriptor->constraint.word_list;
        if (std::find(depths + 1, depths + 1 + depths[0], 8) != depths + 1 + depths[0]) {
            set_number("depth", 8);
        }
    }
    // Must come before the extents: where these are in pixels, units_per_cm() reads the resolution
    // back to convert them.
    if (settings.resolution) {
        set_number("resolution", *settings.resolution);
        set_number("y-resolution", *settings.resolution);
    }
    if (settings.width_cm > 0) set_extent("x", settings.width_cm);
    if (settings.height_cm > 0) set_extent("y", settings.height_cm);
}

}  // namespace orvan::scan
