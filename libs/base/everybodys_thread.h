#pragma once

namespace orvan {

// The contents of pages can be made to keep whoever reads or draws them for ever. So the thread
// that all documents wait for does neither: it leaves that to copies of the process, which end in
// time, and every function that begins to read or draw a page makes sure of it here.
class EverybodysThread {
  public:
    // The calling thread is one from now on. In a copy of the process it is nobody's.
    static void begin();

    // Throws std::logic_error there: the caller belongs into Engine::request_apart() or
    // Engine::change_apart().
    static void must_not_be_here();

    // For tests with pages of their own.
    static void allow_anything();
};

}  // namespace orvan
