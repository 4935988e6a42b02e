/*
 * Runs QuickJS as a WebAssembly module that has been turned into C. For each script evaluate makes
 * a new Interpreter, with its own module and host state, and runs it under run_until_trap. Strings
 * cross over as offsets into the module's linear memory: store copies them in, text_of copies the
 * result out. The extern "C" functions are what the module calls in return: they stop long
 * scripts, tell the time and give random bytes, while the others do nothing or refuse.
 */
#include "interpreter.h"

#include <cstdint>
#include <cstring>
#include <ctime>
#include <limits>
#include <random>
#include <utility>

#include "quickjs_module.h"
#include "traps.h"

namespace {

constexpr std::uint32_t memory_limit = 64 << 20;
// Enough for calls nested 512 deep, and then some.
constexpr std::uint32_t stack_limit = 512 << 10;

// The interpreter asks now and then whether it should go on. An honest loop of 100,000 rounds stays
// well below this.
constexpr int question_limit = 1000;
// Processor time, as std::clock counts it, so waiting for a turn doesn't use it up.
constexpr std::clock_t time_limit = 2 * CLOCKS_PER_SEC;

constexpr std::uint32_t success = 0;
constexpr std::uint32_t not_supported = 52;

}  // namespace

// What the interpreter is given of the world outside.
struct w2c_env {
    int questions = 0;
    std::clock_t start = std::clock();
};

// Null until the Interpreter is constructed, as the linear memory exists only once the module has
// been instantiated.
struct w2c_wasi__snapshot__preview1 {
    std::uint8_t* memory = nullptr;
};

extern "C" {

// Anything but 0 stops the script. While time is left, the first 999 questions get 0 and the
// 1000th gets 1. Both counts begin anew with each Interpreter.
u32 w2c_env_host_interrupt(w2c_env* run) {
    return ++run->questions >= question_limit || std::clock() - run->start > time_limit;
}

// Seconds east of Greenwich at a time that comes in two halves.
u32 w2c_env_host_get_timezone_offset(w2c_env*, u32 high, u32 low) {
    // Joined without a sign and then converted, so times before 1970 survive: two halves of
    // 0xFFFFFFFF make -1.
    const auto time = static_cast<std::time_t>(std::uint64_t{high} << 32 | low);
    std::tm local{};
    ::localtime_r(&time, &local);
    // West of Greenwich the offset is negative and wraps: -3600 goes out as 4294963696, the same
    // 32 bits.
    return static_cast<u32>(local.tm_gmtoff);
}

// The module is linked against its imports by name, so each needs a body, even one that does
// nothing.
u32 w2c_env_host_call(w2c_env*, u32, u32, u32, u32, u32) {
    return 0;
}
u32 w2c_env_host_module_load(w2c_env*, u32, u32) {
    return 0;
}
u32 w2c_env_host_module_normalize(w2c_env*, u32, u32) {
    return 0;
}
void w2c_env_host_promise_rejection(w2c_env*, u32, u32, u32) {}

u32 w2c_wasi__snapshot__preview1_clock_time_get(w2c_wasi__snapshot__preview1* system, u32, u64,
                                                u32 result) {
    std::timespec now{};
    std::timespec_get(&now, TIME_UTC);
    // Nanoseconds since 1970, whichever clock was asked for: 3 s and 5 ns make 3,000,000,005.
    const auto time = static_cast<std::uint64_t>(now.tv_sec) * 1'000'000'000 +
                      static_cast<std::uint64_t>(now.tv_nsec);
    std::memcpy(system->memory + result, &time, sizeof time);
    return success;
}

u32 w2c_wasi__snapshot__preview1_random_get(w2c_wasi__snapshot__preview1* system, u32 to,
                                            u32 size) {
    // Nothing here depends on secrets.
    static std::minstd_rand numbers(static_cast<unsigned>(std::time(nullptr)));
    // Bits 8 to 15 of each number make one byte. The generator is static, so a later script in
    // this process goes on where the last one stopped.
    for (u32 i = 0; i < size; ++i)
        system->memory[to + i] = static_cast<std::uint8_t>(numbers() >> 8);
    return success;
}

u32 w2c_wasi__snapshot__preview1_fd_close(w2c_wasi__snapshot__preview1*, u32) {
    return not_supported;
}
u32 w2c_wasi__snapshot__preview1_fd_fdstat_get(w2c_wasi__snapshot__preview1*, u32, u32) {
    return not_supported;
}
u32 w2c_wasi__snapshot__preview1_fd_seek(w2c_wasi__snapshot__preview1*, u32, u64, u32, u32) {
    return not_supported;
}
u32 w2c_wasi__snapshot__preview1_fd_write(w2c_wasi__snapshot__preview1*, u32, u32, u32, u32) {
    return not_supported;
}

}  // extern "C"

