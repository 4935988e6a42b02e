#include "updates.h"

#include <array>
#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/file.h"
#include "base/json_values.h"
#include "base/json_writer.h"
#include "identity.h"
#include "package_signature.h"

namespace orvan::app {

namespace fs = std::filesystem;
using nlohmann::json;

namespace {

constexpr std::size_t max_manifest = 256 << 10;
constexpr std::size_t max_package = 500 << 20;
constexpr std::chrono::minutes package_time_limit{60};

constexpr const char* unreadable = "The information about updates cannot be read.";
constexpr const char* not_genuine =
    "The update is not signed by the makers of OrvanPDF. Nothing was installed.";

using Version = std::array<std::uint32_t, 3>;

Version read_version(std::string_view text) {
    Version version{};
    for (std::uint32_t& part : version) {
        const bool is_last = &part == &version.back();
        const std::size_t end = is_last ? text.size() : text.find('.');
        const auto number = parse_number<std::uint32_t>(text.substr(0, end));
        if (!number || end == text.npos) throw AppError(unreadable);
        part = *number;
        if (!is_last) text.remove_prefix(end + 1);
    }
    return version;
}

PackageSignature read_signature(const UpdateSource& source, const Update& update) {
    try {
        const Bytes key = base64_decode(source.key);
        const Bytes signature = base64_decode(update.signature);
        return {as_text(key), as_text(signature), std::string(program_name) + ' ' + update.version};
    } catch (const std::invalid_argument&) {
        throw AppError(not_genuine);
    }
}

}  // namespace

UpdateSource update_source() {
    return {ORVAN_UPDATE_MANIFEST, ORVAN_UPDATE_KEY};
}

Update Update::from_json(const json& record) {
    try {
        const auto text = [&](const char* name) {
            return read_text(required_member(record, name));
        };
        return {text("version"), text("notes"), text("url"), text("signature")};
    } catch (const ValueError&) {
        throw AppError(unreadable);
    }
}

std::string Update::to_json() const {
    JsonWriter record;
    record.begin_object().key("version").value(version).key("notes").value(notes);
    return record.key("url").value(url).key("signature").value(signature).end_object().text();
}

std::optional<Update> Updates::find() const {
    const Bytes manifest = fetch({.url = source_.manifest, .max_body = max_manifest});
    const Update newest = Update::from_json(json::parse(manifest, nullptr, false));
    if (read_version(newest.version) <= read_version(running_version_)) return std::nullopt;
    read_signature(source_, newest);
    return newest;
}

Bytes Updates::download(const Update& update, const OnProgress& on_progress) const {
    const PackageSignature signature = read_signature(source_, update);
    if (read_version(update.version) <= read_version(running_version_)) {
        throw AppError("This version is not newer than the one that is running.");
    }
    Bytes package = fetch({.url = update.url,
                           .timeout = package_time_limit,
                           .max_body = max_package,
                           .on_progress = on_progress});
    if (!signature.covers(package)) throw AppError(not_genuine);
    return package;
}

Bytes Updates::fetch(HttpRequest request) const {
    if (!source_.is_set_up()) throw AppError("Updates are not set up in this build.");
    request.https_only = true;
    try {
        HttpResponse response = http_.exchange(request);
        if (response.status == 200) return std::move(response.body);
        throw AppError("The server for updates answered: " + http_status_text(response.status));
    } catch (const HttpError& error) {
        throw AppError(std::string("The server for updates cannot be reached: ") + error.what());
    }
}

fs::path keep_package(const fs::path& folder, const std::string& version, ByteView package) {
    std::error_code error;
    fs::remove_all(folder, error);
    if (!error) fs::create_directories(folder, error);
    if (!error) fs::permissions(folder, fs::perms::owner_all, error);
    if (error) throw FileError(error.value());
    const fs::path path = folder / ("orvanpdf-" + version + ".deb");
    write_file(path, package);
    return path;
}

}  // namespace orvan::app
