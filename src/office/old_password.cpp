#include "old_password.h"

#include <optional>
#include <string>

namespace orvan::office {

namespace {

// These files are small file systems: a header, then sectors of one size that a table chains to
// streams. Whatever lies outside of the file reads as 0, where no chain can go on.
class CompoundFile {
  public:
    explicit CompoundFile(ByteView file)
        : file_(file), sector_size_(std::size_t{1} << (read(30, 2) & 15)) {}

    bool is_sound() const {
        return as_text(file_).starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1") &&
               sector_size_ >= 512;
    }

    std::uint32_t read(std::size_t at, int size) const {
        std::uint32_t value = 0;
        for (int i = 0; i < size; ++i) {
            const std::size_t place = at + static_cast<std::size_t>(i);
            if (place < file_.size()) value |= std::uint32_t{file_[place]} << (8 * i);
        }
        return value;
    }

    // Where the stream of this name begins.
    std::optional<std::size_t> find(std::string_view name) const {
        constexpr std::size_t entry_size = 128;
        std::uint32_t sector = read(48, 4);
        for (std::size_t left = file_.size() / sector_size_; left > 0; --left) {
            const std::size_t begin = offset_of(sector);
            if (begin >= file_.size()) break;
            for (std::size_t at = begin; at < begin + sector_size_; at += entry_size)
                if (name_at(at) == name) return offset_of(read(at + 116, 4));
            sector = next(sector);
        }
        return std::nullopt;
    }

  private:
    std::size_t offset_of(std::uint32_t sector) const { return (sector + 1ULL) * sector_size_; }

    // The header lists the first 109 sectors of the table, which is enough for the list of streams.
    std::uint32_t next(std::uint32_t sector) const {
        constexpr std::uint32_t none = 0xFFFFFFFE;
        const std::size_t per_sector = sector_size_ / 4;
        if (sector / per_sector >= 109) return none;
        const std::uint32_t table = read(76 + sector / per_sector * 4, 4);
        return read(offset_of(table) + sector % per_sector * 4, 4);
    }

    std::string name_at(std::size_t entry) const {
        std::string name;
        const std::size_t size = std::min<std::size_t>(read(entry + 64, 2), 64);
        for (std::size_t i = 0; i + 2 < size; i += 2)
            name += static_cast<char>(read(entry + i, 1));
        return name;
    }

    ByteView file_;
    std::size_t sector_size_;
};

// A sheet is a list of records, which have a number and a length; the one that tells of a password
// is among the first.
bool is_locked_sheet(const CompoundFile& file, std::size_t at) {
    constexpr std::uint32_t password = 0x2F;
    for (int i = 0; i < 4; ++i) {
        if (file.read(at, 2) == password) return true;
        at += 4 + file.read(at + 2, 2);
    }
    return false;
}

}  // namespace

bool is_locked_old_document(ByteView bytes) {
    const CompoundFile file(bytes);
    if (!file.is_sound()) return false;
    constexpr std::uint32_t is_encrypted = 0x100;
    if (const auto text = file.find("WordDocument")) return file.read(*text + 10, 2) & is_encrypted;
    if (const auto sheets = file.find("Workbook")) return is_locked_sheet(file, *sheets);
    if (const auto sheets = file.find("Book")) return is_locked_sheet(file, *sheets);
    return file.find("EncryptedSummary").has_value();  // slides have it only with a password
}

}  // namespace orvan::office
