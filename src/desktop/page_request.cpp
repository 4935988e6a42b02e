/*
 * Turns a request that WebKit makes for the program's own address scheme into a plain PageRequest,
 * and sends the answer back. Query, path, key and body are read at once, so whoever handles the
 * request needs nothing of WebKit. The answer comes through the respond function, which holds the
 * request and passes the work on to the main thread; there the status, the headers and a stream
 * over the shared body go to WebKit.
 */
#include "page_request.h"

#include <webkit2/webkit2.h>

#include <memory>

#include "main_thread.h"
#include "object.h"

namespace orvan::desktop {

namespace {

std::map<std::string, std::string> read_query(const std::string& address) {
    std::map<std::string, std::string> query;
    const std::size_t start = address.find('?');
    if (start == std::string::npos) return query;
    // Names and values come back decoded. Of "x?a=1&b=2" the part "a=1&b=2" is parsed; a malformed
    // query gives null and so an empty map.
    GHashTable* parameters =
        g_uri_parse_params(address.c_str() + start + 1, -1, "&", G_URI_PARAMS_NONE, nullptr);
    if (parameters == nullptr) return query;
    GHashTableIter entry;
    gpointer name = nullptr;
    gpointer value = nullptr;
    g_hash_table_iter_init(&entry, parameters);
    while (g_hash_table_iter_next(&entry, &name, &value)) {
        // Both strings belong to the table, so they are copied before it is released.
        query.emplace(static_cast<char*>(name), static_cast<char*>(value));
    }
    g_hash_table_unref(parameters);
    return query;
}

Bytes read_body(WebKitURISchemeRequest* request) {
    const Object<GInputStream> stream(webkit_uri_scheme_request_get_http_body(request));
    Bytes body;
    if (!stream) return body;
    std::uint8_t buffer[65536];
    for (;;) {
        const gssize got =
            g_input_stream_read(stream.get(), buffer, sizeof buffer, nullptr, nullptr);
        // Zero is the end and a negative number a failure; both end the loop with what has come so
        // far.
        if (got <= 0) return body;
        append(body, ByteView(buffer, static_cast<std::size_t>(got)));
    }
}

void respond(WebKitURISchemeRequest* request, const PageResponse& response,
             const std::string& content_rules) {
    // The stream keeps the shared bytes alive while WebKit reads them.
    const auto release = [](gpointer held) { delete static_cast<SharedBytes*>(held); };
    // GLib carries a bare pointer, so one more SharedBytes is made on the heap; release deletes it
    // with the last reference to the bytes.
    GBytes* bytes = g_bytes_new_with_free_func(response.body->data(), response.body->size(),
                                               release, new SharedBytes(response.body));
    const Object<GInputStream> stream(g_memory_input_stream_new_from_bytes(bytes));
    g_bytes_unref(bytes);

    const auto size = static_cast<gint64>(response.body->size());
    const Object<WebKitURISchemeResponse> answer(
        webkit_uri_scheme_response_new(stream.get(), size));
    webkit_uri_scheme_response_set_status(answer.get(), static_cast<guint>(response.status),
                                          response.reason.c_str());
    webkit_uri_scheme_response_set_content_type(answer.get(), response.content_type.c_str());
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    // The content type above is for the view itself; scripts and style checks read the header.
    soup_message_headers_append(headers, "Content-Type", response.content_type.c_str());
    soup_message_headers_append(headers, "Content-Security-Policy", content_rules.c_str());
    soup_message_headers_append(headers, "X-Content-Type-Options", "nosniff");
    // The response takes the headers over, so they are not freed here.
    webkit_uri_scheme_response_set_http_headers(answer.get(), headers);
    webkit_uri_scheme_request_finish_with_response(request, answer.get());
}

}  // namespace

PageRequest take_page_request(WebKitURISchemeRequest* request, const std::string& content_rules) {
    PageRequest page_request;
    page_request.query = read_query(webkit_uri_scheme_request_get_uri(request));
    page_request.path = webkit_uri_scheme_request_get_path(request);
    SoupMessageHeaders* headers = webkit_uri_scheme_request_get_http_headers(request);
    const char* key = headers ? soup_message_headers_get_one(headers, "X-Orvan-Key") : nullptr;
    if (key != nullptr) page_request.key = key;
    page_request.body = read_body(request);

    // The answer may come long after WebKit's callback has returned. This reference lasts until
    // the last copy of the answering function is gone.
    const std::shared_ptr<WebKitURISchemeRequest> held(
        WEBKIT_URI_SCHEME_REQUEST(g_object_ref(request)), ObjectRelease{});
    page_request.respond = [held, content_rules](PageResponse response) {
        post_to_main_thread([held, content_rules, response = std::move(response)] {
            respond(held.get(), response, content_rules);
        });
    };
    return page_request;
}

}  // namespace orvan::desktop
