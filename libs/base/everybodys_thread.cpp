/*
 * Keeps page work off threads marked by begin(): must_not_be_here() throws there, except in a copy
 * of the process or once the process-wide permission is given.
 */
#include "everybodys_thread.h"

#include <stdexcept>

#include "forked_server.h"

namespace orvan {

namespace {

thread_local bool is_here = false;
bool is_anything_allowed = false;

}  // namespace

void EverybodysThread::begin() {
    is_here = true;
}

void EverybodysThread::must_not_be_here() {
    if (!is_here || is_anything_allowed || ForkedServer::is_here()) return;
    throw std::logic_error("pages are read and drawn by copies of the process only");
}

void EverybodysThread::allow_anything() {
    is_anything_allowed = true;
}

}  // namespace orvan
