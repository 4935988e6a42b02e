#include "document_copies.h"

#include "engine_document.h"

namespace orvan::pdf {

namespace {

Bytes do_page_work(EngineDocument& document, ByteView request) {
    Unpacker values(request);
    const auto call = reinterpret_cast<PageCall>(values.take<std::uintptr_t>());
    return call(document, values);
}

}  // namespace

// Pages of maps and plans take many times the size of their file, and so much is theirs. What takes
// gigabytes without holding anything ends soon.
std::uint64_t DocumentCopies::memory_limit(std::size_t file_size) {
    return (std::uint64_t{512} << 20) + 50 * file_size;
}

DocumentCopies::Loan DocumentCopies::lend(EngineDocument& document) {
    {
        const std::lock_guard lock(mutex_);
        if (!free_.empty()) {
            Loan loan{std::move(free_.back()), state_};
            free_.pop_back();
            return loan;
        }
    }
    document.pdfium().has_drawable_form();  // else each copy would look for itself
    return {std::make_unique<ForkedServer>(
                [&document](ByteView request) { return do_page_work(document, request); },
                memory_limit(document.file()->size())),
            state_};
}

void DocumentCopies::take_back(Loan loan) {
    const std::lock_guard lock(mutex_);
    if (loan.state == state_) free_.push_back(std::move(loan.copy));
}

std::size_t DocumentCopies::idle() {
    const std::lock_guard lock(mutex_);
    return free_.size();
}

void DocumentCopies::discard() {
    const std::lock_guard lock(mutex_);
    ++state_;
    free_.clear();
}

}  // namespace orvan::pdf
