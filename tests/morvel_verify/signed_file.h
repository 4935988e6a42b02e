/*
 * Builds signed PDF files in memory and lets the openssl program make the signatures in a folder
 * that holds the keys. Each signature or update appends one revision. sign and timestamp only
 * choose a command; add_signature leaves a gap, writes the bytes around it to a file, runs the
 * command and fills its output into the gap. The calls return the object itself, so a chain on a
 * temporary must be used or copied within the same statement. Copies share the folder and
 * overwrite each other's "signed" and "value" there.
 */
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "base/file.h"
#include "morvel_ltv/pdf_history.h"
#include "support/key_files.h"
#include "support/pdf_builder.h"

namespace morvel {

// A one-page PDF that openssl signs, time-stamps and signs again, as other programs would. Its page
// is object 3, the page's content 4, the form 6; signature i (from 1) is field 10i with the
// dictionary 10i + 1.
class SignedFile {
  public:
    // The dictionary stays open here, so that each revision of the page can append its own /Annots
    // and close it.
    static constexpr const char* page_head =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<</Font<</F1 5 0 R>>>>"
        "/Contents 4 0 R";

    explicit SignedFile(const std::filesystem::path& folder)
        : folder_(folder),
          history_(orvan::build_pdf({
              "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R>>",
              "<</Type/Pages/Kids[3 0 R]/Count 1>>",
              page_head + std::string("/Annots[]>>"),
              orvan::stream_object("BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET"),
              "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
              "<</Fields[]/SigFlags 3>>",
          })) {}

    // What the next signature brings beside its value.
    struct Look {
        std::string rect = "9 9 99 49";
        std::string entries = "";  // of its widget
        std::map<int, std::string> objects = {};
    };
    // Holds for the next signature only, which puts the defaults back.
    SignedFile& show(Look look) {
        look_ = std::move(look);
        return *this;
    }

    // Signs with NAME.key and NAME.pem of the folder.
    SignedFile& sign(const std::string& name = "signer", const std::string& options = "") {
        return add_signature(
            "adbe.pkcs7.detached",
            "openssl cms -sign -binary -outform DER -in signed -out value -signer " + name +
                ".pem -inkey " + name + ".key " + options);
    }

    // Needs a TimestampAuthority in the folder.
    SignedFile& timestamp() {
        // Without entries the stamp gets an empty rectangle, even if show has set another.
        if (look_.entries.empty()) look_.rect = "0 0 0 0";
        return add_signature("ETSI.RFC3161",
                             "openssl ts -query -data signed -sha384 -cert -out query.tsq && "
                             "openssl ts -reply -config tsa.cnf -queryfile query.tsq -signer "
                             "tsa.pem -inkey tsa.key -chain authority.pem -token_out -out value");
    }

    // A signature of that name whose value is made by a shell command from the file "signed".
    SignedFile& add_signature(const std::string& subfilter, const std::string& command) {
        const std::string number = std::to_string(10 * ++count_);
        // The earlier fields stay in the list, since objects 3 and 6 are replaced as a whole. For
        // the second signature it reads "10 0 R 20 0 R ".
        fields_ += number + " 0 R ";
        PdfHistory::Update update{{
            {3, page_head + ("/Annots[" + fields_ + "]>>")},
            {6, "<</Fields[" + fields_ + "]/SigFlags 3>>"},
            {10 * count_, "<</Type/Annot/Subtype/Widget/FT/Sig/T(Signature" +
                              std::to_string(count_) + ")/Rect[" + look_.rect + "]/P 3 0 R/V " +
                              std::to_string(10 * count_ + 1) + " 0 R" + look_.entries + ">>"},
            {10 * count_ + 1, "<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/" + subfilter +
                                  "/ByteRange[0 " + std::string(30, '_') + "]/Contents<" +
                                  std::string(20'000, '0') + ">>>"},
        }};
        // These come last, so that they can replace the objects above by using the same number.
        for (const auto& [number_of_object, text] : std::exchange(look_, {}).objects)
            update.objects[number_of_object] = text;
        history_.update(update);
        std::string file(orvan::as_text(*history_.bytes()));
        // From here gap is the place of the "<" and gap_end the one behind the ">". With a gap of
        // 1500, gap_end is 1500 + 20,002 = 21502. The search runs backwards because earlier
        // signatures have a /Contents too.
        const std::size_t gap = file.rfind("/Contents<") + 9;
        const std::size_t gap_end = file.find('>', gap) + 1;
        std::string range = std::to_string(gap) + " " + std::to_string(gap_end) + " " +
                            std::to_string(file.size() - gap_end);
        // Filled up to the length of the underscores, so that the offsets just reckoned stay true.
        // This must come before the bytes are written out, since the range itself is signed.
        range.resize(30, ' ');
        file.replace(file.rfind("[0 _") + 3, range.size(), range);

        orvan::write_file(folder_ / "signed",
                          orvan::as_bytes(file.substr(0, gap) + file.substr(gap_end)));
        orvan::test::run_in(folder_, command);
        const std::string value = orvan::hex_lower(orvan::read_file(folder_ / "value"));
        // Two digits a byte: a value of at most 10,000 bytes fits, and the zeros it leaves remain
        // as padding.
        file.replace(gap + 1, value.size(), value);
        // Read anew, so that the next revision is appended to the finished bytes.
        history_ = PdfHistory(orvan::to_bytes(file));
        return *this;
    }

    SignedFile& update(const PdfHistory::Update& update) {
        history_.update(update);
        return *this;
    }

    orvan::SharedBytes bytes() const { return history_.bytes(); }

  private:
    std::filesystem::path folder_;
    PdfHistory history_;
    std::string fields_;
    Look look_;
    int count_ = 0;
};

}  // namespace morvel
