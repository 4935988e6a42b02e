/*
 * Writes certificates, OCSP responses and CRLs into a PDF as its /DSS dictionary, by way of an
 * incremental update that leaves the earlier bytes in place. The DER blobs become stream objects
 * first, since the lists in the dictionary refer to them by number. The new dictionary is then
 * merged with the one in the file, added as an object itself, and linked from a rewritten catalog.
 * PDF errors leave as LtvError of the kind DssConstruction, with a text that tells opening from
 * writing.
 */
#include "dss.h"

#include <algorithm>

#include "../core/errors.h"
#include "pdfobj/incremental_update.h"

namespace morvel {

using orvan::pdfobj::Array;
using orvan::pdfobj::Dictionary;
using orvan::pdfobj::Document;
using orvan::pdfobj::IncrementalUpdate;
using orvan::pdfobj::Name;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::PdfError;
using orvan::pdfobj::Value;

namespace {

LtvError dss_error(const std::string& text) {
    return {LtvError::Kind::DssConstruction, text};
}

void add_once(std::vector<Bytes>& list, Bytes der) {
    if (std::ranges::find(list, der) == list.end()) list.push_back(std::move(der));
}

// Puts the objects of the store into an update, numbered one after the other.
class DssObjects {
  public:
    // `first_number` must lie above the numbers in use, as an object in an update replaces an
    // earlier one of the same number. The update is held by reference and has to outlive this
    // object.
    DssObjects(IncrementalUpdate& update, std::uint32_t first_number)
        : update_(update), next_number_(first_number) {}

    ObjectId add(Value object) {
        const ObjectId id{next_number_++, 0};
        update_.push_pending_object(id, std::move(object));
        return id;
    }

    Dictionary build_dss_dictionary(const DssData& data) {
        Dictionary dss;
        // Empty lists get no key, so the merge later finds only the old list under that name and
        // takes it over.
        set_list(dss, "Certs", data.certificates);
        set_list(dss, "OCSPs", data.ocsp_responses);
        set_list(dss, "CRLs", data.crls);
        Dictionary vri;
        for (const auto& [key, entry] : data.vri) {
            Dictionary lists;
            set_list(lists, "Cert", entry.certificates);
            set_list(lists, "OCSP", entry.ocsp_responses);
            set_list(lists, "CRL", entry.crls);
            vri.set(key, std::move(lists));
        }
        if (!vri.empty()) dss.set("VRI", std::move(vri));
        dss.set("Type", Name{"DSS"});
        return dss;
    }

  private:
    void set_list(Dictionary& dictionary, const std::string& key, const std::vector<Bytes>& items) {
        Array references;
        for (const Bytes& der : items) {
            const Dictionary entries{{"Length", der.size()}};
            // The stream is queued before its reference is stored, because `add` is what assigns
            // the number.
            references.push_back(add(orvan::pdfobj::Stream{entries, der}));
        }
        if (!references.empty()) dictionary.set(key, std::move(references));
    }

    IncrementalUpdate& update_;
    std::uint32_t next_number_;
};

// Earlier signatures need what is there already, whoever wrote it and in whatever form.
void merge_existing(Dictionary& dss, QPDFObjectHandle existing) {
    if (existing.isStream()) existing = existing.getDict();
    if (!existing.isDictionary()) return;
    for (auto [name, value] : existing.getDictAsMap()) {
        // QPDF gives names with their slash, while the dictionaries here use them without:
        // "/Certs" becomes "Certs".
        const std::string key = name.substr(1);
        const Value old_value = orvan::pdfobj::from_qpdf(value);
        Value* new_value = dss.find(key);
        // Keys found only in the file are carried over. Two arrays are joined, the old items
        // first: three old references and two new ones give five. Two dictionaries, such as VRI,
        // are joined one level deep, and the new entry wins under the same key. In other cases,
        // such as Type, the new value stays.
        if (!new_value) {
            dss.set(key, old_value);
        } else if (old_value.as<Array>() && new_value->as<Array>()) {
            Array merged = *old_value.as<Array>();
            std::ranges::copy(*new_value->as<Array>(), std::back_inserter(merged));
            *new_value = std::move(merged);
        } else if (old_value.as<Dictionary>() && new_value->as<Dictionary>()) {
            Dictionary merged = *old_value.as<Dictionary>();
            for (const auto& [entry_key, entry] : new_value->as<Dictionary>()->entries()) {
                merged.set(entry_key, entry);
            }
            *new_value = std::move(merged);
        }
    }
}

}  // namespace

bool DssData::empty() const {
    return certificates.empty() && ocsp_responses.empty() && crls.empty() && vri.empty();
}

void add_dss_certificate(DssData& data, Bytes der) {
    add_once(data.certificates, std::move(der));
}

void add_dss_ocsp_response(DssData& data, Bytes der) {
    data.ocsp_responses.push_back(std::move(der));
}

void add_dss_crl(DssData& data, Bytes der) {
    add_once(data.crls, std::move(der));
}

Bytes write_dss_update(const orvan::SharedBytes& pdf, const DssData& data) {
    // Comes before the parsing, so without data even a file that can't be opened is returned as it
    // is.
    if (data.empty()) return *pdf;
    const Document document = [&] {
        try {
            return Document::open(pdf);
        } catch (const PdfError& error) {
            throw dss_error(std::string("parse PDF: ") + error.what());
        }
    }();
    try {
        IncrementalUpdate update = orvan::pdfobj::new_incremental_update(document);
        // With 20 as the highest number, two certificates and one CRL become objects 21 to 23, and
        // the dictionary added after them 24.
        DssObjects objects(update, document.highest_number() + 1);
        Dictionary dss = objects.build_dss_dictionary(data);
        merge_existing(dss, document.catalog().getKey("/DSS"));
        const ObjectId dss_id = objects.add(std::move(dss));

        // An update replaces whole objects, so the catalog is copied with its other entries and
        // written again under the root's number.
        Value catalog = orvan::pdfobj::from_qpdf(document.catalog());
        catalog.as<Dictionary>()->set("DSS", dss_id);
        update.push_pending_object(update.root, std::move(catalog));
        return orvan::pdfobj::write_incremental_update(update);
    } catch (const PdfError& error) {
        throw dss_error(std::string("write incremental DSS update: ") + error.what());
    }
}

}  // namespace morvel
