/*
 * Turns an address into a PDF file while the calling thread waits. capture_page posts the building
 * of a PageCapture to the window's thread and polls a future; the capture loads the page in an
 * offscreen web view and goes from signal to signal. An ordinary page settles, is scrolled through
 * for its pictures and is printed; a PDF is downloaded instead. Both ways finish in end(), which
 * deletes the capture and then fulfils the promise with a failure text or an empty one. The shared
 * slot of RunningCapture lets late callbacks and a cancel find out whether the capture still
 * exists.
 */
#include "page_capture.h"

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <functional>
#include <future>
#include <memory>

#include "base/app_error.h"
#include "base/file.h"
#include "base/unicode.h"
#include "main_thread.h"
#include "object.h"

namespace orvan::desktop {

namespace {

// The limits follow one another on a single timer, so a printed page may take 30 + 1.2 + 30 + 60 =
// 121.2 seconds before it is given up, and a PDF 30 + 60 = 90.
constexpr guint load_limit = 30'000;  // milliseconds
constexpr guint settling_time = 1'200;
constexpr guint print_limit = 60'000;
constexpr const char* print_failure = "Could not print the page.";

// Many pages load their pictures only when somebody scrolls to them. Goes down the whole page as a
// reader would, though not without end where it grows meanwhile, and waits for what is on its way.
constexpr const char* load_all_pictures = R"(
    const wait = (time) => new Promise((done) => setTimeout(done, time));
    const go = (top) => scrollTo({ top, behavior: 'instant' });
    // Pages are told in the same frame as this, however busy the computer is.
    const looked = () => new Promise((done) => new IntersectionObserver((_, own) => {
        own.disconnect();
        done();
    }).observe(document.documentElement));
    for (const image of document.images) image.loading = 'eager';
    const longest = 100 * innerHeight;
    for (let top = 0; top < Math.min(document.documentElement.scrollHeight, longest); top += innerHeight / 2) {
        go(top);
        await Promise.race([Promise.all([looked(), wait(60)]), wait(1000)]);
    }
    go(0);
    const loaded = (image) => image.complete ||
        new Promise((done) => ['load', 'error'].forEach((end) => image.addEventListener(end, done)));
    await Promise.race([Promise.all([...document.images].map(loaded)), wait(10000)]);
)";
constexpr const char* own_script_world = "orvanpdf";  // where the page's own scripts change nothing

// A page on this computer comes without a server that would tell its letters' encoding.
bool is_local_utf8(const std::string& address) {
    // Null for anything but a file: address, so pages of the web keep the view's default charset.
    const OwnedText path(g_filename_from_uri(address.c_str(), nullptr, nullptr));
    if (!path) return false;
    try {
        return is_utf8(as_text(read_file(path.get())));
    } catch (const FileError&) {
        return false;  // loading it will say why
    }
}

// The failure's text, empty when the file is there.
using Outcome = std::promise<std::string>;

class PageCapture;

// Where a capture can be reached as long as it runs. For the window's thread alone.
using RunningCapture = std::shared_ptr<PageCapture*>;

// One capture, on the window's thread. Deletes itself after its end.
class PageCapture {
  public:
    // Runs on the window's thread and starts the load itself. The output has to be an absolute
    // path: g_filename_to_uri gives null for a relative one, and output_address_ would be empty.
    PageCapture(std::string address, const std::string& output, std::shared_ptr<Outcome> outcome,
                RunningCapture running)
        : running_(std::move(running)),
          address_(std::move(address)),
          output_address_(take_text(g_filename_to_uri(output.c_str(), nullptr, nullptr))),
          outcome_(std::move(outcome)),
          context_(webkit_web_context_new_ephemeral()) {
        const Object<WebKitSettings> settings(webkit_settings_new());
        webkit_settings_set_enable_media(settings.get(), FALSE);
        if (is_local_utf8(address_)) webkit_settings_set_default_charset(settings.get(), "UTF-8");
        webkit_settings_set_hardware_acceleration_policy(settings.get(),
                                                         WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
        // The web context can be given only while the view is being built, hence g_object_new with
        // properties.
        view_ = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context_.get(),
                                             "settings", settings.get(), nullptr));
        webkit_web_view_set_is_muted(view_, TRUE);
        window_ = gtk_offscreen_window_new();
        // The page's innerHeight comes from this size. At 1400, load_all_pictures goes down in
        // steps of 700 and stops at 140000, which is at most 200 steps.
        gtk_window_set_default_size(GTK_WINDOW(window_), 1024, 1400);
        gtk_container_add(GTK_CONTAINER(window_), GTK_WIDGET(view_));
        // Before the load begins, so that none of its signals is missed.
        connect();
        gtk_widget_show_all(window_);
        *running_ = this;
        set_timer(load_limit, [this] { end("The page took too long to load."); });
        webkit_web_view_load_uri(view_, address_.c_str());
    }

