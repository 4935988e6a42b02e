#include "file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "descriptor.h"
#include "large_bytes.h"
#include "system_text.h"

namespace orvan {

FileError::FileError(int error_number) : FileError(error_number, system_text(error_number)) {}

FileError::FileError(int error_number, const std::string& text)
    : std::runtime_error(text), error_number_(error_number) {}

Bytes read_file(const std::filesystem::path& path, const std::function<void()>& pause_point) {
    if (!regular_file_status(path)) throw FileError(ENOENT);
    const Descriptor file(path, O_RDONLY);
    // The size is a hint only: files of /proc state none, and a file may grow meanwhile.
    Bytes bytes;
    reserve_for_file(bytes, static_cast<std::size_t>(file.status().st_size) + 1);
    std::size_t used = 0;
    for (;;) {
        // In steps that stay in the processor's cache between being zeroed and being filled.
        constexpr std::size_t step = 256 << 10;
        if (used == bytes.capacity()) bytes.reserve(bytes.capacity() * 2 + 4096);
        if (used == bytes.size()) bytes.resize(std::min(used + step, bytes.capacity()));
        if (pause_point) pause_point();
        const ssize_t got = ::read(file.get(), bytes.data() + used, bytes.size() - used);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) throw_file_error();
        if (got == 0) break;
        used += static_cast<std::size_t>(got);
    }
    bytes.resize(used);
    return bytes;
}

}  // namespace orvan
