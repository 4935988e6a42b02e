#include "main_window.h"

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include "colour_scheme.h"
#include "dialogs.h"
#include "file_drop.h"
#include "graphics.h"
#include "input_order.h"
#include "language.h"
#include "main_thread.h"
#include "object.h"
#include "tooltips.h"
#include "web_address.h"
#include "window_size.h"

namespace orvan::desktop {

namespace {

std::map<std::string, std::string> read_query(const std::string& address) {
    std::map<std::string, std::string> query;
    const std::size_t start = address.find('?');
    if (start == std::string::npos) return query;
    GHashTable* parameters =
        g_uri_parse_params(address.c_str() + start + 1, -1, "&", G_URI_PARAMS_NONE, nullptr);
    if (parameters == nullptr) return query;
    GHashTableIter entry;
    gpointer name = nullptr;
    gpointer value = nullptr;
    g_hash_table_iter_init(&entry, parameters);
    while (g_hash_table_iter_next(&entry, &name, &value)) {
        query.emplace(static_cast<char*>(name), static_cast<char*>(value));
    }
    g_hash_table_unref(parameters);
    return query;
}

Bytes read_body(WebKitURISchemeRequest* request) {
    const Object<GInputStream> stream(webkit_uri_scheme_request_get_http_body(request));
    Bytes body;
    if (!stream) return body;
    std::uint8_t buffer[65536];
    for (;;) {
        const gssize got =
            g_input_stream_read(stream.get(), buffer, sizeof buffer, nullptr, nullptr);
        if (got <= 0) return body;
        append(body, ByteView(buffer, static_cast<std::size_t>(got)));
    }
}

void respond(WebKitURISchemeRequest* request, const PageResponse& response,
             const std::string& content_rules) {
    // The stream keeps the shared bytes alive while WebKit reads them.
    const auto release = [](gpointer held) { delete static_cast<SharedBytes*>(held); };
    GBytes* bytes = g_bytes_new_with_free_func(response.body->data(), response.body->size(),
                                               release, new SharedBytes(response.body));
    const Object<GInputStream> stream(g_memory_input_stream_new_from_bytes(bytes));
    g_bytes_unref(bytes);

    const auto size = static_cast<gint64>(response.body->size());
    const Object<WebKitURISchemeResponse> answer(
        webkit_uri_scheme_response_new(stream.get(), size));
    webkit_uri_scheme_response_set_status(answer.get(), static_cast<guint>(response.status),
                                          response.reason.c_str());
    webkit_uri_scheme_response_set_content_type(answer.get(), response.content_type.c_str());
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    // The content type above is for the view itself; scripts and style checks read the header.
    soup_message_headers_append(headers, "Content-Type", response.content_type.c_str());
    soup_message_headers_append(headers, "Content-Security-Policy", content_rules.c_str());
    soup_message_headers_append(headers, "X-Content-Type-Options", "nosniff");
    webkit_uri_scheme_response_set_http_headers(answer.get(), headers);
    webkit_uri_scheme_request_finish_with_response(request, answer.get());
}

Object<WebKitSettings> make_settings() {
    Object<WebKitSettings> settings(webkit_settings_new());
    webkit_settings_set_enable_back_forward_navigation_gestures(settings.get(), FALSE);
    webkit_settings_set_enable_media(settings.get(), FALSE);
    webkit_settings_set_enable_page_cache(settings.get(), FALSE);
    // Software that imitates graphics hardware would show the first picture a fifth later.
    if (!has_graphics_hardware()) {
        webkit_settings_set_hardware_acceleration_policy(settings.get(),
                                                         WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    }
    return settings;
}

void set_icon(GtkWindow* window, ByteView png) {
    const Object<GdkPixbufLoader> loader(gdk_pixbuf_loader_new());
    const bool read = gdk_pixbuf_loader_write(loader.get(), png.data(), png.size(), nullptr);
    if (gdk_pixbuf_loader_close(loader.get(), nullptr) && read) {
        gtk_window_set_icon(window, gdk_pixbuf_loader_get_pixbuf(loader.get()));
    }
}

void deny_permission(WebKitWebView*, WebKitPermissionRequest* request) {
    webkit_permission_request_deny(request);
}

}  // namespace

struct MainWindow::Parts {
    const MainWindow& owner;
    WindowListener& listener;
    std::string content_rules;
    std::string page;
    std::string origin;  // "orvan://app/"
    GtkWidget* window = nullptr;
    WebKitWebView* view = nullptr;
    Object<WebKitWebContext> context{};
    std::unique_ptr<FileDrop> drop{};
    std::unique_ptr<InputOrder> input_order{};

    static gboolean on_delete(GtkWidget*, GdkEvent* event, Parts* parts) {
        // What is still being typed is to be asked about, unless the page does not answer any more.
        const bool answers = webkit_web_view_get_is_web_process_responsive(parts->view) != FALSE;
        if (answers && parts->input_order->holds_back(*event)) return TRUE;
        parts->listener.close_requested();
        return TRUE;
    }

