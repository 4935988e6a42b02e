#pragma once

#include "scanners.h"

namespace orvan::scan {

// How the program and the process that holds a scanner talk: packed records, each a message of its
// own on a socket. Orders go there, reports come back. The scanner is let go when the socket
// closes.

std::optional<Bytes> receive_message(int socket);  // none: the other side has gone
void send_message(int socket, ByteView message);   // to nobody when the other side has gone

// Throws std::runtime_error for what is no such record.
template <typename Record>
std::optional<Record> receive_record(int socket) {
    const std::optional<Bytes> message = receive_message(socket);
    if (!message) return std::nullopt;
    return Unpacker(*message).take<Record>();
}

template <typename Record>
void send_record(int socket, const Record& record) {
    send_message(socket, packed(record));
}

}  // namespace orvan::scan
