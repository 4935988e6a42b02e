/*
 * Carries out one HTTP exchange with libcurl and hands back status, content type and body, or
 * throws HttpError when no answer came. http_exchange builds the header list and the handles,
 * set_up turns the request into options, and Transfer drives the exchange in short steps so that a
 * cancel is noticed soon. Meanwhile libcurl calls receive with pieces of the body; these are
 * gathered in a ReceivedBody or passed to the request's own receiver. What goes wrong inside that
 * callback is kept in the ReceivedBody and raised after libcurl has returned. Separately,
 * http_status_text finds the phrase for a status in a sorted table.
 */
#include "http.h"

#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <exception>
#include <memory>
#include <new>
#include <string_view>
#include <utility>

#include "late_function.h"

namespace orvan {
namespace {

LATE("libcurl.so.4", curl_easy_cleanup);
LATE("libcurl.so.4", curl_easy_getinfo);
LATE("libcurl.so.4", curl_easy_init);
LATE("libcurl.so.4", curl_easy_setopt);
LATE("libcurl.so.4", curl_easy_strerror);
LATE("libcurl.so.4", curl_global_init);
LATE("libcurl.so.4", curl_multi_add_handle);
LATE("libcurl.so.4", curl_multi_cleanup);
LATE("libcurl.so.4", curl_multi_info_read);
LATE("libcurl.so.4", curl_multi_init);
LATE("libcurl.so.4", curl_multi_perform);
LATE("libcurl.so.4", curl_multi_poll);
LATE("libcurl.so.4", curl_multi_remove_handle);
LATE("libcurl.so.4", curl_multi_strerror);
LATE("libcurl.so.4", curl_slist_append);
LATE("libcurl.so.4", curl_slist_free_all);

// http_status_text searches this by halves, so the codes must stay in ascending order; a new entry
// put in the wrong place could make others impossible to find. The number of entries is part of
// the type and has to grow with the list.
constexpr std::array<std::pair<long, std::string_view>, 61> reason_phrases{{
    {100, "Continue"},
    {101, "Switching Protocols"},
    {102, "Processing"},
    {103, "Early Hints"},
    {200, "OK"},
    {201, "Created"},
    {202, "Accepted"},
    {203, "Non Authoritative Information"},
    {204, "No Content"},
    {205, "Reset Content"},
    {206, "Partial Content"},
    {207, "Multi-Status"},
    {208, "Already Reported"},
    {226, "IM Used"},
    {300, "Multiple Choices"},
    {301, "Moved Permanently"},
    {302, "Found"},
    {303, "See Other"},
    {304, "Not Modified"},
    {305, "Use Proxy"},
    {307, "Temporary Redirect"},
    {308, "Permanent Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {402, "Payment Required"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {406, "Not Acceptable"},
    {407, "Proxy Authentication Required"},
    {408, "Request Timeout"},
    {409, "Conflict"},
    {410, "Gone"},
    {411, "Length Required"},
    {412, "Precondition Failed"},
    {413, "Payload Too Large"},
    {414, "URI Too Long"},
    {415, "Unsupported Media Type"},
    {416, "Range Not Satisfiable"},
    {417, "Expectation Failed"},
    {421, "Misdirected Request"},
    {422, "Unprocessable Entity"},
    {423, "Locked"},
    {424, "Failed Dependency"},
    {425, "Too Early"},
    {426, "Upgrade Required"},
    {428, "Precondition Required"},
    {429, "Too Many Requests"},
    {431, "Request Header Fields Too Large"},
    {451, "Unavailable For Legal Reasons"},
    {500, "Internal Server Error"},
    {501, "Not Implemented"},
    {502, "Bad Gateway"},
    {503, "Service Unavailable"},
    {504, "Gateway Timeout"},
    {505, "HTTP Version Not Supported"},
    {506, "Variant Also Negotiates"},
    {507, "Insufficient Storage"},
    {508, "Loop Detected"},
    {510, "Not Extended"},
    {511, "Network Authentication Required"},
}};

struct EasyDeleter {
    void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
};
struct MultiDeleter {
    void operator()(CURLM* handle) const { curl_multi_cleanup(handle); }
};
struct ListDeleter {
    void operator()(curl_slist* list) const { curl_slist_free_all(list); }
};
using Easy = std::unique_ptr<CURL, EasyDeleter>;
using Multi = std::unique_ptr<CURLM, MultiDeleter>;
using HeaderList = std::unique_ptr<curl_slist, ListDeleter>;

// curl_global_init is the one call of libcurl that must not run twice at once.
void initialise_curl() {
    // A static local is initialised once even when several threads arrive together, and the later
    // ones wait for it. The result is kept, so after a failure every further exchange throws here
    // as well, without another try.
    static const CURLcode result = curl_global_init(CURL_GLOBAL_DEFAULT);
    if (result != CURLE_OK) throw HttpError(curl_easy_strerror(result), false);
}

// What the write callback needs to know and what it leaves behind. It holds a reference to the
// request, and libcurl holds a pointer to it, so it must stay in place until the transfer has
// ended.
struct ReceivedBody {
    CURL* curl = nullptr;
    const HttpRequest& request;
    Bytes bytes = {};
    bool too_long = false;
    std::exception_ptr failure = {};  // of the request's own receiver

    // Asked anew for each piece, since the status is known only once the headers are in. An answer
    // of 404 is therefore gathered in `bytes` even when the request has a receiver, and its text
    // reaches the caller in HttpResponse::body.
    bool is_handed_on() const {
        long status = 0;
        curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
        return request.on_body && status < 400;
    }
    void hand_on(std::string_view piece) {
        // libcurl reports -1 for a length that the server did not tell; hand_on turns this into
        // the 0 that the receiver expects.
        curl_off_t total = -1;
        curl_easy_getinfo(curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &total);
        request.on_body(as_bytes(piece),
                        static_cast<std::uint64_t>(std::max<curl_off_t>(total, 0)));
    }
};

// The write callback of libcurl. The unnamed second parameter is the size of an element, which is
// 1 by libcurl's definition, so `size` alone counts the bytes. A return value other than `size`
// makes libcurl end the transfer with an error.
std::size_t receive(char* data, std::size_t, std::size_t size, void* target) {
    auto& body = *static_cast<ReceivedBody*>(target);
    if (body.is_handed_on()) {
        try {
            body.hand_on({data, size});
            return size;
        } catch (...) {  // must not pass through libcurl
            body.failure = std::current_exception();
            return CURL_WRITEFUNC_ERROR;
        }
    }
    // Subtracting, rather than adding the two sizes, cannot overflow: `bytes` never grows beyond
    // max_body. With a max_body of 1048576 and 1040000 bytes gathered, 8576 are left, so a piece
    // of 16384 is refused whole and nothing of it is kept.
    if (size > body.request.max_body - body.bytes.size()) {
        body.too_long = true;
        return 0;
    }
    append(body.bytes, std::string_view(data, size));
    return size;
}

HeaderList header_list(const std::vector<std::string>& headers) {
    HeaderList list;
    const auto add = [&](const char* line) {
        // libcurl copies the line and returns the head of the list, or null when memory runs out;
        // the old list then still belongs to `list` and is freed with it.
        curl_slist* longer = curl_slist_append(list.get(), line);
        if (!longer) throw std::bad_alloc();
        (void)list.release();
        // From the second line on the head is the same pointer as before. Without the release
        // above, this reset would free the list that it is about to own.
        list.reset(longer);
    };
    // Without this a big request first waits for a "100 Continue" that many small servers never
    // send.
    add("Expect:");
    for (const std::string& header : headers)
        add(header.c_str());
    return list;
}

// Called by libcurl's C code, which no exception may cross; hence the rule that on_progress must
// not throw. A return value other than 0 would end the transfer as aborted, which http_exchange
// reports as cancelled.
int report_progress(void* request, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t) {
    static_cast<const HttpRequest*>(request)->on_progress(static_cast<std::uint64_t>(received),
                                                          static_cast<std::uint64_t>(total));
    return 0;
}

// libcurl copies the URL and the protocol names but not the header list, the request's body,
// `request` or `body`: those must outlive the transfer.
void set_up(CURL* curl, const HttpRequest& request, curl_slist* headers, ReceivedBody& body) {
    curl_easy_setopt(curl, CURLOPT_URL, request.url.c_str());
    const char* protocols = request.https_only ? "https" : "http,https";
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, protocols);
    curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, protocols);
    curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, request.max_redirects > 0 ? 1L : 0L);
    curl_easy_setopt(curl, CURLOPT_MAXREDIRS, static_cast<long>(request.max_redirects));
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT,
                     static_cast<long>(request.connect_timeout.count()));
    // libcurl ends a transfer that stays below 1 byte per second for this many seconds. With a
    // longest_pause of 60, a download may take hours as long as it doesn't stall for a minute. No
    // limit for the whole is set in this case.
    if (request.longest_pause) {
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME,
                         static_cast<long>(request.longest_pause->count()));
    } else {
        // libcurl takes 0 for "no limit".
        const auto timeout = std::max<std::int64_t>(request.timeout.count(), 1);
        curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, static_cast<long>(timeout));
    }
    // Keeps libcurl from using signals for its timeouts, which would disturb a process with
    // several threads.
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    // A name server that does not answer must not hold us beyond the time limit: the resolver
    // thread is left to end by itself.
    curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &receive);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
    if (request.on_progress) {
        // libcurl leaves out the progress callback unless this is switched to 0.
        curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
        curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, &report_progress);
        curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &request);
    }
    if (request.body) {
        curl_easy_setopt(curl, CURLOPT_POST, 1L);
        // The size is given because the body may hold zero bytes; without it libcurl would measure
        // the data as a C string.
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE,
                         static_cast<curl_off_t>(request.body->size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body->data());
        // Who is asked something has moved: without the question, the new place has no answer.
        curl_easy_setopt(curl, CURLOPT_POSTREDIR, static_cast<long>(CURL_REDIR_POST_ALL));
    }
}

