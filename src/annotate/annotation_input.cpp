#include "annotation_input.h"

#include "base/json_records.h"

namespace orvan::annotate {

namespace {

using nlohmann::json;

AnnotationColor read_color(const json& value) {
    return read_record(value, "struct AnnotationColor", {"r", "g", "b"}, [](const Record& record) {
        return AnnotationColor{read_f32(record.required("r")), read_f32(record.required("g")),
                               read_f32(record.required("b"))};
    });
}

std::vector<float> read_points(const json& value) {
    return read_list(value, read_f32);
}

}  // namespace

AnnotationInput read_annotation_input(const json& value) {
    return read_record(
        value, "struct AnnotationInput",
        {"kind", "page", "rect", "points", "color", "opacity", "strokeWidth", "text", "fontSize",
         "imageBase64", "rotation", "author", "created"},
        [](const Record& record) {
            AnnotationInput input;
            input.kind = read_text(record.required("kind"));
            input.page = read_u64(record.required("page"));
            input.rect = read_unless_null(record.optional("rect"), read_signature_rect);
            input.points = read_unless_null(record.optional("points"), read_points);
            input.color = read_color(record.required("color"));
            input.opacity = read_f32(record.required("opacity"));
            input.stroke_width = read_f32(record.required("strokeWidth"));
            input.text = record.optional_text("text");
            input.font_size = read_unless_null(record.optional("fontSize"), read_f32);
            input.image_base64 = record.optional_text("imageBase64");
            input.rotation = read_unless_null(record.optional("rotation"), read_f32);
            input.author = record.optional_text("author");
            input.created = read_unless_null(record.optional("created"), [](const json& seconds) {
                return read_unsigned(seconds, 0xFFFFFFFF, "u32");
            });
            return input;
        });
}

}  // namespace orvan::annotate
