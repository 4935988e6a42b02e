#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/forked_server.h"

namespace orvan::form_scripts {

struct FieldValue {
    std::string name;
    std::string text;
    // Of a field whose format makes its text a number, such as "1.234,50 €". Other texts reach
    // scripts as numbers only if they read exactly as a script would write them.
    std::optional<double> number{};
};

// What the validation script of a field says of a value.
struct Verdict {
    bool is_taken = true;
    std::string reason{};           // in the form's own words, if it has any
    std::optional<double> least{};  // of the range that the value is not in
    std::optional<double> most{};
};

// Runs the calculation scripts of a form: in a copy of this process that can do nothing but answer,
// each in a fresh interpreter that sees the values of the fields and nothing else.
class CalculationScripts {
  public:
    // The document's own scripts run before each of its fields', which may call their functions.
    explicit CalculationScripts(std::vector<std::string> of_document = {})
        : of_document_(std::move(of_document)) {}

    // The new value of the field that the script belongs to; none when it fails, takes too long or
    // answers too much. All scripts of one object together get ten seconds; none runs after that.
    std::optional<std::string> run(std::string_view script, const FieldValue& field,
                                   const std::vector<FieldValue>& fields);

    // By the validation script of a field, on the value that was typed there; none as above.
    std::optional<Verdict> judge(std::string_view script, const FieldValue& typed,
                                 const std::vector<FieldValue>& fields);

    // Other fields that scripts have tried to give a value: they keep their own, as a script only
    // calculates the field that it belongs to.
    const std::vector<std::string>& left_alone() const { return left_alone_; }

  private:
    using Clock = std::chrono::steady_clock;

    std::optional<std::string> answer(std::string_view script, const char* question,
                                      const FieldValue& field,
                                      const std::vector<FieldValue>& fields);

    std::vector<std::string> of_document_;
    std::unique_ptr<ForkedServer> copy_;
    Clock::duration taken_{};
    std::vector<std::string> left_alone_;
};

}  // namespace orvan::form_scripts