namespace orvan::form_scripts {

namespace {

// Not to be copied, as the module keeps pointers to the run_ and system_ beside it.
class Interpreter {
  public:
    Interpreter() {
        wasm2c_quickjs_instantiate(&module_, &run_, &system_);
        system_.memory = module_.w2c_memory.data;
    }
    ~Interpreter() { wasm2c_quickjs_free(&module_); }
    Interpreter(const Interpreter&) = delete;
    Interpreter& operator=(const Interpreter&) = delete;

    // None when the script throws or never began. Traps on what the interpreter can't handle.
    std::optional<std::string> run(std::string_view script) {
        // This sets up the module's own static data, so it comes before any other call. The limits
        // need the runtime that qjs_init makes and must stand before the script is evaluated.
        w2c_quickjs_0x5Finitialize(&module_);
        if (w2c_quickjs_qjs_init(&module_) != 0) return std::nullopt;
        w2c_quickjs_qjs_set_memory_limit(&module_, memory_limit);
        w2c_quickjs_qjs_set_max_stack_size(&module_, stack_limit);
        w2c_quickjs_qjs_set_interrupt_handler(&module_, 1);

        // Nothing stored here is freed singly: the whole memory goes with the Interpreter.
        const u32 text = store(script);
        const u32 name = store("form");
        if (text == 0 || name == 0) return std::nullopt;
        const u32 value =
            w2c_quickjs_qjs_eval(&module_, text, static_cast<u32>(script.size()), name, 0);
        if (w2c_quickjs_qjs_is_exception(&module_, value) != 0) return std::nullopt;
        return text_of(value);
    }

  private:
    // With the zero behind it that the interpreter wants. 0 when there is no room.
    u32 store(std::string_view text) {
        const u32 place = w2c_quickjs_wasm_malloc(&module_, static_cast<u32>(text.size()) + 1);
        if (place == 0) return 0;
        std::memcpy(system_.memory + place, text.data(), text.size());
        system_.memory[place + text.size()] = 0;
        return place;
    }

    // The length comes back through a place in linear memory. It is used instead of a closing
    // zero, since answers may hold zeros that CalculationScripts::run splits them at.
    std::optional<std::string> text_of(u32 value) {
        const u32 size_at = w2c_quickjs_wasm_malloc(&module_, sizeof(u32));
        if (size_at == 0) return std::nullopt;
        const u32 text = w2c_quickjs_qjs_get_string_len(&module_, value, size_at);
        if (text == 0) return std::nullopt;
        u32 size = 0;
        std::memcpy(&size, system_.memory + size_at, sizeof size);
        const u32 end = module_.w2c_memory.size;
        // Subtracted, as a sum could wrap: with end 1000, text 900 and size 4294967280, text +
        // size would be 884 and pass, but only 100 bytes are left.
        if (text > end || size > end - text) return std::nullopt;
        return std::string(reinterpret_cast<const char*>(system_.memory + text), size);
    }

    w2c_quickjs module_{};
    w2c_env run_;
    w2c_wasi__snapshot__preview1 system_;
};

}  // namespace

std::optional<std::string> evaluate(std::string_view script) {
    // Also keeps the size plus one in store within 32 bits.
    if (script.size() >= std::numeric_limits<std::int32_t>::max()) return std::nullopt;
    if (!wasm_rt_is_initialized()) wasm_rt_init();
    struct {
        std::string_view script;
        Interpreter interpreter;
        std::optional<std::string> value;
    } task{script, {}, {}};
    // A trap leaves frames of C and those of Interpreter, which own nothing.
    run_until_trap(
        [](void* context) {
            auto& run = *static_cast<decltype(task)*>(context);
            run.value = run.interpreter.run(run.script);
        },
        &task);
    // After a trap nothing was assigned, so this is none. The task lies outside the frames that
    // were left, so its Interpreter still frees the module.
    return std::move(task.value);
}

}  // namespace orvan::form_scripts
