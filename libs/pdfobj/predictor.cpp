/*
 * Undoes the row-by-row prediction that PDF streams may use before compression. Prediction::read
 * turns a parameter dictionary into checked numbers, from which PredictionDecoder takes its row
 * and pixel sizes. Bytes arrive through write in pieces of any length, gather in row_ until a row
 * is whole, are restored in place and go on to the next pipeline. PNG rows also need the restored
 * row before, kept in above_. Callers must end with finish, or a short last row stays behind.
 */
#include "predictor.h"

#include <algorithm>
#include <cstdlib>

#include "document.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t largest_row = 1 << 26;
constexpr int first_png_predictor = 10;

bool read_entry(int& value, QPDFObjectHandle parameters, const char* key, int lowest, int highest) {
    QPDFObjectHandle entry = parameters.getKey(key);
    if (entry.isNull()) return true;
    const std::optional<double> number = number_of(entry);  // some write "5.0"
    if (!number) return false;
    value = static_cast<int>(std::clamp<double>(*number, lowest, highest));
    return value == *number;
}

// Samples that share a byte.
void add_up_bits(Bytes& row, std::size_t colors, unsigned bits) {
    const unsigned mask = (1U << bits) - 1;
    const std::size_t per_byte = 8 / bits;
    // The first sample of a byte sits in its highest bits: at 2 bits, samples 0 to 3 are shifted
    // by 6, 4, 2 and 0.
    const auto shift = [&](std::size_t sample) {
        return 8 - bits - static_cast<unsigned>(sample % per_byte) * bits;
    };
    for (std::size_t i = colors; i < row.size() * per_byte; ++i) {
        // Bits of other samples may remain in before; the mask on the sum drops them. At 4 bits
        // and one color, the bytes 12 30 in hexadecimal become 13 66, since the sample on the left
        // is already restored.
        const unsigned before = row[(i - colors) / per_byte] >> shift(i - colors);
        std::uint8_t& byte = row[i / per_byte];
        const unsigned sum = ((byte >> shift(i)) + before) & mask;
        byte = static_cast<std::uint8_t>((byte & ~(mask << shift(i))) | sum << shift(i));
    }
}

}  // namespace

std::optional<Prediction> Prediction::read(QPDFObjectHandle parameters) {
    Prediction result;
    if (!parameters.isDictionary()) return result;
    if (!read_entry(result.predictor, parameters, "/Predictor", 0, INT32_MAX)) return std::nullopt;
    // Viewers take the numbers that the standard doesn't know for none.
    if (result.predictor != 2 && result.predictor < first_png_predictor) result.predictor = 1;
    // Returns before the sizes are read, so senseless ones don't matter where nothing is
    // predicted.
    if (result.predictor == 1) return result;
    const bool is_readable = read_entry(result.columns, parameters, "/Columns", 1, INT32_MAX) &&
                             read_entry(result.colors, parameters, "/Colors", 1, 32) &&
                             read_entry(result.bits, parameters, "/BitsPerComponent", 1, 16);
    // Leaves 1, 2, 4, 8 and 16; 12 fails, as 12 & 11 is 8.
    const bool is_power_of_two = (result.bits & (result.bits - 1)) == 0;
    if (!is_readable || !is_power_of_two || result.row_size() > largest_row) return std::nullopt;
    return result;
}

// Rounded up to whole bytes: 10 columns of 3 colors at 1 bit are 30 bits, so 4 bytes.
std::size_t Prediction::row_size() const {
    return (static_cast<std::size_t>(columns) * static_cast<std::size_t>(colors * bits) + 7) / 8;
}

std::size_t Prediction::pixel_size() const {
    return static_cast<std::size_t>(colors * bits + 7) / 8;
}

