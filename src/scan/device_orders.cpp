/*
 * Moves whole messages over a socket, trying again whenever a signal interrupts the call.
 */
#include "device_orders.h"

#include <sys/socket.h>

#include <cerrno>

namespace orvan::scan {

std::optional<Bytes> receive_message(int socket) {
    constexpr std::size_t largest = 65536;  // far more than a record takes
    Bytes message(largest);
    ssize_t size;
    do {
        size = ::recv(socket, message.data(), message.size(), 0);
    } while (size < 0 && errno == EINTR);
    // Zero means that the other end has closed, less means an error; the caller gets no message
    // for both.
    if (size <= 0) return std::nullopt;
    message.resize(static_cast<std::size_t>(size));
    return message;
}

void send_message(int socket, ByteView message) {
    while (::send(socket, message.data(), message.size(), MSG_NOSIGNAL) < 0 && errno == EINTR) {
    }
}

}  // namespace orvan::scan
