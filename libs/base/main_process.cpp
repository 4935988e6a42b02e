/*
 * Two process-wide flags and a question to ForkedServer decide whether work on pages may go on
 * here or throws.
 */
#include "main_process.h"

#include <atomic>
#include <stdexcept>

#include "forked_server.h"

namespace orvan {

namespace {

std::atomic<bool> is_here = false;
std::atomic<bool> is_anything_allowed = false;

}  // namespace

void MainProcess::begin() {
    is_here = true;
}

void MainProcess::must_not_be_here() {
    // A forked copy inherits is_here as true, hence the question to ForkedServer.
    if (!is_here || is_anything_allowed || ForkedServer::is_here()) return;
    throw std::logic_error("pages are read and drawn by copies of the process only");
}

void MainProcess::allow_anything() {
    is_anything_allowed = true;
}

}  // namespace orvan
