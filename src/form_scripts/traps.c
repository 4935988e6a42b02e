// In C, as only there the runtime's header tells that each thread has a place of its own to jump
// to.
#include "traps.h"

#include <wasm-rt-impl.h>
#if __has_include(<wasm-rt-exceptions.h>)
#include <wasm-rt-exceptions.h>
#endif

int run_until_trap(void (*work)(void*), void* context) {
    if (wasm_rt_impl_try() != WASM_RT_TRAP_NONE) return 0;
    work(context);
    return 1;
}
