#include "calculation_scripts.h"

#include <nlohmann/json.hpp>

#include "base/unicode.h"
#include "confinement.h"
#include "interpreter.h"
#include "prelude.h"

namespace orvan::form_scripts {

namespace {

constexpr std::size_t most_script = 102'400;
constexpr std::size_t most_result = 10'240;
constexpr std::size_t most_names = 10'240;  // of other fields, which come before it
constexpr std::chrono::seconds time_for_one{2};
constexpr std::chrono::seconds time_for_all{10};
constexpr std::uint64_t most_memory = 256 << 20;

// The first byte tells whether there is a value.
Bytes answer_script(ByteView script) {
    [[maybe_unused]] static const bool is_confined = [] {
        evaluate("");  // the first one handles signals from then on
        give_up_system_calls();
        return true;
    }();
    const auto value = evaluate(as_text(script));
    if (!value || value->size() > most_result + most_names) return {0};
    Bytes answer{1};
    answer.insert(answer.end(), value->begin(), value->end());
    return answer;
}

// As a value in a script. Line separators end a line there in old versions of the language.
std::string literal(const nlohmann::json& value) {
    using Json = nlohmann::json;
    std::string text = value.dump(-1, ' ', false, Json::error_handler_t::replace);
    for (const auto& [plain, escaped] : {std::pair{"\u2028", "\\u2028"}, {"\u2029", "\\u2029"}}) {
        for (std::size_t at = 0; (at = text.find(plain, at)) != std::string::npos; at += 6)
            text.replace(at, 3, escaped);
    }
    return text;
}

nlohmann::json number_or_null(const FieldValue& field) {
    return field.number ? nlohmann::json(*field.number) : nlohmann::json();
}

std::string whole_script(const std::vector<std::string>& of_document, std::string_view script,
                         const char* question, const FieldValue& field,
                         const std::vector<FieldValue>& fields) {
    nlohmann::json texts = nlohmann::json::object();
    nlohmann::json numbers = nlohmann::json::object();
    for (const FieldValue& other : fields) {
        // Of fields that share a name the first one counts.
        if (texts.emplace(other.name, other.text).second && other.number) {
            numbers.emplace(other.name, *other.number);
        }
    }
    std::string all = "var __fields = " + literal(texts) + ", __numbers = " + literal(numbers) +
                      ", __name = " + literal(field.name) + ", __value = " + literal(field.text) +
                      ", __number = " + literal(number_or_null(field)) + ";";
    all += prelude;
    // What one of them lacks here ends that one alone. Its functions are there all the same.
    for (const std::string& shared : of_document)
        all += "try { (0, eval)(" + literal(shared) + "); } catch (__lacking) {}\n";
    all += script;
    return all + "\n" + question;
}

}  // namespace

std::optional<std::string> CalculationScripts::run(std::string_view script, const FieldValue& field,
                                                   const std::vector<FieldValue>& fields) {
    const auto result = answer(script, "__left_alone() + String(event.value);", field, fields);
    if (!result) return std::nullopt;
    std::string_view value = *result;
    for (std::size_t end = 0; (end = value.find('\0')) != 0; value.remove_prefix(end + 1)) {
        if (end == value.npos) return std::nullopt;  // the script has torn the frame down
        left_alone_.emplace_back(value.substr(0, end));
    }
    value.remove_prefix(1);
    if (value.size() > most_result) return std::nullopt;
    return std::string(value);
}

std::optional<Verdict> CalculationScripts::judge(std::string_view script, const FieldValue& typed,
                                                 const std::vector<FieldValue>& fields) {
    const std::string all = std::string(telling) + std::string(script);
    const auto result = answer(all, "__verdict();", typed, fields);
    if (!result) return std::nullopt;
    const auto told = nlohmann::json::parse(*result, nullptr, false);
    // The script may have torn the frame down.
    if (!told.is_object() || !told.value("taken", nlohmann::json()).is_boolean())
        return std::nullopt;
    Verdict verdict{.is_taken = told["taken"]};
    const auto said = told.find("said");
    if (said != told.end() && said->is_string()) verdict.reason = *said;
    const auto limits = told.find("limits");
    if (limits == told.end() || !limits->is_object()) return verdict;
    const auto limit = [&](const char* key) {
        const auto value = limits->find(key);
        const bool is_number = value != limits->end() && value->is_number();
        return is_number ? std::optional<double>(*value) : std::nullopt;
    };
    verdict.least = limit("least");
    verdict.most = limit("most");
    return verdict;
}

std::optional<std::string> CalculationScripts::answer(std::string_view script, const char* question,
                                                      const FieldValue& field,
                                                      const std::vector<FieldValue>& fields) {
    if (script.size() > most_script || taken_ >= time_for_all) return std::nullopt;
    const std::string all = whole_script(of_document_, script, question, field, fields);
    const Clock::time_point start = Clock::now();
    std::optional<Bytes> answer;
    try {
        if (!copy_) copy_ = std::make_unique<ForkedServer>(answer_script, most_memory);
        answer = copy_->ask(as_bytes(all), time_for_one);
    } catch (const std::exception&) {
        // Too slow, too greedy or broken: the field stays as it is.
    }
    taken_ += Clock::now() - start;
    if (!answer) copy_.reset();  // the next script gets a new one
    if (!answer || answer->empty() || answer->front() == 0) return std::nullopt;
    return repaired_utf8(as_text(ByteView(*answer).subspan(1)));
}

}  // namespace orvan::form_scripts
