/*
 * Turns a JSON request into a ScanSpec, writes what a scanner offers as JSON, and fits a request
 * to the abilities of a unit. Where the scanner cannot do what is asked, settings_for() picks the
 * nearest that it can instead of refusing.
 */
#include "scan_records.h"

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>

#include "base/json_records.h"

namespace orvan::scan {

namespace {

// Whole numbers pass as well: 21 is read as 21.0.
double read_centimetres(const nlohmann::json& value) {
    if (!value.is_number()) refuse_type(value, "f64");
    return value.get<double>();
}

const char* name_of(Unit unit) {
    return unit == Unit::Feeder ? "feeder" : "flatbed";
}

double within(const std::optional<double>& asked, double available) {
    if (!asked) return available;
    return available > 0 ? std::min(*asked, available) : *asked;
}

}  // namespace

Unit unit_named(const std::string& name) {
    return name == "feeder" ? Unit::Feeder : Unit::Flatbed;
}

ScanSpec ScanSpec::read(const nlohmann::json& value) {
    return read_record(
        value, "struct ScanSpec",
        {"unit", "resolution", "colorMode", "widthCm", "heightCm", "duplex"},
        [](const Record& record) {
            ScanSpec spec;
            spec.unit = unit_named(read_text(record.required("unit")));
            spec.resolution = read_u32(record.required("resolution"));
            // Every other mode counts as colour.
            spec.gray = read_text(record.required("colorMode")) == "gray";
            spec.width_cm = read_unless_null(record.optional("widthCm"), read_centimetres);
            spec.height_cm = read_unless_null(record.optional("heightCm"), read_centimetres);
            spec.duplex = read_flag(record.required("duplex"));
            return spec;
        });
}

// Needs at least one unit, because the first is written as the selected one.
void ScannerCapabilities::write(JsonWriter& json) const {
    const auto write_unit = [](JsonWriter& list, const UnitAbilities& unit) {
        list.object({{"unit", name_of(unit.unit)},
                     {"resolutions", unit.resolutions},
                     {"colorModes", std::array{"color", "gray"}},
                     {"physicalWidthCm", unit.width_cm},
                     {"physicalHeightCm", unit.height_cm},
                     {"supportsDuplex", unit.scans_both_sides}});
    };
    json.object({{"units", units, write_unit}, {"selectedUnit", name_of(units.front().unit)}});
}

PageSettings settings_for(const ScanSpec& spec, const UnitAbilities& unit, std::string folder) {
    PageSettings settings;
    if (!unit.resolutions.empty()) {
        // The list has to be in ascending order. With 75, 150, 300 and 600, asking for 200 gives
        // 300, and asking for 1200 gives 600.
        const auto fine_enough = std::ranges::lower_bound(unit.resolutions, spec.resolution);
        settings.resolution =
            fine_enough == unit.resolutions.end() ? unit.resolutions.back() : *fine_enough;
    }
    settings.gray = spec.gray;
    const double width = within(spec.width_cm, unit.width_cm);
    const double height = within(spec.height_cm, unit.height_cm);
    // Both or neither: with one side unknown, the area stays as PageSettings has it by default.
    if (width > 0 && height > 0) {
        settings.width_cm = width;
        settings.height_cm = height;
    }
    // Asking for both sides on a flatbed is no error; it scans one.
    settings.both_sides = spec.duplex && unit.unit == Unit::Feeder && unit.scans_both_sides;
    settings.folder = std::move(folder);
    return settings;
}

}  // namespace orvan::scan
