/*
 * Finds out which of the given certificates has signed an XML document as a whole, by means of
 * xmlsec and OpenSSL. find_signer first looks at the structure: one signature below the root, with
 * a reference to the root. Only then does it try the certificates in turn, each with a fresh
 * context that is restricted before it verifies. An unsuitable or wrong signature gives null,
 * whereas a library that does not start or a lack of memory is thrown.
 */
#include "xml_signature.h"

#include <xmlsec/crypto.h>
#include <xmlsec/errors.h>
#include <xmlsec/xmldsig.h>
#include <xmlsec/xmlsec.h>

#include <algorithm>
#include <stdexcept>

#include "base/late_function.h"

namespace orvan::trust {

namespace {

// The code below reaches many of these through macros of xmlsec: xmlSecTransformRsaSha256Id calls
// xmlSecOpenSSLTransformRsaSha256GetKlass, and xmlSecCryptoInit stands for xmlSecOpenSSLInit.
LATE("libxmlsec1.so.1", xmlSecDSigCtxCreate);
LATE("libxmlsec1.so.1", xmlSecDSigCtxDestroy);
LATE("libxmlsec1.so.1", xmlSecDSigCtxEnableReferenceTransform);
LATE("libxmlsec1.so.1", xmlSecDSigCtxEnableSignatureTransform);
LATE("libxmlsec1.so.1", xmlSecDSigCtxVerify);
LATE("libxmlsec1.so.1", xmlSecErrorsDefaultCallbackEnableOutput);
LATE("libxmlsec1.so.1", xmlSecInit);
LATE("libxmlsec1.so.1", xmlSecTransformEnvelopedGetKlass);
LATE("libxmlsec1.so.1", xmlSecTransformExclC14NGetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLAppKeyLoadMemory);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLInit);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformEcdsaSha256GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformEcdsaSha384GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformEcdsaSha512GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformRsaSha256GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformRsaSha384GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformRsaSha512GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformSha256GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformSha384GetKlass);
LATE("libxmlsec1-openssl.so.1", xmlSecOpenSSLTransformSha512GetKlass);

constexpr std::string_view signature_space = "http://www.w3.org/2000/09/xmldsig#";

struct DestroyContext {
    void operator()(xmlSecDSigCtx* context) const { xmlSecDSigCtxDestroy(context); }
};
using Context = std::unique_ptr<xmlSecDSigCtx, DestroyContext>;

void start_library() {
    // A static local is set up once, even when several threads arrive together. A failure is
    // remembered as well: later calls throw without another attempt.
    static const bool started = [] {
        if (xmlSecInit() < 0 || xmlSecCryptoInit() < 0) return false;
        // Trying a certificate that did not sign is normal here and should not fill the error
        // output.
        xmlSecErrorsDefaultCallbackEnableOutput(0);
        return true;
    }();
    if (!started) throw std::runtime_error("the XML signature library does not start");
}

// Same-document references without anything that could select parts: what is signed is what it
// looks like.
void restrict_to_plain_signatures(xmlSecDSigCtx& context) {
    context.flags |= XMLSEC_DSIG_FLAGS_IGNORE_MANIFESTS;
    // Allows the addresses "" and "#id"; files and network addresses are refused.
    context.enabledReferenceUris = xmlSecTransformUriTypeEmpty | xmlSecTransformUriTypeSameDocument;
    // Once such a list has an entry, xmlsec refuses what is not in it, SHA-1 for instance.
    // Exclusive canonicalization is in both lists because SignedInfo and the referenced content
    // each have to be turned into bytes.
    for (const xmlSecTransformId id :
         {xmlSecTransformExclC14NId, xmlSecTransformRsaSha256Id, xmlSecTransformRsaSha384Id,
          xmlSecTransformRsaSha512Id, xmlSecTransformEcdsaSha256Id, xmlSecTransformEcdsaSha384Id,
          xmlSecTransformEcdsaSha512Id}) {
        if (xmlSecDSigCtxEnableSignatureTransform(&context, id) < 0) throw std::bad_alloc();
    }
    // The enveloped transform leaves the signature out of the digested content. A signature inside
    // the root could not otherwise contain the root's digest.
    for (const xmlSecTransformId id :
         {xmlSecTransformExclC14NId, xmlSecTransformEnvelopedId, xmlSecTransformSha256Id,
          xmlSecTransformSha384Id, xmlSecTransformSha512Id}) {
        if (xmlSecDSigCtxEnableReferenceTransform(&context, id) < 0) throw std::bad_alloc();
    }
}

bool covers_root(xmlDoc* document, xmlNode* signature) {
    xmlNode* root = xmlDocGetRootElement(document);
    const std::string id = attribute(root, "Id");
    if (!id.empty()) {
        // Without a document type libxml2 does not know that "Id" is an identifier, so "#id" would
        // find nothing until it is registered.
        xmlAttr* holder = xmlHasProp(root, reinterpret_cast<const xmlChar*>("Id"));
        // Fails when another element has this id already: then "#id" would not mean the root.
        if (xmlAddID(nullptr, document, reinterpret_cast<const xmlChar*>(id.c_str()), holder) ==
            nullptr) {
            return false;
        }
    }
    const auto infos = children(signature, signature_space, "SignedInfo");
    // With a second SignedInfo, the one examined here might not be the one that xmlsec verifies.
    if (infos.size() != 1) return false;
    // One reference to the root is enough; others may stand beside it, and xmlsec checks them too.
    // If the root has the Id "L1", both "" and "#L1" count but "#L2" does not.
    return std::ranges::any_of(
        children(infos[0], signature_space, "Reference"), [&](xmlNode* reference) {
            // Without the attribute the reference means something that both sides know.
            if (xmlHasProp(reference, reinterpret_cast<const xmlChar*>("URI")) == nullptr) {
                return false;
            }
            const std::string address = attribute(reference, "URI");
            // Without the check for an empty id, a bare "#" would pass for a root that has none.
            return address.empty() || (!id.empty() && address == "#" + id);
        });
}

// The key is the signer's that we know, never one that the document brings.
bool is_signed_by(xmlNode* signature, const morvel::Certificate& signer) {
    const Context context(xmlSecDSigCtxCreate(nullptr));
    if (!context) throw std::bad_alloc();
    restrict_to_plain_signatures(*context);
    // The context owns the key from here on and frees it. A key that is set beforehand also keeps
    // xmlsec from looking for one in the signature's KeyInfo.
    context->signKey =
        xmlSecCryptoAppKeyLoadMemory(signer.der().data(), signer.der().size(),
                                     xmlSecKeyDataFormatCertDer, nullptr, nullptr, nullptr);
    // Verify returns 0 when the work could be done, even if the signature turned out wrong. Only
    // the status tells whether it holds.
    return context->signKey != nullptr && xmlSecDSigCtxVerify(context.get(), signature) == 0 &&
           context->status == xmlSecDSigStatusSucceeded;
}

}  // namespace

// The document must have a root element, as those from parse_xml do. The result points into
// signers, so it must not outlive them; if several would fit, the first is returned.
const morvel::Certificate* find_signer(xmlDoc* document,
                                       std::span<const morvel::Certificate> signers) {
    start_library();
    const auto signatures = children(xmlDocGetRootElement(document), signature_space, "Signature");
    if (signatures.size() != 1 || !covers_root(document, signatures[0])) return nullptr;
    const auto signer = std::ranges::find_if(signers, [&](const morvel::Certificate& candidate) {
        return is_signed_by(signatures[0], candidate);
    });
    return signer != signers.end() ? &*signer : nullptr;
}

}  // namespace orvan::trust
