#pragma once

#include <filesystem>

#include "base/bytes.h"

namespace orvan::create {

// New documents begin as files in the system's folder for temporary ones, until people save them
// somewhere. That folder is everybody's: only their owner can read them.

std::filesystem::path temp_folder();  // TMPDIR, else /tmp

// A name that no file has.
std::filesystem::path temp_create_path(const char* extension);

// Makes a file that only its owner can read. Throws AppError, also when there is one already.
void write_private_file(const std::filesystem::path& path, ByteView contents);

// Writes a finished document to a new such file. Throws AppError, and then nothing is left of it.
std::filesystem::path store_temp_pdf(ByteView pdf);

// Deletes such a file; one that has gone already will do. Throws AppError for every other path.
void discard_temp_pdf(const std::filesystem::path& path);

}  // namespace orvan::create
