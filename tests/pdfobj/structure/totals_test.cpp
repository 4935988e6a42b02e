/*
 * Checks what happens to a calculated total when pages are dropped, extracted or merged from
 * several documents. If a field that its script reads has left, a new calculation would give a
 * wrong sum, so the script goes and the value last shown stays. Scripts that a total calls by name
 * must come along when its page is imported. Throughout, the calculation order /CO has to agree
 * with the scripts that are left.
 */
#include <gtest/gtest.h>

#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/page_extract.h"
#include "pdfobj/structure/page_order.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// The total stands on the second page, and on the first what it adds up; "tax" stands on both.
Bytes invoice(const std::string& calculation) {
    // Page 3 shows items.book (9), price1 (6) and half of tax (10); page 4 shows the other half
    // (11) and the total (8). The calculation stands inside a PDF string, so callers escape its
    // brackets.
    return build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R 8 0 R]/CO[8 0 R]>>>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>",
         "<</Type/Page/Parent 2 0 R/Annots[9 0 R 6 0 R 10 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Annots[11 0 R 8 0 R]>>", "<</FT/Tx/T(items)/Kids[9 0 R]>>",
         "<</FT/Tx/T(price1)/Subtype/Widget/Rect[0 0 9 9]/V(100)>>",
         "<</FT/Tx/T(tax)/V(20)/Kids[10 0 R 11 0 R]>>",
         "<</FT/Tx/T(total)/Subtype/Widget/Rect[0 0 9 9]/V(120)/AA<</C<</S/JavaScript/JS(" +
             calculation + ")>>>>>>",
         "<</T(book)/Parent 5 0 R/Subtype/Widget/Rect[0 0 9 9]/V(7)>>",
         "<</Parent 7 0 R/Subtype/Widget/Rect[0 0 9 9]>>",
         "<</Parent 7 0 R/Subtype/Widget/Rect[0 0 9 9]>>"});
}

bool is_calculated(const Document& document) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    for (QPDFObjectHandle field : form.getKey("/Fields").aitems()) {
        // unparse gives a string with its brackets, hence "(total)".
        if (field.getKey("/T").unparse() != "(total)") continue;
        EXPECT_EQ(field.getKey("/V").unparse(), "(120)");
        const bool has_script = !entry_of(field.getKey("/AA"), "/C").isNull();
        // The total is the one field in /CO, so the list must be empty as soon as the script has
        // gone.
        EXPECT_EQ(values_under(form, "/CO").size(), has_script ? 1U : 0U);
        return has_script;
    }
    ADD_FAILURE() << "the total has gone";
    return false;
}

TEST(Totals, KeepTheirValueWhenWhatTheyAddUpHasLeft) {
    // The flag says whether the script survives the loss of the first page. price1 and items.book
    // leave with it, alone, inside a list or through their parent items. tax keeps a widget on the
    // second page, and a field that never existed is not counted as lost.
    const std::pair<const char*, bool> cases[] = {
        {"AFSimple_Calculate\\(\"SUM\", new Array\\(\"price1\", \"tax\"\\)\\);", false},
        {"AFSimple_Calculate\\('SUM', 'tax, price1'\\);", false},
        {"AFSimple_Calculate\\('SUM', 'items'\\);", false},
        {"event.value = addUp\\('items.book', 'tax'\\)", false},
        {"event.value = 2 * getField\\('tax'\\).value", true},
        {"AFSimple_Calculate\\('SUM', 'tax, never there'\\);", true},
    };
    for (const auto& [script, stays] : cases) {
        SCOPED_TRACE(script);
        const SharedBytes file = share(invoice(script));
        const auto whole = Document::open(file);
        // Turning the pages round loses nothing. It also makes the total's page index 0, so the
        // next order drops the page with the prices.
        set_page_order(whole, {1, 0});
        EXPECT_TRUE(is_calculated(whole));
        set_page_order(whole, {0});
        EXPECT_EQ(is_calculated(whole), stays);
        EXPECT_EQ(is_calculated(Document::open(share(extract_pages(file, {1})))), stays);
        EXPECT_TRUE(is_calculated(Document::open(share(extract_pages(file, {0, 1})))));
    }
}

// A form whose total is made by a function that the document keeps for all fields.
PageSource form_with_function(const std::string& function) {
    return PageSource(share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/CO[5 0 R]>>/Names<<"
                   "/JavaScript<</Names[(own)<</S/JavaScript/JS(" +
                       function + ")>>(other)<</S/JavaScript/JS(app.alert\\('Hello'\\))>>]>>>>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
                   "<</FT/Tx/T(price)/Subtype/Widget/Rect[0 0 9 9]/V(100)>>",
                   "<</FT/Tx/T(total)/Subtype/Widget/Rect[0 0 9 9]/V(120)/AA<</C<</S/JavaScript"
                   "/JS(event.value = twice\\('price'\\))>>>>>>"})));
}

TEST(Totals, BringTheFunctionsThatTheyCall) {
    const std::string twice = "function twice\\(name\\) { return 2 * getField\\(name\\).value; }";
    // Equal functions serve both totals. A different function of the same name cannot, so one
    // total loses its script. In the third case the texts are equal but name the field price,
    // which exists in both documents, and again one total stays calculated.
    const struct {
        std::string first, second;
        std::size_t calculated;  // of the two totals
    } cases[] = {
        {twice, twice, 2},
        {twice, "twice = function\\(\\) { return 0; }", 1},
        {"function twice\\(\\) { return 2 * getField\\('price'\\).value; }",
         "function twice\\(\\) { return 2 * getField\\('price'\\).value; }", 1},
    };
    for (const auto& [first, second, calculated] : cases) {
        SCOPED_TRACE(second);
        const auto target = Document::create_empty();
        const PageSource sources[] = {form_with_function(first), form_with_function(second)};
        std::vector<QPDFObjectHandle> pages;
        // The pages are imported one after the other, so the second form meets names and functions
        // that the target already has.
        for (const PageSource& source : sources)
            pages.push_back(source.import_pages(target, {0}).front());
        set_pages(target, pages);
        const auto scripts = read_names(target, "/JavaScript");
        ASSERT_EQ(scripts.size(), 1U);  // nothing else that the documents did
        EXPECT_EQ(scripts[0].name, "own");
        QPDFObjectHandle form = target.catalog().getKey("/AcroForm");
        EXPECT_EQ(values_under(form, "/CO").size(), calculated);
        // Price and total of both forms stay as fields, calculated or not.
        EXPECT_EQ(form.getKey("/Fields").getArrayNItems(), 4);
    }
}

}  // namespace
}  // namespace orvan::pdfobj
