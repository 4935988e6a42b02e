/*
 * Handlers that make new PDFs from blank pages, pictures, the clipboard, the screen or a web page,
 * and mostly answer with the path of the result. They read their arguments and leave the work to
 * the functions in `create`. Only the web capture shares state between commands: the flag in
 * `state.web_capture` marks one as running and lets cancel_web_capture() reach it. A web capture
 * or screenshot that yields no file answers null.
 */
#include "base/app_error.h"
#include "command.h"
#include "create/captured_address.h"
#include "create/captured_page.h"
#include "create/clipboard_picture.h"
#include "create/new_documents.h"
#include "create/screenshot.h"
#include "create/temp_files.h"

namespace orvan::commands {

namespace {

// There is only one at a time.
class WebCapture {
  public:
    // Looks for a running capture and registers the new one within a single with(), so that no
    // other command gets in between the two.
    WebCapture(AppState& state, const CancelFlag& cancelled) : state_(state) {
        const bool is_first = state.web_capture.with([&](CancelFlag& running) {
            if (running) return false;
            running = cancelled;
            return true;
        });
        // A constructor that throws gets no destructor call, so the flag of the capture that is
        // already running stays where it is.
        if (!is_first) throw AppError("A web capture is already running.");
    }
    ~WebCapture() {
        // Runs however the capture ends, also by an exception; otherwise every later capture would
        // be refused.
        state_.web_capture.with([](CancelFlag& running) { running = nullptr; });
    }
    // The destructor of a copy would free the place while the capture still runs.
    WebCapture(const WebCapture&) = delete;
    WebCapture& operator=(const WebCapture&) = delete;

  private:
    AppState& state_;
};

}  // namespace

Answer create_blank_pdf(AppState&, const Arguments& arguments) {
    const float width = arguments.real("widthPts");
    const float height = arguments.real("heightPts");
    return path_answer(create::create_blank_pdf(width, height));
}

Answer create_pdf_from_image(AppState&, const Arguments& arguments) {
    return path_answer(create::create_pdf_from_image(arguments.path("path")));
}

Answer create_pdf_from_scan(AppState&, const Arguments& arguments) {
    const std::vector<std::string> paths = arguments.paths("paths");
    return path_answer(create::create_pdf_from_scan({paths.begin(), paths.end()}));
}

Answer clipboard_image_preview(AppState& state, const Arguments&) {
    return value_answer(create::clipboard_image_preview(state.platform.clipboard_picture()));
}

Answer clipboard_image_to_pdf(AppState& state, const Arguments&) {
    return path_answer(create::clipboard_image_to_pdf(state.platform.clipboard_picture()));
}

Answer capture_web_page(AppState& state, const Arguments& arguments) {
    // Stands before the registration: if the address is refused with an exception, no capture has
    // been registered.
    const std::string address = create::captured_address(arguments.text("url"));
    // Shared with `state.web_capture`, through which another command can set it while the page is
    // being captured. Each capture has a new flag, so a cancellation never carries over to the
    // next.
    const auto cancelled = std::make_shared<std::atomic<bool>>(false);
    // Needs a name to live until the function returns; a temporary would free the place at once.
    const WebCapture capture(state, cancelled);
    const auto print = [&](const std::filesystem::path& output) {
        return state.platform.capture_page(address, output, *cancelled);
    };
    const auto page = create::make_page_document(state.engine, print);
    return page ? path_answer(*page) : null_answer();
}

// Just sets the flag and does not wait for the capture to end. With none running it does nothing,
// and the answer is the same.
Answer cancel_web_capture(AppState& state, const Arguments&) {
    state.web_capture.with([](const CancelFlag& running) {
        if (running) *running = true;
    });
    return null_answer();
}

Answer capture_screenshot(AppState&, const Arguments& arguments) {
    const auto path = create::take_screenshot(arguments.text("mode"));
    return path ? path_answer(*path) : null_answer();
}

// The user clicks the window that he means.
Answer list_capture_windows(AppState&, const Arguments&) {
    // The element type has no meaning here, as the list is always empty.
    return list_answer(std::vector<int>());
}

Answer discard_temp_pdf(AppState&, const Arguments& arguments) {
    create::discard_temp_pdf(arguments.path("path"));
    return null_answer();
}

}  // namespace orvan::commands
