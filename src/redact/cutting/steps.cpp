/*
 * Holds the operations between two painted things and writes them as they were, shortened to what
 * still has an effect, or stripped further when nothing follows. Steps sorts each operation into a
 * kind as it arrives. Shortening then takes them in order and builds a list of its own, in which
 * it remembers the last settings, transform, text object and open marks by index. Overtaken steps
 * are therefore marked as Gone in their place instead of being erased, which would shift those
 * indices.
 */
#include "steps.h"

#include <unordered_map>

#include "base/numbers.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"

namespace orvan::redact {

Steps::Kind Steps::kind_of(std::string_view operation) {
    static const std::unordered_map<std::string_view, Kind> kinds = [] {
        std::unordered_map<std::string_view, Kind> map{
            {"cm", Kind::Transform}, {"q", Kind::Save},       {"Q", Kind::Restore},
            {"BT", Kind::TextBegin}, {"ET", Kind::TextEnd},   {"BMC", Kind::MarkBegin},
            {"EMC", Kind::MarkEnd},  {"BDC", Kind::MarkBegin}};
        for (const char* name :
             {"Tc", "Tw", "Tz", "TL",  "Ts",  "Tr", "Tf", "g", "G", "rg", "RG", "k", "K", "cs",
              "CS", "sc", "SC", "scn", "SCN", "w",  "J",  "j", "M", "d",  "ri", "i", "gs"})
            map[name] = Kind::Setting;
        for (const char* name : {"Td", "TD", "Tm", "T*", "Tj", "TJ", "'", "\""})
            map[name] = Kind::Movement;
        for (const char* name : {"m", "l", "c", "v", "y", "h", "re", "W", "W*", "n"})
            map[name] = Kind::Path;
        return map;
    }();
    const auto found = kinds.find(operation);
    return found == kinds.end() ? Kind::Other : found->second;
}

// The name decides which earlier setting a later one replaces. As "gs" goes by its whole text, "/A
// gs" and "/B gs" both stay, while a second "/A gs" replaces the first.
void Steps::add(const pdfobj::Operation& operation, std::string text) {
    const Kind kind = kind_of(operation.name);
    // Each of these sets something else.
    const std::string name = operation.name == "gs" ? text : std::string(operation.name);
    steps_.push_back({kind, name, std::move(text)});
}

// The operation `2 1 (a) "` sets the word spacing to 2 and the letter spacing to 1, and both
// outlast the text.
void Steps::add_settings_of(const pdfobj::Operation& text) {
    if (text.name != "\"" || text.operands.size() != 3) return;
    steps_.push_back({Kind::Setting, "Tw", std::string(text.operands[0]) + " Tw"});
    steps_.push_back({Kind::Setting, "Tc", std::string(text.operands[1]) + " Tc"});
}

void Steps::drop_path() {
    for (auto step = steps_.rbegin(); step != steps_.rend(); ++step) {
        if (step->kind != Kind::Path) continue;
        // Going backwards, this is the end of an earlier path, whose clip still holds. After "re W
        // n re" just the last "re" goes. A clip from add_clip() is one step with its own "n" in
        // the text.
        if (step->name == "n" || step->text.ends_with(" n")) break;
        step->kind = Kind::Gone;
    }
    std::erase_if(steps_, [](const Step& step) { return step.kind == Kind::Gone; });
}

std::string Steps::as_written() const {
    std::string out;
    for (const Step& step : steps_)
        out += step.text + '\n';
    return out;
}

class Steps::Shortening {
  public:
    void add(const Step& step) {
        switch (step.kind) {
            case Kind::Gone:
                break;
            case Kind::Movement:
                // Places of texts are dropped, as the next text is led there anew, but "TD" also
                // sets the leading.
                if (step.name == "TD") add_leading(step.text);
                break;
            case Kind::Setting:
                set(step);
                break;
            case Kind::Transform:
                transform(step);
                break;
            case Kind::Save:
                // The index of the "q" itself, so that restore() removes it along with what
                // follows.
                saved_.push_back(steps_.size());
                keep(step);
                begin_level();
                break;
            case Kind::Restore:
                restore(step);
                break;
            case Kind::TextBegin:
                text_begin_ = steps_.size();
                keep(step);
                break;
            case Kind::TextEnd:
                // The text object began within these steps and nothing was shown in it, so both
                // ends go. Otherwise its "BT" is already written or stands before a mark, and the
                // "ET" has to close it.
                if (text_begin_ != none) {
                    steps_[text_begin_].kind = Kind::Gone;
                } else {
                    keep(step);
                }
                text_begin_ = none;
                break;
            case Kind::MarkBegin:
                marks_.emplace_back(steps_.size(), text_begin_);
                // An "ET" within the mark must not take away a "BT" from outside it.
                text_begin_ = none;
                keep(step);
                break;
            case Kind::MarkEnd:
                end_mark(step);
                break;
            case Kind::Path:
                // The path's points were placed by the transform so far, so a later "cm" must not
                // be joined with one from before the path.
                transform_ = none;
                keep(step);
                break;
            case Kind::Other:
                keep(step);
                break;
        }
    }
    std::string text() const {
        std::string out;
        for (const Step& step : steps_) {
            if (step.kind != Kind::Gone) out += step.text + '\n';
        }
        return out;
    }

