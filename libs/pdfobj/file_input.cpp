#include "file_input.h"

#include <algorithm>
#include <qpdf/Buffer.hh>
#include <stdexcept>

#include "base/stack_room.h"
#include "object_streams.h"

namespace orvan::pdfobj {

namespace {

// Objects looked at for all damaged streams together: some seconds.
constexpr std::size_t most_steps = 500'000'000;

// Objects are parsed once, so that a sound file stays far below this.
constexpr std::size_t most_passes = 20;
constexpr std::size_t always_parsed = 100'000'000;

}  // namespace

FileInput::FileInput(ByteView bytes)
    // The buffer only looks at the data.
    : BufferInputSource("document",
                        new Buffer(const_cast<std::uint8_t*>(bytes.data()), bytes.size()), true),
      most_parsed_(always_parsed + most_passes * bytes.size()),
      most_unpacked_(most_unpacked_objects(bytes.size())) {}

FileInput::~FileInput() {
    if (last_read_ == this) last_read_ = nullptr;
}

thread_local FileInput* FileInput::last_read_ = nullptr;

void FileInput::count_unpacked(std::size_t size) {
    if (last_read_ == nullptr) return;
    last_read_->unpacked_size_ += size;
    if (!last_read_->is_endless()) return;
    last_read_->has_given_up_ = true;
    throw std::runtime_error("the file unfolds to too much");
}

void FileInput::seek(qpdf_offset_t offset, int whence) {
    has_given_up_ =
        has_given_up_ || stack_is_nearly_full() || is_too_damaged() || parsed_size_ > most_parsed_;
    // QPDF takes an exception of its own for a sign that the whole file has to be repaired.
    if (has_given_up_) throw std::runtime_error("the file is too damaged");
    if (remembers_places_ && whence == SEEK_SET) {
        places_.push_back(static_cast<std::uint64_t>(offset));
    }
    last_read_ = this;
    BufferInputSource::seek(offset, whence);
}

std::vector<std::uint64_t> FileInput::places() const {
    std::vector<std::uint64_t> places = places_;
    std::ranges::sort(places);
    const auto repeated = std::ranges::unique(places);
    places.erase(repeated.begin(), repeated.end());
    return places;
}

std::size_t FileInput::read(char* target, std::size_t length) {
    const std::size_t size = BufferInputSource::read(target, length);
    constexpr std::size_t parser_step = 128;  // streams are read in larger ones
    if (length <= parser_step) parsed_size_ += size;
    return size;
}

bool FileInput::is_too_damaged() {
    if (reader_ == nullptr || reader_->numWarnings() <= most_warnings_) return false;
    if (has_counted_) return true;
    has_counted_ = true;
    const std::size_t objects = reader_->getXRefTable().size();
    most_warnings_ = std::max(most_warnings_, most_steps / std::max<std::size_t>(objects, 1));
    return reader_->numWarnings() > most_warnings_;
}

}  // namespace orvan::pdfobj
