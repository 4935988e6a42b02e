/*
 * Runs TrustListCache against a local server whose list and digest the tests replace. load() asks
 * a cache that the test holds and that may have the list in memory; failure() asks a new one,
 * which has to turn to the folder or the network, and gives the error as text. What was downloaded
 * stays in kept/rs below the temporary folder, so a test that wants a new download has to remove
 * it or make it invalid.
 */
#include <gtest/gtest.h>

#include "base/app_error.h"
#include "support/temp_folder.h"
#include "support/trust_list_server.h"
#include "trust/trust_list_cache.h"

namespace orvan::trust {
namespace {

using test::replaced;
using test::trust_list_text;
using namespace std::chrono_literals;

// Midnight UTC at the start of the date.
constexpr morvel::UtcTime day(std::chrono::year_month_day date) {
    return std::chrono::sys_days(date);
}
// Lies before the list's next update on 2026-07-01, so that the list is fresh unless a test says
// otherwise.
constexpr morvel::UtcTime day_of_check = day(2026y / 3 / 1);

class TrustList : public testing::Test {
  protected:
    std::shared_ptr<const TrustListSnapshot> load(TrustListCache& cache,
                                                  morvel::UtcTime now = day_of_check) {
        return cache.ensure_verified(folder_ / "kept/rs", now, network_);
    }
    // What a program that has just started says; empty when it has the list.
    std::string failure(morvel::UtcTime now = day_of_check) {
        // The cache lives only for this call, so nothing is remembered from one call to the next
        // except what is in the folder.
        try {
            TrustListCache cache;
            load(cache, now);
            return "";
        } catch (const AppError& error) {
            const std::string text = error.what();
            // The common start is cut off so that the tests compare the reason alone; an error
            // with another start comes back whole.
            const std::string start = "Serbian trust list unavailable: ";
            return text.starts_with(start) ? text.substr(start.size()) : text;
        }
    }

