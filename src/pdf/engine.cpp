/*
 * Runs the work on open documents on one thread, which takes tasks from a queue, and leaves what
 * may take long to forked copies of the process. ask_copy borrows a copy for a request about pages
 * and waits for it on the caller's thread. change_by_copy has a change made in a fresh copy and
 * takes the result over on the engine thread; meanwhile tasks for that document are parked in
 * waiting_. run_framed makes the other changes on the engine thread itself.
 */
#include "engine.h"

#include <pthread.h>

#include <algorithm>
#include <iostream>
#include <semaphore>

#include "base/main_process.h"
#include "base/process.h"
#include "base/short_reading.h"
#include "change_by_copy.h"
#include "pdfobj/document.h"
#include "redaction_marks.h"

namespace orvan::pdf {

namespace {

// Commands that belong together follow each other closer than this.
constexpr std::chrono::milliseconds pause_to_prepare(1000);

// What the caller has asked for still goes on, without marks that would be lost otherwise anyway.
void flush_marks_before_change(EngineDocument& document, const std::string& document_id) {
    try {
        flush_redaction_marks(document);
    } catch (const AppError& error) {
        std::cerr << "[orvanpdf] could not flush redaction marks before mutating " + document_id +
                         ": " + error.debug_text() + "\n";
    }
}

// However large the file is, nobody waits longer for a page.
constexpr std::chrono::seconds longest_page(60);

constexpr const char* endless_change =
    "Something on a page of this document takes too much time or memory, so nothing was changed. "
    "Delete the page that cannot be shown, and try again.";

// A small file that keeps a copy busy for long was made to; a large one may have reasons.
std::chrono::seconds time_for_work(std::chrono::seconds of_page, std::size_t file_size) {
    // One second for each 256 KiB: a file of 10 MiB adds 40 seconds, one below 256 KiB adds none.
    constexpr std::size_t size_for_a_second = 1 << 18;
    return of_page + std::chrono::seconds(file_size / size_for_a_second);
}

// What goes over a whole document may look at every page.
std::chrono::seconds time_for_pages(std::size_t count) {
    // A document of 200 pages adds 50 seconds, one of fewer than four adds none.
    constexpr std::size_t pages_in_a_second = 4;
    return std::chrono::seconds(count / pages_in_a_second);
}

// Asks until there is an answer. Throws AppError.
Bytes answer_of(const char* failure, const std::function<std::optional<Bytes>()>& ask) {
    try {
        for (;;) {
            // No answer means another round, for which `ask` sets everything up anew, so it has to
            // bear being called repeatedly.
            if (std::optional<Bytes> answer = ask()) return std::move(*answer);
        }
    } catch (const AppError&) {
        throw;
    } catch (const ProcessError& error) {
        // The callers that work on an open document pass the flag that tells of its closing, so a
        // cancelled wait means that the document is gone.
        if (error.kind() == ProcessError::Cancelled) throw AppError(AppError::DocumentNotFound);
        throw AppError(failure);
    } catch (const std::runtime_error& error) {
        throw AppError(error.what());
    }
}

}  // namespace

Engine::Engine(std::chrono::seconds page_limit) : page_limit_(page_limit) {
    // With its first document QPDF makes what all documents share. A copy of the process that is
    // made in that moment would wait for it for ever.
    pdfobj::Document::create_empty();
    // Started in the body, when all members have been constructed, as serve() uses them at once.
    thread_ = std::thread([this] { serve(); });
}

Engine::~Engine() {
    {
        // Set under the mutex: otherwise the engine thread could test the flag, miss the
        // notification and sleep on.
        const std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    wake_.notify_one();
    // Tasks that are queued already still run before the thread ends.
    thread_.join();
}

void Engine::close_document(const std::string& document_id) {
    // This only asks for it; the document goes when the engine thread gets there. The id is
    // captured as a copy, since the caller's string may be gone by then.
    post({"", [this, document_id] { documents_.erase(document_id); }});
}

void Engine::post(Task task) {
    {
        const std::lock_guard lock(mutex_);
        queue_.push_back(std::move(task));
    }
    wake_.notify_one();
}

void Engine::serve() {
    ::pthread_setname_np(::pthread_self(), "pdfium-engine");
    available_ = bind_pdfium();
    MainProcess::begin();
    const auto has_work = [this] { return stopping_ || !queue_.empty(); };
    auto pause = pause_to_prepare;
    for (;;) {
        std::unique_lock lock(mutex_);
        // While something is left to prepare, the wait ends after `pause`. After the first step
        // the pause is zero, so steps follow each other for as long as the queue is empty, and a
        // new task waits for one step at most.
        if (!are_copies_prepared_ && !wake_.wait_for(lock, pause, has_work)) {
            lock.unlock();
            are_copies_prepared_ = !prepare_copies();
            pause = {};  // until somebody asks for something
            continue;
        }
        pause = pause_to_prepare;
        wake_.wait(lock, has_work);
        // Awake with an empty queue can only mean that the engine is stopping.
        if (queue_.empty()) break;
        Task task = std::move(queue_.front());
        queue_.pop_front();
        // Released before the task runs, since tasks and callers take this mutex to post more.
        lock.unlock();
        // The task may have opened or changed a document, so the preparing starts over at the next
        // pause.
        are_copies_prepared_ = false;
        const auto waiting = waiting_.find(task.document_id);
        if (waiting == waiting_.end()) {
            task.run();
        } else {
            // Parked in order of arrival until ~ChangeUnderWay puts the tasks back.
            waiting->second.push_back(std::move(task));
        }
    }
    // Cleared here and not by the destructor of Engine, so that documents are released on the
    // thread that has used them.
    documents_.clear();
}

// Does one step and answers whether to call again. The fonts come first; after that any_of stops
// at the first document that had more to read.
bool Engine::prepare_copies() {
    if (!available_) return false;
    if (!knows_fonts_) {
        learn_fonts();
        return true;
    }
    return std::ranges::any_of(documents_,
                               [](const auto& entry) { return entry.second->read_more_pages(); });
}

// Called before copies are made as well: a forked process starts with the memory of its parent, so
// the search need not be repeated in each.
void Engine::learn_fonts() {
    if (!knows_fonts_ && available_) find_system_fonts();
    knows_fonts_ = true;
}

Bytes Engine::ask_copy(RequestKind kind, const std::string& document_id, const char* failure,
                       const Bytes& page_request, std::chrono::seconds longest) {
    // The shared pointer keeps the copies and their closing flag alive even if the document is
    // closed during the request.
    const std::shared_ptr<DocumentCopies> copies = request(
        kind, document_id, [](const EngineDocument& document) { return document.copies(); });
    // Taken on the caller's thread ahead of the loan, so that waiting for a free turn does not
    // hold up the engine. It is kept through all rounds.
    const DocumentCopies::Turn turn(*copies);
    return answer_of(failure, [&] {
        std::chrono::seconds limit{};
        DocumentCopies::Loan loan = request(kind, document_id, [&](EngineDocument& document) {
            learn_fonts();
            limit_idle_copies(*copies);
            // The smallest of the three counts: with a page limit of 10 seconds, a file of 20 MiB
            // would get 90 and is held to 60, or to `longest` if that is less.
            limit = std::min(
                {time_for_work(page_limit_, document.file()->size()), longest_page, longest});
            return copies->lend(document);
        });
        std::optional<Bytes> answer = loan.copy->ask(page_request, limit, &copies->is_closed());
        // A copy that gave no answer is not returned; it goes with the loan, and the next round
        // gets another one.
        if (answer) copies->take_back(std::move(loan));
        return answer;
    });
}

bool Engine::has_soon_done(RequestKind kind, const std::string& document_id,
                           const std::function<void(EngineDocument&)>& work) {
    return run<bool>(document_id, [&] {
        const ShortReading reading;
        try {
            run_framed(kind, document_id, [&](EngineDocument& document) {
                work(document);
                // Others may have taken it for a damaged page.
                if (reading.was_too_long()) throw std::runtime_error("this takes too long here");
            });
            return true;
        } catch (const std::exception&) {
            // A failure within the time is a real one and goes to the caller; one after it means
            // that the work has to be done elsewhere.
            if (!reading.was_too_long()) throw;
            return false;
        }
    });
}

// Requests for a document wait for as long as this exists.
class Engine::ChangeUnderWay {
  public:
    ChangeUnderWay(Engine& engine, RequestKind kind, const std::string& document_id)
        : engine_(engine), document_id_(document_id) {
        // Thrown before anything is posted. A constructor that throws is not followed by the
        // destructor, so nothing is left to undo.
        if (!is_changing(kind)) throw std::logic_error("this request changes nothing");
        engine_.run<void>(document_id_, [&] {
            require_possible(kind, engine_.open_document(document_id_));
            // From here on serve() parks the tasks for this document. It comes after the check, so
            // that a refused change leaves no entry behind.
            engine_.waiting_.try_emplace(document_id_);
        });
    }
    // The task owns a copy of the id, as this object is gone when it runs.
    ~ChangeUnderWay() {
        engine_.post(
            {"", [&engine = engine_, document_id = document_id_] {
                 std::vector<Task> tasks = std::move(engine.waiting_.extract(document_id).mapped());
                 const std::lock_guard lock(engine.mutex_);
                 // To the front and in their old order, ahead of later tasks for the same
                 // document: with A1 and A2 parked and B1, A3 queued, the order becomes A1, A2,
                 // B1, A3.
                 engine.queue_.insert(engine.queue_.begin(), std::make_move_iterator(tasks.begin()),
                                      std::make_move_iterator(tasks.end()));
             }});
    }
    ChangeUnderWay(const ChangeUnderWay&) = delete;
    ChangeUnderWay& operator=(const ChangeUnderWay&) = delete;

    // On the engine thread, past those who wait.
    void step(const std::function<void(EngineDocument&)>& work) {
        engine_.run<void>("", [&] { work(engine_.open_document(document_id_)); });
    }

  private:
    Engine& engine_;
    // A reference: the caller's string has to outlive this object.
    const std::string& document_id_;
};

// The engine thread does nothing for as long as this exists.
class Engine::Rest {
  public:
    explicit Rest(Engine& engine)
        : end_(engine.begin<void>("", [this] {
              has_begun_.release();
              may_end_.acquire();
          })) {
        // Posting the task is not enough: the engine thread has to have reached it, with earlier
        // tasks done.
        has_begun_.acquire();
    }
    ~Rest() {
        may_end_.release();
        // The task uses the semaphores of this object, so it has to be over before they go.
        end_.wait();
    }
    Rest(const Rest&) = delete;
    Rest& operator=(const Rest&) = delete;

  private:
    // Declared ahead of end_, whose initializer posts the task that uses both semaphores.
    std::binary_semaphore has_begun_{0};
    std::binary_semaphore may_end_{0};
    std::future<void> end_;
};

DocumentChange Engine::change_by_copy(RequestKind kind, const std::string& document_id,
                                      const std::function<Bytes(EngineDocument&)>& work,
                                      Bytes& answer) {
    // Lives until the function returns, so that no other request comes between making the copy and
    // taking over its result.
    ChangeUnderWay under_way(*this, kind, document_id);
    DocumentChange change;
    const Bytes made = answer_of(endless_change, [&] {
        std::chrono::seconds limit{};
        std::uint64_t memory_limit = 0;
        std::shared_ptr<DocumentCopies> copies;
        under_way.step([&](EngineDocument& document) {
            flush_marks_before_change(document, document_id);
            learn_fonts();
            // Taken after the marks are flushed, so that the state to go back to contains them.
            // Another round takes it again.
            change.snapshot = document.snapshot();
            change.info = document.pending_info();
            limit = time_for_work(page_limit_, document.file()->size()) +
                    time_for_pages(static_cast<std::size_t>(document.pdfium().page_count()));
            memory_limit = DocumentCopies::memory_limit(document.file()->size());
            copies = document.copies();
        });
        // Made on this thread, as `work` refers to its stack: a copy gives those of all others to
        // new threads.
        std::optional<Rest> rest(*this);
        // The engine thread rests meanwhile, so that the copy does not start in the middle of
        // another task.
        ForkedServer copy([&](ByteView) { return make_change(open_document(document_id), work); },
                          memory_limit);
        // The copy exists now, and the engine can serve other documents while it works.
        rest.reset();
        return copy.ask({}, limit, &copies->is_closed());
    });
    under_way.step([&](EngineDocument& document) {
        // The document is still as it was when the copy began, which take_change requires.
        run_as_change(document, [&] { answer = take_change(document, made); });
        change.pages = document.page_sizes();
    });
    return change;
}

Bytes Engine::work_by_copy(const FileWork& file, const std::function<Bytes()>& work) {
    return answer_of(file.failure, [&] {
        std::optional<Rest> rest(*this);
        ForkedServer copy([&](ByteView) { return work(); },
                          DocumentCopies::memory_limit(file.size));
        rest.reset();
        // No open document belongs to this work, so there is no closing flag to watch.
        return copy.ask({}, time_for_work(page_limit_, file.size) + time_for_pages(file.page_count),
                        nullptr, file.on_news);
    });
}

// Somebody who looks through hundreds of documents would otherwise leave a process behind for each.
void Engine::limit_idle_copies(const DocumentCopies& needed) {
    std::size_t idle = 0;
    for (const auto& [id, document] : documents_)
        idle += document->copies()->idle();
    // With 8 workers, 16 idle copies are left alone; the 17th makes all documents but the needed
    // one give up theirs.
    if (idle <= 2 * worker_count()) return;
    for (const auto& [id, document] : documents_) {
        // Copies on loan go too once they come back, because discard() raises the state that
        // take_back() compares.
        if (document->copies().get() != &needed) document->copies()->discard();
    }
}

void require_possible(RequestKind kind, const EngineDocument& document) {
    // Asked first, so for a signed document that also forbids the request, the signature is what
    // the user hears of.
    if (refuses_signed(kind) && document.has_signatures()) {
        throw AppError(AppError::SignedDocumentReadOnly);
    }
    if (!is_allowed(kind, document.permissions())) throw AppError(AppError::ForbiddenByOwner);
}

void Engine::require_pdfium() const {
    if (!available_) throw AppError(AppError::PdfiumUnavailable);
}

// For the engine thread, or a copy made while it rests: the reference lasts until a task erases
// the document.
EngineDocument& Engine::open_document(const std::string& document_id) {
    const auto entry = documents_.find(document_id);
    if (entry == documents_.end()) throw AppError(AppError::DocumentNotFound);
    return *entry->second;
}

void Engine::run_framed(RequestKind kind, const std::string& document_id,
                        const std::function<void(EngineDocument&)>& work) {
    EngineDocument& document = open_document(document_id);
    require_possible(kind, document);
    // A mistake in the calling code, not something for the user, hence no AppError.
    if (is_made_apart(kind)) throw std::logic_error("this change belongs to a copy");
    // Requests that only read leave here, so they neither flush marks nor count as a change.
    if (!is_changing(kind)) return work(document);

    flush_marks_before_change(document, document_id);
    run_as_change(document, [&] { work(document); });
}

}  // namespace orvan::pdf
