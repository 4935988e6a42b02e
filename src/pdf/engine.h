#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <type_traits>
#include <unordered_map>

#include "app_error.h"
#include "request_kind.h"

namespace orvan::pdf {

class EngineDocument;

// The engine's side of all open documents, by document id. Engine thread only.
using DocumentTable = std::unordered_map<std::string, std::unique_ptr<EngineDocument>>;

// The one thread that may call PDFium. Any thread sends it requests and waits for the answer; it
// serves one after the other in order of arrival. Only PDFium's work belongs here: reading files,
// encoding pictures and writing answers happen on the asking thread.
class Engine {
  public:
    // Starts the thread. Without a loadable PDFium every request fails with PdfiumUnavailable.
    Engine();
    ~Engine();  // serves what is queued, closes all documents, joins the thread
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;

    // Runs `work(EngineDocument&)` on the engine thread and hands back its result or throws its
    // AppError; DocumentNotFound when the id is not open. The frame around it follows from the
    // kind: signed documents are refused, pending redaction marks are written first, caches are
    // dropped, and a change that fails leaves the document as it was.
    template <typename Work>
    auto request(RequestKind kind, const std::string& document_id, Work work)
        -> std::invoke_result_t<Work, EngineDocument&> {
        using Result = std::invoke_result_t<Work, EngineDocument&>;
        return post_and_wait<Result>([this, kind, &document_id, &work] {
            // The frame calls back exactly once, or throws.
            if constexpr (std::is_void_v<Result>) {
                run_framed(kind, document_id, [&](EngineDocument& document) { work(document); });
            } else {
                std::optional<Result> result;
                run_framed(kind, document_id,
                           [&](EngineDocument& document) { result.emplace(work(document)); });
                return std::move(*result);
            }
        });
    }

    // For requests that are about no single open document (loading, combining, new documents):
    // `work(DocumentTable&)`.
    template <typename Work>
    auto request_table(RequestKind, Work work) -> std::invoke_result_t<Work, DocumentTable&> {
        using Result = std::invoke_result_t<Work, DocumentTable&>;
        return post_and_wait<Result>([this, &work]() -> Result { return work(documents_); });
    }

    // Never waits and never fails; an id that is not open is ignored.
    void close_document(const std::string& document_id);

  private:
    template <typename Result, typename Task>
    Result post_and_wait(Task task) {
        std::promise<Result> promise;
        std::future<Result> reply = promise.get_future();
        post([&promise, &task](bool available) {
            try {
                if (!available) throw AppError(AppError::PdfiumUnavailable);
                if constexpr (std::is_void_v<Result>) {
                    task();
                    promise.set_value();
                } else {
                    promise.set_value(task());
                }
            } catch (...) {
                promise.set_exception(std::current_exception());
            }
        });
        return reply.get();
    }

    void post(std::function<void(bool available)> task);
    void run();  // the thread's body
    void run_framed(RequestKind kind, const std::string& document_id,
                    const std::function<void(EngineDocument&)>& work);

    std::mutex mutex_;
    std::condition_variable wake_;
    std::deque<std::function<void(bool available)>> queue_;
    bool stopping_ = false;
    DocumentTable documents_;
    std::thread thread_;
};

}  // namespace orvan::pdf
