/*
 * Lets libtiff read and write a TIFF that lives in memory. Opening hands libtiff the object's own
 * address as its handle, and the static callbacks turn that handle back into the object. They
 * share one position, which reads, writes and seeks all move. A failed call leaves its message in
 * problem_, from which error() builds the exception to throw. A written file is complete only
 * after finish().
 */
#include "tiff_file.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <memory>
#include <utility>

namespace orvan::images {

TiffFile::TiffFile() {
    open("w");
}

TiffFile::TiffFile(ByteView bytes) : given_(bytes) {
    open("r");
}

TiffFile::~TiffFile() {
    if (tiff_) TIFFClose(tiff_);
}

void TiffFile::open(const char* mode) {
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
        TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
    // A single allocation may take at most 512 << 20 bytes, which is 512 MiB, so a damaged size
    // field cannot demand more.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), 512 << 20);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), note_error, this);
    // Returning 1 marks the warning as handled, so libtiff does not pass it on to its global
    // handler.
    TIFFOpenOptionsSetWarningHandlerExtR(
        options.get(), [](TIFF*, void*, const char*, const char*, va_list) { return 1; }, nullptr);
    tiff_ = TIFFClientOpenExt(
        "picture", mode, this, read, write, seek, [](thandle_t) { return 0; }, size, nullptr,
        nullptr, options.get());
    if (!tiff_) throw error();
}

Bytes TiffFile::finish() {
    // Flushing first lets a failed write be thrown, since TIFFClose returns nothing.
    if (!TIFFFlush(tiff_)) throw error();
    // The exchange leaves tiff_ null, so the destructor does not close it a second time.
    TIFFClose(std::exchange(tiff_, nullptr));
    return std::move(written_);
}

int TiffFile::note_error(TIFF*, void* file, const char*, const char* format, va_list values) {
    std::vsnprintf(self(file).problem_, sizeof problem_, format, values);
    return 1;
}

tmsize_t TiffFile::read(thandle_t handle, void* out, tmsize_t count) {
    TiffFile& file = self(handle);
    const ByteView bytes = file.bytes();
    // A seek may have gone past the end, so the start is clamped first. With 10 bytes, position 8
    // and count 4, two bytes are copied and the position becomes 10.
    const std::size_t begin = std::min<std::size_t>(file.position_, bytes.size());
    const std::size_t there = std::min(static_cast<std::size_t>(count), bytes.size() - begin);
    std::memcpy(out, bytes.data() + begin, there);
    file.position_ = begin + there;
    return static_cast<tmsize_t>(there);
}

tmsize_t TiffFile::write(thandle_t handle, void* data, tmsize_t count) {
    TiffFile& file = self(handle);
    const std::size_t end = file.position_ + static_cast<std::size_t>(count);
    // Grows only when the write passes the end; going back to patch earlier bytes keeps the size.
    if (end > file.written_.size()) file.written_.resize(end);
    std::memcpy(file.written_.data() + file.position_, data, static_cast<std::size_t>(count));
    file.position_ = end;
    return count;
}

toff_t TiffFile::seek(thandle_t handle, toff_t offset, int from) {
    TiffFile& file = self(handle);
    // toff_t is unsigned, so a negative offset arrives wrapped around and this addition wraps it
    // back.
    if (from == SEEK_CUR) offset += file.position_;
    if (from == SEEK_END) offset += file.bytes().size();
    return file.position_ = offset;
}

}  // namespace orvan::images
