#include "pages_apart.h"

#include <algorithm>
#include <memory>

#include "base/app_error.h"
#include "base/forked_server.h"
#include "base/packed_values.h"
#include "base/parallel.h"
#include "base/process.h"

namespace orvan::pdf {

namespace {

constexpr std::size_t few_pages = 16;
constexpr std::chrono::seconds time_for_pages{60};  // for so many

std::vector<Bytes> read_here(std::size_t first, std::size_t end,
                             const std::function<Bytes(std::size_t)>& read) {
    std::vector<Bytes> answers;
    for (std::size_t index = first; index < end; ++index)
        answers.push_back(read(index));
    return answers;
}

}  // namespace

std::vector<Bytes> read_apart(std::size_t count, const char* failure,
                              const std::function<Bytes(std::size_t)>& read, PageWorkKind kind) {
    if (count == 0) return {};
    const bool are_drawn = kind == PageWorkKind::Drawing;
    if (count <= few_pages && !are_drawn) return read_here(0, count, read);
    // Each copy reads the fonts anew: for drawing that takes longer than the pages, so one does
    // all.
    const std::size_t pages_at_once = are_drawn ? count : few_pages;
    const auto time = time_for_pages * static_cast<int>((pages_at_once - 1) / few_pages + 1);
    const std::size_t parts = (count + pages_at_once - 1) / pages_at_once;
    const auto serve = [&](ByteView request) {
        const std::size_t first = Unpacker(request).take<std::size_t>() * pages_at_once;
        Bytes answer;
        pack(answer, read_here(first, std::min(first + pages_at_once, count), read));
        return answer;
    };
    try {
        std::vector<std::unique_ptr<ForkedServer>> copies;  // made here, where PDFium rests
        for (std::size_t i = 0; i < std::min(worker_count(), parts); ++i)
            copies.push_back(std::make_unique<ForkedServer>(serve));
        std::vector<Bytes> answers(count);
        run_parallel(parts, [&](std::size_t part, std::size_t worker) {
            Bytes request;
            pack(request, part);
            const std::optional<Bytes> answer = copies[worker]->ask(request, time);
            if (!answer) throw AppError(failure);
            auto pages = Unpacker(*answer).take<std::vector<Bytes>>();
            if (pages.size() != std::min(pages_at_once, count - part * pages_at_once)) {
                throw AppError(failure);
            }
            std::ranges::move(pages,
                              answers.begin() + static_cast<std::ptrdiff_t>(part * pages_at_once));
        });
        return answers;
    } catch (const AppError&) {
        throw;
    } catch (const ProcessError&) {
        throw AppError(failure);
    } catch (const std::runtime_error& error) {
        throw AppError(error.what());  // what `read` has thrown
    }
}

}  // namespace orvan::pdf
