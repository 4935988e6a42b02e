#include "input_order.h"

#include <algorithm>
#include <utility>

#include "object.h"

namespace orvan::desktop {

namespace {

constexpr const char* handler = "inputOrder";

// The page is told of a press twice, as of a pointer and as of a mouse, but only of the one where a
// field is off or another button is down.
constexpr const char* script = R"(
(() => {
  const tell = (what) => webkit.messageHandlers.inputOrder.postMessage(what);
  const isMark = ({ key, code }) => key === 'Hyper' && (code === '' || code === 'Unidentified');
  addEventListener('keydown', (event) => {
    if (!isMark(event)) return tell('key');
    event.preventDefault();
    event.stopImmediatePropagation();
    tell('mark');
  }, true);
  let former;
  const pressed = ({ type }) => {
    const isTold = former === type.replace('mouse', 'pointer') && former !== type;
    former = type;
    // When all that listen to it have heard of it.
    if (!isTold) setTimeout(() => tell('button'));
  };
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup'])
    addEventListener(type, pressed, true);
  globalThis.keysWaitFor = (work) => {
    tell('opening');
    const opened = () => tell('opened');
    work.then(opened, opened);
  };
})())";

// Copies of an event keep it, such as those that come back from the web view or an input method.
constexpr gint8 passed = 2;

// Input methods leave it alone, also between a dead key and its letter.
constexpr guint mark_key = GDK_KEY_Hyper_R;

bool is_button(GdkEventType type) {
    return type == GDK_BUTTON_PRESS || type == GDK_2BUTTON_PRESS || type == GDK_3BUTTON_PRESS ||
           type == GDK_BUTTON_RELEASE;
}

bool is_input(GdkEventType type) {
    return is_button(type) || type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE ||
           type == GDK_MOTION_NOTIFY;
}

// Whether the page may open something on it that the next keys are meant for.
bool may_open(const GdkEventKey& key) {
    const bool is_command = (key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK)) != 0;
    const bool is_function = key.keyval >= GDK_KEY_F1 && key.keyval <= GDK_KEY_F12;
    constexpr guint opening[] = {GDK_KEY_Return, GDK_KEY_KP_Enter, GDK_KEY_Tab,
                                 GDK_KEY_ISO_Left_Tab};
    return is_command || is_function || std::ranges::find(opening, key.keyval) != std::end(opening);
}

// The second press of a double click comes twice in a row, and the web view takes the latter.
bool is_told_again(const GdkEvent& event) {
    if (event.type != GDK_BUTTON_PRESS) return false;
    GdkEvent* next = gdk_event_peek();
    if (next == nullptr) return false;
    const GdkEventType type = next->type;
    gdk_event_free(next);
    return type == GDK_2BUTTON_PRESS || type == GDK_3BUTTON_PRESS;
}

}  // namespace

