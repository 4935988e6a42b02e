#include "file_input.h"

#include <pthread.h>

#include <algorithm>
#include <climits>
#include <cstdint>
#include <qpdf/Buffer.hh>
#include <stdexcept>

#include "incremental_update.h"
#include "number_room.h"
#include "object_streams.h"
#include "reference_scan.h"

namespace orvan::pdfobj {

namespace {

// Objects looked at for all damaged streams together: some seconds.
constexpr std::size_t most_steps = 500'000'000;

// Objects are parsed once, so that a sound file stays far below this.
constexpr std::size_t most_passes = 20;
constexpr std::size_t always_parsed = 100'000'000;

// Version 11 remembers them.
constexpr bool forgets_missing_objects = QPDF_MAJOR_VERSION > 11;

// With all white space that usual writers put into it.
constexpr std::size_t longest_reference = 64;

constexpr std::size_t needed_room = 512 * 1024;  // to catch the exception and go on

// The lowest address that recursions may come to.
std::uintptr_t find_floor() {
    pthread_attr_t attributes;
    if (::pthread_getattr_np(::pthread_self(), &attributes) != 0) return 0;
    void* lowest = nullptr;
    std::size_t size = 0;
    const bool is_known = ::pthread_attr_getstack(&attributes, &lowest, &size) == 0;
    ::pthread_attr_destroy(&attributes);
    if (!is_known) return 0;
    return reinterpret_cast<std::uintptr_t>(lowest) + std::min(needed_room, size / 2);
}

// Recursions of QPDF are not ours to rewrite: an overflow ends the process, while an exception
// thrown in time is an error like any other.
bool stack_is_nearly_full() {
    thread_local const std::uintptr_t floor = find_floor();
    return reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) < floor;
}

// What QPDF 12 needs behind some files, or it loses objects of theirs.
std::string supplement(ByteView file) {
    if (!lacks_room(file)) return "";
    return std::string(size_with_room(file) - file.size(), ' ') + "\nstartxref\n" +
           std::to_string(last_startxref(file).value_or(0)) + "\n%%EOF\n";
}

Buffer* buffer_of(ByteView file) {
    const std::string end = supplement(file);
    // It only looks at the data.
    if (end.empty()) return new Buffer(const_cast<std::uint8_t*>(file.data()), file.size());
    auto* const buffer = new Buffer(file.size() + end.size());
    std::ranges::copy(end, std::ranges::copy(file, buffer->getBuffer()).out);
    return buffer;
}

}  // namespace

FileInput::FileInput(ByteView bytes, QPDF& reader)
    : BufferInputSource("document", buffer_of(bytes), true),
      file_(as_text(bytes)),
      reader_(reader),
      most_parsed_(always_parsed + most_passes * bytes.size()),
      most_unpacked_(most_unpacked_objects(bytes.size())) {}

FileInput::~FileInput() {
    if (last_read_ == this) last_read_ = nullptr;
}

thread_local FileInput* FileInput::last_read_ = nullptr;

std::string_view FileInput::read_unpacked(std::string_view piece) {
    if (last_read_ == nullptr) return piece;
    FileInput& input = *last_read_;
    input.unpacked_size_ += piece.size();
    if (input.is_endless()) {
        input.has_given_up_ = true;
        throw std::runtime_error("the file unfolds to too much");
    }
    if (!forgets_missing_objects) return piece;
    std::string& text = input.unpacked_;
    text.erase(0, text.size() - std::min(text.size(), longest_reference));
    const std::size_t begin = text.size();
    text += piece;
    input.prepare(text, begin, std::span(text).subspan(begin));
    return std::string_view(text).substr(begin);
}

// The piece of the text from `begin` on is about to be parsed.
void FileInput::prepare(std::string_view text, std::size_t begin, std::span<char> piece) {
    constexpr std::string_view highest = "0000000002147483647";
    const std::size_t end = begin + piece.size();
    find_references(text, begin, end + longest_reference, [&](const WrittenReference& reference) {
        if (reference.number <= INT_MAX) {
            if (reference.last < end) name(reference);
            return;
        }
        const std::size_t last = std::min(end, reference.end);
        for (std::size_t at = std::max(begin, reference.begin); at < last; ++at)
            piece[at - begin] = highest[highest.size() - (reference.end - at)];
    });
}

void FileInput::name(const WrittenReference& reference) {
    if (reference.number > largest_object_number) return;
    object_of(reader_, {static_cast<std::uint32_t>(reference.number), reference.generation});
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
    const bool is_parsed = length <= parser_step;
    if (is_parsed) parsed_size_ += size;
    if (!forgets_missing_objects) return size;
    const std::size_t begin = static_cast<std::size_t>(tell()) - size;
    if (begin >= file_.size()) return size;
    if (is_parsed) {
        prepare(file_, begin, {target, size});
    } else {  // it can be an object stream that isn't packed
        find_references(file_, begin, begin + size, [&](const auto& found) { name(found); });
    }
    return size;
}

bool FileInput::is_too_damaged() {
    if (!limits_damage_ || reader_.numWarnings() <= most_warnings_) return false;
    if (has_counted_) return true;
    has_counted_ = true;
    const std::size_t objects = reader_.getXRefTable().size();
    most_warnings_ = std::max(most_warnings_, most_steps / std::max<std::size_t>(objects, 1));
    return reader_.numWarnings() > most_warnings_;
}

}  // namespace orvan::pdfobj
