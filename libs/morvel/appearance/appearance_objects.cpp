/*
 * Turns a finished appearance into numbered PDF objects: fonts first, then images with their soft
 * masks, and last the form that refers to them all. ObjectList hands out consecutive numbers from
 * the caller's first one and collects the objects in that order. Whatever is referred to is added
 * before its user, because the reference is the id that adding returns.
 */
#include "appearance_objects.h"

#include "base/deflate.h"

namespace morvel {

namespace {

using orvan::pdfobj::Array;
using orvan::pdfobj::Dictionary;
using orvan::pdfobj::Name;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::Stream;
using orvan::pdfobj::Value;

// An image and its soft mask share these entries, so the mask has the same size and bit depth.
Dictionary image_entries(const ImageXObject& image, const std::string& color_space) {
    return {{"Type", Name{"XObject"}},
            {"Subtype", Name{"Image"}},
            {"Width", image.width},
            {"Height", image.height},
            {"BitsPerComponent", std::int64_t{image.bits_per_component}},
            {"ColorSpace", Name{color_space}}};
}

Stream make_stream(Dictionary dictionary, const char* filter, Bytes data) {
    // Without a filter the data goes in as it is and the entry is left out. Length counts the
    // bytes as stored, after compression, and is read before the data is moved away.
    if (filter) dictionary.set("Filter", Name{filter});
    dictionary.set("Length", data.size());
    return {std::move(dictionary), std::move(data)};
}

// Numbers the objects in the order in which they are added.
class ObjectList {
  public:
    explicit ObjectList(std::uint32_t first_number) : next_(first_number) {}

    ObjectId add(Value value) {
        result_.objects.emplace_back(ObjectId{next_}, std::move(value));
        return {next_++};
    }

    ObjectId add_font(const orvan::pdfobj::SubsetFont& font) {
        // The font's objects get their numbers from next_ on, and the counter moves on by one for
        // each, so the two must keep step. The last object is the one that the resource entry will
        // name.
        for (auto& object : make_font_objects(font, next_)) {
            result_.objects.push_back(std::move(object));
            ++next_;
        }
        return {next_ - 1};
    }

    ObjectId add_image(const ImageXObject& image) {
        Dictionary entries = image_entries(image, image.color_space);
        if (image.alpha) {
            // The mask must come first, since the image's dictionary needs its id. It is always
            // deflated, even beside an image with another filter.
            entries.set("SMask", add(make_stream(image_entries(image, "DeviceGray"), "FlateDecode",
                                                 orvan::deflate(*image.alpha))));
        }
        // JPEG data already is what its filter expects; raw samples are deflated here to match
        // "FlateDecode".
        const bool compressed = image.filter == "DCTDecode";
        return add(make_stream(std::move(entries), image.filter.c_str(),
                               compressed ? image.data : orvan::deflate(image.data)));
    }

    // Moves the collected objects out, so the list is of no use afterwards; hence it can be called
    // only on an rvalue.
    AppearanceObjects finish(ObjectId form) && {
        result_.form = form;
        return std::move(result_);
    }

  private:
    std::uint32_t next_;
    AppearanceObjects result_;
};

}  // namespace

AppearanceObjects make_appearance_objects(const Appearance& appearance,
                                          std::uint32_t first_number) {
    ObjectList list(first_number);
    Dictionary fonts;
    for (const auto& [resource, base_font] : appearance.standard_fonts) {
        fonts.set(resource, list.add(Dictionary{{"Type", Name{"Font"}},
                                                {"Subtype", Name{"Type1"}},
                                                {"BaseFont", Name{base_font}},
                                                {"Encoding", Name{"WinAnsiEncoding"}}}));
    }
    for (const auto& [resource, font] : appearance.embedded_fonts) {
        fonts.set(resource, list.add_font(font));
    }
    Dictionary images;
    for (const auto& [resource, image] : appearance.images) {
        images.set(resource, list.add_image(image));
    }

    Dictionary resources;
    if (!fonts.empty()) resources.set("Font", std::move(fonts));
    if (!images.empty()) resources.set("XObject", std::move(images));
    const auto& [x1, y1, x2, y2] = appearance.bbox;
    Dictionary form{{"Type", Name{"XObject"}},
                    {"Subtype", Name{"Form"}},
                    {"BBox", Array{x1, y1, x2, y2}},
                    {"Resources", std::move(resources)}};
    // The form is added before finish() runs, so it has the highest number of all.
    return std::move(list).finish(
        list.add(make_stream(std::move(form), nullptr, appearance.content)));
}

}  // namespace morvel
