#pragma once

namespace orvan {

// Whether the calling thread's stack is almost full. For recursions that are not ours to rewrite:
// an overflow ends the process, while an exception thrown in time is an error like any other.
bool stack_is_nearly_full();

}  // namespace orvan
