/*
 * Shows file choosers and messages without blocking, and opens or reveals files through the
 * desktop. Each dialog carries a heap object with the caller's answer function, which its response
 * handler takes over and frees. A save question can go round: on_files_chosen completes the name,
 * asks about replacing a file that exists, and on refusal calls ask_for_files again. Functions
 * that open or reveal something answer an empty text for success, else the reason.
 */
#include "dialogs.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <filesystem>

#include "language.h"
#include "object.h"
#include "web_address.h"

namespace orvan::desktop {

namespace {

void add_filter(GtkFileChooser* chooser, const FileFilter& filter) {
    GtkFileFilter* pattern = gtk_file_filter_new();
    gtk_file_filter_set_name(pattern, filter.name.c_str());
    for (const std::string& extension : filter.extensions) {
        // The toolkit's patterns know no case: "*.[pP][dD][fF]".
        std::string any_case = "*.";
        for (const char c : extension) {
            // A letter becomes a pair, "p" giving "[pP]"; a digit just stands twice, "7" giving
            // "[77]".
            any_case += {'[', g_ascii_tolower(c), g_ascii_toupper(c), ']'};
        }
        // "*" must go in bare, because in brackets it would match only a star.
        gtk_file_filter_add_pattern(pattern, extension == "*" ? "*" : any_case.c_str());
        // Many come from the web or a scanner without the ending; the system knows them all the
        // same.
        if (extension == "pdf") gtk_file_filter_add_mime_type(pattern, "application/pdf");
    }
    for (const std::string& type : filter.media_types)
        gtk_file_filter_add_mime_type(pattern, type.c_str());
    // The chooser takes over the new filter, so it is not released here.
    gtk_file_chooser_add_filter(chooser, pattern);
}

// Where files were chosen last.
std::string& last_folder() {
    // One folder for all dialogs, kept as long as the program runs and empty until something has
    // been chosen.
    static std::string folder;
    return folder;
}

void set_default_path(GtkFileChooser* chooser, const FileQuestion& question) {
    const std::filesystem::path path = question.default_path;
    // A bare name such as "a.pdf", or no path at all, says nothing of a folder, so the last one
    // used serves, or the home folder at first.
    if (!path.has_parent_path()) {
        const std::string& folder = last_folder();
        gtk_file_chooser_set_current_folder(chooser,
                                            folder.empty() ? g_get_home_dir() : folder.c_str());
    }
    if (path.empty()) return;
    // For opening, or for choosing a folder, the default path is itself the folder to show.
    if (question.kind != FileQuestion::Kind::Save) {
        gtk_file_chooser_set_current_folder(chooser, path.c_str());
        return;
    }
    if (path.has_parent_path()) {
        gtk_file_chooser_set_current_folder(chooser, path.parent_path().c_str());
    }
    // To save "/srv/a.pdf" the dialog starts in "/srv" with "a.pdf" in its name field.
    gtk_file_chooser_set_current_name(chooser, path.filename().c_str());
}

std::vector<std::string> chosen_paths(GtkFileChooser* chooser) {
    std::vector<std::string> paths;
    GSList* names = gtk_file_chooser_get_filenames(chooser);
    for (GSList* name = names; name != nullptr; name = name->next) {
        paths.push_back(take_text(static_cast<char*>(name->data)));
    }
    // Frees the list's cells only; the names in them have gone to take_text.
    g_slist_free(names);
    // Left alone when nothing was chosen, so giving up does not forget the folder.
    if (!paths.empty()) last_folder() = std::filesystem::path(paths.front()).parent_path();
    return paths;
}

// A save dialog that is open, or the one to come after it.
struct OpenQuestion {
    // A reference, not a copy: the window must outlive the dialog and any that follows it.
    const MainWindow& window;
    FileQuestion question;
    std::function<void(std::vector<std::string>)> answer;
};

// The path as it will be written: a name without one of the filters' endings gets the first. What
// stands behind a dot may be a date or a number: "Contract v1.2".
std::string completed_path(const FileQuestion& question, const std::string& path) {
    // Without filters there is no ending to add.
    if (question.filters.empty()) return path;
    std::string ending = std::filesystem::path(path).extension();
    // "Report.PDF" gives ".pdf" and is kept as it is. The filters' endings are not changed, so
    // they must be in lower case to match.
    std::ranges::transform(ending, ending.begin(), g_ascii_tolower);
    for (const FileFilter& filter : question.filters) {
        for (const std::string& extension : filter.extensions) {
            if (extension == "*" || ending == "." + extension) return path;
        }
    }
    // "Contract v1.2" ends in ".2", which matches no filter, and becomes "Contract v1.2.pdf". The
    // first filter must have at least one extension.
    return path + "." + question.filters.front().extensions.front();
}

void on_files_chosen(GtkNativeDialog* dialog, int response, OpenQuestion* open) {
    // Frees the question on every way out, so whatever is needed later has to be copied.
    const std::unique_ptr<OpenQuestion> owned(open);
    std::vector<std::string> paths;
    if (response == GTK_RESPONSE_ACCEPT) paths = chosen_paths(GTK_FILE_CHOOSER(dialog));
    // Only after the paths have been read from it. The native dialog belongs to its creator, and
    // this ends it.
    g_object_unref(dialog);
    // Giving up is answered as well, with an empty list, so the caller hears back in either case.
    if (open->question.kind != FileQuestion::Kind::Save || paths.empty()) {
        return open->answer(std::move(paths));
    }
    const std::string path = completed_path(open->question, paths.front());
    if (!std::filesystem::exists(path)) return open->answer({path});
    const std::string name = std::filesystem::path(path).filename();
    show_message(
        open->window,
        {.title = name,
         .text = in_language("“", "„") + name +
                 in_language("” exists already. Replace it?", "“ već postoji. Zameniti datoteku?"),
         .agree = in_language("Replace", "Zameni"),
         .refuse = in_language("Cancel", "Odustani")},
        [path, again = *open](bool agreed) mutable {
            if (agreed) return again.answer({path});
            // On refusal the save dialog comes back with the completed name in it, ready to be
            // changed.
            again.question.default_path = path;
            ask_for_files(again.window, again.question, std::move(again.answer));
        });
}

std::string open_folder(const std::string& path) {
    return open_file(std::filesystem::path(path).parent_path());
}

struct Reveal {
    std::string path;
    std::function<void(std::string)> answer;
};

// File managers that can point at a file know the call; for the others the folder has to do.
void on_file_shown(GObject* bus, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<Reveal> reveal(static_cast<Reveal*>(data));
    GVariant* done = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr);
    // Null when the call failed, for instance because no file manager offers this interface.
    if (done == nullptr) return reveal->answer(open_folder(reveal->path));
    g_variant_unref(done);
    reveal->answer({});
}

using MessageAnswer = std::function<void(bool)>;

void on_message_answered(GtkDialog* dialog, int response, MessageAnswer* answer) {
    // Gone before the answer runs, since that may open the next dialog.
    gtk_widget_destroy(GTK_WIDGET(dialog));
    // Any other response, such as closing the window, counts as no.
    const std::unique_ptr<MessageAnswer> owned(answer);
    (*owned)(response == GTK_RESPONSE_OK);
}

}  // namespace

