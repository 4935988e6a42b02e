// A PKCS#11 module with one card that refuses every PIN: with the error in PIN_MODULE_ERROR, after
// which the card has the flags in PIN_MODULE_FLAGS, or cannot be asked when that is not set. The
// card holds the certificate of the DER file in PIN_MODULE_CERTIFICATE.

#include <p11-kit/pkcs11.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static CK_RV initialize(void* arguments) {
    (void)arguments;
    return CKR_OK;
}

static CK_RV get_slot_list(unsigned char with_token, CK_SLOT_ID* slots, CK_ULONG* count) {
    (void)with_token;
    // A caller may pass null slots to ask for the count first and then come back with room. The
    // slot number 7 is not looked at again, as the functions that take a slot ignore it.
    if (slots) slots[0] = 7;
    *count = 1;
    return CKR_OK;
}

static CK_RV get_token_info(CK_SLOT_ID slot, CK_TOKEN_INFO* info) {
    (void)slot;
    const char* flags = getenv("PIN_MODULE_FLAGS");
    if (!flags) return CKR_DEVICE_ERROR;
    // Base 0 takes the variable as decimal, or as hexadecimal after 0x, so "0x10" gives 16. The
    // other members of info stay as the caller left them.
    info->flags = strtoul(flags, NULL, 0);
    return CKR_OK;
}

static CK_RV open_session(CK_SLOT_ID slot, CK_FLAGS flags, void* data, CK_NOTIFY notify,
                          CK_SESSION_HANDLE* session) {
    (void)slot, (void)data, (void)notify;
    *session = 1;
    // Needs exactly CKF_SERIAL_SESSION: a caller that adds CKF_RW_SESSION is refused.
    return flags == CKF_SERIAL_SESSION ? CKR_OK : CKR_ARGUMENTS_BAD;
}

static CK_RV close_session(CK_SESSION_HANDLE session) {
    (void)session;
    return CKR_OK;
}

// Shared by find_begin and find, so one search can run at a time: find_begin clears it, the first
// find reports one object and sets it, and the next find reports 0, which ends the caller's loop.
static int is_found;

static CK_RV find_begin(CK_SESSION_HANDLE session, CK_ATTRIBUTE* wanted, CK_ULONG count) {
    (void)session, (void)wanted, (void)count;
    is_found = 0;
    return CKR_OK;
}

static CK_RV find(CK_SESSION_HANDLE session, CK_OBJECT_HANDLE* objects, CK_ULONG room,
                  CK_ULONG* count) {
    (void)session, (void)room;
    objects[0] = 1;
    *count = !is_found;
    is_found = 1;
    return CKR_OK;
}

static CK_RV get_attribute(CK_SESSION_HANDLE session, CK_OBJECT_HANDLE object, CK_ATTRIBUTE* value,
                           CK_ULONG count) {
    (void)session, (void)object, (void)count;
    if (value->type != CKA_VALUE) return CKR_ATTRIBUTE_TYPE_INVALID;
    unsigned char certificate[4096];
    FILE* file = fopen(getenv("PIN_MODULE_CERTIFICATE"), "rb");
    if (!file) return CKR_DEVICE_ERROR;
    // Sets the length also when pValue is null, so that a caller can ask for it, bring that much
    // room and call again.
    value->ulValueLen = fread(certificate, 1, sizeof certificate, file);
    fclose(file);
    if (value->pValue) memcpy(value->pValue, certificate, value->ulValueLen);
    return CKR_OK;
}

static CK_RV login(CK_SESSION_HANDLE session, CK_USER_TYPE user, unsigned char* pin,
                   CK_ULONG length) {
    (void)session, (void)user, (void)pin, (void)length;
    return strtoul(getenv("PIN_MODULE_ERROR"), NULL, 0);
}

CK_RV C_GetFunctionList(CK_FUNCTION_LIST** list) {
    // Static, so that the table outlives the call and members that are not set stay null.
    static CK_FUNCTION_LIST functions;
    functions.C_Initialize = initialize;
    // The same function serves both, since they have the same signature and there is nothing to
    // set up or release.
    functions.C_Finalize = initialize;
    functions.C_GetSlotList = get_slot_list;
    functions.C_GetTokenInfo = get_token_info;
    functions.C_OpenSession = open_session;
    functions.C_CloseSession = close_session;
    functions.C_FindObjectsInit = find_begin;
    functions.C_FindObjects = find;
    functions.C_FindObjectsFinal = close_session;
    functions.C_GetAttributeValue = get_attribute;
    functions.C_Login = login;
    *list = &functions;
    return CKR_OK;
}
