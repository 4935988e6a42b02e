#pragma once

#include <qpdf/BufferInputSource.hh>
#include <qpdf/QPDF.hh>
#include <span>

#include "base/bytes.h"
#include "reference_scan.h"

namespace orvan::pdfobj {

// What QPDF reads a file through. The bytes must outlive it.
//
// Some things in a file of a few megabytes, or less, keep QPDF busy beyond all bounds. To read a
// stream it needs the length, which may stand in another object, and that one's length in yet
// another: this leads deeper than any stack. Where a length is wrong, it walks over the table of
// all objects. An object whose string or dictionary never closes is read up to the end of the file.
// And of every zero in an object stream it makes an object that takes a hundred times its room.
// Here the reading ends before that: every further object is null and every stream fails.
//
// QPDF 12 takes a reference to an object that the file lacks for a plain null, and forgets its
// number. New objects would get it, and who compares two states of a document would miss that
// something came to what was there. So each piece of text is searched for such references before it
// is parsed, and their objects are named to QPDF. And a reference with a number that no int can
// hold would cost it the whole object in which it stands.
class FileInput : public BufferInputSource {
  public:
    // For this reader, which has to outlive it.
    FileInput(ByteView bytes, QPDF& reader);
    ~FileInput() override;

    // To be called once the file's table has been read.
    void limit_damage() { limits_damage_ = true; }

    bool has_given_up() const { return has_given_up_; }
    bool is_endless() const { return unpacked_size_ > most_unpacked_; }

    // Where something was read from then on, ascending.
    void remember_places() { remembers_places_ = true; }
    std::vector<std::uint64_t> places() const;

    // For whoever unpacks what QPDF is about to parse, on the thread that reads, piece by piece:
    // what to hand on, until the next call. Throws when it is too much.
    static std::string_view read_unpacked(std::string_view piece);

    void seek(qpdf_offset_t offset, int whence) override;  // comes before every object
    std::size_t read(char* target, std::size_t length) override;

  private:
    static thread_local FileInput* last_read_;

    bool is_too_damaged();
    void prepare(std::string_view text, std::size_t begin, std::span<char> piece);
    void name(const WrittenReference& reference);

    std::string_view file_;
    QPDF& reader_;
    bool limits_damage_ = false;
    std::size_t most_warnings_ = 1000;
    bool has_counted_ = false;
    std::size_t parsed_size_ = 0;
    std::size_t most_parsed_ = 0;
    std::size_t unpacked_size_ = 0;
    std::string unpacked_;  // the last piece, and the end of the one before
    std::size_t most_unpacked_ = 0;
    bool has_given_up_ = false;
    bool remembers_places_ = false;
    std::vector<std::uint64_t> places_;
};

}  // namespace orvan::pdfobj
