#include "first_reading.h"

#include "base/packed_values.h"
#include "base/process.h"

namespace orvan::pdf {

namespace {

constexpr std::chrono::seconds time_limit(5);  // books of 20,000 pages take 0.1

// PDFium keeps some hundred bytes for each object.
std::uint64_t memory_limit(const SharedBytes& file) {
    return (std::uint64_t{512} << 20) + 8 * file->size();
}

// Either what was found or why the file cannot be read.
struct Answer {
    std::optional<AppError::Kind> refusal;
    FileStructure structure;
};

Answer read(const SharedBytes& file, const std::optional<std::string>& password) {
    try {
        const PdfiumDocument document = PdfiumDocument::load(file, password);
        return {std::nullopt, {collect_page_sizes(document), document.page_count()}};
    } catch (const AppError& error) {
        return {error.kind(), {}};
    }
}

}  // namespace

std::optional<FileStructure> read_structure(Engine& engine, const SharedBytes& file,
                                            const std::optional<std::string>& password) {
    std::optional<Bytes> bytes;
    try {
        while (!bytes) {
            const auto copy = engine.request_table([&](DocumentTable&) {
                return std::make_unique<ForkedServer>(
                    [&](ByteView) { return packed(read(file, password)); }, memory_limit(file));
            });
            bytes = copy->ask({}, time_limit);
        }
    } catch (const ProcessError& error) {
        // Without a process to spare no page could be drawn either.
        if (error.kind() == ProcessError::Spawn) throw AppError(error.what());
    }
    if (!bytes) return std::nullopt;
    auto answer = Unpacker(*bytes).take<Answer>();
    if (!answer.refusal) return std::move(answer.structure);
    if (*answer.refusal != AppError::InvalidPdf) throw AppError(*answer.refusal);
    return std::nullopt;
}

}  // namespace orvan::pdf
