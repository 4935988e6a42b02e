#include "ocr/photographs.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

TEST(Photographs, WordsAreDarkOnAnyGround) {
    Image picture{5,
                  3,
                  1,
                  {0, 0, 255, 0, 9,      //
                   200, 200, 0, 200, 9,  //
                   55, 55, 255, 55, 9}};
    draw_words_dark(picture, {{0, 0, 4, 3}});
    EXPECT_EQ(picture.pixels, (Bytes{255, 255, 0, 255, 9,  //
                                     255, 255, 0, 255, 9,  //
                                     255, 255, 0, 255, 9}));
}

}  // namespace
}  // namespace orvan::ocr