    static void on_title(WebKitWebView* view, GParamSpec*, Parts* parts) {
        const char* title = webkit_web_view_get_title(view);
        if (title == nullptr || *title == '\0') return;  // the page is being loaded
        gtk_window_set_title(GTK_WINDOW(parts->window), title);
    }

    static void on_request(WebKitURISchemeRequest* request, gpointer data) {
        auto* parts = static_cast<Parts*>(data);
        PageRequest page_request;
        page_request.query = read_query(webkit_uri_scheme_request_get_uri(request));
        page_request.path = webkit_uri_scheme_request_get_path(request);
        SoupMessageHeaders* headers = webkit_uri_scheme_request_get_http_headers(request);
        const char* key = headers ? soup_message_headers_get_one(headers, "X-Orvan-Key") : nullptr;
        if (key != nullptr) page_request.key = key;
        page_request.body = read_body(request);

        const std::shared_ptr<WebKitURISchemeRequest> held(
            WEBKIT_URI_SCHEME_REQUEST(g_object_ref(request)), ObjectRelease{});
        page_request.respond = [held, rules = parts->content_rules](PageResponse response) {
            post_to_main_thread([held, rules, response = std::move(response)] {
                respond(held.get(), response, rules);
            });
        };
        parts->listener.page_requests(std::move(page_request));
    }

    static gboolean on_decide_policy(WebKitWebView*, WebKitPolicyDecision* decision,
                                     WebKitPolicyDecisionType type, Parts* parts) {
        if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
        WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(
            WEBKIT_NAVIGATION_POLICY_DECISION(decision));
        const std::string address =
            webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
        const bool new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
        if (!new_window && address.starts_with(parts->origin)) return FALSE;
        if (webkit_navigation_action_is_user_gesture(action) && is_web_address(address) &&
            !open_web_address(address).empty()) {
            parts->listener.address_not_opened(address);
        }
        webkit_policy_decision_ignore(decision);
        return TRUE;
    }

    static void on_terminated(WebKitWebView*, WebKitWebProcessTerminationReason, Parts* parts) {
        parts->listener.page_crashed();
    }

    // The view's own menu offers what a document window has no use for, such as going back.
    static gboolean on_context_menu(WebKitWebView*, WebKitContextMenu*, GdkEvent*,
                                    WebKitHitTestResult* hit) {
        return !webkit_hit_test_result_context_is_editable(hit);
    }

    // The view's own dialog speaks the desktop's language. The page asks it for pictures only.
    static gboolean on_file_wanted(WebKitWebView*, WebKitFileChooserRequest* request,
                                   Parts* parts) {
        FileFilter pictures{in_language("Pictures", "Slike"), {}};
        const char* const* type = webkit_file_chooser_request_get_mime_types(request);
        for (; type != nullptr && *type != nullptr; ++type)
            pictures.media_types.emplace_back(*type);
        const std::shared_ptr<WebKitFileChooserRequest> held(
            WEBKIT_FILE_CHOOSER_REQUEST(g_object_ref(request)), ObjectRelease{});
        ask_for_files(parts->owner, {.filters = {pictures}},
                      [held](const std::vector<std::string>& paths) {
                          if (paths.empty()) return webkit_file_chooser_request_cancel(held.get());
                          const char* const chosen[] = {paths.front().c_str(), nullptr};
                          webkit_file_chooser_request_select_files(held.get(), chosen);
                      });
        return TRUE;
    }

    static WebKitWebView* on_automation_view(WebKitAutomationSession*, Parts* parts) {
        return parts->view;
    }

    static void on_automation_started(WebKitWebContext*, WebKitAutomationSession* session,
                                      Parts* parts) {
        g_signal_connect(session, "create-web-view", G_CALLBACK(on_automation_view), parts);
    }

    void make_context(const WindowSetup& setup) {
        const std::string data = setup.data_folder / "page";
        const std::string cache = setup.data_folder / "page-cache";
        const Object<WebKitWebsiteDataManager> storage(webkit_website_data_manager_new(
            "base-data-directory", data.c_str(), "base-cache-directory", cache.c_str(), nullptr));
        context.reset(webkit_web_context_new_with_website_data_manager(storage.get()));
        // Pictures of pages are large and soon out of date: nothing of them is kept.
        webkit_web_context_set_cache_model(context.get(), WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
        webkit_web_context_register_uri_scheme(context.get(), setup.scheme.c_str(), on_request,
                                               this, nullptr);
        WebKitSecurityManager* security = webkit_web_context_get_security_manager(context.get());
        webkit_security_manager_register_uri_scheme_as_secure(security, setup.scheme.c_str());
        if (setup.automation) {
            webkit_web_context_set_automation_allowed(context.get(), TRUE);
            g_signal_connect(context.get(), "automation-started", G_CALLBACK(on_automation_started),
                             this);
        }
    }

    void make_view(const WindowSetup& setup) {
        const Object<WebKitUserContentManager> content(webkit_user_content_manager_new());
        const std::string own_pages = origin + "*";
        const char* const allowed[] = {own_pages.c_str(), nullptr};
        WebKitUserScript* script =
            webkit_user_script_new(setup.script.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                   WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, allowed, nullptr);
        webkit_user_content_manager_add_script(content.get(), script);
        webkit_user_script_unref(script);

        const Object<WebKitSettings> settings = make_settings();
        view = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context.get(),
                                            "settings", settings.get(), "user-content-manager",
                                            content.get(), "is-controlled-by-automation",
                                            setup.automation, nullptr));

