#pragma once

#include <sane/sane.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "scan/scanners.h"

namespace orvan::scan {

// For the user.
std::string failure_text(SANE_Status status);

// The settings of an open scanner. Each may change what the others allow, or that they are there at
// all, so nothing is remembered. What a scanner does not have is left alone.
class Options {
  public:
    explicit Options(SANE_Handle scanner) : scanner_(scanner) {}

    std::vector<Unit> units() const;
    // Throws AppError when the scanner refuses.
    void select_unit(Unit unit, bool both_sides = false);
    UnitAbilities abilities(Unit unit) const;
    void apply(Unit unit, const PageSettings& settings);
    double resolution(const char* direction) const;  // "x" or "y"; 0 when it is not known

  private:
    struct Option {
        SANE_Int index;
        const SANE_Option_Descriptor* descriptor;
    };
    struct Range {
        double min, max;
    };

    std::optional<Option> find(const std::string& name) const;
    std::vector<std::string> choices(const std::string& name) const;
    std::optional<double> number(const std::string& name) const;
    std::optional<Range> range(const std::string& name) const;
    std::vector<std::uint32_t> resolutions() const;
    double extent_cm(const std::string& direction) const;

    void set(const Option& option, void* value);
    void set_text(const std::string& name, const std::string& text);
    void set_number(const std::string& name, double value);
    void set_extent(const std::string& direction, double centimetres);
    void set_both_sides(bool both_sides);
    double units_per_cm(const std::string& name, const std::string& direction) const;

    SANE_Handle scanner_;
};

}  // namespace orvan::scan
