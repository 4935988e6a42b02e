/*
 * Appends a store of certificates, OCSP responses and CRLs to finished PDF files and opens the
 * result again to see what arrived and what was kept. Data is first collected in a DssData, partly
 * by the add functions and partly by writing into its vri map, and then written in one update. The
 * cases are a file without a store, one that already has a store, and an encrypted one.
 */
#include "morvel/ltv/dss.h"

#include <gtest/gtest.h>

#include "morvel/changes/revisions.h"
#include "morvel/core/errors.h"
#include "pdf_history.h"
#include "pdfobj/document.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

using orvan::as_text;
using orvan::to_bytes;
using orvan::pdfobj::Document;

std::vector<std::string> stream_texts(QPDFObjectHandle array) {
    std::vector<std::string> texts;
    for (QPDFObjectHandle stream : array.getArrayAsVector()) {
        // With Length as the only key there is no filter, so the raw bytes read below are the
        // stored content itself.
        EXPECT_EQ(stream.getDict().getKeys(), std::set<std::string>{"/Length"});
        const auto data = stream.getRawStreamData();
        texts.emplace_back(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
    }
    return texts;
}

using Texts = std::vector<std::string>;

TEST(WriteDssUpdate, AddsAStoreThatLeavesSignaturesGood) {
    const auto pdf = orvan::share(orvan::text_pdf({"signed"}));
    DssData data;
    // With nothing to store no update is written, and the bytes come back unchanged.
    EXPECT_EQ(write_dss_update(pdf, data), *pdf);

    // A certificate given twice is kept once, a response given twice stays twice. Single letters
    // will do as entries because they are stored without being parsed.
    for (const char* certificate : {"a", "b", "a"})
        add_dss_certificate(data, to_bytes(certificate));
    for (const char* response : {"r", "r"})
        add_dss_ocsp_response(data, to_bytes(response));
    data.vri["AB12"].certificates = {to_bytes("a")};
    const auto updated = orvan::share(write_dss_update(pdf, data));

    // The old file must remain as the exact beginning of the new one, since a signature covers
    // those bytes.
    EXPECT_TRUE(as_text(*updated).starts_with(as_text(*pdf)));
    const Document document = Document::open(updated);
    QPDFObjectHandle dss = document.catalog().getKey("/DSS");
    EXPECT_EQ(stream_texts(dss.getKey("/Certs")), (Texts{"a", "b"}));
    EXPECT_EQ(stream_texts(dss.getKey("/OCSPs")), (Texts{"r", "r"}));
    EXPECT_FALSE(dss.hasKey("/CRLs"));
    EXPECT_EQ(stream_texts(dss.getKey("/VRI").getKey("/AB12").getKey("/Cert")), Texts{"a"});
    EXPECT_EQ(dss.getKey("/Type").getName(), "/DSS");

    // The end of the old file is declared the end of a signature, which makes the store a later
    // change. It has to be accepted without an objection and without counting as something done to
    // the document.
    const SignatureEnd signature{pdf->size(), false};
    const RevisionAnalysis analysis = analyze_revisions(updated, {&signature, 1});
    EXPECT_EQ(analysis.revisions.at(1).objection, "");
    EXPECT_TRUE(analysis.revisions[1].deeds.empty());

    const orvan::TempFolder folder;
    orvan::write_file(folder / "a.pdf", *updated);
    orvan::test::run_in(folder.path(), "qpdf --check a.pdf");
}

TEST(WriteDssUpdate, KeepsWhatEarlierSignaturesNeed) {
    // The store and its parts are objects of their own, so the update has to follow references to
    // reach them. OLD holds an entry to preserve, SAME is empty and gets a new one, and Own is a
    // key that the standard does not define.
    PdfHistory file(orvan::build_pdf({
        "<</Type/Catalog/Pages 2 0 R/DSS 3 0 R>>",
        "<</Type/Pages/Kids[]/Count 0>>",
        "<</Certs 4 0 R/VRI 5 0 R/Own(kept)>>",
        "[6 0 R]",
        "<</OLD<</Cert[6 0 R]/TU(D:2026)>>/SAME<<>>>>",
        orvan::stream_object("old"),
    }));
    DssData data;
    add_dss_certificate(data, to_bytes("new"));
    add_dss_crl(data, to_bytes("list"));
    data.vri["SAME"].crls = {to_bytes("list")};
    const Document document = Document::open(orvan::share(write_dss_update(file.bytes(), data)));
    QPDFObjectHandle dss = document.catalog().getKey("/DSS");
    // New certificates go behind the ones already listed.
    EXPECT_EQ(stream_texts(dss.getKey("/Certs")), (Texts{"old", "new"}));
    EXPECT_EQ(stream_texts(dss.getKey("/CRLs")), Texts{"list"});
    EXPECT_EQ(dss.getKey("/VRI").getKey("/OLD").getKey("/TU").getStringValue(), "D:2026");
    // Adding to SAME must not replace the VRI dictionary as a whole, or OLD would be lost with its
    // time.
    EXPECT_TRUE(dss.getKey("/VRI").getKey("/SAME").hasKey("/CRL"));
    EXPECT_EQ(dss.getKey("/Own").getStringValue(), "kept");
}

TEST(WriteDssUpdate, RefusesEncryptedFiles) {
    const orvan::TempFolder folder;
    orvan::write_file(folder / "plain.pdf", orvan::text_pdf({"a"}));
    orvan::test::run_in(folder.path(), "qpdf --encrypt '' owner 256 -- plain.pdf locked.pdf");
    DssData data;
    // The first test shows that an update without data returns its input, so one entry is put in
    // to make this a real write.
    add_dss_certificate(data, to_bytes("a"));
    EXPECT_THROW(write_dss_update(orvan::share(orvan::read_file(folder / "locked.pdf")), data),
                 LtvError);
}

}  // namespace
}  // namespace morvel
