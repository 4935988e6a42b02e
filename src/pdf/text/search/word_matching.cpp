#include "word_matching.h"

#include <algorithm>

namespace orvan::pdf {

namespace {

// Each blank is a word of its own.
std::vector<std::u32string_view> words_of(std::u32string_view text) {
    std::vector<std::u32string_view> words;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool continues = i + 1 < text.size() && text[i] > ' ' && text[i + 1] > ' ';
        if (continues) continue;
        words.push_back(text.substr(begin, i + 1 - begin));
        begin = i + 1;
    }
    return words;
}

// What a new word has in common with the one in its place: each of its letters may be a text of its
// own, and small capitals go on behind a large one.
void match_ends(std::u32string_view old_text, std::u32string_view new_text,
                std::vector<std::size_t>& places) {
    std::size_t old_begin = 0;
    for (std::size_t begin = 0; begin < places.size(); ++begin) {
        if (places[begin] != is_new) {
            old_begin = places[begin] + 1;
            continue;
        }
        std::size_t end = begin;
        while (end < places.size() && places[end] == is_new)
            ++end;
        std::size_t old_end = end < places.size() ? places[end] : old_text.size();
        const std::size_t next = end;
        const auto is_same = [&](std::size_t a, std::size_t b) {
            return old_text[a] == new_text[b] && old_text[a] > ' ';
        };
        for (; begin < end && old_begin < old_end && is_same(old_begin, begin); ++begin)
            places[begin] = old_begin++;
        for (; begin < end && old_begin < old_end && is_same(old_end - 1, end - 1); --end)
            places[end - 1] = --old_end;
        begin = next - 1;
    }
}

}  // namespace

std::vector<std::size_t> match_words(std::u32string_view old_text, std::u32string_view new_text) {
    const std::vector<std::u32string_view> from = words_of(old_text), to = words_of(new_text);
    std::vector<std::size_t> places(new_text.size(), is_new);
    const auto keep = [&](std::size_t old_word, std::size_t new_word) {
        const auto old_begin = static_cast<std::size_t>(from[old_word].data() - old_text.data());
        const auto new_begin = static_cast<std::size_t>(to[new_word].data() - new_text.data());
        for (std::size_t i = 0; i < to[new_word].size(); ++i)
            places[new_begin + i] = old_begin + i;
    };
    std::size_t begin = 0, old_end = from.size(), new_end = to.size();
    for (; begin < std::min(old_end, new_end) && from[begin] == to[begin]; ++begin)
        keep(begin, begin);
    while (begin < std::min(old_end, new_end) && from[old_end - 1] == to[new_end - 1])
        keep(--old_end, --new_end);
    // Texts that go on to differ for longer have nothing in common that matters.
    constexpr std::size_t most_pairs = std::size_t{1} << 22;
    const std::size_t width = new_end - begin + 1;
    if ((old_end - begin) * width > most_pairs) return places;
    // From each pair of words on, how many letters both can have in common.
    std::vector<std::size_t> common((old_end - begin + 1) * width);
    const auto behind = [&](std::size_t old_word, std::size_t new_word) -> std::size_t& {
        return common[(old_word - begin) * width + new_word - begin];
    };
    for (std::size_t i = old_end; i-- > begin;) {
        for (std::size_t j = new_end; j-- > begin;)
            behind(i, j) = from[i] == to[j] ? behind(i + 1, j + 1) + from[i].size()
                                            : std::max(behind(i + 1, j), behind(i, j + 1));
    }
    for (std::size_t i = begin, j = begin; i < old_end && j < new_end;) {
        if (from[i] == to[j]) {
            keep(i++, j++);
        } else {
            ++(behind(i + 1, j) >= behind(i, j + 1) ? i : j);
        }
    }
    match_ends(old_text, new_text, places);
    return places;
}

}  // namespace orvan::pdf
