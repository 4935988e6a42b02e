#pragma once

namespace orvan::platform {

// What the commands ask of the system around them. The command tool and the tests run on the
// in-memory version.
class Platform {
  public:
    virtual ~Platform() = default;

    virtual bool is_default_pdf_application() = 0;
    // 0, or the system's status number.
    virtual int set_default_pdf_application() = 0;
};

class MemoryPlatform : public Platform {
  public:
    bool is_default_pdf_application() override { return is_default_; }
    int set_default_pdf_application() override {
        is_default_ = true;
        return 0;
    }

  private:
    bool is_default_ = false;
};

}  // namespace orvan::platform
