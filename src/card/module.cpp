/*
 * Wraps the C interface of a PKCS#11 driver. Pkcs11ModuleCache loads and starts a driver once per
 * path and shares it; a Conversation asks it about slots and tokens, and a Session logs in, finds
 * objects and signs. Result codes pass through check(), which throws Pkcs11Error with the code and
 * its name. A signature takes begin_signature() and then finish_signature() on the same session,
 * with a second login between them if the key wants one. Destructors end what was begun: the
 * login, the session, and the driver if this code started it.
 */
#include "module.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/app_error.h"
#include "base/unicode.h"
#include "module_cache.h"

namespace orvan::card {

namespace {

struct ErrorName {
    CK_RV code;
    const char* name;
};
// Makes the number and its spelling from one mention, so the two cannot drift apart.
#define NAMED(code) \
    ErrorName {     \
        code, #code \
    }
constexpr auto error_names = std::to_array<ErrorName>({
    NAMED(CKR_CANCEL),
    NAMED(CKR_HOST_MEMORY),
    NAMED(CKR_SLOT_ID_INVALID),
    NAMED(CKR_GENERAL_ERROR),
    NAMED(CKR_FUNCTION_FAILED),
    NAMED(CKR_ARGUMENTS_BAD),
    NAMED(CKR_CANT_LOCK),
    NAMED(CKR_DATA_LEN_RANGE),
    NAMED(CKR_DEVICE_ERROR),
    NAMED(CKR_DEVICE_MEMORY),
    NAMED(CKR_DEVICE_REMOVED),
    NAMED(CKR_FUNCTION_CANCELED),
    NAMED(CKR_FUNCTION_REJECTED),
    NAMED(CKR_FUNCTION_NOT_SUPPORTED),
    NAMED(CKR_KEY_FUNCTION_NOT_PERMITTED),
    NAMED(CKR_KEY_TYPE_INCONSISTENT),
    NAMED(CKR_MECHANISM_INVALID),
    NAMED(CKR_OPERATION_ACTIVE),
    NAMED(CKR_PIN_INCORRECT),
    NAMED(CKR_PIN_INVALID),
    NAMED(CKR_PIN_LEN_RANGE),
    NAMED(CKR_PIN_EXPIRED),
    NAMED(CKR_PIN_LOCKED),
    NAMED(CKR_SESSION_CLOSED),
    NAMED(CKR_SESSION_COUNT),
    NAMED(CKR_SESSION_HANDLE_INVALID),
    NAMED(CKR_TOKEN_NOT_PRESENT),
    NAMED(CKR_TOKEN_NOT_RECOGNIZED),
    NAMED(CKR_USER_ALREADY_LOGGED_IN),
    NAMED(CKR_USER_NOT_LOGGED_IN),
    NAMED(CKR_USER_PIN_NOT_INITIALIZED),
    NAMED(CKR_CRYPTOKI_NOT_INITIALIZED),
});
#undef NAMED

// A code that is not in the table, such as a driver's own 0x80000001, is shown by its number:
// "PKCS#11 error 2147483649".
std::string name_of(CK_RV code) {
    const auto* const known = std::ranges::find(error_names, code, &ErrorName::code);
    return known == error_names.end() ? "PKCS#11 error " + std::to_string(code) : known->name;
}

void check(CK_RV result) {
    if (result != CKR_OK) throw Pkcs11Error(result);
}

// Lists whose length a module tells first. It may have grown when they are read.
template <typename Item, typename Read>
std::vector<Item> read_list(Read read) {
    constexpr CK_ULONG most_items = 10'000;
    // The first call passes no buffer and gets the length, the second one fills the buffer.
    for (;;) {
        CK_ULONG count = 0;
        check(read(nullptr, &count));
        // Checked before memory is set aside, so that a nonsensical count from a driver ends in an
        // error and not in a huge allocation.
        if (count > most_items) throw Pkcs11Error(CKR_GENERAL_ERROR);
        std::vector<Item> items(count);
        // The data() of an empty vector may be null, and the second call would then ask for the
        // length again.
        if (count == 0) return items;
        const CK_RV result = read(items.data(), &count);
        if (result == CKR_BUFFER_TOO_SMALL) continue;
        check(result);
        // The list may also have shrunk: 3 announced and 2 read leaves 2. If the driver claims
        // more than it was given room for, the buffer's size wins.
        items.resize(std::min<std::size_t>(count, items.size()));
        return items;
    }
}

template <typename Info, typename Read>
Info read_info(Read read) {
    Info info{};
    check(read(&info));
    return info;
}

}  // namespace

Pkcs11Error::Pkcs11Error(CK_RV code) : std::runtime_error(name_of(code)), code_(code) {}

// PKCS#11 pads its texts with blanks to a fixed length and does not end them with a null. Should a
// driver write one all the same, the text stops there.
std::string padded_text(std::span<const unsigned char> text) {
    const auto end = std::ranges::find(text, '\0');
    return std::string(trimmed(std::string(text.begin(), end)));
}

Pkcs11Module::Pkcs11Module(const std::string& path) {
    // Never unloaded: drivers leave threads behind that would run on in memory that is gone.
    void* const library = ::dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (library == nullptr) {
        throw AppError(std::string("Could not load the smart card driver: ") + ::dlerror());
    }
    // The one symbol that is looked up by name; the other functions come from the list that it
    // returns.
    const auto get_functions =
        reinterpret_cast<CK_C_GetFunctionList>(::dlsym(library, "C_GetFunctionList"));
    if (get_functions == nullptr || get_functions(&functions_) != CKR_OK || !functions_) {
        throw AppError("The chosen file is not a smart card driver (PKCS#11 module).");
    }
    CK_C_INITIALIZE_ARGS arguments{};
    // Lets the driver use the system's own locks, which it needs when several threads call it.
    arguments.flags = CKF_OS_LOCKING_OK;
    const CK_RV result = functions_->C_Initialize(&arguments);
    // Somebody else in this process may have started the driver already. It can be used then, but
    // the destructor must not end it, or it would stop for them too.
    if (result != CKR_OK && result != CKR_CRYPTOKI_ALREADY_INITIALIZED) {
        throw AppError("Could not start the smart card driver: " + name_of(result));
    }
    is_ours_to_end_ = result == CKR_OK;
}

Pkcs11Module::~Pkcs11Module() {
    if (is_ours_to_end_) functions_->C_Finalize(nullptr);
}

std::string module_path_or_default(const std::string& path) {
    if (!path.empty()) return path;
    // A path that was asked for goes first, then this setting, then the default. A setting that is
    // empty counts as not set.
    const char* setting = std::getenv("ORVANPDF_EID_PKCS11_MODULE");
    if (setting != nullptr && *setting != '\0') return setting;
    return "libp11-kit.so.0";  // a module that shows the cards of all registered ones
}

std::shared_ptr<Pkcs11Module> Pkcs11ModuleCache::load(const std::string& path) {
    // Settled before the lookup, so that an empty path and the default's own name share one
    // module.
    const std::string chosen = module_path_or_default(path);
    // Held while the driver loads, so that two threads asking for the same path do not start it
    // twice.
    const std::lock_guard lock(mutex_);
    std::shared_ptr<Pkcs11Module>& module = modules_[chosen];
    // If the constructor throws, the entry stays null and the next call tries again.
    if (!module) module = std::make_shared<Pkcs11Module>(chosen);
    return module;
}

CK_INFO Conversation::module_info() const {
    return read_info<CK_INFO>([&](CK_INFO* info) { return functions_.C_GetInfo(info); });
}

std::vector<CK_SLOT_ID> Conversation::slots(bool with_token) const {
    return read_list<CK_SLOT_ID>([&](CK_SLOT_ID* slots, CK_ULONG* count) {
        return functions_.C_GetSlotList(with_token ? CK_TRUE : CK_FALSE, slots, count);
    });
}

CK_SLOT_INFO Conversation::slot_info(CK_SLOT_ID slot) const {
    return read_info<CK_SLOT_INFO>(
        [&](CK_SLOT_INFO* info) { return functions_.C_GetSlotInfo(slot, info); });
}

CK_TOKEN_INFO Conversation::token_info(CK_SLOT_ID slot) const {
    return read_info<CK_TOKEN_INFO>(
        [&](CK_TOKEN_INFO* info) { return functions_.C_GetTokenInfo(slot, info); });
}

std::vector<CK_MECHANISM_TYPE> Conversation::mechanisms(CK_SLOT_ID slot) const {
    return read_list<CK_MECHANISM_TYPE>([&](CK_MECHANISM_TYPE* mechanisms, CK_ULONG* count) {
        return functions_.C_GetMechanismList(slot, mechanisms, count);
    });
}

Session::Session(const Conversation& conversation, CK_SLOT_ID slot)
    : functions_(conversation.functions_) {
    // PKCS#11 requires CKF_SERIAL_SESSION; without the flag for writing, the session is read-only.
    // If opening fails, the destructor does not run, and there is no handle to close.
    check(functions_.C_OpenSession(slot, CKF_SERIAL_SESSION, nullptr, nullptr, &handle_));
}

Session::~Session() {
    // Comes before closing because it needs the handle. In PKCS#11 a login holds for the program's
    // other sessions with the same token too, so this ends it for them as well.
    if (is_logged_in_) functions_.C_Logout(handle_);
    functions_.C_CloseSession(handle_);
}

void Session::log_in(const morvel::SecretText& pin, CK_USER_TYPE user) {
    const std::string_view text = pin.view();
    auto* const characters =
        reinterpret_cast<unsigned char*>(const_cast<char*>(text.data()));  // only read
    check(functions_.C_Login(handle_, user, characters, text.size()));
    // Reached only if the login succeeded, so the destructor does not log out of a session that
    // never logged in.
    is_logged_in_ = true;
}

std::vector<CK_OBJECT_HANDLE> Session::find(std::span<CK_ATTRIBUTE> attributes) const {
    constexpr std::size_t most_objects = 1'000;
    check(functions_.C_FindObjectsInit(handle_, attributes.data(), attributes.size()));
    std::vector<CK_OBJECT_HANDLE> found;
    CK_RV result = CKR_OK;
    // The limit is checked between batches and not within them: with full batches of 16 the search
    // stops at 1,008 objects. It guards against a driver that never reports the end.
    while (found.size() < most_objects) {
        std::array<CK_OBJECT_HANDLE, 16> next;
        CK_ULONG count = 0;
        result = functions_.C_FindObjects(handle_, next.data(), next.size(), &count);
        if (result != CKR_OK || count == 0) break;
        found.insert(found.end(), next.begin(),
                     next.begin() + std::min<std::size_t>(count, next.size()));
    }
    // The search has to be ended even after an error, or the session could not begin another one.
    // That is why `result` is checked only afterwards.
    functions_.C_FindObjectsFinal(handle_);
    check(result);
    return found;
}

// Asks for the length first and then for the value. An empty answer can mean that the object lacks
// the attribute, that the value is unavailable or longer than 1 MiB, or that it really is empty;
// callers cannot tell these apart.
Bytes Session::attribute(CK_OBJECT_HANDLE object, CK_ATTRIBUTE_TYPE type) const {
    constexpr CK_ULONG longest_value = 1 << 20;
    CK_ATTRIBUTE attribute{type, nullptr, 0};
    const CK_RV result = functions_.C_GetAttributeValue(handle_, object, &attribute, 1);
    if (result == CKR_ATTRIBUTE_TYPE_INVALID) return {};
    check(result);
    if (attribute.ulValueLen > longest_value) return {};  // "unavailable" is the highest number
    Bytes value(attribute.ulValueLen);
    attribute.pValue = value.data();
    check(functions_.C_GetAttributeValue(handle_, object, &attribute, 1));
    return value;
}

// Leaves the operation open on the session until finish_signature() ends it.
void Session::begin_signature(CK_OBJECT_HANDLE key, CK_MECHANISM_TYPE type) const {
    CK_MECHANISM mechanism{type, nullptr, 0};
    check(functions_.C_SignInit(handle_, &mechanism, key));
}

Bytes Session::finish_signature(ByteView data) const {
    Bytes signature(2048);  // longer than that of any RSA key that cards have
    CK_ULONG length = signature.size();
    // The C interface has no const for its input, hence the cast. `length` goes in as the room
    // there is and comes back as the length used, such as 256 for a 2048-bit RSA key.
    check(functions_.C_Sign(handle_, const_cast<unsigned char*>(data.data()), data.size(),
                            signature.data(), &length));
    signature.resize(std::min<std::size_t>(length, signature.size()));
    return signature;
}

}  // namespace orvan::card
