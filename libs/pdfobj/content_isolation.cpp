/*
 * Cuts page content into several streams so that each wanted painting operation stands in one of
 * its own, between "q" and "Q". isolate_operations() passes the operations to visit(), which
 * groups them from "BT" to "ET" or from the start of a path to its painting, and finish() cuts
 * around a group that holds a wanted position. What the group set would end at its "Q", so the
 * next stream begins by setting it again. take_streams() comes last and adds the remainder.
 */
#include "content_isolation.h"

#include <algorithm>
#include <optional>

#include "base/numbers.h"
#include "content_stream.h"

namespace orvan::pdfobj {

namespace {

bool is_one_of(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::find(names.begin(), names.end(), name) != names.end();
}

bool paints_path(std::string_view name) {
    return is_one_of(name, {"S", "s", "f", "F", "f*", "B", "B*", "b", "b*", "n"});
}

bool sets_state(std::string_view name) {
    return is_one_of(
        name, {"cm", "Tc", "Tw", "Tz", "TL", "Tf",  "Tr", "Ts",  "w", "J", "j",  "M",  "d", "ri",
               "i",  "gs", "CS", "cs", "SC", "SCN", "sc", "scn", "G", "g", "RG", "rg", "K", "k"});
}

// Text operators that set the state besides painting or moving, as if these were all they did.
std::string state_within(const Operation& operation) {
    const auto& operands = operation.operands;
    // Sets both spacings before it shows its text: 1 2 (a) " leaves "1 Tw 2 Tc".
    if (operation.name == "\"" && operands.size() == 3) {
        return std::string(operands[0]) + " Tw " + std::string(operands[1]) + " Tc\n";
    }
    // The leading becomes the negated y: "0 -14 TD" leaves "14 TL", and "0 14 TD" leaves "-14 TL".
    if (operation.name == "TD" && operands.size() == 2) {
        const std::string_view y = operands[1];
        const bool negative = y.starts_with('-');
        return (negative ? "" : "-") + std::string(y.substr(negative ? 1 : 0)) + " TL\n";
    }
    return {};
}

// Follows the operations and cuts around those that are wanted.
class Isolator {
  public:
    Isolator(std::string_view content, std::vector<std::size_t> positions)
        : content_(content), wanted_(std::move(positions)) {
        // visit() looks positions up by binary search.
        std::sort(wanted_.begin(), wanted_.end());
    }

    void visit(const Operation& operation);

    std::vector<std::string> take_streams() {
        add_stream(rest_begin_, content_.size());
        return std::move(streams_);
    }

  private:
    enum class Kind { None, Path, Text };

    void begin(Kind kind, const Operation& operation);
    void remember_state(const Operation& operation);
    void finish(std::size_t end);
    void add_stream(std::size_t from, std::size_t to);
    std::string text(std::size_t from, std::size_t to) const {
        return std::string(content_.substr(from, to - from));
    }

    std::string_view content_;
    std::vector<std::size_t> wanted_;
    std::vector<std::string> streams_;
    std::size_t rest_begin_ = 0;  // of what is in no stream yet
    std::string state_to_repeat_;

    // What is being painted.
    Kind kind_ = Kind::None;
    std::size_t begin_ = 0;
    bool is_wanted_ = false;
    std::optional<std::size_t> clip_end_;  // behind the path and the operator that clips with it
    bool closes_outside_ = false;          // by a "Q" without its "q"
    // The last entry belongs to the innermost "q" and is dropped at its "Q", as the settings
    // themselves are.
    std::vector<std::string> state_;       // one for each "q" that is open inside
    bool letters_clip_ = false;
};

void Isolator::begin(Kind kind, const Operation& operation) {
    kind_ = kind;
    begin_ = operation.begin;
    is_wanted_ = false;
    clip_end_.reset();
    closes_outside_ = false;
    // letters_clip_ is not reset here, because the text rendering mode outlasts a text object.
    state_ = {""};
}

void Isolator::visit(const Operation& operation) {
    const std::string_view name = operation.name;
    if (name == "Tr" && operation.operands.size() == 1) {
        // Modes from 4 on add letters to the clipping path, which a "Q" would undo. Once one was
        // seen, no later text is cut out, not even after "0 Tr".
        letters_clip_ |= parse_number<int>(operation.operands[0]).value_or(0) >= 4;
    }
    const bool stands_alone = is_one_of(name, {"Do", "sh", "BI"});
    if (name == "BT") {
        begin(Kind::Text, operation);
    } else if (kind_ == Kind::None && is_one_of(name, {"m", "re"})) {
        begin(Kind::Path, operation);
    } else if (kind_ == Kind::None && stands_alone) {
        // With no kind set, the group ends with this same operation.
        begin(Kind::None, operation);
    } else if (kind_ == Kind::None) {
        return;
    }
    // One wanted operation makes its whole group wanted.
    is_wanted_ |= std::binary_search(wanted_.begin(), wanted_.end(), operation.begin);
    remember_state(operation);
    if (kind_ == Kind::Path && is_one_of(name, {"W", "W*"})) clip_end_ = operation.end;
    const bool ends = kind_ == Kind::None || (kind_ == Kind::Path && paints_path(name)) ||
                      (kind_ == Kind::Text && name == "ET");
    if (ends) finish(operation.end);
}

void Isolator::remember_state(const Operation& operation) {
    if (operation.name == "q") {
        state_.emplace_back();
    } else if (operation.name == "Q") {
        if (state_.size() > 1) {
            state_.pop_back();
        } else {
            closes_outside_ = true;
        }
    } else if (sets_state(operation.name)) {
        state_.back() += text(operation.begin, operation.end) + "\n";
    } else {
        state_.back() += state_within(operation);
    }
}

void Isolator::finish(std::size_t end) {
    const bool clips_with_letters = kind_ == Kind::Text && letters_clip_;
    const bool balanced = state_.size() == 1 && !closes_outside_;
    kind_ = Kind::None;
    // Such a group stays in the surrounding stream as it is, since a "q" and "Q" around it would
    // change what follows.
    if (!is_wanted_ || clips_with_letters || !balanced) return;
    add_stream(rest_begin_, begin_);
    rest_begin_ = end;
    // PDFium knows the coordinates behind a stream only if the stream restores them itself.
    streams_.push_back("q\n" + text(begin_, end) + "\nQ\n");
    // The clip has to outlast the group, so its path is repeated without painting: "0 0 9 9 re W
    // f" leaves "0 0 9 9 re W n".
    state_to_repeat_ = clip_end_ ? text(begin_, *clip_end_) + " n\n" : state_[0];
}

void Isolator::add_stream(std::size_t from, std::size_t to) {
    // Takes the state so that it is repeated once only. Between two neighbouring groups it may be
    // the whole stream.
    std::string stream = std::exchange(state_to_repeat_, {}) + text(from, to);
    if (!stream.empty()) streams_.push_back(std::move(stream));
}

}  // namespace

std::vector<std::string> isolate_operations(std::string_view content,
                                            const std::vector<std::size_t>& positions) {
    Isolator isolator(content, positions);
    for_each_operation(content, [&](const Operation& operation) {
        isolator.visit(operation);
        return true;
    });
    return isolator.take_streams();
}

}  // namespace orvan::pdfobj
