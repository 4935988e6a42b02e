/*
 * Builds the program's window around a web view with the program's own page, and passes what
 * happens there on to a WindowListener. The constructor makes the context, the view and the window
 * in this order, since each needs the one before, and starts loading the page in between. Signals
 * reach the static functions of Parts, many with its address as their data, so Parts has to stay
 * in place until the window is destroyed. Closing, links and file choosers are dealt with in these
 * functions, while the public methods act directly on the view or the window.
 */
#include "main_window.h"

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include "colour_scheme.h"
#include "dialogs.h"
#include "file_drop.h"
#include "graphics.h"
#include "input_order.h"
#include "language.h"
#include "object.h"
#include "web_address.h"
#include "window_size.h"

namespace orvan::desktop {

namespace {

Object<WebKitSettings> make_settings() {
    Object<WebKitSettings> settings(webkit_settings_new());
    webkit_settings_set_enable_back_forward_navigation_gestures(settings.get(), FALSE);
    webkit_settings_set_enable_media(settings.get(), FALSE);
    // A page that was left is not kept in memory for going back to it.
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
    // The picture is complete only once the loader is closed. Closing stands first in the
    // condition so that it also happens after a failed write. The picture belongs to the loader,
    // and the window takes its own reference.
    if (gdk_pixbuf_loader_close(loader.get(), nullptr) && read) {
        gtk_window_set_icon(window, gdk_pixbuf_loader_get_pixbuf(loader.get()));
    }
}

void deny_permission(WebKitWebView*, WebKitPermissionRequest* request) {
    webkit_permission_request_deny(request);
}

// The name of a mark on the view, set by a press and cleared when the tooltip goes. The view's own
// address serves as its value, since only null or not null matters.
constexpr const char* was_clicked = "orvanpdf-was-clicked";

// FALSE lets the press go on to the web view.
gboolean on_press(GtkWidget* view, GdkEvent*, gpointer) {
    g_object_set_data(G_OBJECT(view), was_clicked, view);
    return FALSE;
}

// The page tells what the pointer is over after a while, which may be after the click. It has no
// tooltip once the pointer has gone.
void on_tooltip_changed(GtkWidget* view, GParamSpec*, gpointer) {
    if (!gtk_widget_get_has_tooltip(view)) g_object_set_data(G_OBJECT(view), was_clicked, nullptr);
}

// FALSE alone would pass the question on to the view's own handler, which could still show the
// tooltip. So the emission is ended as well while the mark is set.
gboolean on_tooltip_wanted(GtkWidget* view, gint, gint, gboolean, GtkTooltip*, gpointer) {
    if (g_object_get_data(G_OBJECT(view), was_clicked) != nullptr)
        g_signal_stop_emission_by_name(view, "query-tooltip");
    return FALSE;
}

// The tooltip of what was clicked does not come over what the click has opened, but only when the
// pointer comes again.
void end_tooltips_with_clicks(GtkWidget* view) {
    g_signal_connect(view, "button-press-event", G_CALLBACK(on_press), nullptr);
    g_signal_connect(view, "notify::has-tooltip", G_CALLBACK(on_tooltip_changed), nullptr);
    g_signal_connect(view, "query-tooltip", G_CALLBACK(on_tooltip_wanted), nullptr);
}

}  // namespace

// What the signal handlers need, in one place on the heap whose address does not change. The
// constructor fills the first five fields; make_context, make_view and make_window fill the next
// three, and the last two need a finished view.
struct MainWindow::Parts {
    const MainWindow& owner;
    WindowListener& listener;
    std::string content_rules;
    std::string page;
    std::string origin;  // "orvan://app/"
    GtkWidget* window = nullptr;
    // Not owned here: make_window puts it into the window, which holds it from then on.
    WebKitWebView* view = nullptr;
    Object<WebKitWebContext> context{};
    std::unique_ptr<FileDrop> drop{};
    std::unique_ptr<InputOrder> input_order{};

