/*
 * Adds up the hashing rounds that a PKCS#12 file asks for, so that a file asking for too many is
 * refused before the library starts on them. One running sum covers the file's digest, its
 * encrypted contents and the encrypted keys in its bags. Encrypted contents must be opened to find
 * the keys inside, which costs hashing too, so their own rounds are counted first.
 * has_all_contents() has to be asked before opens_in_reasonable_time(), which follows pointers
 * that the former checks.
 */
#include "key_file_effort.h"

#include <openssl/asn1t.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "../core/openssl.h"

namespace morvel {

namespace {

// Programs write up to a million; this many take some seconds.
constexpr std::int64_t most_rounds = 10'000'000;

struct FreeContents {
    void operator()(STACK_OF(PKCS7) * all) const { sk_PKCS7_pop_free(all, PKCS7_free); }
    void operator()(STACK_OF(PKCS12_SAFEBAG) * all) const {
        sk_PKCS12_SAFEBAG_pop_free(all, PKCS12_SAFEBAG_free);
    }
};
using ContentsPtr = std::unique_ptr<STACK_OF(PKCS7), FreeContents>;
using BagsPtr = std::unique_ptr<STACK_OF(PKCS12_SAFEBAG), FreeContents>;

// `item` and `release` must belong to `Parameters`, since the cast checks nothing. The answer is
// null when the algorithm or its parameters are missing or have another form.
template <typename Parameters>
std::unique_ptr<Parameters, void (*)(Parameters*)> parameters_of(const X509_ALGOR* algorithm,
                                                                 const ASN1_ITEM* item,
                                                                 void (*release)(Parameters*)) {
    const ASN1_TYPE* value = algorithm ? algorithm->parameter : nullptr;
    return {static_cast<Parameters*>(value ? ASN1_TYPE_unpack_sequence(item, value) : nullptr),
            release};
}

// A number that is negative or no number at all is for the library to refuse.
std::int64_t number(const ASN1_INTEGER* value) {
    // A missing number counts as 0. One that does not fit into 64 bits becomes 10,000,001, which
    // Rounds::add() refuses even when the sum is still 0.
    std::int64_t result = 0;
    if (!value || ASN1_INTEGER_get_int64(&result, value) == 1) return result;
    return most_rounds + 1;
}

// Older schemes keep the count in their own parameters, PBES2 one level deeper, in those of its
// key derivation function. Anything else counts as 0 rounds.
std::int64_t rounds_of(const X509_ALGOR* algorithm) {
    if (!algorithm) return 0;
    if (OBJ_obj2nid(algorithm->algorithm) != NID_pbes2) {
        const auto old = parameters_of(algorithm, ASN1_ITEM_rptr(PBEPARAM), PBEPARAM_free);
        return old ? number(old->iter) : 0;
    }
    const auto scheme = parameters_of(algorithm, ASN1_ITEM_rptr(PBE2PARAM), PBE2PARAM_free);
    if (!scheme || OBJ_obj2nid(scheme->keyfunc->algorithm) != NID_id_pbkdf2) return 0;
    const auto hashing =
        parameters_of(scheme->keyfunc, ASN1_ITEM_rptr(PBKDF2PARAM), PBKDF2PARAM_free);
    return hashing ? number(hashing->iter) : 0;
}

// Adds up what the file asks for, and stops asking the library for more once it is too much.
class Rounds {
  public:
    bool add(std::int64_t more) {
        // Subtracting cannot overflow, as the sum stays between 0 and the limit, whereas adding a
        // huge `more` could. With 9,000,000 counted, another 1,000,000 passes and 1,000,001 does
        // not. Negative numbers count as 0, so they cannot make room for others.
        if (more > most_rounds - sum_) return false;
        sum_ += std::max<std::int64_t>(more, 0);
        return true;
    }

    // Bags may hold further ones.
    bool add_keys(const STACK_OF(PKCS12_SAFEBAG) * outermost) {
        // A list of open bags takes the place of recursion, so deep nesting does not use up the
        // call stack. A null stack has the count -1 and adds nothing.
        std::vector<const STACK_OF(PKCS12_SAFEBAG)*> open{outermost};
        while (!open.empty()) {
            const STACK_OF(PKCS12_SAFEBAG)* bags = open.back();
            open.pop_back();
            for (int i = 0; i < sk_PKCS12_SAFEBAG_num(bags); ++i) {
                const PKCS12_SAFEBAG* bag = sk_PKCS12_SAFEBAG_value(bags, i);
                const int kind = PKCS12_SAFEBAG_get_nid(bag);
                if (kind == NID_safeContentsBag) open.push_back(PKCS12_SAFEBAG_get0_safes(bag));
                if (kind != NID_pkcs8ShroudedKeyBag) continue;
                const X509_ALGOR* algorithm = nullptr;
                X509_SIG_get0(PKCS12_SAFEBAG_get0_pkcs8(bag), &algorithm, nullptr);
                if (!add(rounds_of(algorithm))) return false;
            }
        }
        return true;
    }

  private:
    std::int64_t sum_ = 0;
};

}  // namespace

bool has_all_contents(const PKCS12* file) {
    // Contents that cannot be unpacked give a null stack and the answer true: the check concerns
    // missing parts, not other damage.
    const ContentsPtr contents(PKCS12_unpack_authsafes(file));
    for (int i = 0; i < sk_PKCS7_num(contents.get()); ++i) {
        if (!sk_PKCS7_value(contents.get(), i)->d.ptr) return false;
    }
    take_openssl_error();
    return true;
}

bool opens_in_reasonable_time(const PKCS12* file, const SecretText& password) {
    Rounds rounds;
    // Stays null for a file without a digest, which then adds 0 rounds.
    const ASN1_INTEGER* of_digest = nullptr;
    PKCS12_get0_mac(nullptr, nullptr, nullptr, &of_digest, file);
    if (!rounds.add(number(of_digest))) return false;

    const ContentsPtr contents(PKCS12_unpack_authsafes(file));
    for (int i = 0; i < sk_PKCS7_num(contents.get()); ++i) {
        PKCS7* content = sk_PKCS7_value(contents.get(), i);
        // Stays empty for other kinds of contents and after a wrong password, and add_keys() then
        // finds nothing to count.
        BagsPtr bags;
        if (PKCS7_type_is_data(content)) {
            bags.reset(PKCS12_unpack_p7data(content));
        } else if (PKCS7_type_is_encrypted(content)) {
            // Must precede the unpacking below, which hashes the password this many times.
            if (!rounds.add(rounds_of(content->d.encrypted->enc_data->algorithm))) return false;
            bags.reset(PKCS12_unpack_p7encdata(content, password.c_str(), -1));
        }
        if (!rounds.add_keys(bags.get())) return false;
    }
    take_openssl_error();  // what is wrong with the file is told by those who read it
    return true;
}

}  // namespace morvel
