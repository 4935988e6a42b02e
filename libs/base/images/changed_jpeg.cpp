/*
 * Replaces parts of a JPEG without compressing the rest again, so that the untouched squares lose
 * nothing. The new samples are compressed in full with the source's own tables and sampling, and
 * that result is read back as coefficients. The blocks under the changed areas are then copied
 * over those of the source, and the mixture is written as a new file. The four libjpeg objects
 * share one error handler, which leaves by a jump to the place last set.
 */
#include "changed_jpeg.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "decoders.h"
#include "jpeg_errors.h"

namespace orvan::images {

namespace {

// Compresses the new samples like the source, and puts the squares that changed into its own.
class ChangedJpeg {
  public:
    ChangedJpeg(ByteView file, const Image& samples, std::span<const ChangedArea> areas)
        : samples_(samples), areas_(areas) {
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        for (jpeg_decompress_struct* reader : {&source_, &patch_}) {
            // Has to come before the create call, which already reports its errors through it.
            reader->err = &errors_;
            jpeg_create_decompress(reader);
        }
        for (jpeg_compress_struct* writer : {&samples_writer_, &writer_}) {
            writer->err = &errors_;
            jpeg_create_compress(writer);
        }
        jpeg_mem_src(&source_, file.data(), file.size());
    }
    ~ChangedJpeg() {
        jpeg_destroy_compress(&writer_);
        jpeg_destroy_compress(&samples_writer_);
        jpeg_destroy_decompress(&patch_);
        jpeg_destroy_decompress(&source_);
        // jpeg_mem_dest takes its buffers with malloc and leaves them to the caller. They are null
        // when nothing was written, which free accepts.
        std::free(patch_data_);
        std::free(data_);
    }
    ChangedJpeg(const ChangedJpeg&) = delete;
    ChangedJpeg& operator=(const ChangedJpeg&) = delete;

    // Returns a view of data_, which is freed with this object. It is to be called once, as it
    // uses up the readers and writers.
    ByteView write() {
        // Set again, since the constructor's frame is gone and a jump into it would be undefined.
        // A jump also skips destructors: between here and the return, nothing that needs one may
        // be alive in this method or those it calls.
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_read_header(&source_, TRUE);
        // The coefficients lie in memory of source_, as those read below lie in patch_. Neither
        // reader may be finished or destroyed before the new file is complete.
        jvirt_barray_ptr* const blocks = jpeg_read_coefficients(&source_);
        write_samples();
        jpeg_mem_src(&patch_, patch_data_, patch_size_);
        jpeg_read_header(&patch_, TRUE);
        jvirt_barray_ptr* const changed = jpeg_read_coefficients(&patch_);
        for (int i = 0; i < source_.num_components; ++i)
            copy_changed(i, changed[i], blocks[i]);
        jpeg_mem_dest(&writer_, &data_, &size_);
        jpeg_copy_critical_parameters(&source_, &writer_);
        writer_.optimize_coding = TRUE;
        jpeg_write_coefficients(&writer_, blocks);
        // The blocks are actually encoded here, and data_ and size_ get their final values, so
        // both are read afterwards.
        jpeg_finish_compress(&writer_);
        return {data_, size_};
    }

  private:
    void write_samples() {
        jpeg_mem_dest(&samples_writer_, &patch_data_, &patch_size_);
        // Takes over size, quantisation tables and sampling factors, without which the blocks of
        // the two files could not be mixed. The samples must therefore have the source's width and
        // height. The call also sets the input format, so the real one is put in after it.
        jpeg_copy_critical_parameters(&source_, &samples_writer_);
        samples_writer_.input_components = static_cast<int>(samples_.channels);
        samples_writer_.in_color_space = samples_.channels == 1   ? JCS_GRAYSCALE
                                         : samples_.channels == 3 ? JCS_RGB
                                                                  : JCS_CMYK;
        jpeg_start_compress(&samples_writer_, TRUE);
        const std::size_t stride = std::size_t{samples_.width} * samples_.channels;
        while (samples_writer_.next_scanline < samples_writer_.image_height) {
            auto* row = const_cast<JSAMPROW>(samples_.pixels.data() +
                                             samples_writer_.next_scanline * stride);
            jpeg_write_scanlines(&samples_writer_, &row, 1);
        }
        jpeg_finish_compress(&samples_writer_);
    }

    void copy_changed(int component, jvirt_barray_ptr from, jvirt_barray_ptr to) {
        const jpeg_component_info& info = source_.comp_info[component];
        // How many pixels a block of this component covers. With colour at half resolution and a
        // largest factor of 2, a brightness block covers 8 and a colour block 8 * 2 / 1 = 16.
        const auto wide =
            static_cast<JDIMENSION>(DCTSIZE * source_.max_h_samp_factor / info.h_samp_factor);
        const auto high =
            static_cast<JDIMENSION>(DCTSIZE * source_.max_v_samp_factor / info.v_samp_factor);
        for (const ChangedArea& area : areas_) {
            // Rounded up here and down for `begin`, so that blocks touched in part are taken too.
            // An area from 20 to 35 gives blocks 2 to 4 at 8 pixels each, and blocks 1 and 2 at
            // 16. The limit keeps an area that reaches over the edge within the component.
            const JDIMENSION end = std::min((area.right + wide - 1) / wide, info.width_in_blocks);
            const JDIMENSION last =
                std::min((area.bottom + high - 1) / high, info.height_in_blocks);
            const JDIMENSION begin = area.left / wide;
            for (JDIMENSION row = area.top / high; row < last && begin < end; ++row) {
                const auto common = [](auto& jpeg) {
                    return reinterpret_cast<j_common_ptr>(&jpeg);
                };
                JBLOCKARRAY source =
                    patch_.mem->access_virt_barray(common(patch_), from, row, 1, FALSE);
                JBLOCKARRAY target =
                    source_.mem->access_virt_barray(common(source_), to, row, 1, TRUE);
                std::memcpy(target[0] + begin, source[0] + begin, (end - begin) * sizeof(JBLOCK));
            }
        }
    }

    const Image& samples_;
    const std::span<const ChangedArea> areas_;
    JpegErrors errors_;
    jpeg_decompress_struct source_{}, patch_{};
    jpeg_compress_struct samples_writer_{}, writer_{};
    unsigned char* patch_data_ = nullptr;
    unsigned long patch_size_ = 0;
    unsigned char* data_ = nullptr;
    unsigned long size_ = 0;
};

}  // namespace

Bytes change_jpeg(ByteView file, const Image& samples, std::span<const ChangedArea> areas) {
    ChangedJpeg jpeg(file, samples, areas);
    const ByteView changed = jpeg.write();
    // Copied while `jpeg` still owns the buffer behind the view.
    return Bytes(changed.begin(), changed.end());
}

}  // namespace orvan::images
