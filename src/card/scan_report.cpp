/*
 * Builds an indented plain-text report on one PKCS#11 driver: its path and library, the number of
 * readers, then each slot with its token and the certificates on it. card_scan_report holds a
 * single Conversation from the first question to the end, so other card work in the process waits
 * meanwhile. The add_ functions go down from slot to token to certificate and write into the same
 * Report, so what was written before a refused call stays, and the failure becomes a line after
 * it.
 */
#include "scan_report.h"

#include <algorithm>

#include "base/app_error.h"
#include "cert/certificate_info.h"
#include "token_certificates.h"

namespace orvan::card {

namespace {

// Collects the text in one language, chosen once for the whole report. Each depth indents by two
// spaces: line(2, "PIN", "locked") appends "    PIN: locked" and a line break.
class Report {
  public:
    explicit Report(bool in_serbian) : in_serbian_(in_serbian) {}

    // Hands back one of the two pointers without a copy, so both arguments have to outlive the use
    // of the result; literals do.
    const char* words(const char* english, const char* serbian) const {
        return in_serbian_ ? serbian : english;
    }
    void line(int depth, const std::string& label, const std::string& value) {
        text_ +=
            std::string(static_cast<std::size_t>(depth) * 2, ' ') + label + ": " + value + "\n";
    }
    void failure(int depth, const std::exception& error) {
        line(depth, words("Failed", "Nije uspelo"), error.what());
    }
    // Moves the text out, so this has to be the last call on a report.
    std::string take() { return std::move(text_); }

  private:
    bool in_serbian_;
    std::string text_;
};

void add_certificate(Report& report, const TokenCertificate& found) {
    const cert::CertificateInfo info = cert::describe_certificate(found.certificate);
    report.line(2,
                found.is_authority ? report.words("Authority", "Izdavalac")
                                   : report.words("Certificate", "Sertifikat"),
                info.subject);
    report.line(3, "CKA_ID", hex_lower(found.id));
    report.line(3, report.words("Valid", "Važi"), info.valid_from + " - " + info.valid_to);
    report.line(3, report.words("Key", "Ključ"), info.public_key_algorithm);
}

void add_token(Report& report, const Conversation& conversation, CK_SLOT_ID slot) {
    const CK_TOKEN_INFO token = conversation.token_info(slot);
    report.line(1, report.words("Card", "Kartica"),
                padded_text(token.label) + ", " + padded_text(token.manufacturerID) + ", " +
                    padded_text(token.model));
    // Leaving here means that no mechanisms are asked for and no session is opened for such a
    // token.
    if (!is_card(token)) {
        report.line(2, report.words("Passed over", "Preskočeno"),
                    report.words("it holds no keys of people", "na njoj nema ličnih ključeva"));
        return;
    }
    // Several of these flags can be set at once, so they are tested from the gravest to the
    // mildest: with both CKF_USER_PIN_FINAL_TRY and CKF_USER_PIN_COUNT_LOW set, the line says
    // "last try".
    report.line(2, "PIN",
                token.flags & CKF_USER_PIN_LOCKED ? report.words("locked", "zaključan")
                : token.flags & CKF_USER_PIN_FINAL_TRY
                    ? report.words("last try", "poslednji pokušaj")
                : token.flags & CKF_USER_PIN_COUNT_LOW
                    ? report.words("was wrong lately", "nedavno je bio pogrešan")
                    : report.words("in order", "u redu"));
    const std::vector<CK_MECHANISM_TYPE> mechanisms = conversation.mechanisms(slot);
    const auto can = [&](CK_MECHANISM_TYPE mechanism) {
        return std::ranges::find(mechanisms, mechanism) != mechanisms.end()
                   ? report.words("yes", "da")
                   : report.words("no", "ne");
    };
    report.line(2, "CKM_RSA_PKCS", can(CKM_RSA_PKCS));
    report.line(2, "CKM_ECDSA", can(CKM_ECDSA));
    // This opens a session and may throw Pkcs11Error. It passes through add_slot to the loop in
    // card_scan_report, and the lines above about the card stay in the report.
    const std::vector<TokenCertificate> certificates = read_certificates(conversation, slot);
    report.line(2, report.words("Certificates", "Sertifikata"),
                std::to_string(certificates.size()));
    for (const TokenCertificate& found : certificates)
        add_certificate(report, found);
}

void add_slot(Report& report, const Conversation& conversation, CK_SLOT_ID slot) {
    const CK_SLOT_INFO info = conversation.slot_info(slot);
    // The inner parentheses make a std::string of the blank and the number first; two plain
    // character pointers could not be added.
    report.line(0, report.words("Reader", "Čitač") + (" " + std::to_string(slot)),
                padded_text(info.slotDescription));
    if (info.flags & CKF_TOKEN_PRESENT) {
        add_token(report, conversation, slot);
    } else {
        report.line(1, report.words("Card", "Kartica"), report.words("none", "nema je"));
    }
}

}  // namespace

std::string card_scan_report(Pkcs11ModuleCache& modules, const std::string& module_path,
                             const std::string& language) {
    // A prefix test, so "sr" and "sr-Latn" both give Serbian, and an empty language gives English.
    Report report(language.starts_with("sr"));
    // Written before the driver is loaded, so that the report names the path even when loading
    // fails.
    report.line(0, report.words("Driver", "Drajver"), module_path_or_default(module_path));
    try {
        // Declared before the conversation and so destroyed after it: the conversation keeps a
        // reference to the module's function list.
        const auto module = modules.load(module_path);
        const Conversation conversation(*module);
        const CK_INFO info = conversation.module_info();
        report.line(1, report.words("Library", "Biblioteka"),
                    padded_text(info.libraryDescription) + ", " + padded_text(info.manufacturerID));
        // With false, readers without a card are listed too, and add_slot reports their card as
        // "none".
        const std::vector<CK_SLOT_ID> slots = conversation.slots(false);
        report.line(0, report.words("Readers", "Čitača"), std::to_string(slots.size()));
        for (const CK_SLOT_ID slot : slots) {
            // A try for each slot, so that one refusing card does not keep the other readers out
            // of the report. An AppError is not caught here and ends the scan in the outer
            // handler.
            try {
                add_slot(report, conversation, slot);
            } catch (const Pkcs11Error& error) {
                report.failure(1, error);
            }
        }
    } catch (const AppError& error) {
        report.failure(0, error);
    } catch (const Pkcs11Error& error) {
        report.failure(0, error);
    }
    return report.take();
}

}  // namespace orvan::card