  private:
    static constexpr std::size_t none = SIZE_MAX;

    void keep(const Step& step) { steps_.push_back(step); }

    void begin_level() {
        // Settings from outside the level hold again after its "Q", so those inside must not
        // replace them.
        settings_.clear();
        transform_ = none;
    }

    // Whatever sets the same again makes the earlier one idle.
    void set(const Step& step) {
        const auto [place, is_new] = settings_.try_emplace(step.name, steps_.size());
        if (!is_new) steps_[place->second].kind = Kind::Gone;
        place->second = steps_.size();
        if (step.name.ends_with("gs")) transform_ = none;  // masks stand where they are set
        keep(step);
    }

    void add_leading(const std::string& movement) {
        pdfobj::for_each_operation(movement, [&](const pdfobj::Operation& operation) {
            if (operation.operands.empty()) return false;
            // "0 -14 TD" gives "14 TL". Subtracting from 0 avoids a negative zero.
            const double leading = 0 - pdfobj::number_operand(operation.operands.back());
            set({Kind::Setting, "TL", pdf_real(leading) + " TL"});
            return false;
        });
    }

    void transform(const Step& step) {
        Matrix matrix;
        pdfobj::for_each_operation(step.text, [&](const pdfobj::Operation& operation) {
            matrix = pdfobj::matrix_operand(operation.operands);
            return false;
        });
        if (transform_ != none) {
            // The later "cm" applies first: "2 0 0 2 10 0 cm" and then "1 0 0 1 5 0 cm" become "2
            // 0 0 2 20 0 cm", as (x + 5) * 2 + 10 is 2x + 20. A single one keeps its own text, so
            // its numbers are not rewritten.
            matrix = matrix.then(matrix_);
            steps_[transform_].kind = Kind::Gone;
        }
        const bool is_first = transform_ == none;
        transform_ = steps_.size();
        matrix_ = matrix;
        keep(
            {Kind::Transform, "cm", is_first ? step.text : pdfobj::matrix_operands(matrix) + "cm"});
    }

    // Nothing that was set since the last "q" holds any longer.
    void restore(const Step& step) {
        // With no "q" among these steps, the "Q" closes one that was written before them. Then it
        // is kept, and `restored_` moves behind it so that the next "Q" does not remove it.
        const std::size_t begin = saved_.empty() ? restored_ : saved_.back();
        bool stays_any = false;
        for (std::size_t i = begin; i < steps_.size(); ++i) {
            const Kind kind = steps_[i].kind;
            const bool stays = kind == Kind::TextBegin || kind == Kind::TextEnd ||
                               kind == Kind::MarkBegin || kind == Kind::MarkEnd;
            if (!stays) steps_[i].kind = Kind::Gone;
            stays_any |= stays;
        }
        // Cutting the list is possible here because no text object or mark that is remembered by
        // index lies in that stretch, and begin_level() forgets the rest.
        if (!stays_any) steps_.resize(begin, {Kind::Gone, "", ""});
        if (saved_.empty()) {
            keep(step);
            restored_ = steps_.size();
        } else {
            saved_.pop_back();
        }
        begin_level();
    }

    // One around nothing goes, unless the document's structure refers to it.
    void end_mark(const Step& step) {
        // The mark was opened before these steps, around something that stays, so its end has to
        // stay too.
        if (marks_.empty()) return keep(step);
        const auto [place, text_begin] = marks_.back();
        marks_.pop_back();
        Step& begin = steps_[place];
        // Properties given by name stay, since an /MCID may stand behind the name where it cannot
        // be seen here.
        const bool may_go = begin.name == "BMC" || begin.text.starts_with("/OC ") ||
                            (begin.text.find("<<") != std::string::npos &&
                             begin.text.find("/MCID") == std::string::npos);
        if (may_go) {
            begin.kind = Kind::Gone;
            // With the mark gone, a "BT" ahead of it can pair with its "ET" again: of "BT", "BMC",
            // "EMC", "ET" nothing is left.
            if (text_begin_ == none) text_begin_ = text_begin;
        } else {
            keep(step);
            text_begin_ = none;
        }
    }

    std::vector<Step> steps_;
    std::unordered_map<std::string, std::size_t> settings_;  // the last ones of this level
    std::size_t transform_ = none;                           // likewise
    Matrix matrix_;                                          // that it sets
    std::size_t text_begin_ = none;
    std::size_t restored_ = 0;
    std::vector<std::size_t> saved_;
    // Open ones, and the text object that each began in.
    std::vector<std::pair<std::size_t, std::size_t>> marks_;
};

// Still goes through Shortening, so that pairs around nothing vanish, while a "Q", "ET" or "EMC"
// that closes something already written stays.
std::string Steps::last() const {
    Shortening shortening;
    for (const Step& step : steps_) {
        const bool sets = step.kind == Kind::Setting || step.kind == Kind::Transform ||
                          step.kind == Kind::Movement || step.kind == Kind::Path;
        if (!sets) shortening.add(step);
    }
    return shortening.text();
}

std::string Steps::shortened() const {
    Shortening shortening;
    for (const Step& step : steps_)
        shortening.add(step);
    return shortening.text();
}

}  // namespace orvan::redact
