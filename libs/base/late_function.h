#pragma once

#include <atomic>

namespace orvan {

// Throws std::runtime_error.
void* find_late_function(const char* library, const char* name);

// A function of a system library that is loaded when it is first called. What is linked takes its
// time at each start of the program, and some libraries bring twenty others with them. Those that
// are loaded late are listed in tools/package.sh.
template <typename Function>
class LateFunction {
  public:
    constexpr LateFunction(const char* library, const char* name)
        : library_(library), name_(name) {}

    template <typename... Arguments>
    auto operator()(Arguments... arguments) const {
        Function* function = function_;
        if (function == nullptr) {
            function = reinterpret_cast<Function*>(find_late_function(library_, name_));
            function_ = function;
        }
        return function(arguments...);
    }

  private:
    const char* library_;
    const char* name_;
    mutable std::atomic<Function*> function_ = nullptr;
};

// Stands for the library's own function inside the namespace where it is written:
//     LATE("libcurl.so.4", curl_easy_init);
#define LATE(library, name)                                               \
    inline constinit const ::orvan::LateFunction<decltype(::name)> name { \
        library, #name                                                    \
    }

}  // namespace orvan
