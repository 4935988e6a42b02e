/*
 * Keeps a compiled PCRE2 pattern and searches texts with it. Each search makes its own match data,
 * so find leaves the object unchanged.
 */
#include "expression.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <new>
#include <stdexcept>

#include "base/app_error.h"

namespace orvan::redact {

Expression::Expression(const std::string& text) {
    int error = 0;
    PCRE2_SIZE place = 0;
    code_.reset(::pcre2_compile(reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(),
                                PCRE2_UTF | PCRE2_UCP, &error, &place, nullptr));
    if (!code_) throw std::logic_error("a pattern does not compile");
    ::pcre2_jit_compile(code_.get(), PCRE2_JIT_COMPLETE);  // else it is only slower
}

PatternMatch Expression::find(std::string_view text, std::size_t from) const {
    const std::unique_ptr<pcre2_match_data, void (*)(pcre2_match_data*)> result(
        ::pcre2_match_data_create(1, nullptr), ::pcre2_match_data_free);
    if (!result) throw std::bad_alloc();
    const int found =
        ::pcre2_match(code_.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from,
                      from == 0 ? 0 : PCRE2_NO_UTF_CHECK, result.get(), nullptr);
    if (found == PCRE2_ERROR_NOMATCH) return {};
    if (found < 0) throw AppError("The text of this document could not be searched.");
    const PCRE2_SIZE* ends = ::pcre2_get_ovector_pointer(result.get());
    return {ends[0], ends[1]};
}

void Expression::Free::operator()(pcre2_real_code_8* code) const {
    ::pcre2_code_free(code);
}

}  // namespace orvan::redact