    // The text is empty as after a success; capture_page tells the two apart by its own flag.
    void cancel() { end(""); }

  private:
    // Private, so that end() is the one way to delete a capture. The slot is cleared first, for
    // callbacks that are still to come. The handlers go before the web process is terminated, as
    // that would otherwise call on_terminated with an object half destroyed.
    ~PageCapture() {
        *running_ = nullptr;
        if (timer_ != 0) g_source_remove(timer_);
        g_signal_handlers_disconnect_by_data(view_, this);
        g_signal_handlers_disconnect_by_data(context_.get(), this);
        if (download_) g_signal_handlers_disconnect_by_data(download_.get(), this);
        if (print_) g_signal_handlers_disconnect_by_data(print_.get(), this);
        // A page that computes without end would go on doing so.
        webkit_web_view_terminate_web_process(view_);
        // Takes the view with it, which is the window's child; view_ must not be used after this.
        gtk_widget_destroy(window_);
    }

    // Only once, and never while GTK or WebKit are in the middle of one of their signals.
    void end(const std::string& failure) {
        // The first call decides the outcome. Others can follow before the posted task has run: a
        // failed print, for instance, reports "failed" and then "finished", and the empty text of
        // the second must not hide the failure.
        if (has_ended_) return;
        has_ended_ = true;
        post_to_main_thread([this, failure] {
            // Copied out of the object, because the member is gone after the delete. The value is
            // set last, so the waiting thread goes on only when the window and the web process
            // have been dealt with.
            const std::shared_ptr<Outcome> outcome = outcome_;
            delete this;
            outcome->set_value(failure);
        });
    }

    // There is one timer for the whole capture: setting it drops the limit of the step before.
    void set_timer(guint delay, std::function<void()> then) {
        if (timer_ != 0) g_source_remove(timer_);
        when_time_is_up_ = std::move(then);
        const auto ring = [](gpointer data) -> gboolean {
            auto* self = static_cast<PageCapture*>(data);
            // The source is removed by the return value below. With the old id still here, a task
            // that sets a new timer would remove the running source by hand.
            self->timer_ = 0;
            // A copy, since the task may call set_timer, which replaces the stored function while
            // it runs; load_pictures does so.
            const std::function<void()> task = self->when_time_is_up_;
            task();
            return G_SOURCE_REMOVE;
        };
        timer_ = g_timeout_add(delay, ring, this);
    }

    void limit_printing() {
        set_timer(print_limit, [this] { end(print_failure); });
    }

    void connect() {
        g_signal_connect(view_, "load-changed", G_CALLBACK(on_load_changed), this);
        g_signal_connect(view_, "load-failed", G_CALLBACK(on_load_failed), this);
        g_signal_connect(view_, "load-failed-with-tls-errors", G_CALLBACK(on_tls_errors), this);
        g_signal_connect(view_, "web-process-terminated", G_CALLBACK(on_terminated), this);
        g_signal_connect(view_, "decide-policy", G_CALLBACK(on_decide_policy), this);
        g_signal_connect(context_.get(), "download-started", G_CALLBACK(on_download), this);
        g_signal_connect(view_, "authenticate", G_CALLBACK(on_authenticate), this);
        g_signal_connect(view_, "permission-request", G_CALLBACK(on_permission), this);
        // Nobody could answer.
        for (const char* question : {"script-dialog", "print", "run-file-chooser",
                                     "run-color-chooser", "show-notification"}) {
            // gtk_true answers TRUE, which tells WebKit that the matter is handled, so it opens no
            // dialog of its own.
            g_signal_connect(view_, question, G_CALLBACK(gtk_true), this);
        }
    }

