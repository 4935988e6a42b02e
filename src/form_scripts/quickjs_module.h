/*
 * Brings in the generated module and the wasm runtime, and lets interpreter.cpp use one set of
 * names with either generation of wasm2c. The older one is known by its lack of
 * wasm-rt-exceptions.h; macros then turn the newer names into its own. They work on definitions as
 * well as calls, so a name used in interpreter.cpp but absent here would fail to compile or link
 * only on the older system.
 */
#pragma once

#include <quickjs.h>
#include <wasm-rt.h>

// Debian 12 has wasm2c 1.0.32, which gave everything another name and wanted to be told before the
// first instance.
#if !__has_include(<wasm-rt-exceptions.h>)
#define w2c_quickjs Z_quickjs_instance_t
// Renames the struct that interpreter.cpp defines too, so that it is the type which the module's
// imports take.
#define w2c_env Z_env_instance_t
#define w2c_wasi__snapshot__preview1 Z_wasi_snapshot_preview1_instance_t
#define wasm2c_quickjs_free Z_quickjs_free
#define w2c_quickjs_0x5Finitialize Z_quickjsZ__initialize
#define w2c_quickjs_qjs_eval Z_quickjsZ_qjs_eval
#define w2c_quickjs_qjs_get_string_len Z_quickjsZ_qjs_get_string_len
#define w2c_quickjs_qjs_init Z_quickjsZ_qjs_init
#define w2c_quickjs_qjs_is_exception Z_quickjsZ_qjs_is_exception
#define w2c_quickjs_qjs_set_interrupt_handler Z_quickjsZ_qjs_set_interrupt_handler
#define w2c_quickjs_qjs_set_max_stack_size Z_quickjsZ_qjs_set_max_stack_size
#define w2c_quickjs_qjs_set_memory_limit Z_quickjsZ_qjs_set_memory_limit
#define w2c_quickjs_wasm_malloc Z_quickjsZ_wasm_malloc
// From here on the module is the caller and interpreter.cpp holds the bodies.
#define w2c_env_host_call Z_envZ_host_call
#define w2c_env_host_get_timezone_offset Z_envZ_host_get_timezone_offset
#define w2c_env_host_interrupt Z_envZ_host_interrupt
#define w2c_env_host_module_load Z_envZ_host_module_load
#define w2c_env_host_module_normalize Z_envZ_host_module_normalize
#define w2c_env_host_promise_rejection Z_envZ_host_promise_rejection
#define w2c_wasi__snapshot__preview1_clock_time_get Z_wasi_snapshot_preview1Z_clock_time_get
#define w2c_wasi__snapshot__preview1_fd_close Z_wasi_snapshot_preview1Z_fd_close
#define w2c_wasi__snapshot__preview1_fd_fdstat_get Z_wasi_snapshot_preview1Z_fd_fdstat_get
#define w2c_wasi__snapshot__preview1_fd_seek Z_wasi_snapshot_preview1Z_fd_seek
#define w2c_wasi__snapshot__preview1_fd_write Z_wasi_snapshot_preview1Z_fd_write
#define w2c_wasi__snapshot__preview1_random_get Z_wasi_snapshot_preview1Z_random_get

// Stands below the macros because its parameter types need them.
inline void wasm2c_quickjs_instantiate(w2c_quickjs* module, w2c_env* host,
                                       w2c_wasi__snapshot__preview1* system) {
    Z_quickjs_init_module();
    Z_quickjs_instantiate(module, host, system);
}
#endif