void ask_for_files(const MainWindow& window, const FileQuestion& question,
                   std::function<void(std::vector<std::string>)> answer) {
    complete_toolkit_texts();
    using Kind = FileQuestion::Kind;
    struct Form {
        GtkFileChooserAction action;
        const char* title;
        const char* accept;
    };
    // The underscore in a label marks the letter that works as its keyboard shortcut.
    const Form form = question.kind == Kind::Save
                          ? Form{GTK_FILE_CHOOSER_ACTION_SAVE, in_language("Save", "Čuvanje"),
                                 in_language("_Save", "_Sačuvaj")}
                      : question.kind == Kind::Folder
                          ? Form{GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER,
                                 in_language("Choose a folder", "Izbor fascikle"),
                                 in_language("_Choose", "_Izaberi")}
                          : Form{GTK_FILE_CHOOSER_ACTION_OPEN, in_language("Open", "Otvaranje"),
                                 in_language("_Open", "_Otvori")};
    // The caller's title, if there is one, goes before the general one.
    const char* title = question.title.empty() ? form.title : question.title.c_str();
    GtkFileChooserNative* dialog = gtk_file_chooser_native_new(
        title, window.handle(), form.action, form.accept, in_language("_Cancel", "_Odustani"));
    GtkFileChooser* chooser = GTK_FILE_CHOOSER(dialog);
    gtk_file_chooser_set_select_multiple(chooser, question.multiple);
    // The question about replacing a file follows the answer: only then is the full name known.
    gtk_file_chooser_set_do_overwrite_confirmation(chooser, FALSE);
    set_default_path(chooser, question);
    for (const FileFilter& filter : question.filters)
        add_filter(chooser, filter);
    gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(dialog), TRUE);
    // Handed to on_files_chosen, which frees it. The function returns while the dialog is still
    // open, so question and answer are kept here.
    auto* open = new OpenQuestion{window, question, std::move(answer)};
    g_signal_connect(dialog, "response", G_CALLBACK(on_files_chosen), open);
    gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
}

