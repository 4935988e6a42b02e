#pragma once

namespace orvan::desktop {

bool has_graphics_hardware();

// Without graphics hardware the toolkit and the web view would each load the large library that
// imitates it, only to learn that they do without. To be called before the display is opened.
void skip_imitated_graphics();

}  // namespace orvan::desktop