    TempFolder folder_;
    test::TrustListServer server_{folder_.path()};
    HttpClient network_;
};

TEST_F(TrustList, TellsTheStatesOfServicesOverTime) {
    TrustListCache cache;
    const auto list = load(cache);
    EXPECT_EQ(list->metadata.sequence_number, 17u);
    EXPECT_EQ(list->metadata.next_update, "2026-07-01T00:00:00Z");
    ASSERT_EQ(list->services.size(), 2u);
    EXPECT_EQ(list->services[0].certificates, std::vector<Bytes>({{1, 2, 3, 4}}));

    // A state holds from its first moment: one second before 2024-01-01 the service is still
    // granted, at midnight it is withdrawn. Before its first state a service is in neither group.
    const struct {
        std::string_view type;
        morvel::UtcTime time;
        std::size_t granted, withdrawn;
    } cases[] = {
        {issues_qualified_certificates, day(2019y / 12 / 31), 0, 0},
        {issues_qualified_certificates, day(2020y / 1 / 1), 1, 0},
        {issues_qualified_certificates, day(2024y / 1 / 1) - 1s, 1, 0},
        {issues_qualified_certificates, day(2024y / 1 / 1), 0, 1},
        {issues_qualified_certificates, day(2025y / 1 / 1), 1, 0},
        {makes_qualified_timestamps, day(2022y / 1 / 1), 0, 0},
        {makes_qualified_timestamps, day_of_check, 1, 0},
    };
    for (const auto& [type, time, granted, withdrawn] : cases) {
        const TrustedServices found = lookup_trusted_services_at(list->services, type, time);
        EXPECT_EQ(found.granted.size(), granted) << type << " " << morvel::display_text(time);
        EXPECT_EQ(found.withdrawn.size(), withdrawn) << type << " " << morvel::display_text(time);
    }
}

TEST_F(TrustList, IsDownloadedOnceWhileItIsFresh) {
    TrustListCache cache;
    const auto list = load(cache);
    // Compares pointers: the second call has to give the same snapshot, not an equal one.
    EXPECT_EQ(load(cache), list);
    EXPECT_EQ(failure(), "");  // from the folder
    // A download takes two requests. The count stays at 2 through the second load and the new
    // cache, and reaches 4 once the kept file has been changed.
    EXPECT_EQ(server_.request_count(), 2);

    // Files that somebody changed count no more than a changed download.
    const auto kept = folder_ / "kept/rs/tsl-rs.xml";
    write_file(kept, as_bytes(replaced(server_.list, "/granted<", "/withdrawn<")));
    EXPECT_EQ(failure(), "");
    EXPECT_EQ(server_.request_count(), 4);
    EXPECT_EQ(as_text(read_file(kept)), server_.list);

    // The time of the next update itself already counts as expired.
    EXPECT_EQ(failure(day(2026y / 7 / 1)), "it has expired.");
    // This cache still has the list in memory, and has to compare its time with the clock again
    // all the same.
    EXPECT_THROW(load(cache, day(2026y / 7 / 1)), AppError);
}

TEST_F(TrustList, CountsOnlyAsAKnownSignerSignedIt) {
    const std::string sound = server_.list;
    const std::string refused = "no known signer has signed it as it is.";

    // The signed list, hidden in a forged one that has taken over its signature.
    const std::size_t start = sound.find("<Signature ");
    const std::string end = "</Signature>";
    const std::string signature = sound.substr(start, sound.find(end) + end.size() - start);
    // Without the signature this is the content that was signed. What stands before the root
    // element goes too, since an XML declaration may not stand inside another document.
    std::string inner = replaced(sound, signature, "");
    inner.erase(0, inner.find("<TrustServiceStatusList"));
    const std::string list_end = "</TrustServiceStatusList>";
    // The forged list is the outer one and carries the true signature; the sound list sits inside
    // `<Old>`. The two wrapped rows differ in whether the outer list keeps the id that the
    // signature refers to.
    const std::string wrapped =
        replaced(trust_list_text, list_end, signature + "<Old>" + inner + "</Old>" + list_end);

    // Takes out the reference to the list, so the signature is valid but covers nothing except its
    // own properties. The reference to the list has to come before that to the properties.
    std::string properties_only = test::trust_list_signature;
    const std::size_t first = properties_only.find("<Reference URI=\"#list\"");
    properties_only.erase(first, properties_only.find("<Reference URI=\"#properties\"") - first);

    // A next update that is no time makes the list damaged, while one that is left out makes it
    // expired. The last row shows that the sound list passes in the same loop.
    const struct {
        const char* name;
        std::string list;
        std::string failure;
    } cases[] = {
        {"altered", replaced(sound, "/withdrawn<", "/granted<"), refused},
        {"not signed", trust_list_text, refused},
        {"signed by another, who brings the certificate", server_.sign(trust_list_text, "stranger"),
         refused},
        {"only the signature's properties are signed",
         server_.sign(trust_list_text, "signer", properties_only), refused},
        {"wrapped", replaced(wrapped, "Id=\"list\"", "Id=\"forged\""), refused},
        {"wrapped, with the same id", wrapped, refused},
        {"signature not at the root",
         replaced(replaced(sound, "<Signature ", "<Old><Signature "), end, end + "</Old>"),
         refused},
        {"with a document type",
         replaced(sound, "<TrustServiceStatusList",
                  "<!DOCTYPE TrustServiceStatusList []><TrustServiceStatusList"),
         "it is damaged."},
        {"cut off", sound.substr(0, sound.size() / 2), "it is damaged."},
        {"no time of its next update",
         server_.sign(replaced(trust_list_text, "2026-07-01T00:00:00Z", "soon")), "it is damaged."},
        {"expired", server_.sign(replaced(trust_list_text, "2026-07-01", "2026-02-01")),
         "it has expired."},
        {"closed for good",
         server_.sign(replaced(trust_list_text, "<dateTime>2026-07-01T00:00:00Z</dateTime>", "")),
         "it has expired."},
        {"sound", sound, ""},
    };
    for (const auto& [name, list, expected] : cases) {
        server_.list = list;
        // Otherwise a list kept from an earlier round could answer instead of the row's own.
        std::filesystem::remove_all(folder_ / "kept");
        EXPECT_EQ(failure(), expected) << name;
    }
}

// The changes add up, and each new error hides those before it: a missing address is told before a
// missing signer, and a signer that cannot be read before the wrong digest, which stays in place
// to the end.
TEST_F(TrustList, NeedsItsDigestAndItsSettings) {
    server_.digest = Bytes(32, 7);
    EXPECT_EQ(failure(), "it does not match its digest.");
    ::setenv("ORVANPDF_TRUST_LIST_SIGNER", (folder_ / "none.pem").c_str(), 1);
    EXPECT_EQ(failure(), "its signer's certificate cannot be read: No such file or directory");
    ::setenv("ORVANPDF_TRUST_LIST_SIGNER", "", 1);
    EXPECT_EQ(failure(), "no certificate of its signer is set.");
    ::setenv("ORVANPDF_TRUST_LIST_URL", "", 1);
    EXPECT_EQ(failure(), "no address is set for it.");
}

}  // namespace
}  // namespace orvan::trust
