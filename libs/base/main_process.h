#pragma once

namespace orvan {

// The contents of pages can be made to keep whoever reads or draws them for ever, and to fill the
// memory. So the process that holds people's documents does neither: it leaves that to copies of
// itself, which end in time, and every function that begins to read or draw a page makes sure of it
// here. Only short readings may do so themselves (see ShortReading).
class MainProcess {
  public:
    // This process is one from now on. Its copies are not.
    static void begin();

    // Throws std::logic_error there: the caller belongs into Engine::request_apart(),
    // Engine::change_apart() or Engine::work_apart().
    static void must_not_be_here();

    // For tests with pages of their own.
    static void allow_anything();
};

}  // namespace orvan