    // A response of the web needs a status other than 0. A file: address has no HTTP status, so
    // there any response will do.
    bool has_content() const {
        WebKitWebResource* page = webkit_web_view_get_main_resource(view_);
        WebKitURIResponse* response = page ? webkit_web_resource_get_response(page) : nullptr;
        const bool is_web = address_.starts_with("http");
        return response && (!is_web || webkit_uri_response_get_status_code(response) != 0);
    }

    static void on_load_changed(WebKitWebView*, WebKitLoadEvent event, PageCapture* self) {
        // A page that finishes a second load later doesn't start the settling again, and a PDF on
        // its way is left to the download's signals.
        if (event != WEBKIT_LOAD_FINISHED || self->has_loaded_ || self->download_) return;
        // A refused address ends without any other sign, such as a port that browsers never use.
        if (!self->has_content()) {
            // A load that became a download ends here without content too, which is no failure.
            if (!self->expects_pdf_) {
                self->end("Could not load the page: the address can't be opened");
            }
            return;
        }
        // From now on a refused navigation no longer ends the capture, and a PDF response no
        // longer turns it into a download.
        self->has_loaded_ = true;
        self->set_timer(settling_time, [self] { self->load_pictures(); });
    }

    // Prints what is there when that takes too long.
    void load_pictures() {
        // 200 steps of 60 ms and 10 seconds for the pictures make 22 seconds, within the limit of
        // 30. A step may take a whole second on a busy computer, though, and then this timer
        // prints first.
        set_timer(load_limit, [this] { print(); });
        webkit_web_view_call_async_javascript_function(
            view_, load_all_pictures, -1, nullptr, own_script_world, nullptr, nullptr,
            on_pictures_loaded, new RunningCapture(running_));
    }

    // The script's result isn't looked at: if it failed, the page is printed as it stands.
    static void on_pictures_loaded(GObject*, GAsyncResult*, gpointer data) {
        // Takes back the copy made in load_pictures. It holds the slot and not the capture, which
        // may have been deleted since; the slot then contains null.
        const std::unique_ptr<RunningCapture> running(static_cast<RunningCapture*>(data));
        PageCapture* self = **running;
        // print_ is set when the time limit has already started the printing; a second one would
        // write to the same file.
        if (self && !self->has_ended_ && !self->print_) self->print();
    }

    // Nothing listens there, or something that knows no encryption.
    bool lacks_secure_connection(const GError* error) const {
        return address_.starts_with("https:") &&
               (error->domain == G_TLS_ERROR ||
                g_error_matches(error, G_IO_ERROR, G_IO_ERROR_CONNECTION_REFUSED));
    }

    static gboolean on_load_failed(WebKitWebView*, WebKitLoadEvent, char*, GError* error,
                                   PageCapture* self) {
        // Turning the response into a download breaks off the load, which WebKit reports as an
        // error of this kind. The download goes on, so it must not end the capture.
        const bool is_pdf =
            g_error_matches(error, WEBKIT_POLICY_ERROR,
                            WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE) &&
            self->expects_pdf_;
        // Cancelling the password request makes the load fail as cancelled. The flag tells this
        // from other cancelled loads.
        const bool is_refused =
            self->asks_for_password_ &&
            g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
        if (is_refused) {
            self->end("Could not load the page: it asks for a password");
        } else if (self->lacks_secure_connection(error)) {
            self->end(
                "This address has no secure connection. To load it without one, begin it with "
                "http://.");
        } else if (!is_pdf) {
            self->end(std::string("Could not load the page: ") + error->message);
        }
        // TRUE keeps WebKit from loading its own error page into the view.
        return TRUE;
    }