void show_message(const MainWindow& window, const Message& message, MessageAnswer answer) {
    // No text for refusing means a plain notice with one button.
    const bool is_question = !message.refuse.empty();
    // The text goes in through "%s", because a file name in it may contain "%" and must not be
    // read as a format.
    GtkWidget* dialog = gtk_message_dialog_new(
        window.handle(), GTK_DIALOG_MODAL, is_question ? GTK_MESSAGE_QUESTION : GTK_MESSAGE_INFO,
        GTK_BUTTONS_NONE, "%s", message.text.c_str());
    if (is_question) {
        gtk_dialog_add_button(GTK_DIALOG(dialog), message.refuse.c_str(), GTK_RESPONSE_CANCEL);
    }
    gtk_dialog_add_button(GTK_DIALOG(dialog), message.agree.c_str(), GTK_RESPONSE_OK);
    // A second press of the Enter that has led to a question must not agree to it.
    gtk_dialog_set_default_response(GTK_DIALOG(dialog),
                                    is_question ? GTK_RESPONSE_CANCEL : GTK_RESPONSE_OK);
    gtk_window_set_title(GTK_WINDOW(dialog), message.title.c_str());
    g_signal_connect(dialog, "response", G_CALLBACK(on_message_answered),
                     new MessageAnswer(std::move(answer)));
    gtk_widget_show_all(dialog);
}

std::string open_file(const std::string& path) {
    // Null for a relative path, which has no file address.
    const OwnedText address(g_filename_to_uri(path.c_str(), nullptr, nullptr));
    return address ? open_web_address(address.get()) : "The file has no full path.";
}

void reveal_file(const std::string& path, std::function<void(std::string)> answer) {
    const OwnedText address(g_filename_to_uri(path.c_str(), nullptr, nullptr));
    if (!address) return answer("The file has no full path.");
    const Object<GDBusConnection> bus(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
    // Without a session bus no file manager can be asked, so the folder is opened at once.
    if (!bus) return answer(open_folder(path));
    const char* const files[] = {address.get(), nullptr};
    // Does not wait. The path and the answer travel in a Reveal that on_file_shown frees, and the
    // path is still needed there if the call fails.
    g_dbus_connection_call(
        bus.get(), "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
        "org.freedesktop.FileManager1", "ShowItems", g_variant_new("(^ass)", files, ""), nullptr,
        G_DBUS_CALL_FLAGS_NONE, -1, nullptr, on_file_shown, new Reveal{path, std::move(answer)});
}

}  // namespace orvan::desktop
