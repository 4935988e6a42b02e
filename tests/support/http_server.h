/*
 * Runs a small HTTP/1.1 server inside the test process. The constructor opens the listening socket
 * and starts one thread that accepts connections, and each connection gets a worker that reads one
 * request, calls the handler and sends its reply. Sockets and workers are collected under a mutex
 * and released by the destructor, which first wakes whatever is still blocked. The handler runs on
 * worker threads, possibly several at once, so state it shares with the test needs its own
 * protection.
 */
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <functional>
#include <map>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "base/bytes.h"

namespace orvan {

struct ServedRequest {
    std::string method;
    std::string path;                            // "/a?b=c"
    std::map<std::string, std::string> headers;  // names in lower case
    Bytes body = {};
};

struct ServedReply {
    int status = 200;
    Bytes body = {};
    std::vector<std::string> headers = {};  // "Location: http://..."
    bool hang = false;                      // never answers; the connection stays open
};

// A web server on a free port of the loopback interface, for as long as the object lives. The
// handler runs on one thread for each connection.
class HttpServer {
  public:
    using Handler = std::function<ServedReply(const ServedRequest&)>;

    explicit HttpServer(Handler handler) : handler_(std::move(handler)) {
        listener_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address{};
        // The port stays 0, which lets bind choose a free one; getsockname then writes the chosen
        // port back into address.
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (listener_ < 0 || ::bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
            ::listen(listener_, 64) != 0 ||
            ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
            throw std::runtime_error("no loopback server");
        }
        port_ = ntohs(address.sin_port);
        // Started last, when the socket listens and the port is known.
        acceptor_ = std::thread([this] { accept_connections(); });
    }

    // The order matters. Shutting down the listener wakes accept4, and once the acceptor is joined
    // nobody adds connections or workers. Shutting down the connections then wakes workers blocked
    // in recv, so that they can be joined. The descriptors are closed only after that, because a
    // closed number could be given to another file while a worker still uses it.
    ~HttpServer() {
        ::shutdown(listener_, SHUT_RDWR);
        acceptor_.join();
        ::close(listener_);
        {
            const std::lock_guard lock(mutex_);
            for (const int connection : connections_)
                ::shutdown(connection, SHUT_RDWR);
        }
        for (std::thread& worker : workers_)
            worker.join();
        for (const int connection : connections_)
            ::close(connection);
    }

    // The threads hold a pointer to this object, so it must not be copied.
    HttpServer(const HttpServer&) = delete;
    HttpServer& operator=(const HttpServer&) = delete;

    std::string url(const std::string& path = "/") const {
        return "http://127.0.0.1:" + std::to_string(port_) + path;
    }
    int port() const { return port_; }
    int request_count() const { return request_count_; }

  private:
    void accept_connections() {
        while (true) {
            const int connection = ::accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
            // Reached when the destructor shuts the listener down, and it ends the thread.
            if (connection < 0) return;
            const std::lock_guard lock(mutex_);
            // The descriptor stays in the list after its worker is done; the destructor closes it.
            connections_.push_back(connection);
            workers_.emplace_back([this, connection] { serve(connection); });
        }
    }

    void serve(int connection) {
        ServedRequest request;
        if (!read_request(connection, request)) return;
        // Counted before the handler runs, so a request that is left hanging counts too, while one
        // that breaks off early does not.
        ++request_count_;
        const ServedReply reply = handler_(request);
        if (reply.hang) {
            char ignored;
            // Blocks until the client closes its side or the destructor shuts the connection down.
            while (::recv(connection, &ignored, 1, 0) > 0) {
            }
            return;
        }
        std::string head =
            "HTTP/1.1 " + std::to_string(reply.status) +
            "\r\nConnection: close\r\nContent-Length: " + std::to_string(reply.body.size()) +
            "\r\n";
        for (const std::string& header : reply.headers)
            head += header + "\r\n";
        head += "\r\n";
        if (send_all(connection, as_bytes(head))) send_all(connection, reply.body);
        ::shutdown(connection, SHUT_WR);
    }

    // Gives false when the connection ends before the head and the announced body are complete.
    static bool read_request(int connection, ServedRequest& request) {
        std::string text;
        char buffer[16384];
        const auto read_more = [&] {
            const ssize_t count = ::recv(connection, buffer, sizeof buffer, 0);
            if (count > 0) text.append(buffer, static_cast<std::size_t>(count));
            return count > 0;
        };
        std::size_t head_end;
        // One recv may bring part of the head or already some of the body, so everything is
        // gathered in text.
        while ((head_end = text.find("\r\n\r\n")) == std::string::npos) {
            if (!read_more()) return false;
        }
        const std::size_t method_end = text.find(' ');
        const std::size_t path_end = text.find(' ', method_end + 1);
        request.method = text.substr(0, method_end);
        // For "GET /a HTTP/1.1" the spaces are at 3 and 6, so two characters from position 4 are
        // taken: "/a".
        request.path = text.substr(method_end + 1, path_end - method_end - 1);
        // line is the end of the line just handled, at first the request line. The last header
        // ends where the blank line begins, at head_end, and there the loop stops.
        for (std::size_t line = text.find("\r\n"); line < head_end;) {
            const std::size_t start = line + 2;
            line = text.find("\r\n", start);
            const std::size_t colon = text.find(": ", start);
            // Covers a line without ": ", whether the next one is found in a later line or not at
            // all.
            if (colon >= line) continue;
            std::string name = text.substr(start, colon - start);
            for (char& c : name)
                c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
            request.headers[name] = text.substr(colon + 2, line - colon - 2);
        }
        const auto length = request.headers.find("content-length");
        // Without this header the body counts as empty.
        const std::size_t body_size =
            length == request.headers.end() ? 0 : std::strtoul(length->second.c_str(), nullptr, 10);
        // The 4 is the length of the "\r\n\r\n" behind the head.
        while (text.size() < head_end + 4 + body_size) {
            if (!read_more()) return false;
        }
        request.body = to_bytes(std::string_view(text).substr(head_end + 4, body_size));
        return true;
    }

    static bool send_all(int connection, ByteView bytes) {
        while (!bytes.empty()) {
            // send may take only a part, so the loop goes on with the rest. MSG_NOSIGNAL makes a
            // client that has gone away an error here instead of a signal that would end the test
            // process.
            const ssize_t sent = ::send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
            if (sent <= 0) return false;
            bytes = bytes.subspan(static_cast<std::size_t>(sent));
        }
        return true;
    }

    Handler handler_;
    int listener_ = -1;
    int port_ = 0;
    // Atomic because workers raise it while the test's thread reads it.
    std::atomic<int> request_count_ = 0;
    std::thread acceptor_;
    std::mutex mutex_;
    std::vector<int> connections_;
    std::vector<std::thread> workers_;
};

}  // namespace orvan