    static gboolean on_tls_errors(WebKitWebView*, char*, GTlsCertificate*, GTlsCertificateFlags,
                                  PageCapture* self) {
        self->end("Could not load the page: its certificate is not valid");
        return TRUE;
    }

    static void on_terminated(WebKitWebView*, WebKitWebProcessTerminationReason,
                              PageCapture* self) {
        self->end(print_failure);
    }

    static gboolean on_authenticate(WebKitWebView*, WebKitAuthenticationRequest* request,
                                    PageCapture* self) {
        // Set before the cancelling, because on_load_failed reads it to choose its text.
        self->asks_for_password_ = true;
        webkit_authentication_request_cancel(request);
        return TRUE;
    }

    static gboolean on_permission(WebKitWebView*, WebKitPermissionRequest* request, PageCapture*) {
        webkit_permission_request_deny(request);
        return TRUE;
    }

    // Every scheme not listed here counts as local, file: among them. A capture begun at https:
    // may therefore not go on to file:, while one begun at file: may.
    bool may_go_to(const std::string& address) const {
        const bool is_local = !address.starts_with("http:") && !address.starts_with("https:") &&
                              !address.starts_with("about:") && !address.starts_with("data:") &&
                              !address.starts_with("blob:");
        return !is_local || address_.starts_with("file:");
    }

    static gboolean on_decide_policy(WebKitWebView*, WebKitPolicyDecision* decision,
                                     WebKitPolicyDecisionType type, PageCapture* self) {
        // The other two types, navigation and new window, both carry a navigation decision, which
        // the cast below relies on.
        if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return self->decide_response(decision);
        WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(
            WEBKIT_NAVIGATION_POLICY_DECISION(decision));
        const std::string address =
            webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
        const bool is_new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
        // FALSE leaves the decision to WebKit, which goes ahead with it.
        if (!is_new_window && self->may_go_to(address)) return FALSE;
        webkit_policy_decision_ignore(decision);
        // Before the page has loaded there is nothing to print, so the refusal is the end.
        // Afterwards the page stays as it is and gets printed.
        if (!is_new_window && !self->has_loaded_) {
            self->end("Could not load the page: it leads to a file of this computer");
        }
        return TRUE;
    }

    // What a browser would save is kept if it is a PDF, and nothing else.
    gboolean decide_response(WebKitPolicyDecision* decision) {
        auto* response = WEBKIT_RESPONSE_POLICY_DECISION(decision);
        const char* type = webkit_uri_response_get_mime_type(
            webkit_response_policy_decision_get_response(response));
        const bool is_main = webkit_response_policy_decision_is_main_frame_main_resource(response);
        if (is_main && type && std::string_view(type) == "application/pdf" && !has_loaded_) {
            // Must be set before the download starts: on_download cancels what isn't expected, and
            // the load's own end is judged by it.
            expects_pdf_ = true;
            webkit_policy_decision_download(decision);
            return TRUE;
        }
        if (webkit_response_policy_decision_is_mime_type_supported(response)) return FALSE;
        webkit_policy_decision_ignore(decision);
        // An unsupported response inside a frame is merely dropped, and the page around it is
        // still captured.
        if (is_main) end("Could not load the page: it is neither a page nor a PDF");
        return TRUE;
    }

    static void on_download(WebKitWebContext*, WebKitDownload* download, PageCapture* self) {
        // Lets through one download, the expected PDF; a page that starts others gets them
        // cancelled.
        if (!self->expects_pdf_ || self->download_) {
            webkit_download_cancel(download);
            return;
        }
        // The signal only lends the download, so a reference of our own is taken for download_ to
        // release.
        self->download_.reset(WEBKIT_DOWNLOAD(g_object_ref(download)));
        g_signal_connect(download, "decide-destination", G_CALLBACK(on_destination), self);
        g_signal_connect(download, "finished", G_CALLBACK(on_printed), self);
        g_signal_connect(download, "failed", G_CALLBACK(on_print_failed), self);
        // Replaces what is left of the load limit, so a large PDF has its own 60 seconds.
        self->limit_printing();
    }

