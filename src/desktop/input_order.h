#pragma once

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <deque>

namespace orvan::desktop {

// The web view has one queue for keys and another for the mouse, so that a click overtakes the
// letters before it, and letters the click before them, whenever the page is busy. Here everything
// comes in the order in which it was pressed: keys wait until the page is done with the click
// before them, and clicks until it is done with the keys.
//
// A page that still has to open the place for what is typed next calls keysWaitFor with a promise.
class InputOrder {
  public:
    // To be made before the page is loaded; the view must outlive this.
    explicit InputOrder(WebKitWebView* view);
    ~InputOrder();
    InputOrder(const InputOrder&) = delete;
    InputOrder& operator=(const InputOrder&) = delete;

    // Whether this event of the window has to wait for keys; it comes again after them.
    bool holds_back(GdkEvent& event);

  private:
    static gboolean on_event(GtkWidget*, GdkEvent* event, InputOrder* order);
    static void on_event_done(GtkWidget*, GdkEvent* event, InputOrder* order);
    static void on_page_tells(WebKitUserContentManager*, WebKitJavascriptResult* result,
                              InputOrder* order);
    static void on_page_loads(WebKitWebView*, WebKitLoadEvent event, InputOrder* order);
    static void on_menu_closed(WebKitWebView*, InputOrder* order);
    static gboolean on_waiting(gpointer order);
    bool may_pass(const GdkEvent& event) const;
    void note_passed(GdkEvent& event);
    void send_mark();
    void release();
    void forget_answers();

    WebKitWebView* view_;
    std::deque<GdkEvent*> held_;
    int marks_under_way_ = 0;    // in the queue of the keys
    int buttons_under_way_ = 0;  // pressed or released
    int opening_ = 0;            // places for typing
    bool has_unmarked_keys_ = false;
    bool is_marked_next_ = false;
    bool is_releasing_ = false;
    guint waiting_ = 0;  // a timer
    gint64 last_heard_us_ = 0;
};

}  // namespace orvan::desktop