        g_signal_connect(view, "decide-policy", G_CALLBACK(on_decide_policy), this);
        g_signal_connect(view, "web-process-terminated", G_CALLBACK(on_terminated), this);
        g_signal_connect(view, "context-menu", G_CALLBACK(on_context_menu), nullptr);
        g_signal_connect(view, "run-file-chooser", G_CALLBACK(on_file_wanted), this);
        g_signal_connect(view, "permission-request", G_CALLBACK(deny_permission), nullptr);
        // The page offers printing through the program's own commands.
        g_signal_connect(view, "print", G_CALLBACK(gtk_true), nullptr);
        end_tooltips_with_clicks(GTK_WIDGET(view));
        // Otherwise it is told to have the focus, after what has it in the page: screen readers
        // lose that.
        atk_object_set_role(gtk_widget_get_accessible(GTK_WIDGET(view)), ATK_ROLE_REDUNDANT_OBJECT);
    }

    void make_window(const WindowSetup& setup) {
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_title(GTK_WINDOW(window), setup.title.c_str());
        set_icon(GTK_WINDOW(window), setup.icon);
        gtk_window_set_default_size(GTK_WINDOW(window), setup.width, setup.height);
        gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
        remember_size(GTK_WINDOW(window), setup.data_folder / "window");
        gtk_widget_set_size_request(GTK_WIDGET(view), setup.minimum_width, setup.minimum_height);
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
        GdkRGBA ground{};
        gdk_rgba_parse(&ground, (is_theme_dark() ? setup.dark_ground : setup.light_ground).c_str());
        webkit_web_view_set_background_color(view, &ground);
        g_signal_connect(window, "delete-event", G_CALLBACK(on_delete), this);
        g_signal_connect(view, "notify::title", G_CALLBACK(on_title), this);
    }
};

MainWindow::MainWindow(const WindowSetup& setup, WindowListener& listener)
    : parts_(new Parts{.owner = *this,
                       .listener = listener,
                       .content_rules = setup.content_rules,
                       .page = setup.page,
                       .origin = setup.page.substr(0, setup.page.rfind('/') + 1)}) {
    parts_->make_context(setup);
    parts_->make_view(setup);
    parts_->input_order = std::make_unique<InputOrder>(parts_->view);
    // First of all, since the processes behind the view take the longest to start.
    load_page();
    parts_->make_window(setup);
    parts_->drop = std::make_unique<FileDrop>(
        GTK_WIDGET(parts_->view),
        FileDrop::Listener{
            .dragged = [&listener](const auto& at) { listener.files_dragged(at); },
            .dropped = [&listener](const auto& paths,
                                   DropPoint at) { listener.files_dropped(paths, at); }});
    gtk_widget_show_all(parts_->window);
    gtk_widget_grab_focus(GTK_WIDGET(parts_->view));
}

MainWindow::~MainWindow() {
    parts_->input_order.reset();
    gtk_widget_destroy(parts_->window);
}

void MainWindow::run_script(const std::string& script) {
    webkit_web_view_evaluate_javascript(parts_->view, script.data(),
                                        static_cast<gssize>(script.size()), nullptr, nullptr,
                                        nullptr, nullptr, nullptr);
}

void MainWindow::load_page() {
    // Not the view's own reload: that does nothing if the page ended before it had come.
    webkit_web_view_load_uri(parts_->view, parts_->page.c_str());
}

void MainWindow::end_page() {
    webkit_web_view_terminate_web_process(parts_->view);
}

bool MainWindow::is_responsive() const {
    return webkit_web_view_get_is_web_process_responsive(parts_->view);
}

void MainWindow::present() {
    gtk_window_present_with_time(GTK_WINDOW(parts_->window), GDK_CURRENT_TIME);
}

void MainWindow::minimise() {
    gtk_window_iconify(GTK_WINDOW(parts_->window));
}

void MainWindow::toggle_fullscreen() {
    GtkWindow* window = GTK_WINDOW(parts_->window);
    const GdkWindowState state = gdk_window_get_state(gtk_widget_get_window(parts_->window));
    if ((state & GDK_WINDOW_STATE_FULLSCREEN) != 0) {
        gtk_window_unfullscreen(window);
    } else {
        gtk_window_fullscreen(window);
    }
}

GtkWindow* MainWindow::handle() const {
    return GTK_WINDOW(parts_->window);
}

}  // namespace orvan::desktop