    static gboolean on_destination(WebKitDownload* download, char*, PageCapture* self) {
        // The output file may exist already, and WebKit would otherwise refuse to write over it.
        webkit_download_set_allow_overwrite(download, TRUE);
        webkit_download_set_destination(download, self->output_address_.c_str());
        return TRUE;
    }

    // Reached from the script's callback or from the time limit, whichever is first. It returns at
    // once; on_printed or on_print_failed brings the result.
    void print() {
        const Object<GtkPrintSettings> settings(gtk_print_settings_new());
        // The printer that writes files is found by its name, in the user's language.
        gtk_print_settings_set_printer(settings.get(), g_dgettext("gtk30", "Print to File"));
        gtk_print_settings_set(settings.get(), GTK_PRINT_SETTINGS_OUTPUT_FILE_FORMAT, "pdf");
        gtk_print_settings_set(settings.get(), GTK_PRINT_SETTINGS_OUTPUT_URI,
                               output_address_.c_str());
        print_.reset(webkit_print_operation_new(view_));
        webkit_print_operation_set_print_settings(print_.get(), settings.get());
        g_signal_connect(print_.get(), "finished", G_CALLBACK(on_printed), this);
        g_signal_connect(print_.get(), "failed", G_CALLBACK(on_print_failed), this);
        limit_printing();
        webkit_print_operation_print(print_.get());
    }

    static void on_print_failed(GObject*, GError*, PageCapture* self) { self->end(print_failure); }
    static void on_printed(GObject*, PageCapture* self) { self->end(""); }

    const RunningCapture running_;
    const std::string address_;
    // A URI rather than a path, as both the printer and the download want it.
    const std::string output_address_;
    const std::shared_ptr<Outcome> outcome_;
    const Object<WebKitWebContext> context_;
    // Belongs to window_, which holds it as its child.
    WebKitWebView* view_ = nullptr;
    GtkWidget* window_ = nullptr;
    Object<WebKitDownload> download_;
    Object<WebKitPrintOperation> print_;
    // 0 when no timer is pending.
    guint timer_ = 0;
    std::function<void()> when_time_is_up_;
    bool expects_pdf_ = false;
    bool asks_for_password_ = false;
    bool has_loaded_ = false;
    bool has_ended_ = false;
};

}  // namespace

// Blocks until the capture has ended, so on the window's thread it would wait for tasks that could
// not run.
bool capture_page(const std::string& address, const std::filesystem::path& output,
                  const std::atomic<bool>& cancelled) {
    const auto outcome = std::make_shared<Outcome>();
    std::future<std::string> result = outcome->get_future();
    const auto running = std::make_shared<PageCapture*>(nullptr);
    post_to_main_thread([=] { new PageCapture(address, output.string(), outcome, running); });

    constexpr std::chrono::milliseconds interval{50};
    // The flag is looked at every 50 ms, so a cancel takes about that long to be noticed.
    while (result.wait_for(interval) != std::future_status::ready) {
        if (!cancelled) continue;
        post_to_main_thread([=] {
            // Null when the capture ended by itself in the meantime; its outcome is then set
            // already.
            if (*running) (*running)->cancel();
        });
        // The file may be removed only after the capture is gone, or printing could still be busy
        // with it.
        result.wait();
        break;
    }
    const std::string failure = result.get();
    // Printing can report its end without a file being there; that counts as a failure, with the
    // general text.
    const bool is_there = failure.empty() && std::filesystem::exists(output);
    // Read again, so a flag set just as the capture succeeded or failed still gives false and
    // leaves no file.
    if (cancelled) {
        std::error_code ignored;
        std::filesystem::remove(output, ignored);
        return false;
    }
    if (!is_there) throw AppError(failure.empty() ? print_failure : failure);
    return true;
}

}  // namespace orvan::desktop
