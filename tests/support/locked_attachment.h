/*
 * Builds an encrypted PDF by hand: the attachment's bytes are encrypted before the file is put
 * together, and the encryption dictionary is passed on as an extra trailer entry.
 */
#pragma once

#include <string>

#include "pdfobj/protection.h"
#include "support/pdf_builder.h"

namespace orvan {

// Everybody can read its page, while the attachment (object 5, "attached") needs the password
// "user" or "owner".
inline Bytes pdf_with_locked_attachment() {
    using namespace pdfobj;
    const Protection key = Protection::create("user", "owner", {});
    Dictionary encrypt = key.dictionary();
    // Identity leaves streams and strings as they are written, so the page content can stand in
    // the file unencrypted.
    encrypt.set("StmF", Name{"Identity"});
    encrypt.set("StrF", Name{"Identity"});
    encrypt.set("EFF", Name{"StdCF"});
    Bytes trailer = to_bytes("/Encrypt ");
    write_pdf_object(trailer, encrypt);
    // {5, 0} must match the stream's place below, fifth in the list and so object 5, generation 0.
    const Bytes attached = key.encrypt_stream({5, 0}, as_bytes("attached"));
    return build_pdf(
        {
            "<</Type/Catalog/Pages 2 0 R/File 4 0 R/Text 6 0 R>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Resources<<>>/Contents 6 0 R>>",
            "<</Type/Filespec/EF<</F 5 0 R>>>>",
            stream_object(std::string(as_text(attached)),
                          "/Filter[/Crypt]/DecodeParms[<</Name/StdCF>>]"),
            stream_object("% readable"),
        },
        std::string(as_text(trailer)));
}

}  // namespace orvan