InputOrder::InputOrder(WebKitWebView* view) : view_(view) {
    WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(view);
    WebKitUserScript* listening =
        webkit_user_script_new(script, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(content, listening);
    webkit_user_script_unref(listening);
    g_signal_connect(content, "script-message-received::inputOrder", G_CALLBACK(on_page_tells),
                     this);
    webkit_user_content_manager_register_script_message_handler(content, handler);
    g_signal_connect(view, "event", G_CALLBACK(on_event), this);
    g_signal_connect(view, "event-after", G_CALLBACK(on_event_done), this);
    g_signal_connect(view, "load-changed", G_CALLBACK(on_page_loads), this);
    g_signal_connect(view, "context-menu-dismissed", G_CALLBACK(on_menu_closed), this);
}

InputOrder::~InputOrder() {
    g_signal_handlers_disconnect_by_data(view_, this);
    g_signal_handlers_disconnect_by_data(webkit_web_view_get_user_content_manager(view_), this);
    if (waiting_ != 0) g_source_remove(waiting_);
    for (GdkEvent* event : held_)
        gdk_event_free(event);
}

gboolean InputOrder::on_event(GtkWidget*, GdkEvent* event, InputOrder* order) {
    if (!is_input(event->type) || event->any.send_event == passed) return FALSE;
    if (is_told_again(*event) || order->holds_back(*event)) return TRUE;
    order->note_passed(*event);
    return FALSE;
}

bool InputOrder::holds_back(GdkEvent& event) {
    if (is_releasing_ || (held_.empty() && may_pass(event))) return false;
    held_.push_back(gdk_event_copy(&event));
    if (has_unmarked_keys_) send_mark();
    if (waiting_ != 0) return true;
    last_heard_us_ = g_get_monotonic_time();
    waiting_ = g_timeout_add_seconds(1, on_waiting, this);
    return true;
}

bool InputOrder::may_pass(const GdkEvent& event) const {
    if (event.type == GDK_KEY_PRESS)
        return marks_under_way_ == 0 && buttons_under_way_ == 0 && opening_ == 0;
    const bool follows_keys = is_button(event.type) || event.type == GDK_DELETE;
    return !follows_keys || (marks_under_way_ == 0 && !has_unmarked_keys_);
}

void InputOrder::note_passed(GdkEvent& event) {
    event.any.send_event = passed;
    has_unmarked_keys_ |= event.type == GDK_KEY_PRESS;
    is_marked_next_ = event.type == GDK_KEY_PRESS && may_open(event.key);
    if (is_button(event.type)) ++buttons_under_way_;
}

void InputOrder::on_event_done(GtkWidget*, GdkEvent*, InputOrder* order) {
    if (std::exchange(order->is_marked_next_, false)) order->send_mark();
}

// A key that only says that the page is done with those before it, whether they came to it or an
// input method took them.
void InputOrder::send_mark() {
    ++marks_under_way_;
    has_unmarked_keys_ = false;
    GdkEvent* mark = gdk_event_new(GDK_KEY_PRESS);
    mark->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(GTK_WIDGET(view_))));
    mark->key.send_event = passed;
    mark->key.keyval = mark_key;
    mark->key.is_modifier = 1;
    gdk_event_set_device(mark, gdk_seat_get_keyboard(gdk_display_get_default_seat(
                                   gtk_widget_get_display(GTK_WIDGET(view_)))));
    gtk_widget_event(GTK_WIDGET(view_), mark);
    gdk_event_free(mark);
}

void InputOrder::on_page_tells(WebKitUserContentManager*, WebKitJavascriptResult* result,
                               InputOrder* order) {
    const std::string what =
        take_text(jsc_value_to_string(webkit_javascript_result_get_js_value(result)));
    order->last_heard_us_ = g_get_monotonic_time();
    const auto one_less = [](int& count) { count = std::max(count - 1, 0); };
    if (what == "mark") one_less(order->marks_under_way_);
    if (what == "button") one_less(order->buttons_under_way_);
    if (what == "opening") ++order->opening_;
    if (what == "opened") one_less(order->opening_);
    order->release();
}

// What the former page was busy with has ended with it.
void InputOrder::on_page_loads(WebKitWebView*, WebKitLoadEvent event, InputOrder* order) {
    if (event != WEBKIT_LOAD_COMMITTED) return;
    order->forget_answers();
    order->opening_ = 0;
    order->release();
}

// The page is never told that the button was released which opened the view's own menu.
void InputOrder::on_menu_closed(WebKitWebView*, InputOrder* order) {
    order->forget_answers();
    order->release();
}

// An input method may have taken what the page was to answer. Then it is silent although
// it has nothing to do: the web view would tell if it were busy with one key or press for as long.
gboolean InputOrder::on_waiting(gpointer data) {
    constexpr gint64 longest_silence_us = 4'000'000;
    auto* order = static_cast<InputOrder*>(data);
    const bool is_silent = g_get_monotonic_time() - order->last_heard_us_ > longest_silence_us;
    if (is_silent && webkit_web_view_get_is_web_process_responsive(order->view_) != FALSE) {
        order->forget_answers();
        order->release();
    }
    if (!order->held_.empty()) return G_SOURCE_CONTINUE;
    order->waiting_ = 0;
    return G_SOURCE_REMOVE;
}

void InputOrder::forget_answers() {
    marks_under_way_ = buttons_under_way_ = 0;
    has_unmarked_keys_ = false;
}

void InputOrder::release() {
    if (is_releasing_) return;
    is_releasing_ = true;
    while (!held_.empty() && may_pass(*held_.front())) {
        GdkEvent* event = held_.front();
        held_.pop_front();
        gtk_main_do_event(event);
        gdk_event_free(event);
    }
    is_releasing_ = false;
    if (!held_.empty() && has_unmarked_keys_) send_mark();
}

}  // namespace orvan::desktop