    // TRUE keeps GTK from destroying the window, so that closing is left to the listener. An event
    // that was held back is sent again by InputOrder once the keys before it are done. It then
    // comes through here a second time, is not held, and reaches close_requested.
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

    // Called for addresses of the scheme that make_context registers. The content rules go along
    // with the request, so they are kept in Parts beyond the constructor.
    static void on_request(WebKitURISchemeRequest* request, gpointer data) {
        auto* parts = static_cast<Parts*>(data);
        parts->listener.page_requests(take_page_request(request, parts->content_rules));
    }

    static gboolean on_decide_policy(WebKitWebView*, WebKitPolicyDecision* decision,
                                     WebKitPolicyDecisionType type, Parts* parts) {
        // A decision about a response carries no navigation action, so it has to leave before the
        // cast below.
        if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
        WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(
            WEBKIT_NAVIGATION_POLICY_DECISION(decision));
        const std::string address =
            webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
        const bool new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
        if (!new_window && address.starts_with(parts->origin)) return FALSE;
        // The order matters: open_web_address is called only after a gesture of the user and for a
        // web address, so a script of the page cannot open one by itself. An answer that is not
        // empty is reported to the listener.
        if (webkit_navigation_action_is_user_gesture(action) && is_web_address(address) &&
            !open_web_address(address).empty()) {
            parts->listener.address_not_opened(address);
        }
        webkit_policy_decision_ignore(decision);
        return TRUE;
    }

    // The reason is not passed on, so a process ended by end_page is announced like one that
    // crashed.
    static void on_terminated(WebKitWebView*, WebKitWebProcessTerminationReason, Parts* parts) {
        parts->listener.page_crashed();
    }

    // The view's own menu offers what a document window has no use for, such as going back.
    static gboolean on_context_menu(WebKitWebView*, WebKitContextMenu*, GdkEvent*,
                                    WebKitHitTestResult* hit) {
        // TRUE keeps the menu away, so it comes only over text that can be edited.
        return !webkit_hit_test_result_context_is_editable(hit);
    }

    // The view's own dialog speaks the desktop's language. The page asks it for pictures only.
    static gboolean on_file_wanted(WebKitWebView*, WebKitFileChooserRequest* request,
                                   Parts* parts) {
        FileFilter pictures{in_language("Pictures", "Slike"), {}};
        const char* const* type = webkit_file_chooser_request_get_mime_types(request);
        // The list of types ends in null, and is null itself when the page names none; the filter
        // then has no media types.
        for (; type != nullptr && *type != nullptr; ++type)
            pictures.media_types.emplace_back(*type);
        // The answer comes after this function has returned, so the request needs a reference of
        // its own. It is shared because std::function requires a lambda that can be copied; the
        // deleter runs when the last copy goes.
        const std::shared_ptr<WebKitFileChooserRequest> held(
            WEBKIT_FILE_CHOOSER_REQUEST(g_object_ref(request)), ObjectRelease{});
        ask_for_files(parts->owner, {.filters = {pictures}},
                      [held](const std::vector<std::string>& paths) {
                          // Giving up has to be told as well, or the page's request would stay
                          // open.
                          if (paths.empty()) return webkit_file_chooser_request_cancel(held.get());
                          // WebKit expects a list that ends in null. One path is enough, since the
                          // question leaves multiple at false.
                          const char* const chosen[] = {paths.front().c_str(), nullptr};
                          webkit_file_chooser_request_select_files(held.get(), chosen);
                      });
        // TRUE tells the view that the request is taken care of, so its own dialog stays away.
        return TRUE;
    }

    // The automation session gets the view that exists already instead of a new one. WebKit
    // accepts only a view made as controlled by automation, which make_view sets from the same
    // setup.automation.
    static WebKitWebView* on_automation_view(WebKitAutomationSession*, Parts* parts) {
        return parts->view;
    }

    static void on_automation_started(WebKitWebContext*, WebKitAutomationSession* session,
                                      Parts* parts) {
        g_signal_connect(session, "create-web-view", G_CALLBACK(on_automation_view), parts);
    }

