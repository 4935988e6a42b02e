#pragma once

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <deque>

namespace orvan::desktop {

// The web view hands the page one key after the other, each when the last one is done with, but the
// mouse at once. Whoever types and clicks while the page is busy would find the last letters
// missing: they came after the click. Here the mouse waits for them.
class InputOrder {
  public:
    // To be made before the page is loaded; the view must outlive this.
    explicit InputOrder(WebKitWebView* view);
    ~InputOrder();
    InputOrder(const InputOrder&) = delete;
    InputOrder& operator=(const InputOrder&) = delete;

  private:
    static gboolean on_event(GtkWidget*, GdkEvent* event, InputOrder* order);
    static void on_key_seen(WebKitUserContentManager*, WebKitJavascriptResult*, InputOrder* order);
    static gboolean on_patience_ended(gpointer order);
    void wait_for_keys();
    void release();

    WebKitWebView* view_;
    std::deque<GdkEvent*> held_;
    int keys_under_way_ = 0;
    guint32 last_key_time_ = 0;
    guint16 last_key_ = 0;
    guint patience_ = 0;  // a timer
    bool is_releasing_ = false;
};

}  // namespace orvan::desktop
