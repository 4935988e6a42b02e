#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/packed_values.h"

namespace orvan::scan {

// What the program needs of the system's scanners. Everything here takes its time.

struct ScannerName {
    std::string id;    // unique, and the same each time
    std::string name;  // for people; may be empty
    bool operator==(const ScannerName&) const = default;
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

struct DeviceOrder {
    enum Kind : std::uint8_t { SelectUnit, Scan, Cancel };
    Kind kind = Cancel;
    Unit unit = Unit::Flatbed;
    PageSettings settings{};
};

// An opened scanner, which is let go with this object. Belongs to one thread at a time.
class Device {
  public:
    virtual ~Device() = default;
    virtual void order(const DeviceOrder& order) = 0;  // a cancelled scan still completes
    // None when the scanner has told nothing for so long.
    virtual std::optional<DeviceReport> next_report(std::chrono::milliseconds patience) = 0;
};

class Scanners {
  public:
    virtual ~Scanners() = default;
    // Throws std::runtime_error when nobody can tell.
    virtual std::vector<ScannerName> look(const std::atomic<bool>& cancelled) = 0;
    // Throws AppError when it cannot even be tried.
    virtual std::unique_ptr<Device> open(const std::string& id) = 0;
};

}  // namespace orvan::scan
