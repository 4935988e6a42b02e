/*
 * Checks print requests and turns them into a call of the lp command. The sheets and the printer
 * are checked by separate functions, which the caller has to run first: lp_arguments takes the
 * first sheet for granted and repeats none of the checks. It translates the settings through small
 * tables into options, and send_to_printer runs the command and reports its failure.
 */
#include "print_job.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/process.h"
#include "base/unicode.h"

namespace orvan::print {

namespace {

void require(bool holds, const char* otherwise) {
    if (!holds) throw AppError(otherwise);
}

bool is_positive(const SheetSize& size) {
    return size.width > 0 && size.height > 0;
}

// Ends in an exception for each tile. The checks before it give a malformed tile its own message;
// a well-formed one is told that tiling isn't available here.
void check_tile(const PosterTile& tile) {
    require(tile.rows > 0 && tile.columns > 0, "Poster tile grid is invalid.");
    require(tile.row < tile.rows && tile.column < tile.columns,
            "Poster tile position is outside the grid.");
    require(!(tile.overlap < 0), "Poster tile overlap cannot be negative.");
    const bool needs_label = tile.labels || tile.cut_marks;
    require(!needs_label || !trimmed(tile.label).empty(), "Poster tile label is missing.");
    throw AppError("Poster tiling is currently available with native Windows printing only.");
}

struct Choice {
    const char* setting;
    const char* option;
};

constexpr Choice sides[] = {{"simplex", "sides=one-sided"},
                            {"longEdge", "sides=two-sided-long-edge"},
                            {"shortEdge", "sides=two-sided-short-edge"}};
constexpr Choice colors[] = {{"grayscale", "print-color-mode=monochrome"},
                             {"color", "print-color-mode=color"}};
constexpr Choice orientations[] = {{"portrait", "orientation-requested=3"},
                                   {"landscape", "orientation-requested=4"}};
constexpr Choice papers[] = {{"a4", "A4"},         {"a3", "A3"},       {"a2", "A2"},
                             {"letter", "Letter"}, {"legal", "Legal"}, {"tabloid", "Tabloid"},
                             {"archC", "ArchC"},   {"archD", "ArchD"}, {"archE", "ArchE"}};

// Answers null for a setting that isn't in the table. add_choice then leaves the option out, so
// the printer's own default applies.
const char* find(std::span<const Choice> choices, const std::string& setting) {
    const auto found = std::ranges::find(choices, setting, &Choice::setting);
    return found == choices.end() ? nullptr : found->option;
}

std::string custom_paper(float width, float height, const char* unit) {
    std::string name = "Custom.";
    // Sides below 1 are raised to 1 in the given unit, so zero or negative sizes don't reach lp.
    append_fixed(name, std::max(width, 1.0F), 2);
    name += 'x';
    append_fixed(name, std::max(height, 1.0F), 2);
    return name + unit;
}

std::string paper_of(const PrintRequest& request) {
    const Settings& settings = request.settings;
    if (settings.paper_mode == "pdf") {
        // The first sheet decides the paper for the whole job, and front() needs at least one
        // sheet.
        const SheetSize size = request.sheets.front().paper_size;
        // A point is 1/72 inch: 612 by 792 points become 215.9 by 279.4 millimetres.
        const auto millimetres = [](float points) { return points * 25.4F / 72; };
        return custom_paper(millimetres(size.width), millimetres(size.height), "mm");
    }
    if (settings.paper_mode == "custom") {
        // Any unit but "in" is taken as millimetres.
        return custom_paper(settings.custom_paper_width, settings.custom_paper_height,
                            settings.custom_paper_unit == "in" ? "in" : "mm");
    }
    const char* preset =
        settings.paper_mode == "preset" ? find(papers, settings.paper_preset) : nullptr;
    // An empty name stands for an unknown preset or mode, and lp_arguments then adds no media
    // option.
    return preset ? preset : "";
}

bool is_reversed(const std::vector<Sheet>& sheets) {
    const auto stays = [](const Sheet& a, const Sheet& b) {
        return b.page_number >= a.page_number;
    };
    // Looks for a neighbouring pair that does not descend; finding none means reversed. Pages 5,
    // 4, 2 are reversed, but 3, 3, 1 are not, and neither is a single sheet.
    return sheets.size() > 1 && std::ranges::adjacent_find(sheets, stays) == sheets.end();
}

std::string page_list(const std::vector<Sheet>& sheets) {
    // The set sorts the pages and drops repeated ones: sheets of pages 5, 2, 2 give "2,5". A
    // descending order is therefore lost here and has to be told to lp by outputorder.
    std::set<std::uint64_t> pages;
    for (const Sheet& sheet : sheets)
        pages.insert(sheet.page_number);
    std::string list;
    for (const std::uint64_t page : pages)
        list += (list.empty() ? "" : ",") + std::to_string(page);
    return list;
}

}  // namespace

void check_printer_and_sheets(const PrintRequest& request) {
    require(!trimmed(request.settings.printer_name).empty(), "Choose a printer before printing.");
    require(!request.sheets.empty(), "There are no printable sheets.");
}

void check_sheet(const Sheet& sheet) {
    require(!trimmed(sheet.key).empty(), "Printable sheet has no identifier.");
    require(sheet.sheet_number > 0, "Printable sheet number must start at 1.");
    // Page numbers count from 1 and indexes from 0, so index 4 belongs to page 5. The second
    // condition refuses page 0 even if the sum should come out as 0.
    require(sheet.page_number == sheet.page_index + 1 && sheet.page_number > 0,
            "Printable sheet page number is inconsistent.");
    require(is_positive(sheet.source_size), "Printable sheet source size is invalid.");
    require(is_positive(sheet.paper_size), "Printable sheet paper size is invalid.");
    const PlacedRect& rect = sheet.placed_rect;
    require(
        rect.x >= 0 && rect.y >= 0 && rect.width > 0 && rect.height > 0 && sheet.source_scale > 0,
        "Printable sheet placement is invalid.");
    if (sheet.tile) check_tile(*sheet.tile);
}

std::vector<std::string> lp_arguments(const PrintRequest& request, const std::string& file) {
    const Settings& settings = request.settings;
    // Copies are brought into 1 to 999, so 0 prints one copy and 1000 prints 999.
    std::vector<std::string> arguments{"-d", settings.printer_name,
                                       "-t", request.title,
                                       "-n", std::to_string(std::clamp(settings.copies, 1u, 999u))};
    const auto add_option = [&](const std::string& option) {
        arguments.insert(arguments.end(), {"-o", option});
    };
    const auto add_choice = [&](const char* option) {
        if (option) add_option(option);
    };
    add_option(settings.collate ? "Collate=True" : "Collate=False");
    add_choice(find(sides, settings.duplex_mode));
    add_choice(find(colors, settings.color_mode));
    // The resolution falls into the three steps of print-quality: 150 gives 3 for draft, 300 gives
    // 4 for normal and 600 gives 5 for high.
    const int quality = settings.quality_dpi <= 150 ? 3 : settings.quality_dpi < 600 ? 4 : 5;
    add_option("print-quality=" + std::to_string(quality));
    if (const std::string paper = paper_of(request); !paper.empty()) add_option("media=" + paper);
    add_choice(find(orientations, settings.orientation));
    if (is_reversed(request.sheets)) add_option("outputorder=reverse");
    // The file comes last, after all the options that apply to it.
    arguments.insert(arguments.end(), {"-P", page_list(request.sheets), file});
    return arguments;
}

void send_to_printer(const std::vector<std::string>& arguments) {
    ProcessOutput output;
    try {
        // Waits for lp as long as it takes. ProcessError is reported as a failure to run it; an lp
        // that ran but was unsuccessful is handled below.
        output = run_process("lp", arguments, no_time_limit);
    } catch (const ProcessError& error) {
        throw AppError(std::string("Could not run lp: ") + error.what());
    }
    if (output.success) return;
    // Both streams go into the message, standard output first. Each is repaired because a
    // program's output need not be valid UTF-8.
    const std::string text =
        repaired_utf8(as_text(output.stdout_bytes)) + repaired_utf8(as_text(output.stderr_bytes));
    throw AppError("Could not send print job: " + std::string(trimmed(text)));
}

}  // namespace orvan::print
