#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pdfobj/content_stream.h"

namespace orvan::redact {

// The operations between two things that a content paints: settings, movements, clips and the like.
class Steps {
  public:
    void add(const pdfobj::Operation& operation, std::string text);
    // What a text sets for those that come after it.
    void add_settings_of(const pdfobj::Operation& text);
    void add_clip(std::string text) { steps_.push_back({Kind::Path, "W", std::move(text)}); }
    void add_line_break() { steps_.push_back({Kind::Movement, "T*", "T*"}); }

    // The path that is being built is not painted. In the first case it clips.
    void end_path() { steps_.push_back({Kind::Path, "n", "n"}); }
    void drop_path();
    void clear() { steps_.clear(); }

    std::string as_written() const;
    // What has the same effect on what comes next, but for the place of texts, which have to be
    // led there: none of them tells of what was painted in between.
    std::string shortened() const;
    // The same when nothing comes next.
    std::string last() const;

  private:
    enum class Kind : std::uint8_t {
        Gone,
        Other,
        Setting,
        Movement,  // of texts
        Transform,
        Path,
        Save,
        Restore,
        TextBegin,
        TextEnd,
        MarkBegin,
        MarkEnd
    };
    struct Step {
        Kind kind;
        std::string name;
        std::string text;
    };
    class Shortening;

    static Kind kind_of(std::string_view name);

    std::vector<Step> steps_;
};

}  // namespace orvan::redact
