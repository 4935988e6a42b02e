/*
 * Carries out on a GTK desktop what the program asks of its platform. To become the default for
 * PDFs it looks up its installed entry, or writes one with install_entry, and registers that with
 * GIO. The clipboard is read on the main thread while the calling thread waits on a future.
 * Printer settings are tried with one program after another and last with a web page.
 */
#include "desktop_platform.h"

#include <gio/gdesktopappinfo.h>
#include <gtk/gtk.h>

#include <future>
#include <memory>

#include "base/app_error.h"
#include "base/file.h"
#include "main_thread.h"
#include "object.h"
#include "web_address.h"

namespace orvan::desktop {

namespace fs = std::filesystem;

namespace {

using Answer = std::promise<std::optional<Bytes>>;

// In order of preference: offered goes through these first and through the offered types second.
constexpr const char* formats[] = {"image/png", "image/tiff", "image/jpeg", "image/bmp",
                                   "image/webp"};

GtkClipboard* clipboard() {
    return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
}

void received(GtkClipboard*, GtkSelectionData* contents, gpointer data) {
    // Takes the promise back from the raw pointer, so that it is freed on return.
    const std::unique_ptr<Answer> answer(static_cast<Answer*>(data));
    int size = 0;
    const guchar* bytes = gtk_selection_data_get_data_with_length(contents, &size);
    // The size is negative when the data could not be had. That answers empty bytes, unlike the
    // nullopt for no picture at all.
    answer->set_value(bytes && size >= 0 ? Bytes(bytes, bytes + size) : Bytes());
}

void offered(GtkClipboard*, GdkAtom* targets, int count, gpointer data) {
    std::unique_ptr<Answer> answer(static_cast<Answer*>(data));
    for (const char* format : formats) {
        for (int i = 0; i < count; ++i) {
            if (take_text(gdk_atom_name(targets[i])) != format) continue;
            // The promise moves on to received, which answers later; nothing may touch it here
            // afterwards.
            gtk_clipboard_request_contents(clipboard(), targets[i], received, answer.release());
            return;
        }
    }
    answer->set_value(std::nullopt);
}

constexpr const char* pdf_type = "application/pdf";

Object<GAppInfo> owned(GDesktopAppInfo* entry) {
    // A missing entry stays null, which callers test for.
    return Object<GAppInfo>(entry != nullptr ? G_APP_INFO(entry) : nullptr);
}

Object<GAppInfo> installed_entry(const std::string& id) {
    return owned(g_desktop_app_info_new(id.c_str()));
}

// For a new entry, which the list of the installed ones may only learn of a moment later.
Object<GAppInfo> entry_in(const fs::path& file) {
    return owned(g_desktop_app_info_new_from_filename(file.c_str()));
}

// A path as the Exec line of an entry wants it: quoted, "%" doubled.
std::string exec_argument(const std::string& path) {
    std::string quoted = "\"";
    for (const char c : path) {
        // The line is unescaped twice, first as any value and then as an argument.
        if (c == '"' || c == '`' || c == '$') quoted += "\\\\";
        // Three more and the character itself make four backslashes, which the two passes halve to
        // two and then to one.
        if (c == '\\') quoted += "\\\\\\";
        // A single "%" would begin a field code: "50%" has to stand as "50%%".
        if (c == '%') quoted += '%';
        quoted += c;
    }
    return quoted + '"';
}

}  // namespace

fs::path app_data_folder(const std::string& identifier) {
    const fs::path folder = fs::path(g_get_user_data_dir()) / identifier;
    fs::create_directories(folder);
    return folder;
}

bool DesktopPlatform::is_default_pdf_application() {
    // Null when no application is set for PDFs, which then answers false.
    const Object<GAppInfo> current(g_app_info_get_default_for_type(pdf_type, FALSE));
    const char* id = current ? g_app_info_get_id(current.get()) : nullptr;
    return id != nullptr && g_ascii_strcasecmp(id, (identifier_ + ".desktop").c_str()) == 0;
}

int DesktopPlatform::set_default_pdf_application() {
    const std::string id = identifier_ + ".desktop";
    Object<GAppInfo> entry = installed_entry(id);
    if (!entry) {
        try {
            entry = entry_in(install_entry());
        } catch (const FileError& error) {
            return error.error_number();
        }
    }
    // The file was written, yet GIO could not make an entry of it.
    if (!entry) return ENOENT;
    GError* error = nullptr;
    if (g_app_info_set_as_default_for_type(entry.get(), pdf_type, &error)) return 0;
    // 0 means success to the caller, but GIO's general failure has the code 0 too, so EIO takes
    // its place.
    const int status = error->code != 0 ? error->code : EIO;
    g_error_free(error);
    return status;
}

// The system knows only applications that have an entry; a program that was built and not
// installed makes its own.
fs::path DesktopPlatform::install_entry() const {
    std::error_code error;
    // The link names the running program itself, whatever path or name it was started by.
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (error) throw FileError(error.value());
    const fs::path data = g_get_user_data_dir();
    const fs::path icons = data / "icons/hicolor/128x128/apps";
    const fs::path entries = data / "applications";
    for (const fs::path& folder : {icons, entries}) {
        fs::create_directories(folder, error);
        if (error) throw FileError(error.value());
    }
    // The picture is in place before the entry that makes the program known.
    write_file(icons / (identifier_ + ".png"), entry_.icon);

    constexpr std::string_view place = "@program@";
    std::string text(entry_.text);
    // The entry's text must contain the placeholder: without it find gives npos, and replace
    // throws std::out_of_range.
    text.replace(text.find(place), place.size(), exec_argument(program));
    const fs::path file = entries / (identifier_ + ".desktop");
    write_file(file, as_bytes(text));
    return file;
}

void DesktopPlatform::open_printer_settings() {
    const char* const commands[][3] = {{"gnome-control-center", "printers", nullptr},
                                       {"system-config-printer", nullptr, nullptr}};
    for (const auto& command : commands) {
        // True as soon as the program has started; false, as when it is not installed, leads on to
        // the next.
        if (g_spawn_async(nullptr, const_cast<char**>(command), nullptr, G_SPAWN_SEARCH_PATH,
                          nullptr, nullptr, nullptr, nullptr)) {
            return;
        }
    }
    // The print service's own page.
    const std::string reason = open_web_address("http://localhost:631/printers");
    // An empty reason means that the page was opened.
    if (!reason.empty()) throw AppError("Could not open printer settings: " + reason);
}

std::optional<Bytes> DesktopPlatform::clipboard_picture() {
    auto answer = std::make_unique<Answer>();
    // Taken before the promise moves into the task, after which answer is empty.
    auto result = answer->get_future();
    // GTK's waiting calls would let the window work on in the middle of another task.
    post_to_main_thread([shared = std::shared_ptr<Answer>(std::move(answer))]() mutable {
        // The callbacks get a promise of their own on the heap, since the task may be gone before
        // the clipboard's owner replies.
        gtk_clipboard_request_targets(clipboard(), offered, new Answer(std::move(*shared)));
    });
    try {
        // Blocks until a callback answers. On the main thread it would wait for itself, as the
        // callbacks run there.
        return result.get();
    } catch (const std::future_error&) {  // the program ends
        throw AppError("Could not access the clipboard.");
    }
}

}  // namespace orvan::desktop