    // To be called before make_view, which hands this context to the view. The context keeps its
    // own reference to the storage, so the local one may go at the end.
    void make_context(const WindowSetup& setup) {
        const std::string data = setup.data_folder / "page";
        const std::string cache = setup.data_folder / "page-cache";
        const Object<WebKitWebsiteDataManager> storage(webkit_website_data_manager_new(
            "base-data-directory", data.c_str(), "base-cache-directory", cache.c_str(), nullptr));
        context.reset(webkit_web_context_new_with_website_data_manager(storage.get()));
        // Pictures of pages are large and soon out of date: nothing of them is kept.
        webkit_web_context_set_cache_model(context.get(), WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
        // Parts is given without a function to free it, since the context does not own it.
        webkit_web_context_register_uri_scheme(context.get(), setup.scheme.c_str(), on_request,
                                               this, nullptr);
        WebKitSecurityManager* security = webkit_web_context_get_security_manager(context.get());
        // Without this, pages of the program's own scheme would not count as secure, and WebKit
        // keeps some functions for secure pages.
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
        // The content manager holds its own reference by now.
        webkit_user_script_unref(script);

        const Object<WebKitSettings> settings = make_settings();
        // The context and the content manager can be set only while the view is being made, hence
        // g_object_new with all of them. InputOrder later adds its script to the same content
        // manager.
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

    // Needs the view from make_view, which it places in the window.
    void make_window(const WindowSetup& setup) {
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_title(GTK_WINDOW(window), setup.title.c_str());
        set_icon(GTK_WINDOW(window), setup.icon);
        gtk_window_set_default_size(GTK_WINDOW(window), setup.width, setup.height);
        gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
        remember_size(GTK_WINDOW(window), setup.data_folder / "window");
        // The minimum is asked for the view, so the window cannot be made smaller than its page
        // needs.
        gtk_widget_set_size_request(GTK_WIDGET(view), setup.minimum_width, setup.minimum_height);
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
        // The colour shows until the page has painted itself, and follows the theme at the time
        // the window is made.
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
    // Before load_page, because its script goes in when a document starts and would miss a page
    // already begun.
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
    // Keys go to the page at once, without a click on it first.
    gtk_widget_grab_focus(GTK_WIDGET(parts_->view));
}

// InputOrder goes first, since its destructor still disconnects from the view, which ends with the
// window. The rest of Parts goes after this body, when the signals of the destroyed widgets can no
// longer need it.
MainWindow::~MainWindow() {
    parts_->input_order.reset();
    gtk_widget_destroy(parts_->window);
}

// Returns before the script has run. Without a callback, its result and its errors go unnoticed.
// The length is given, so the text may hold zero characters.
void MainWindow::run_script(const std::string& script) {
    webkit_web_view_evaluate_javascript(parts_->view, script.data(),
                                        static_cast<gssize>(script.size()), nullptr, nullptr,
                                        nullptr, nullptr, nullptr);
}

void MainWindow::load_page() {
    // Not the view's own reload: that does nothing if the page ended before it had come.
    webkit_web_view_load_uri(parts_->view, parts_->page.c_str());
}

// Ends the process behind the page, even one that no longer answers. on_terminated then tells the
// listener, and load_page brings the page back in a new process.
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

// The state is asked from GDK each time instead of being remembered, so it is right even if the
// window manager changed it. The GDK window exists because the constructor has shown the window.
void MainWindow::toggle_fullscreen() {
    GtkWindow* window = GTK_WINDOW(parts_->window);
    const GdkWindowState state = gdk_window_get_state(gtk_widget_get_window(parts_->window));
    if ((state & GDK_WINDOW_STATE_FULLSCREEN) != 0) {
        gtk_window_unfullscreen(window);
    } else {
        gtk_window_fullscreen(window);
    }
}

// The window still belongs to this object; the pointer is good only as long as it lives.
GtkWindow* MainWindow::handle() const {
    return GTK_WINDOW(parts_->window);
}

}  // namespace orvan::desktop
