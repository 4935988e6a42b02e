#pragma once

#include <p11-kit/pkcs11.h>

#include <mutex>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "morvel/core/secret_text.h"

namespace orvan::card {

// A call that a module refused. what() is the standard's name for it: "CKR_PIN_INCORRECT".
class Pkcs11Error : public std::runtime_error {
  public:
    explicit Pkcs11Error(CK_RV code);
    CK_RV code() const { return code_; }

  private:
    CK_RV code_;
};

class Pkcs11Module {
  public:
    explicit Pkcs11Module(const std::string& path);  // throws AppError
    ~Pkcs11Module();
    Pkcs11Module(const Pkcs11Module&) = delete;
    Pkcs11Module& operator=(const Pkcs11Module&) = delete;

  private:
    friend class Conversation;
    CK_FUNCTION_LIST* functions_ = nullptr;
    bool is_ours_to_end_ = false;
};

// All that is asked of modules goes through one of these, and there is one at a time: a login
// counts for the whole process, so that two signings at once would log each other out.
class Conversation {
  public:
    explicit Conversation(const Pkcs11Module& module)
        : turn_(mutex_), functions_(*module.functions_) {}

    CK_INFO module_info() const;
    std::vector<CK_SLOT_ID> slots(bool with_token = true) const;
    CK_SLOT_INFO slot_info(CK_SLOT_ID slot) const;
    CK_TOKEN_INFO token_info(CK_SLOT_ID slot) const;
    std::vector<CK_MECHANISM_TYPE> mechanisms(CK_SLOT_ID slot) const;

  private:
    friend class Session;
    static inline std::mutex mutex_;  // for all modules: two of them may lead to the same card

    std::lock_guard<std::mutex> turn_;
    CK_FUNCTION_LIST& functions_;
};

// A read-only session with the card in a slot. Logs out and closes at its end.
class Session {
  public:
    Session(const Conversation& conversation, CK_SLOT_ID slot);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    // As the user, or for one signature that has begun (CKU_CONTEXT_SPECIFIC).
    void log_in(const morvel::SecretText& pin, CK_USER_TYPE user = CKU_USER);
    std::vector<CK_OBJECT_HANDLE> find(std::span<CK_ATTRIBUTE> attributes) const;
    Bytes attribute(CK_OBJECT_HANDLE object, CK_ATTRIBUTE_TYPE type) const;  // empty: it has none
    void begin_signature(CK_OBJECT_HANDLE key, CK_MECHANISM_TYPE mechanism) const;
    Bytes finish_signature(ByteView data) const;

  private:
    CK_FUNCTION_LIST& functions_;
    CK_SESSION_HANDLE handle_ = 0;
    bool is_logged_in_ = false;
};

// The standard's texts have a fixed length and blanks at their end.
std::string padded_text(std::span<const unsigned char> text);

}  // namespace orvan::card
