/*
 * Declares the commands that collect files and captures waiting from launch, and those for the
 * default PDF application.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer take_launch_files(AppState& state, const Arguments& arguments);
Answer take_launch_print_capture(AppState& state, const Arguments& arguments);
Answer pdf_default_status(AppState& state, const Arguments& arguments);
Answer set_default_pdf_handler(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
