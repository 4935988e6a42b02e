#pragma once

namespace orvan::app {

struct RunOptions {
    bool automation = false;  // a test's driver may control the page
};

// The whole program: answers its exit status. A second start hands its files to the running
// program and ends.
int run_app(int argument_count, char** arguments, const RunOptions& options = {});

}  // namespace orvan::app
