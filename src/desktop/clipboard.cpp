/*
 * Fetches a copied picture for a worker thread by asking on the main thread. The request goes from
 * read_clipboard_picture to offered, which picks a format, and on to received, which takes the
 * bytes. A promise travels along as the callbacks' data, and the worker waits on its future.
 */
#include "clipboard.h"

#include <gtk/gtk.h>

#include <future>
#include <memory>

#include "base/app_error.h"
#include "main_thread.h"
#include "object.h"

namespace orvan::desktop {

namespace {

using Answer = std::promise<std::optional<Bytes>>;

constexpr const char* formats[] = {"image/png", "image/tiff", "image/jpeg", "image/bmp",
                                   "image/webp"};

GtkClipboard* clipboard() {
    return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
}

void received(GtkClipboard*, GtkSelectionData* contents, gpointer data) {
    const std::unique_ptr<Answer> answer(static_cast<Answer*>(data));
    int size = 0;
    const guchar* bytes = gtk_selection_data_get_data_with_length(contents, &size);
    answer->set_value(bytes && size >= 0 ? Bytes(bytes, bytes + size) : Bytes());
}

void offered(GtkClipboard*, GdkAtom* targets, int count, gpointer data) {
    std::unique_ptr<Answer> answer(static_cast<Answer*>(data));
    // The order of formats decides, not that of the program: with JPEG offered before PNG, PNG is
    // still taken.
    for (const char* format : formats) {
        for (int i = 0; i < count; ++i) {
            if (take_text(gdk_atom_name(targets[i])) != format) continue;
            // From here received owns the promise; releasing it keeps this function from deleting
            // it on return.
            gtk_clipboard_request_contents(clipboard(), targets[i], received, answer.release());
            return;
        }
    }
    answer->set_value(std::nullopt);
}

}  // namespace

std::optional<Bytes> read_clipboard_picture() {
    auto answer = std::make_unique<Answer>();
    auto result = answer->get_future();
    // GTK's waiting calls would let the window work on in the middle of another task.
    post_to_main_thread([shared = std::shared_ptr<Answer>(std::move(answer))]() mutable {
        // A promise can only be moved, hence the shared pointer in the task. If the task is
        // dropped unrun, the promise goes with it and the wait below ends in a future_error.
        gtk_clipboard_request_targets(clipboard(), offered, new Answer(std::move(*shared)));
    });
    try {
        return result.get();
    } catch (const std::future_error&) {  // the program ends
        throw AppError("Could not access the clipboard.");
    }
}

}  // namespace orvan::desktop
