/*
 * Prints open documents by way of a temporary copy and serves the steps around printing.
 * make_print_copy writes the document with its annotations to a file of its own, opens that and
 * enters it in state.print_docs; release_print_copy takes all of this back. print_document does
 * both in one call, whereas prepare_print_document leaves the copy open until
 * cleanup_print_document is called with its id. The remaining commands deal with printers and
 * their settings and with PDFs captured for printing.
 */
#include <unistd.h>

#include <cerrno>

#include "annotate/annotated_copy.h"
#include "base/app_error.h"
#include "base/system_text.h"
#include "base/uuid.h"
#include "command.h"
#include "create/temp_files.h"
#include "documents.h"
#include "pdf/handlers/saving.h"
#include "print/captured_pdf.h"
#include "print/print_job.h"
#include "print/printers.h"
#include "print/settled_looks.h"

namespace orvan::commands {

namespace {

using Annotations = std::vector<annotate::AnnotationInput>;

// The print service drops such a job in silence.
void require_printable(AppState& state, const std::string& document_id) {
    const bool is_allowed = state.engine.request(
        pdf::RequestKind::ReadDocument, document_id,
        [](pdf::EngineDocument& document) { return document.permissions().print; });
    if (!is_allowed) throw AppError("The owner password is needed to print this PDF.");
}

// What the window shows, whoever reads it: fields have their looks, layers their state.
SharedBytes contents_to_print(AppState& state, const std::string& document_id,
                              const Annotations& annotations) {
    return print::with_settled_looks(
        annotate::printable_copy(state.engine, document_id, annotations));
}

// A second open document with the annotations in it, whose file is gone with it.
OpenedDocument make_print_copy(AppState& state, const std::string& document_id,
                               const Annotations& annotations) {
    // Both checks stand before the file is written, so a refusal leaves nothing behind in the
    // temporary folder.
    pdf::engine_check_redaction_marks(state.engine, document_id);
    require_printable(state, document_id);
    // The random part keeps two copies of the same document apart when both exist at once.
    const std::filesystem::path path =
        create::temp_folder() / ("orvanpdf-print-" + random_uuid() + ".pdf");
    create::write_private_file(path, *contents_to_print(state, document_id, annotations));
    OpenedDocument copy;
    // Declared outside the try block because it must outlive it: on success it moves into
    // print_docs and stays there as long as the copy does.
    std::unique_ptr<InUse> in_use;
    try {
        // Until the copy is entered in print_docs, no release can find the file, so a failure here
        // or while opening has to delete it on the spot.
        in_use = std::make_unique<InUse>(path);
        copy = open_document(state, path.string(), random_uuid(), std::nullopt);
    } catch (...) {
        ::unlink(path.c_str());
        throw;
    }
    state.print_docs.with([&](auto& copies) { copies.emplace(copy.id, std::move(in_use)); });
    return copy;
}

void release_print_copy(AppState& state, const std::string& copy_id) {
    // Erasing also answers whether the id belongs to a print copy. An ordinary document is
    // therefore neither closed nor deleted through this function, and a second release of the same
    // copy ends in DocumentNotFound.
    const bool is_copy =
        state.print_docs.with([&](auto& copies) { return copies.erase(copy_id) > 0; });
    if (!is_copy) throw AppError(AppError::DocumentNotFound);
    // Looked up before closing, because the path is found through the id of the open document.
    const std::string path = document_path(state, copy_id);
    close_document(state, copy_id);
    // A file that is already gone (ENOENT) is what was wanted, so it does not count as a failure.
    if (::unlink(path.c_str()) != 0 && errno != ENOENT) {
        throw AppError("File error: " + system_text(errno));
    }
}

void print_copy(AppState& state, const print::PrintRequest& request, const std::string& copy_id) {
    const std::string path = document_path(state, copy_id);
    // All sheets are checked before the job is sent, so one bad sheet means that nothing is
    // printed.
    for (const print::Sheet& sheet : request.sheets)
        print::check_sheet(sheet);
    print::send_to_printer(print::lp_arguments(request, path));
}

}  // namespace

// Programs that drive the commands may give drawings along with what is to be printed, here and in
// print_document. The window never does: it has them in the document already.
Answer prepare_print_document(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto annotations =
        arguments.optional_list("annotations", annotate::read_annotation_input);
    return written_answer(write_opened_document, make_print_copy(state, document_id, annotations));
}

Answer cleanup_print_document(AppState& state, const Arguments& arguments) {
    release_print_copy(state, arguments.text("documentId"));
    return null_answer();
}

Answer list_printers(AppState&, const Arguments&) {
    return written_answer(print::write_printers, print::list_printers());
}

Answer printer_paper(AppState&, const Arguments& arguments) {
    return value_answer(print::usual_paper(arguments.text("printerName")));
}

Answer open_printer_properties(AppState& state, const Arguments& arguments) {
    arguments.text("printerName");  // the settings are those of all printers
    state.platform.open_printer_settings();
    return null_answer();
}

Answer print_document(AppState& state, const Arguments& arguments) {
    const auto request = arguments.read("request", print::read_print_request);
    // Comes before the copy is made, so that a request that is refused here costs no file and no
    // second document.
    print::check_printer_and_sheets(request);
    const std::string copy_id = make_print_copy(state, request.document_id, request.annotations).id;
    try {
        print_copy(state, request, copy_id);
    } catch (...) {
        // The inner handler swallows an AppError from the release, so that the `throw` below
        // passes on the error that stopped the printing.
        try {
            release_print_copy(state, copy_id);
        } catch (const AppError&) {
            // Why nothing was printed says more.
        }
        throw;
    }
    // Here no earlier error takes precedence, so a failed release is reported to the caller.
    release_print_copy(state, copy_id);
    return null_answer();
}

Answer validate_captured_pdf(AppState&, const Arguments& arguments) {
    print::validate_captured_pdf(arguments.path("path"));
    return null_answer();
}

Answer finalize_print_capture(AppState&, const Arguments& arguments) {
    const std::string captured = arguments.path("temp");
    print::finalize_print_capture(captured, arguments.path("target"));
    return null_answer();
}

Answer discard_print_capture(AppState&, const Arguments& arguments) {
    print::discard_print_capture(arguments.path("temp"));
    return null_answer();
}

}  // namespace orvan::commands