// Takes the transfer out of the multi handle before either is freed.
class Transfer {
  public:
    // When adding fails the constructor throws and the destructor does not run, so a handle that
    // was never added is not removed.
    Transfer(CURLM* multi, CURL* easy) : multi_(multi), easy_(easy) {
        const CURLMcode result = curl_multi_add_handle(multi, easy);
        if (result != CURLM_OK) throw HttpError(curl_multi_strerror(result), false);
    }
    ~Transfer() { curl_multi_remove_handle(multi_, easy_); }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    // curl_easy_perform would notice a cancel only once a second.
    CURLcode run(const std::atomic<bool>* cancelled) {
        constexpr int poll_milliseconds = 100;
        int running = 1;
        while (true) {
            CURLMcode result = curl_multi_perform(multi_, &running);
            // Looked at before the cancel flag, so an exchange that has just finished counts even
            // when it was cancelled in the same moment.
            if (result == CURLM_OK && running == 0) break;
            if (cancelled && *cancelled) return CURLE_ABORTED_BY_CALLBACK;
            if (result == CURLM_OK) {
                // Wakes as soon as a connection has something to do, and after 100 milliseconds at
                // the latest. That is how long a cancel can go unnoticed while nothing arrives.
                result = curl_multi_poll(multi_, nullptr, 0, poll_milliseconds, nullptr);
            }
            if (result != CURLM_OK) throw HttpError(curl_multi_strerror(result), false);
        }
        int left = 0;
        // The message belongs to libcurl and is gone once the handle is removed, so its result is
        // copied out while this Transfer still lives. No message at all is treated as a failed
        // reception.
        const CURLMsg* message = curl_multi_info_read(multi_, &left);
        return message ? message->data.result : CURLE_RECV_ERROR;
    }

