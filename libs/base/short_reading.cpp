#include "short_reading.h"

#include <cstdint>
#include <stdexcept>
#include <utility>

namespace orvan {

namespace {

// All pages of a thick book, which takes half a second.
constexpr std::size_t most_read = std::size_t{96} << 20;

thread_local ShortReading* own = nullptr;
thread_local std::size_t uncounted = 0;  // of it, by this thread

}  // namespace

ShortReading::ShortReading() : left_(most_read) {
    own = this;
}

ShortReading::~ShortReading() {
    own = nullptr;
}

bool ShortReading::suffices_for(const std::function<void()>& work) {
    const ShortReading reading;
    try {
        work();
    } catch (const std::exception&) {
        if (!reading.was_too_long()) throw;
    }
    return !reading.was_too_long();
}

ShortReading::Help::Help(ShortReading* reading) {
    own = reading;
}

ShortReading::Help::~Help() {
    own = nullptr;
}

ShortReading* ShortReading::current() {
    return own;
}

std::size_t ShortReading::left() {
    return own == nullptr ? SIZE_MAX : own->left_.load();
}

void ShortReading::count(std::size_t size) {
    if (own == nullptr) return;
    // Threads that share a reading would wait for each other all the time.
    constexpr std::size_t worth_counting = 1 << 16;
    uncounted += size;
    if (uncounted < worth_counting && !own->was_too_long()) return;
    size = std::exchange(uncounted, 0);
    std::size_t left = own->left_;
    while (!own->left_.compare_exchange_weak(left, left > size ? left - size : 0)) {
    }
    if (own->was_too_long()) throw std::runtime_error("this takes too long here");
}

}  // namespace orvan
