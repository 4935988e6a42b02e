#pragma once

#include <string>
#include <vector>

namespace orvan {

// What a file has got hold of can do no more than draw a wrong page: copies of this process use
// their memory, read programs' files and fonts, and make copies of their own. They write no file,
// start no program, have no network, and neither read what people keep nor touch other processes.
class Confinement {
  public:
    // For copies that are made from now on. People keep fonts in many places.
    static void let_read(std::vector<std::string> folders);

    // To be called before the copy is made. Throws std::runtime_error when the system can't do it.
    static void prepare();

    // In the copy, for good. It ends where that fails.
    static void begin();
};

}  // namespace orvan
