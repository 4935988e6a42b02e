#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/packed_values.h"

namespace orvan::scan {

// What the program needs of the system's scanners. Everything takes its time: the methods only
// begin it, and what comes of it is reported, from any thread.

struct ScannerName {
    std::string id;    // unique, and the same each time
    std::string name;  // for people; may be empty
};

enum class Unit : std::uint8_t { Flatbed, Feeder };

struct UnitAbilities {
    Unit unit = Unit::Flatbed;
    std::vector<std::uint32_t> resolutions{};  // to the inch, ascending
    double width_cm = 0;
    double height_cm = 0;
    bool scans_both_sides = false;
};

struct PageSettings {
    std::optional<std::uint32_t> resolution;  // none: as the scanner has it
    bool gray = false;
    double width_cm = 0;  // 0 for either: as the scanner has it
    double height_cm = 0;
    bool both_sides = false;
    std::string folder;  // for the files of the pages
};

struct DeviceReport {
    enum Kind : std::uint8_t {
        Ready,         // units
        UnitSelected,  // abilities, or an error
        DataArrived,
        PageScanned,   // path
        ScanComplete,  // perhaps with an error
        Ended,         // by itself; the error says why
    };
    Kind kind = Ready;
    std::optional<std::string> error{};  // for the user
    std::string path{};
    std::vector<Unit> units{};
    UnitAbilities abilities{};
};

// An opened scanner, which is let go with this object. Reports nothing after that.
class Device {
  public:
    virtual ~Device() = default;
    virtual void select_unit(Unit unit) = 0;
    virtual void scan(const PageSettings& settings) = 0;
    virtual void cancel() = 0;  // the scan still ends with its ScanComplete
};

// Looks for scanners for as long as it is there.
class Browser {
  public:
    virtual ~Browser() = default;
};

class Scanners {
  public:
    using ReportFound = std::function<void(ScannerName scanner, bool is_there)>;
    using ReportDevice = std::function<void(DeviceReport report)>;

    virtual ~Scanners() = default;
    virtual std::unique_ptr<Browser> browse(ReportFound report) = 0;
    // Throws AppError when it cannot even be tried.
    virtual std::unique_ptr<Device> open(const std::string& id, ReportDevice report) = 0;
};

}  // namespace orvan::scan

namespace orvan {

template <>
inline constexpr auto packed_members<scan::ScannerName> = std::tuple(&scan::ScannerName::id,
                                                                     &scan::ScannerName::name);
template <>
inline constexpr auto packed_members<scan::UnitAbilities> = std::tuple(
    &scan::UnitAbilities::unit, &scan::UnitAbilities::resolutions, &scan::UnitAbilities::width_cm,
    &scan::UnitAbilities::height_cm, &scan::UnitAbilities::scans_both_sides);
template <>
inline constexpr auto packed_members<scan::PageSettings> = std::tuple(
    &scan::PageSettings::resolution, &scan::PageSettings::gray, &scan::PageSettings::width_cm,
    &scan::PageSettings::height_cm, &scan::PageSettings::both_sides, &scan::PageSettings::folder);
template <>
inline constexpr auto packed_members<scan::DeviceReport> =
    std::tuple(&scan::DeviceReport::kind, &scan::DeviceReport::error, &scan::DeviceReport::path,
               &scan::DeviceReport::units, &scan::DeviceReport::abilities);

}  // namespace orvan
