#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json_values.h"
#include "base/json_writer.h"
#include "scanners.h"

namespace orvan::scan {

// What the page asks for.
struct ScanSpec {
    Unit unit = Unit::Flatbed;
    std::uint32_t resolution = 0;  // to the inch
    bool gray = false;
    std::optional<double> width_cm{};  // none: all there is
    std::optional<double> height_cm{};
    bool duplex = false;

    static ScanSpec read(const nlohmann::json& value);
};

Unit unit_named(const std::string& name);  // "feeder"; everything else is the flatbed

// What an opened scanner offers. Only the selected unit, the first, is known in full.
struct ScannerCapabilities {
    std::vector<UnitAbilities> units;

    void write(JsonWriter& json) const;
};

// What the scanner is told: a resolution and an area that it has.
PageSettings settings_for(const ScanSpec& spec, const UnitAbilities& unit, std::string folder);

}  // namespace orvan::scan