void PredictionDecoder::write(const unsigned char* data, std::size_t length) {
    const bool is_png = prediction_.predictor >= first_png_predictor;
    const std::size_t whole = prediction_.row_size() + (is_png ? 1 : 0);
    while (length > 0) {
        // A full row is cleared at once, so row_ is shorter than whole here, part is at least 1
        // and the loop ends.
        const std::size_t part = std::min(length, whole - row_.size());
        row_.insert(row_.end(), data, data + part);
        data += part;
        length -= part;
        if (row_.size() == whole) finish_row();
    }
}

void PredictionDecoder::finish() {
    if (!row_.empty()) finish_row();
    getNext()->finish();
}

void PredictionDecoder::finish_row() {
    if (prediction_.predictor >= first_png_predictor) {
        undo_png();
        getNext()->write(row_.data() + 1, row_.size() - 1);
        // The restored row becomes the one above, with its mark, so that indexes agree in both. It
        // must have been written out before.
        std::swap(row_, above_);
    } else {
        undo_tiff();
        getNext()->write(row_.data(), row_.size());
    }
    row_.clear();
}

void PredictionDecoder::undo_png() {
    // Gives the first row zeros above it, and fits the length to a short last row.
    above_.resize(row_.size());
    const std::size_t size = row_.size();
    const std::size_t pixel = prediction_.pixel_size();
    const std::size_t first = 1 + pixel;  // that has a left neighbour
    std::uint8_t* row = row_.data();
    const std::uint8_t* above = above_.data();
    const auto add = [](std::uint8_t& sample, int guess) {
        sample = static_cast<std::uint8_t>(sample + guess);
    };
    // The mark in front of the row decides, not the predictor's number; 0 and unknown marks leave
    // the row as it is.
    switch (row[0]) {
        case 1:
            for (std::size_t i = first; i < size; ++i)
                add(row[i], row[i - pixel]);
            break;
        case 2:
            for (std::size_t i = 1; i < size; ++i)
                add(row[i], above[i]);
            break;
        case 3:
            // Halved as an int, before the sum can wrap: 200 and 100 give 150.
            for (std::size_t i = 1; i < size; ++i)
                add(row[i], ((i < first ? 0 : row[i - pixel]) + above[i]) / 2);
            break;
        case 4:
            for (std::size_t i = 1; i < size; ++i)
                add(row[i],
                    i < first ? above[i] : paeth(row[i - pixel], above[i], above[i - pixel]));
            break;
        default:
            break;
    }
}

void PredictionDecoder::undo_tiff() {
    const std::size_t pixel = prediction_.pixel_size();
    if (prediction_.bits < 8) {
        add_up_bits(row_, static_cast<std::size_t>(prediction_.colors),
                    static_cast<unsigned>(prediction_.bits));
    } else if (prediction_.bits == 8) {
        for (std::size_t i = pixel; i < row_.size(); ++i)
            row_[i] = static_cast<std::uint8_t>(row_[i] + row_[i - pixel]);
    } else {
        // The high byte comes first, and a carry out of 16 bits is dropped: 00FF plus 0002 gives
        // 0101.
        for (std::size_t i = pixel; i + 1 < row_.size(); i += 2) {
            const int sum =
                (row_[i] << 8) + row_[i + 1] + (row_[i - pixel] << 8) + row_[i - pixel + 1];
            row_[i] = static_cast<std::uint8_t>(sum >> 8);
            row_[i + 1] = static_cast<std::uint8_t>(sum);
        }
    }
}

// Takes the neighbour nearest to left + above - corner. For 10, 20 and 12 the guess is 18, so
// above wins with a distance of 2. Ties go to left, then above; another order would restore other
// samples than were stored.
std::uint8_t paeth(int left, int above, int corner) {
    const int guess = left + above - corner;
    const int to_left = std::abs(guess - left);
    const int to_above = std::abs(guess - above);
    const int to_corner = std::abs(guess - corner);
    if (to_left <= to_above && to_left <= to_corner) return static_cast<std::uint8_t>(left);
    return static_cast<std::uint8_t>(to_above <= to_corner ? above : corner);
}

}  // namespace orvan::pdfobj
