/*
 * Sends requests with http_exchange to a small server in the same test, whose handler decides each
 * reply. The tests cover what reaches the server and what comes back, and the limits a caller can
 * set on protocol, redirects, size and time. A status such as 404 is an ordinary answer, while a
 * broken limit or a refused protocol throws HttpError.
 */
#include "base/http.h"

#include <gtest/gtest.h>

#include <thread>

#include "support/http_server.h"

namespace orvan {
namespace {

using namespace std::chrono_literals;

TEST(HttpExchange, GetsAndPosts) {
    const HttpServer server([](const ServedRequest& request) {
        ServedReply reply;
        reply.status = request.path == "/missing" ? 404 : 200;
        reply.headers = {"Content-Type: text/plain"};
        reply.body = to_bytes(request.method + " ");
        append(reply.body, request.body);
        // The server hands over header names in small letters, whatever the client wrote.
        const auto type = request.headers.find("content-type");
        if (type != request.headers.end()) append(reply.body, " " + type->second);
        return reply;
    });
    const HttpResponse got = http_exchange({.url = server.url("/a")});
    EXPECT_EQ(got.status, 200);
    EXPECT_EQ(got.content_type, "text/plain");
    EXPECT_EQ(as_text(got.body), "GET ");

    // A body turns the request into a POST. The zero byte shows that it is sent by its length: the
    // 33 expected bytes are 5 for "POST ", 3 for the body, a space and 24 for the type.
    const HttpResponse posted =
        http_exchange({.url = server.url(),
                       .body = to_bytes(std::string_view("a\0b", 3)),
                       .headers = {"Content-Type: application/ocsp-request"}});
    EXPECT_EQ(as_text(posted.body), std::string_view("POST a\0b application/ocsp-request", 33));

    EXPECT_EQ(http_exchange({.url = server.url("/missing")}).status, 404);
}

// Addresses come out of certificates in foreign files: none may reach a local file.
TEST(HttpExchange, SpeaksNothingButHttp) {
    const std::string local = "file:///etc/hostname";
    EXPECT_THROW(http_exchange({.url = local}), HttpError);
    EXPECT_THROW(http_exchange({.url = "ldap://127.0.0.1/cn=x"}), HttpError);
    EXPECT_THROW(http_exchange({.url = ""}), HttpError);

    // The first address is plain http here, so the rule has to hold for the target of a redirect
    // too.
    const HttpServer server([&](const ServedRequest&) {
        return ServedReply{.status = 302, .headers = {"Location: " + local}};
    });
    EXPECT_THROW(http_exchange({.url = server.url()}), HttpError);
}

TEST(HttpExchange, KeepsToHttpsWhenAsked) {
    const HttpServer server([](const ServedRequest&) { return ServedReply{}; });
    EXPECT_THROW(http_exchange({.url = server.url(), .https_only = true}), HttpError);
    // The refusal comes before anything is sent, so not even the path reaches the server.
    EXPECT_EQ(server.request_count(), 0);
}

TEST(HttpExchange, TellsHowFarItIs) {
    const HttpServer server([](const ServedRequest&) { return ServedReply{.body = Bytes(5000)}; });
    std::uint64_t last_received = 0;
    std::uint64_t last_total = 0;
    http_exchange({.url = server.url(), .on_progress = [&](auto received, auto total) {
                       last_received = received;
                       last_total = total;
                   }});
    // The last report has to show the complete body, so that a progress display ends at its full
    // length.
    EXPECT_EQ(last_received, 5000u);
    EXPECT_EQ(last_total, 5000u);
}

TEST(HttpExchange, FollowsAsManyRedirectsAsAllowed) {
    const HttpServer server([](const ServedRequest& request) {
        // The number in the path is the count of redirects still to come: "/2" leads to "/1" and
        // then to "/0", which answers "end".
        const int left = std::atoi(request.path.c_str() + 1);
        if (left == 0) return ServedReply{.body = to_bytes("end")};
        return ServedReply{.status = 301, .headers = {"Location: /" + std::to_string(left - 1)}};
    });
    EXPECT_EQ(as_text(http_exchange({.url = server.url("/10")}).body), "end");
    // Ten redirects are followed by default and the eleventh throws. With a limit of 0 the
    // redirect itself is the answer and nothing is thrown.
    EXPECT_THROW(http_exchange({.url = server.url("/11")}), HttpError);
    EXPECT_EQ(http_exchange({.url = server.url("/1"), .max_redirects = 0}).status, 301);
}

TEST(HttpExchange, RefusesALongAnswer) {
    const HttpServer server([](const ServedRequest&) { return ServedReply{.body = Bytes(1000)}; });
    // The limit is inclusive: 1000 bytes pass at 1000 and fail at 999.
    EXPECT_EQ(http_exchange({.url = server.url(), .max_body = 1000}).body.size(), 1000u);
    EXPECT_THROW(http_exchange({.url = server.url(), .max_body = 999}), HttpError);
}

TEST(HttpExchange, KeepsItsTimeLimitAndCanBeCancelled) {
    // Declared before the server, whose handler writes to it, so it outlives the server.
    std::atomic<bool> cancelled = false;
    const HttpServer server([&](const ServedRequest& request) {
        // Set only when the request has arrived, so the cancelling meets an exchange that is
        // already waiting for its reply.
        cancelled = request.path == "/cancelled";
        return ServedReply{.hang = true};
    });
    try {
        http_exchange({.url = server.url(), .timeout = 200ms});
        FAIL();
    } catch (const HttpError& error) {
        // A caller can tell a time-out from other failures by this flag, without reading the text.
        EXPECT_TRUE(error.timed_out()) << error.what();
    }
    EXPECT_THROW(http_exchange({.url = server.url("/cancelled"), .cancelled = &cancelled}),
                 HttpError);
}

TEST(HttpStatusText, NamesTheStatus) {
    EXPECT_EQ(http_status_text(404), "404 Not Found");
    EXPECT_EQ(http_status_text(511), "511 Network Authentication Required");
    // A number without a known name stands alone, with no space after it.
    EXPECT_EQ(http_status_text(299), "299");
}

}  // namespace
}  // namespace orvan
