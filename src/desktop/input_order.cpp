#include "input_order.h"

namespace orvan::desktop {

namespace {

constexpr const char* handler = "keySeen";
constexpr const char* script =
    "addEventListener('keydown', () => webkit.messageHandlers.keySeen.postMessage(0), true)";

// Some keys never reach the page, such as those that an input method takes.
constexpr guint longest_wait_ms = 1000;

bool is_button(GdkEventType type) {
    return type == GDK_BUTTON_PRESS || type == GDK_2BUTTON_PRESS || type == GDK_3BUTTON_PRESS ||
           type == GDK_BUTTON_RELEASE;
}

bool is_key(GdkEventType type) {
    return type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE;
}

}  // namespace

InputOrder::InputOrder(WebKitWebView* view) : view_(view) {
    WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(view);
    WebKitUserScript* listening =
        webkit_user_script_new(script, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(content, listening);
    webkit_user_script_unref(listening);
    g_signal_connect(content, "script-message-received::keySeen", G_CALLBACK(on_key_seen), this);
    webkit_user_content_manager_register_script_message_handler(content, handler);
    g_signal_connect(view, "event", G_CALLBACK(on_event), this);
}

InputOrder::~InputOrder() {
    g_signal_handlers_disconnect_by_data(view_, this);
    g_signal_handlers_disconnect_by_data(webkit_web_view_get_user_content_manager(view_), this);
    if (patience_ != 0) g_source_remove(patience_);
    for (GdkEvent* event : held_)
        gdk_event_free(event);
}

gboolean InputOrder::on_event(GtkWidget*, GdkEvent* event, InputOrder* order) {
    const GdkEventType type = event->type;
    // A key that the page has no use for comes a second time, for the window.
    // Two that were pressed within a millisecond bear the same time.
    const bool is_second_time = is_key(type) && (event->key.time < order->last_key_time_ ||
                                                 (event->key.time == order->last_key_time_ &&
                                                  event->key.hardware_keycode == order->last_key_));
    if (is_second_time) return FALSE;
    const bool is_behind_others =
        !order->held_.empty() && (is_button(type) || is_key(type) || type == GDK_MOTION_NOTIFY);
    const bool waits = is_behind_others || (order->keys_under_way_ > 0 && is_button(type));
    if (waits && !order->is_releasing_) {
        order->held_.push_back(gdk_event_copy(event));
        return TRUE;
    }
    if (type == GDK_KEY_PRESS) {
        order->last_key_time_ = event->key.time;
        order->last_key_ = event->key.hardware_keycode;
        ++order->keys_under_way_;
        if (order->patience_ == 0) order->wait_for_keys();
    }
    return FALSE;
}

void InputOrder::on_key_seen(WebKitUserContentManager*, WebKitJavascriptResult*,
                             InputOrder* order) {
    if (order->keys_under_way_ > 0) --order->keys_under_way_;
    if (order->keys_under_way_ == 0) return order->release();
    order->wait_for_keys();
}

gboolean InputOrder::on_patience_ended(gpointer data) {
    auto* order = static_cast<InputOrder*>(data);
    order->patience_ = 0;
    order->keys_under_way_ = 0;
    order->release();
    return G_SOURCE_REMOVE;
}

void InputOrder::wait_for_keys() {
    if (patience_ != 0) g_source_remove(patience_);
    patience_ = g_timeout_add(longest_wait_ms, on_patience_ended, this);
}

void InputOrder::release() {
    if (patience_ != 0) g_source_remove(patience_);
    patience_ = 0;
    is_releasing_ = true;
    while (!held_.empty() && (keys_under_way_ == 0 || !is_button(held_.front()->type))) {
        GdkEvent* event = held_.front();
        held_.pop_front();
        gtk_main_do_event(event);
        gdk_event_free(event);
    }
    is_releasing_ = false;
}

}  // namespace orvan::desktop