  private:
    CURLM* multi_;
    CURL* easy_;
};

}  // namespace

std::string http_status_text(long status) {
    std::string text = std::to_string(status);
    // The search gives the first code that is not smaller, which may be another one. For 404 it
    // finds the entry itself and gives "404 Not Found"; for 299 it stops at 300, and the text
    // stays "299".
    const auto found = std::ranges::lower_bound(reason_phrases, status, {},
                                                &std::pair<long, std::string_view>::first);
    if (found != reason_phrases.end() && found->first == status) {
        text.append(" ").append(found->second);
    }
    return text;
}

HttpResponse http_exchange(const HttpRequest& request) {
    initialise_curl();
    // The handles point into these, so they come first.
    const HeaderList headers = header_list(request.headers);
    ReceivedBody body{.request = request};
    // libcurl writes here through a pointer, so it is declared before the handle and outlives it.
    // It stays empty when libcurl has nothing more precise to say than the general text for the
    // code.
    char detail[CURL_ERROR_SIZE] = "";

    const Multi multi(curl_multi_init());
    const Easy easy(curl_easy_init());
    if (!multi || !easy) throw std::bad_alloc();
    body.curl = easy.get();
    set_up(easy.get(), request, headers.get(), body);
    curl_easy_setopt(easy.get(), CURLOPT_ERRORBUFFER, detail);

    // The temporary Transfer ends with this statement, which detaches the handle before the checks
    // below can throw. The easy handle itself lives on and is still asked for status and content
    // type.
    const CURLcode result = Transfer(multi.get(), easy.get()).run(request.cancelled);
    // The order of the checks matters: a receiver that threw and an answer that was too long both
    // reach us as a plain write error from libcurl, so the true cause has to be looked for first.
    if (body.failure) std::rethrow_exception(body.failure);
    if (body.too_long) {
        throw HttpError("answer is longer than " + std::to_string(request.max_body) + " bytes",
                        false);
    }
    if (result == CURLE_ABORTED_BY_CALLBACK) throw HttpError("cancelled", false);
    if (result != CURLE_OK) {
        throw HttpError(*detail ? detail : curl_easy_strerror(result),
                        result == CURLE_OPERATION_TIMEDOUT);
    }

    HttpResponse response;
    response.body = std::move(body.bytes);
    curl_easy_getinfo(easy.get(), CURLINFO_RESPONSE_CODE, &response.status);
    // Stays null when the answer names no type. The text belongs to the easy handle, so it is
    // copied before that is freed.
    const char* content_type = nullptr;
    curl_easy_getinfo(easy.get(), CURLINFO_CONTENT_TYPE, &content_type);
    if (content_type) response.content_type = content_type;
    return response;
}

}  // namespace orvan
