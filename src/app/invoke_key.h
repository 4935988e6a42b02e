#pragma once

#include <string>

namespace orvan::app {

// A secret of 20 characters, new at every start. The page carries it on every request, so that
// nothing else that comes to run in the web view can call a command.
std::string make_invoke_key();

}  // namespace orvan::app
