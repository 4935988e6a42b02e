// A PKCS#11 module with one card that refuses every PIN: with the error in PIN_MODULE_ERROR, after
// which the card has the flags in PIN_MODULE_FLAGS, or cannot be asked when that is not set.

#include <p11-kit/pkcs11.h>
#include <stdlib.h>

static CK_RV initialize(void* arguments) {
    (void)arguments;
    return CKR_OK;
}

static CK_RV get_slot_list(unsigned char with_token, CK_SLOT_ID* slots, CK_ULONG* count) {
    (void)with_token;
    if (slots) slots[0] = 7;
    *count = 1;
    return CKR_OK;
}

static CK_RV get_token_info(CK_SLOT_ID slot, CK_TOKEN_INFO* info) {
    (void)slot;
    const char* flags = getenv("PIN_MODULE_FLAGS");
    if (!flags) return CKR_DEVICE_ERROR;
    info->flags = strtoul(flags, NULL, 0);
    return CKR_OK;
}

static CK_RV open_session(CK_SLOT_ID slot, CK_FLAGS flags, void* data, CK_NOTIFY notify,
                          CK_SESSION_HANDLE* session) {
    (void)slot, (void)data, (void)notify;
    *session = 1;
    return flags == CKF_SERIAL_SESSION ? CKR_OK : CKR_ARGUMENTS_BAD;
}

static CK_RV close_session(CK_SESSION_HANDLE session) {
    (void)session;
    return CKR_OK;
}

static CK_RV login(CK_SESSION_HANDLE session, CK_USER_TYPE user, unsigned char* pin,
                   CK_ULONG length) {
    (void)session, (void)user, (void)pin, (void)length;
    return strtoul(getenv("PIN_MODULE_ERROR"), NULL, 0);
}

CK_RV C_GetFunctionList(CK_FUNCTION_LIST** list) {
    static CK_FUNCTION_LIST functions;
    functions.C_Initialize = initialize;
    functions.C_Finalize = initialize;
    functions.C_GetSlotList = get_slot_list;
    functions.C_GetTokenInfo = get_token_info;
    functions.C_OpenSession = open_session;
    functions.C_CloseSession = close_session;
    functions.C_Login = login;
    *list = &functions;
    return CKR_OK;
}
