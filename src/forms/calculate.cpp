#include "calculate.h"

#include <algorithm>
#include <cmath>

#include "behaviours.h"
#include "number_text.h"
#include "pdfobj/script_text.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/text_string.h"
#include "value_format.h"

namespace orvan::forms {

namespace {

// Over all sums of a form. A small file can name the same fields in thousands of sums.
constexpr int most_operands = 1'000'000;

std::string value_text(QPDFObjectHandle field) {
    return pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(field, "/V")).value_or("");
}

// Each field once, whatever the file says.
std::vector<QPDFObjectHandle> calculation_order(const pdfobj::Document& document) {
    QPDFObjectHandle list =
        pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/CO");
    std::vector<QPDFObjectHandle> order;
    pdfobj::ObjectSet seen;
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle field = list.getArrayItem(i);
        const bool is_new = field.isIndirect() && seen.insert(pdfobj::id_of(field)).second;
        if (is_new && field.isDictionary()) order.push_back(field);
    }
    return order;
}

// The fields' values as scripts get them. Made when the first script is to run, and kept up.
class ScriptValues {
  public:
    explicit ScriptValues(const FieldIndex& fields) : fields_(fields) {}

    const std::vector<form_scripts::FieldValue>& all() {
        if (!values_.empty()) return values_;
        for (const ShownField& shown : fields_.fields()) {
            const bool is_first = shown.name && places_.emplace(*shown.name, values_.size()).second;
            if (is_first) values_.push_back(read(shown));
        }
        return values_;
    }

    void update(const std::string& name) {
        const auto place = places_.find(name);
        if (place == places_.end()) return;
        values_[place->second] = read(fields_.fields()[fields_.named(name).front()]);
    }

    static form_scripts::FieldValue read(const ShownField& shown) {
        return read(shown, value_text(shown.field));
    }

    static form_scripts::FieldValue read(const ShownField& shown, const std::string& text) {
        form_scripts::FieldValue value{shown.name.value_or(""), text};
        const auto format = read_field_behaviours(shown.field).format;
        const bool is_number = format && (std::holds_alternative<NumberFormat>(*format) ||
                                          std::holds_alternative<PercentFormat>(*format));
        if (is_number) value.number = numeric_field_value(format, value.text);
        return value;
    }

  private:
    const FieldIndex& fields_;
    std::vector<form_scripts::FieldValue> values_;
    std::map<std::string, std::size_t> places_;
};

class Calculation {
  public:
    Calculation(const FieldIndex& fields, form_scripts::CalculationScripts* scripts)
        : fields_(fields), scripts_(scripts), script_values_(fields) {}

    void run(QPDFObjectHandle field) {
        const ShownField* const shown = fields_.find(field);
        if (!shown || !shown->name) return;
        const std::optional<FieldBehaviour> action = read_field_behaviours(field).calculate;
        if (!action) return;
        std::optional<std::string> value;
        if (const auto* simple = std::get_if<SimpleCalculate>(&*action)) {
            value = calculate(*simple);
        } else {
            const std::optional<std::string> script =
                pdfobj::read_action_javascript(pdfobj::entry_of(field.getKey("/AA"), "/C"));
            if (!std::holds_alternative<Unrecognised>(*action) || !script || !scripts_) return;
            value = scripts_->run(*script, ScriptValues::read(*shown), script_values_.all());
        }
        if (!value) return failed_.push_back(*shown->name);
        store(*shown, *value);
    }

    Recalculation result() {
        if (scripts_) {
            for (const std::string& name : scripts_->left_alone()) {
                if (std::ranges::find(failed_, name) == failed_.end()) failed_.push_back(name);
            }
        }
        return {std::move(changes_), std::move(failed_)};
    }

  private:
    // What holds no number does not count, for an average neither.
    std::optional<std::string> calculate(const SimpleCalculate& action) {
        std::vector<double> numbers;
        for (const std::string& name : action.field_names) {
            const std::vector<std::size_t> operands = fields_.meant_by(name);
            operands_ += 1 + static_cast<int>(operands.size());
            if (operands_ > most_operands) return std::nullopt;
            for (const std::size_t operand : operands) {
                QPDFObjectHandle field = fields_.fields()[operand].field;
                const std::string text = value_text(field);
                if (text.empty()) continue;
                const auto number = numeric_field_value(read_field_behaviours(field).format, text);
                if (number) numbers.push_back(*number);
            }
        }
        if (numbers.empty()) return "0";
        const double result = combine(action.operation, numbers);
        if (!std::isfinite(result)) return std::nullopt;
        return plain_decimal(result);
    }

    static double combine(CalcOperation operation, const std::vector<double>& numbers) {
        double sum = 0;
        double product = 1;
        for (const double number : numbers) {
            sum += number;
            product *= number;
        }
        switch (operation) {
            case CalcOperation::Sum:
                return sum;
            case CalcOperation::Product:
                return product;
            case CalcOperation::Average:
                return sum / static_cast<double>(numbers.size());
            case CalcOperation::Minimum:
                return std::ranges::min(numbers);
            case CalcOperation::Maximum:
                break;
        }
        return std::ranges::max(numbers);
    }

    void store(const ShownField& shown, const std::string& value) {
        const bool is_same = value_text(shown.field) == value;
        FieldChanges filled =
            fill_form_field(fields_, shown.widgets.front().widget, TextValue{value});
        if (is_same) filled.widgets.clear();
        changes_.add(filled);
        script_values_.update(*shown.name);
    }

    const FieldIndex& fields_;
    form_scripts::CalculationScripts* const scripts_;
    ScriptValues script_values_;
    FieldChanges changes_;
    std::vector<std::string> failed_;
    int operands_ = 0;
};

}  // namespace

Recalculation recalculate_form_fields(const pdfobj::Document& document, const FieldIndex& fields,
                                      form_scripts::CalculationScripts* scripts) {
    Calculation calculation(fields, scripts);
    for (const QPDFObjectHandle& field : calculation_order(document))
        calculation.run(field);
    return calculation.result();
}

std::optional<form_scripts::Verdict> judged_by_script(const FieldIndex& fields,
                                                      QPDFObjectHandle field,
                                                      const std::string& script,
                                                      const std::string& text,
                                                      form_scripts::CalculationScripts& scripts) {
    const ShownField* const shown = fields.find(field);
    if (!shown) return std::nullopt;
    return scripts.judge(script, ScriptValues::read(*shown, text), ScriptValues(fields).all());
}

}  // namespace orvan::forms
