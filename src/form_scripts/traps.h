#pragma once

#ifdef __cplusplus
extern "C" {
#endif

// False when the interpreter came upon what it can't handle, and work(context) was left at once,
// without destructors.
int run_until_trap(void (*work)(void*), void* context);

#ifdef __cplusplus
}
#endif
