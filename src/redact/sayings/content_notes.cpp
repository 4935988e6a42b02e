/*
 * Goes through a content stream operation by operation and offers its comments and the strings in
 * its property lists to a visitor. When the visitor answers anything, the comment or string is
 * left out, whatever the answer says. Output is written piecewise: unchanged stretches are copied
 * when a later replacement needs them, so a content without replacements costs no copy.
 */
#include "content_notes.h"

#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

using VisitNote = std::function<std::optional<std::string>(const std::string&)>;

// Good for one pass, and holds references: the content and the visitor must outlive it.
class Notes {
  public:
    Notes(std::string_view content, const VisitNote& visit) : content_(content), visit_(visit) {}

    std::optional<std::string> changed() {
        pdfobj::for_each_operation(content_, [this](const pdfobj::Operation& operation) {
            read_comment(operation.begin);
            if (operation.name == "BDC" || operation.name == "DP") read_properties(operation);
            seen_ = operation.end;
            return true;
        });
        read_comment(content_.size());
        // A replacement ends past the first sign, so 0 means that there was none.
        if (copied_ == 0) return std::nullopt;
        return out_ + std::string(content_.substr(copied_));
    }

  private:
    // What stands between two operations.
    void read_comment(std::size_t end) {
        // The gap is judged as one piece, so several comments in it stay or go together. The line
        // break keeps the operations on both sides apart.
        const std::string_view comment = content_.substr(seen_, end - seen_);
        if (comment.find('%') != comment.npos && says_word(comment)) replace(seen_, end, "\n");
    }

    void read_properties(const pdfobj::Operation& operation) {
        const auto& operands = operation.operands;
        if (operands.size() < 2 || !operands.back().starts_with("<<")) return;
        // Keys and values stand in a row, as in an array.
        const std::string entries = "[" + std::string(operands.back().substr(2));
        std::string remaining;
        bool is_changed = false;
        for (const std::string_view entry : pdfobj::array_elements(entries)) {
            // A single "<" opens a string in hexadecimal digits, a double one a dictionary.
            const bool is_text = entry[0] == '(' || (entry[0] == '<' && !entry.starts_with("<<"));
            const bool goes = is_text && says_word(pdfobj::string_operand(entry));
            is_changed |= goes;
            // The space keeps neighbours such as a key and a number from running together; "()"
            // ends by itself.
            remaining += goes ? "()" : std::string(entry) + ' ';
        }
        if (!is_changed) return;
        replace(operation.begin, operation.end,
                std::string(operands[0]) + "<<" + remaining + ">>" + std::string(operation.name));
    }

    bool says_word(std::string_view text) const {
        return visit_(pdfobj::decode_text(std::string(text))).has_value();
    }

    // Replacements must come in rising order and may not overlap, since copied_ moves only
    // forward.
    void replace(std::size_t begin, std::size_t end, const std::string& text) {
        out_ += std::string(content_.substr(copied_, begin - copied_)) + text;
        copied_ = end;
    }

    std::string_view content_;
    const VisitNote& visit_;
    std::string out_;
    std::size_t copied_ = 0;
    std::size_t seen_ = 0;
};

}  // namespace

std::optional<std::string> changed_notes(std::string_view content, const VisitNote& visit) {
    // Most contents have none, and this saves reading them.
    if (content.find("<<") == content.npos && content.find('%') == content.npos) {
        return std::nullopt;
    }
    return Notes(content, visit).changed();
}

}  // namespace orvan::redact
