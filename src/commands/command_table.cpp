/*
 * Maps the name of a command to the function that runs it. The entries form one constant array
 * built at compile time, and find_command searches it and hands out a pointer to the entry, so its
 * caller gets the handler and the other values of the entry together. Nothing here changes while
 * the program runs, so lookups need no lock and no set-up call has to come first. find_command
 * knows a handler only through its entry: the declaration must be visible through one of the
 * headers above, and the entry has to be added by hand.
 */
#include <algorithm>
#include <array>

#include "annotations.h"
#include "app.h"
#include "assemble.h"
#include "certificates.h"
#include "command.h"
#include "comments.h"
#include "create.h"
#include "forms.h"
#include "forms_author.h"
#include "lifecycle.h"
#include "ocr.h"
#include "office.h"
#include "outline.h"
#include "pages.h"
#include "print.h"
#include "protect.h"
#include "redact.h"
#include "render.h"
#include "scanner.h"
#include "signatures.h"
#include "stamps.h"
#include "text.h"

namespace orvan::commands {

namespace {

// The text is the name that find_command compares, the second value the function to run. The
// compiler checks only the second: a misspelled function does not build, while a misspelled text
// builds and leaves the command unfound. Renaming a function therefore need not change the name
// that callers use. Where the third value is left out, as for open_pdf, the field keeps its
// default; cancel_open sets it to true. std::to_array counts the entries, so no length has to be
// kept up to date. Names must be unique, since a second entry with the same text would never be
// found.
constexpr auto commands = std::to_array<Command>({
    // app
    {"take_launch_files", take_launch_files, true},
    {"pdf_default_status", pdf_default_status, true},
    {"set_default_pdf_handler", set_default_pdf_handler, true},
    // lifecycle
    {"open_pdf", open_pdf},
    {"cancel_open", cancel_open, true},
    {"close_pdf", close_pdf, true},
    {"save_document", save_document},
    {"set_pdf_info", set_pdf_info},
    {"document_properties", document_properties},
    {"is_document_dirty", is_document_dirty},
    {"snapshot_document", snapshot_document},
    {"restore_document_from_bytes", restore_document_from_bytes},
    {"file_sizes", file_sizes, true},
    // render
    {"render_page", render_page},
    {"export_document_text", export_document_text},
    {"export_pages_to_image", export_pages_to_image},
    // pages
    {"rotate_pages", rotate_pages},
    {"delete_pages", delete_pages},
    {"insert_pages_from_bytes", insert_pages_from_bytes},
    {"move_pages", move_pages},
    {"insert_blank_page", insert_blank_page},
    {"insert_pages_from_file", insert_pages_from_file},
    {"duplicate_pages", duplicate_pages},
    {"replace_pages", replace_pages},
    {"crop_pages", crop_pages},
    {"restore_crops", restore_crops},
    {"extract_pages", extract_pages},
    {"split_document", split_document},
    // text
    {"extract_text_layout", extract_text_layout},
    {"apply_text_edit", apply_text_edit},
    {"find_text", find_text},
    {"replace_match", replace_match},
    {"replace_all", replace_all},
    // forms
    {"list_form_fields", list_form_fields},
    {"set_form_field_value", set_form_field_value},
    {"commit_and_recompute", commit_and_recompute},
    {"set_form_scripts_enabled", set_form_scripts_enabled},
    {"reset_form_fields", reset_form_fields},
    // forms_author
    {"create_form_field", create_form_field},
    {"update_form_field", update_form_field},
    {"move_form_field", move_form_field},
    {"batch_move_form_fields", batch_move_form_fields},
    {"set_form_tab_order", set_form_tab_order},
    {"delete_form_field", delete_form_field},
    {"duplicate_form_field", duplicate_form_field},
    // stamps
    {"apply_watermark", apply_watermark},
    {"apply_header_footer", apply_header_footer},
    {"list_header_footers", list_header_footers},
    {"remove_header_footer", remove_header_footer},
    {"update_header_footer", update_header_footer},
    {"delete_header_footer", delete_header_footer},
    {"apply_redactions", apply_redactions},
    // redact
    {"add_redact_mark", add_redact_mark},
    {"add_redact_page_marks", add_redact_page_marks},
    {"add_redact_marks", add_redact_marks},
    {"redact_search", redact_search},
    {"redact_word_at", redact_word_at},
    {"list_redact_patterns", list_redact_patterns},
    {"list_redact_marks", list_redact_marks},
    {"delete_redact_mark", delete_redact_mark},
    {"clear_redact_marks", clear_redact_marks},
    {"find_hidden_data", find_hidden_data},
    {"remove_hidden", remove_hidden},
    {"sanitize_document", sanitize_document},
    // outline
    {"list_bookmarks", list_bookmarks},
    {"set_bookmarks", set_bookmarks},
    {"list_links", list_links},
    {"list_links_pages", list_links_pages},
    {"add_link", add_link},
    {"remove_link", remove_link},
    // comments
    {"list_comments", list_comments},
    {"mutate_comments", mutate_comments},
    // annotations
    {"apply_annotations", apply_annotations},
    // assemble
    {"combine_add_source", combine_add_source},
    {"combine_list_folder", combine_list_folder},
    {"combine_documents", combine_documents},
    {"compress_document", compress_document},
    // protect
    {"protect_document", protect_document},
    {"unlock_document", unlock_document},
    // create
    {"create_blank_pdf", create_blank_pdf},
    {"create_pdf_from_image", create_pdf_from_image},
    {"clipboard_image_preview", clipboard_image_preview},
    {"clipboard_image_to_pdf", clipboard_image_to_pdf},
    {"discard_temp_pdf", discard_temp_pdf, true},
    {"capture_screenshot", capture_screenshot},
    {"list_capture_windows", list_capture_windows, true},
    {"capture_web_page", capture_web_page},
    {"cancel_web_capture", cancel_web_capture, true},
    {"scanner_start_browser", scanner_start_browser, true},
    {"scanner_stop_browser", scanner_stop_browser, true},
    {"scanner_open", scanner_open},
    {"scanner_select_unit", scanner_select_unit},
    {"scanner_scan", scanner_scan},
    {"scanner_cancel", scanner_cancel, true},
    {"scanner_close", scanner_close, true},
    {"scanner_scan_windows", scanner_scan_windows},
    {"create_pdf_from_scan", create_pdf_from_scan},
    // certificates
    {"load_certificate", load_certificate},
    {"unload_certificate", unload_certificate, true},
    {"list_card_certificates", list_card_certificates},
    {"card_scan_report", card_scan_report},
    {"load_card_certificate", load_card_certificate},
    {"list_system_certificates", list_system_certificates},
    {"check_system_certificate_availability", check_system_certificate_availability},
    {"load_system_certificate", load_system_certificate},
    // signatures
    {"preflight_certificate_signing", preflight_certificate_signing},
    {"refresh_serbian_trust_list", refresh_serbian_trust_list},
    {"load_signature_summaries", load_signature_summaries},
    {"sign_pdf", sign_pdf},
    {"validate_signatures", validate_signatures},
    {"validate_signature", validate_signature},
    {"list_signature_widgets", list_signature_widgets},
    // ocr
    {"run_ocr", run_ocr},
    {"run_ocr_batch", run_ocr_batch},
    {"cancel_ocr", cancel_ocr, true},
    {"list_ocr_languages", list_ocr_languages},
    {"import_ocr_language", import_ocr_language},
    {"ocr_engine_available", ocr_engine_available},
    {"apply_ocr_corrections", apply_ocr_corrections},
    {"ocr_page_class", ocr_page_class},
    // office
    {"office_engine_status", office_engine_status},
    {"office_engine_manifest", office_engine_manifest},
    {"office_engine_install", office_engine_install},
    {"office_engine_remove", office_engine_remove},
    {"office_engine_cancel_install", office_engine_cancel_install, true},
    {"convert_office_to_pdf", convert_office_to_pdf},
    {"office_convert_cancel", office_convert_cancel, true},
    // print
    {"prepare_print_document", prepare_print_document},
    {"cleanup_print_document", cleanup_print_document, true},
    {"list_printers", list_printers},
    {"open_printer_properties", open_printer_properties, true},
    {"print_document", print_document},
    {"take_launch_print_capture", take_launch_print_capture, true},
    {"validate_captured_pdf", validate_captured_pdf},
    {"finalize_print_capture", finalize_print_capture},
    {"discard_print_capture", discard_print_capture, true},
});

}  // namespace

// Returns the entry whose name equals the text given, or null when there is none, so a caller has
// to test the pointer before using it. The comparison is exact: "open_pdf" is found, "Open_pdf" is
// not. The pointer leads into the constant array above, so it stays valid as long as the program
// runs, and the caller must not free it. The text itself is not kept and may be gone after the
// call.
const Command* find_command(std::string_view name) {
    // Goes through the table from the front and stops at the first match, so with unique names the
    // order of entries matters only for speed, and an unknown name costs a full pass. The
    // projection &Command::name makes find compare names instead of whole entries. Taking the
    // result as a pointer relies on the library using plain pointers as iterators of std::array.
    // Here commands means the array, which hides the namespace of the same name.
    const auto* command = std::ranges::find(commands, name, &Command::name);
    // end() points behind the last entry and must not be read, so it is turned into null here.
    return command == commands.end() ? nullptr : command;
}

}  // namespace orvan::commands
