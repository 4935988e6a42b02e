/*
 * Starts the office engine with a throwaway user profile and gives back what the process printed
 * and how it ended. An EngineProfile makes a work folder with the settings and a folder for
 * temporary files, and run_engine hands both to the process through an argument and TMPDIR. The
 * folder's address as a URL serves twice: the engine gets it as its profile, and the name of the
 * socket to remove afterwards is computed from it.
 */
#include "engine_run.h"

#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "base/file.h"
#include "base/unicode.h"
#include "base/work_folder.h"

namespace orvan::office {

namespace fs = std::filesystem;

namespace {

constexpr const char* no_profile = "Could not build the engine profile path.";

// The first setting covers what office documents link to. Backgrounds and style sheets of web pages
// come through all the same, so there is also a proxy that leads nowhere.
constexpr std::string_view settings = R"(<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetProxyType" oor:op="fuse"><value>2</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetHTTPProxyName" oor:op="fuse"><value>127.0.0.1</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetHTTPProxyPort" oor:op="fuse"><value>9</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetHTTPSProxyName" oor:op="fuse"><value>127.0.0.1</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetHTTPSProxyPort" oor:op="fuse"><value>9</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetFTPProxyName" oor:op="fuse"><value>127.0.0.1</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetFTPProxyPort" oor:op="fuse"><value>9</value></prop></item>
<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="ooInetNoProxy" oor:op="fuse"><value></value></prop></item>
</oor:items>
)";

// Takes printable ASCII except the listed signs. The percent sign is among these, so "100%"
// becomes "100%25" and cannot be read as an escape. Bytes from 0x80 on fail too, so a UTF-8 "é"
// becomes "%C3%A9".
bool is_plain_in_url(unsigned char c) {
    return c > 0x20 && c < 0x7F &&
           std::string_view("\"#%/<>?\\`{}").find(static_cast<char>(c)) == std::string_view::npos;
}

// An engine that is killed leaves its socket behind. It stands outside every folder that can be
// chosen, under a name made of the profile's address.
void remove_engine_socket(std::string profile_url) {
    // Relies on engine_profile_url, whose results end in a slash. The digest is taken without it;
    // one byte more or less would give another name, and the socket would stay.
    profile_url.pop_back();  // the last slash
    Bytes address;           // in UTF-16, of which it has the lower halves only
    for (const char c : profile_url) {
        // Low byte first: 'f' becomes 66 00. The address is pure ASCII after escaping, so the
        // upper halves are zero.
        address.push_back(static_cast<std::uint8_t>(c));
        address.push_back(0);
    }
    std::array<std::uint8_t, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    // Without a digest there is no name to look for, and the run's result stands regardless.
    if (EVP_Digest(address.data(), address.size(), digest.data(), &size, EVP_md5(), nullptr) != 1) {
        return;
    }
    std::string name = "/OSL_PIPE_" + std::to_string(::getuid()) + "_SingleOfficeIPC_";
    for (unsigned i = 0; i < size; ++i) {
        const std::string digits = hex_lower({&digest[i], 1});
        // A byte below 16 gives a single digit: 0a, c3, 00 become "a", "c3", "0". The name can
        // therefore be shorter than 32 digits, and ordinary two-digit hex would miss the socket.
        name += digits[0] == '0' ? digits.substr(1) : digits;
    }
    ::unlink(("/tmp" + name).c_str());
    ::unlink(("/var/tmp" + name).c_str());
}

// Its folders go with it, its socket too.
class EngineProfile {
  public:
    // If anything here throws, the destructor does not run, but folder_ is already built and is
    // destroyed. No engine has started by then, so there is no socket to remove.
    explicit EngineProfile(const std::string& name)
        : folder_(name, "Could not create the output folder: ") {
        const std::optional<std::string> url = engine_profile_url(folder_.path());
        if (!url) throw AppError(no_profile);
        url_ = *url;
        fs::create_directories(temporary_files());
        fs::create_directory(folder_.path() / "user");
        // Has to be there before the engine starts, since it reads its settings from the profile.
        write_file(folder_.path() / "user/registrymodifications.xcu", as_bytes(settings));
    }
    // Runs before the members are destroyed, so url_ can still be used.
    ~EngineProfile() { remove_engine_socket(url_); }
    EngineProfile(const EngineProfile&) = delete;
    EngineProfile& operator=(const EngineProfile&) = delete;

    const std::string& url() const { return url_; }
    fs::path temporary_files() const { return folder_.path() / "tmp"; }

  private:
    WorkFolder folder_;
    std::string url_;
};

}  // namespace

std::optional<std::string> engine_profile_url(const fs::path& folder) {
    // A relative path has no file URL; the constructor of EngineProfile turns this into an
    // AppError.
    if (!folder.is_absolute()) return std::nullopt;
    std::string url = "file://";
    for (const fs::path& component : folder.relative_path()) {
        if (component.empty()) continue;  // behind a last slash
        url += '/';
        for (const char c : component.native()) {
            // char may be signed; the hex digits need the plain byte, 0xC3 and not a negative
            // number.
            const auto byte = static_cast<std::uint8_t>(c);
            if (is_plain_in_url(byte)) {
                url += c;
            } else {
                url += '%' + hex_upper({&byte, 1});
            }
        }
    }
    return url + '/';
}

ProcessOutput run_engine(const fs::path& program, const std::vector<std::string>& arguments,
                         const std::string& profile_name, std::chrono::seconds limit,
                         const std::atomic<bool>* cancelled) {
    // Lives until run_process has returned or thrown, so the profile outlasts the process and is
    // cleared away either way.
    const EngineProfile profile(profile_name);
    std::vector<std::string> all{"-env:UserInstallation=" + profile.url()};
    all.insert(all.end(), arguments.begin(), arguments.end());
    // TMPDIR points into the profile, so temporary files the engine puts there vanish with the
    // folder.
    return run_process(program.string(), all, limit, cancelled,
                       {{"TMPDIR", profile.temporary_files().string()}});
}

// Goes through all lines and keeps the latest that is not the Java warning, so output of nothing
// but that warning counts as no complaint.
std::optional<std::string> last_complaint(const std::string& stderr_text) {
    std::optional<std::string> last;
    for (std::string& line : lines_of(stderr_text)) {
        // Said on every system without Java, which converting does not need.
        if (!line.starts_with("Warning: failed to launch javaldx")) last = std::move(line);
    }
    return last;
}

}  // namespace orvan::office
