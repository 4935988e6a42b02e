#pragma once

namespace screencapture {

// The desktop's own dialog asks the user what to capture; its picture is moved to `output`. Also
// true when he gave up.
bool ask_desktop(const char* output);

}  // namespace screencapture
