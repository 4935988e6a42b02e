#pragma once

namespace orvan::form_scripts {

// From now on this process can use its memory, the connections that it has, the clock, and end.
// Every other system call fails. Throws std::runtime_error when the system can't do that.
void give_up_system_calls();

}  // namespace orvan::form_scripts
