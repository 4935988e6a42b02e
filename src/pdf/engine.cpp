#include "engine.h"

#include <malloc.h>
#include <pthread.h>

#include <iostream>

#include "base/process.h"
#include "pdfobj/document.h"
#include "redaction_marks.h"

namespace orvan::pdf {

namespace {

// Opening a document and its first change follow each other closer than this.
constexpr std::chrono::milliseconds pause_for_fonts(50);

// What the caller has asked for still goes on, without marks that would be lost otherwise anyway.
void flush_marks_before_change(EngineDocument& document, const std::string& document_id) {
    try {
        flush_redaction_marks(document, document_id);
    } catch (const AppError& error) {
        std::cerr << "[orvanpdf] could not flush redaction marks before mutating " + document_id +
                         ": " + error.debug_text() + "\n";
    }
}

// Whole documents are parsed and written for one change. Handing all that memory back to the system
// and fetching it again for the next step takes as long as the work itself. But each arena keeps
// what was freed in it, and every thread that waits for a page would get one.
void keep_freed_memory() {
    ::mallopt(M_MMAP_THRESHOLD, 4 << 20);
    // Objects are freed by the hundred thousand: joined one by one they don't pile up to be joined
    // again and again.
    ::mallopt(M_MXFAST, 0);
    ::mallopt(M_TRIM_THRESHOLD, 32 << 20);
    ::mallopt(M_TOP_PAD, 2 << 20);
    ::mallopt(M_ARENA_MAX, static_cast<int>(worker_count()));
}

}  // namespace

Engine::Engine(std::chrono::seconds page_limit) : page_limit_(page_limit) {
    // With its first document QPDF makes what all documents share. A copy of the process that is
    // made in that moment would wait for it for ever.
    pdfobj::Document::create_empty();
    thread_ = std::thread([this] { serve(); });
}

Engine::~Engine() {
    {
        const std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    wake_.notify_one();
    thread_.join();
}

void Engine::close_document(const std::string& document_id) {
    post([this, document_id] { documents_.erase(document_id); });
}

void Engine::post(std::function<void()> task) {
    {
        const std::lock_guard lock(mutex_);
        queue_.push_back(std::move(task));
    }
    wake_.notify_one();
}

void Engine::serve() {
    keep_freed_memory();
    ::pthread_setname_np(::pthread_self(), "pdfium-engine");
    available_ = bind_pdfium();
    const auto has_work = [this] { return stopping_ || !queue_.empty(); };
    for (;;) {
        std::unique_lock lock(mutex_);
        if (!knows_fonts_ && !wake_.wait_for(lock, pause_for_fonts, has_work)) {
            lock.unlock();
            learn_fonts();
            continue;
        }
        wake_.wait(lock, has_work);
        if (queue_.empty()) break;
        const std::function<void()> task = std::move(queue_.front());
        queue_.pop_front();
        lock.unlock();
        task();
    }
    documents_.clear();
}

void Engine::learn_fonts() {
    if (!knows_fonts_ && available_) find_system_fonts();
    knows_fonts_ = true;
}

Bytes Engine::ask_copy(RequestKind kind, const std::string& document_id, const char* failure,
                       const Bytes& page_request) {
    const std::shared_ptr<DocumentCopies> copies = request(
        kind, document_id, [](const EngineDocument& document) { return document.copies(); });
    const DocumentCopies::Turn turn(*copies);
    try {
        for (;;) {
            DocumentCopies::Loan loan = request(kind, document_id, [&](EngineDocument& document) {
                learn_fonts();
                limit_idle_copies(*copies);
                return copies->lend(document);
            });
            std::optional<Bytes> answer =
                loan.copy->ask(page_request, page_limit_, &copies->is_closed());
            if (!answer) continue;  // it had just ended, having been idle
            copies->take_back(std::move(loan));
            return std::move(*answer);
        }
    } catch (const AppError&) {
        throw;
    } catch (const ProcessError& error) {
        if (error.kind() == ProcessError::Cancelled) throw AppError(AppError::DocumentNotFound);
        throw AppError(failure);
    } catch (const std::runtime_error& error) {
        throw AppError(error.what());
    }
}

// Somebody who looks through hundreds of documents would otherwise leave a process behind for each.
void Engine::limit_idle_copies(const DocumentCopies& needed) {
    std::size_t idle = 0;
    for (const auto& [id, document] : documents_)
        idle += document->copies()->idle();
    if (idle <= 2 * worker_count()) return;
    for (const auto& [id, document] : documents_) {
        if (document->copies().get() != &needed) document->copies()->discard();
    }
}

const char* const forbidden_by_owner =
    "The owner of this PDF does not allow this. Unlock it with the owner password first.";

void require_possible(RequestKind kind, const EngineDocument& document) {
    if (refuses_signed(kind) && document.has_signatures()) {
        throw AppError(AppError::SignedDocumentReadOnly);
    }
    if (!is_allowed(kind, document.permissions())) throw AppError(forbidden_by_owner);
}

void Engine::require_pdfium() const {
    if (!available_) throw AppError(AppError::PdfiumUnavailable);
}

void Engine::run_framed(RequestKind kind, const std::string& document_id,
                        const std::function<void(EngineDocument&)>& work) {
    const auto entry = documents_.find(document_id);
    if (entry == documents_.end()) throw AppError(AppError::DocumentNotFound);
    EngineDocument& document = *entry->second;
    require_possible(kind, document);
    if (!is_changing(kind)) return work(document);

    flush_marks_before_change(document, document_id);
    run_as_change(document, document_id, [&] { work(document); });
}

}  // namespace orvan::pdf
