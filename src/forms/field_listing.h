#pragma once

#include "field_records.h"
#include "pdfobj/glance.h"

namespace orvan::forms {

// The fields of one page that can be seen, in the order in which Tab leads through them. Their
// texts are taken off `text_left`. Throws AppError when that is not enough.
std::vector<FormFieldRow> list_page_fields(const pdfobj::Glance& page, std::size_t page_index,
                                           const std::optional<std::string>& form_da,
                                           std::size_t& text_left);

// Widgets share what they inherit: a small file can hold a thousand that each list the same long
// text or options. This much is listed of all together.
constexpr std::size_t most_listed_text = std::size_t{1} << 28;

std::size_t text_size(const FormFieldRow& row);

}  // namespace orvan::forms
