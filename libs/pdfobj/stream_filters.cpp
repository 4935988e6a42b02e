/*
 * Turns a stream's /Filter and /DecodeParms into one list that pairs each filter with its
 * parameters, and writes such a list back in the shortest form that fits. The changes to /Crypt go
 * through the same two steps, read and store, so names and parameters cannot slip out of line.
 * Everything happens in the map of entries that is passed in.
 */
#include "stream_filters.h"

#include <algorithm>
#include <vector>

namespace orvan::pdfobj {

namespace {

// The value of an entry that may be a single object or an array.
std::vector<QPDFObjectHandle> as_list(const QpdfEntries& entries, const std::string& key) {
    const auto found = entries.find(key);
    if (found == entries.end()) return {};
    QPDFObjectHandle value = found->second;
    if (value.isNull()) return {};
    return value.isArray() ? value.getArrayAsVector() : std::vector{value};
}

bool is_crypt(StreamFilter filter) {
    return filter.name.isNameAndEquals("/Crypt");
}

}  // namespace

std::vector<StreamFilter> read_filters(const QpdfEntries& entries) {
    std::vector<StreamFilter> filters;
    std::vector<QPDFObjectHandle> parameters = as_list(entries, "/DecodeParms");
    const std::vector<QPDFObjectHandle> names = as_list(entries, "/Filter");
    // Parameters belong to filters by position. Two filters with a single dictionary give the
    // first that dictionary and the second null; what exceeds the filters is dropped.
    parameters.resize(names.size(), QPDFObjectHandle::newNull());
    for (std::size_t i = 0; i < names.size(); ++i)
        filters.push_back({names[i], parameters[i]});
    return filters;
}

void store_filters(QpdfEntries& entries, const std::vector<StreamFilter>& filters) {
    // Both go first, so that an empty list leaves neither key and old parameters cannot end up
    // with new filters.
    entries.erase("/Filter");
    entries.erase("/DecodeParms");
    if (filters.empty()) return;
    if (filters.size() == 1) {
        entries["/Filter"] = filters[0].name;
        QPDFObjectHandle parameters = filters[0].parameters;
        if (!parameters.isNull()) entries["/DecodeParms"] = parameters;
        return;
    }
    QPDFObjectHandle names = QPDFObjectHandle::newArray();
    QPDFObjectHandle parameters = QPDFObjectHandle::newArray();
    bool any_parameters = false;
    for (StreamFilter filter : filters) {
        names.appendItem(filter.name);
        parameters.appendItem(filter.parameters);
        // Nulls hold the places in the array, as in [null, <<...>>] for two filters of which the
        // second has parameters. Only when all are null is the array left out.
        any_parameters |= !filter.parameters.isNull();
    }
    entries["/Filter"] = names;
    if (any_parameters) entries["/DecodeParms"] = parameters;
}

void remove_crypt_filter(QpdfEntries& stream_entries) {
    std::vector<StreamFilter> filters = read_filters(stream_entries);
    if (std::erase_if(filters, is_crypt) > 0) store_filters(stream_entries, filters);
}

void add_crypt_filter(QpdfEntries& stream_entries, const std::string& name) {
    std::vector<StreamFilter> filters = read_filters(stream_entries);
    QPDFObjectHandle parameters = QPDFObjectHandle::parse("<</Type/CryptFilterDecodeParms>>");
    parameters.replaceKey("/Name", QPDFObjectHandle::newName("/" + name));
    // Filters are listed in the order of decoding, so decryption has to come before the others.
    filters.insert(filters.begin(), {QPDFObjectHandle::newName("/Crypt"), parameters});
    store_filters(stream_entries, filters);
}

}  // namespace orvan::pdfobj
