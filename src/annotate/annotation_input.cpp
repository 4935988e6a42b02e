/*
 * Reads a drawing from JSON with a table that ties each key to a field and to the reader for its
 * type. Colours have a table of their own, which serves as the reader for one key of the larger
 * one.
 */
#include "annotation_input.h"

#include "base/json_records.h"

namespace orvan::annotate {

namespace {

using nlohmann::json;

AnnotationColor read_color(const json& value) {
    return read_members(value, "struct AnnotationColor", Member{"r", &AnnotationColor::r, read_f32},
                        Member{"g", &AnnotationColor::g, read_f32},
                        Member{"b", &AnnotationColor::b, read_f32});
}

}  // namespace

// The keys are what senders write, and some differ from the fields: strokeWidth fills
// stroke_width. Values are not checked against a document here; a page that does not exist is
// skipped later, when the drawings are added.
AnnotationInput read_annotation_input(const json& value) {
    return read_members(value, "struct AnnotationInput",
                        Member{"kind", &AnnotationInput::kind, read_text},
                        Member{"page", &AnnotationInput::page, read_u64},
                        Member{"rect", &AnnotationInput::rect, read_signature_rect},
                        Member{"points", &AnnotationInput::points, list_of(read_f32)},
                        Member{"color", &AnnotationInput::color, read_color},
                        Member{"opacity", &AnnotationInput::opacity, read_f32},
                        Member{"strokeWidth", &AnnotationInput::stroke_width, read_f32},
                        Member{"text", &AnnotationInput::text, read_text},
                        Member{"fontSize", &AnnotationInput::font_size, read_f32},
                        Member{"imageBase64", &AnnotationInput::image_base64, read_text},
                        Member{"rotation", &AnnotationInput::rotation, read_f32},
                        Member{"author", &AnnotationInput::author, read_text},
                        Member{"created", &AnnotationInput::created, read_u32});
}

}  // namespace orvan::annotate
