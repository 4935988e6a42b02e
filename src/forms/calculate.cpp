/*
 * Works out the calculated fields of a form and lets validation scripts judge typed text. One
 * Calculation takes the fields in the order of /CO; a standard sum is done natively, a script of
 * its own goes to the given script runner. Each result is stored before the next field is read,
 * which is what lets one sum build on another. Changes and the names of failed fields gather in
 * the Calculation until result moves them out, so that call comes last and once.
 */
#include "calculate.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "behaviours.h"
#include "number_text.h"
#include "pdfobj/script_text.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "shown_value.h"
#include "value_format.h"

namespace orvan::forms {

namespace {

// Over all sums of a form. A small file can name the same fields in thousands of sums.
constexpr int most_operands = 1'000'000;

// Each field once, whatever the file says.
std::vector<QPDFObjectHandle> calculation_order(const pdfobj::Document& document) {
    QPDFObjectHandle list =
        pdfobj::entry_of(pdfobj::entry_of(document.catalog(), "/AcroForm"), "/CO");
    std::vector<QPDFObjectHandle> order;
    pdfobj::ObjectSet seen;
    // If /CO is no array the loop does not start, and nothing is calculated.
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle field = list.getArrayItem(i);
        // Fields are told apart by object id, so an entry written directly into the array is
        // passed over.
        const bool is_new = field.isIndirect() && seen.insert(pdfobj::id_of(field)).second;
        if (is_new && field.isDictionary()) order.push_back(field);
    }
    return order;
}

// The text comes separately from the field because a typed value is judged before it is stored. A
// number is added only for fields with a number or percent format.
form_scripts::FieldValue read_value(const ShownField& shown, const std::string& text) {
    form_scripts::FieldValue value{shown.name.value_or(""), text};
    const auto format = read_field_behaviours(shown.field).format;
    const bool is_number = format && (std::holds_alternative<NumberFormat>(*format) ||
                                      std::holds_alternative<PercentFormat>(*format));
    if (is_number) value.number = numeric_field_value(format, value.text);
    return value;
}

// As scripts get them. Of fields that share a name, the first one counts there.
std::vector<form_scripts::FieldValue> read_values(const FieldIndex& fields) {
    std::vector<form_scripts::FieldValue> values;
    for (const ShownField& shown : fields.fields()) {
        if (shown.name) values.push_back(read_value(shown, value_text(shown.field)));
    }
    return values;
}

// The numbers must not be empty: there would be no minimum, and the average would divide by zero.
double combine(CalcOperation operation, const std::vector<double>& numbers) {
    if (operation == CalcOperation::Minimum) return std::ranges::min(numbers);
    if (operation == CalcOperation::Maximum) return std::ranges::max(numbers);
    if (operation == CalcOperation::Product)
        return std::accumulate(numbers.begin(), numbers.end(), 1.0, std::multiplies());
    const double sum = std::accumulate(numbers.begin(), numbers.end(), 0.0);
    return operation == CalcOperation::Average ? sum / static_cast<double>(numbers.size()) : sum;
}

class Calculation {
  public:
    Calculation(const FieldIndex& fields, form_scripts::CalculationScripts* scripts)
        : fields_(fields), scripts_(scripts) {}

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
            // Such a field is passed over silently. It does not count as failed, unlike one whose
            // calculation yields no value.
            if (!std::holds_alternative<Unrecognised>(*action) || !script || !scripts_) return;
            value =
                scripts_->run(*script, read_value(*shown, value_text(field)), read_values(fields_));
        }
        if (!value) return changes_.not_calculated.push_back(*shown->name);
        store(*shown, *value);
    }

    FieldChanges result() {
        if (!scripts_) return std::move(changes_);
        std::vector<std::string>& failed = changes_.not_calculated;
        // The script runner keeps its own list of names; one that has failed above is not listed
        // twice.
        for (const std::string& name : scripts_->left_alone()) {
            if (std::ranges::find(failed, name) == failed.end()) failed.push_back(name);
        }
        return std::move(changes_);
    }

  private:
    // What holds no number does not count, for an average neither.
    std::optional<std::string> calculate(const SimpleCalculate& action) {
        std::vector<double> numbers;
        for (const std::string& name : action.field_names) {
            const std::vector<std::size_t> operands = fields_.meant_by(name);
            // The 1 stands for the name itself, so names that mean no field use up the allowance
            // as well. The count runs on through the whole form: once it is exceeded, later sums
            // that name a field fail too.
            operands_ += 1 + static_cast<int>(operands.size());
            if (operands_ > most_operands) return std::nullopt;
            for (const std::size_t operand : operands) {
                QPDFObjectHandle field = fields_.fields()[operand].field;
                const std::string text = value_text(field);
                // The average of "10", an empty field and "20" is 15, not 10.
                if (text.empty()) continue;
                const auto number = numeric_field_value(read_field_behaviours(field).format, text);
                if (number) numbers.push_back(*number);
            }
        }
        // A total whose operands have all been emptied goes back to zero instead of keeping its
        // last value.
        if (numbers.empty()) return "0";
        const double result = combine(action.operation, numbers);
        // A product of very large numbers can overflow to infinity, which no field could show.
        if (!std::isfinite(result)) return std::nullopt;
        return plain_decimal(result);
    }

    void store(const ShownField& shown, const std::string& value) {
        // Has to be compared before the field is filled. An equal result then reports no widgets,
        // so that it alone neither redraws anything nor makes the document count as changed. The
        // comparison is of text: "5" and "5.00" differ.
        const bool is_same = value_text(shown.field) == value;
        // Relies on a shown field having at least one widget.
        FieldChanges filled =
            fill_form_field(fields_, shown.widgets.front().widget, TextValue{value});
        if (is_same) filled.widgets.clear();
        changes_.add(filled);
    }

    const FieldIndex& fields_;
    form_scripts::CalculationScripts* const scripts_;
    FieldChanges changes_;
    int operands_ = 0;
};

}  // namespace

FieldChanges recalculate_form_fields(const pdfobj::Document& document, const FieldIndex& fields,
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
    // The script gets the typed text for its own field, while the list of all values still holds
    // what is stored there.
    return scripts.judge(script, read_value(*shown, text), read_values(fields));
}

}  // namespace orvan::forms
