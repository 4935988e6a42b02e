// Verifies the signatures of a PDF from the command line, so that the library's verdicts can be
// compared with those of other programs.

#include <iostream>

#include "base/file.h"
#include "morvel/core/errors.h"
#include "pdf/handlers/signed_pages.h"
#include "report.h"

namespace {

constexpr const char* usage =
    "usage: morvel-verify FILE.pdf [--trust CA.pem ...] [--online] [--json]";

// The status with which it ends when a signature does not hold for what is seen now, or nobody can
// tell. Whether the signers are trusted is another question.
constexpr int not_intact = 2;

struct Arguments {
    std::string file;
    std::vector<std::string> trust;
    bool online = false;
    bool json = false;
};

// Options and the file may come in any order. A second file, an unknown option with two dashes, or
// "--trust" as the last word ends in the usage error.
Arguments read_arguments(int count, char** words) {
    Arguments arguments;
    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        if (word == "--json") {
            arguments.json = true;
        } else if (word == "--online") {
            arguments.online = true;
        } else if (word == "--trust" && i + 1 < count) {
            // Takes the next word too, so that the loop does not see it as the file. Each further
            // certificate file needs its own "--trust".
            arguments.trust.push_back(words[++i]);
        } else if (!word.starts_with("--") && arguments.file.empty()) {
            arguments.file = word;
        } else {
            throw std::runtime_error(usage);
        }
    }
    if (arguments.file.empty()) throw std::runtime_error(usage);
    return arguments;
}

// Puts the path before the message, since several files may be read and the error must tell which
// one failed.
orvan::Bytes read(const std::string& path) {
    try {
        return orvan::read_file(path);
    } catch (const orvan::FileError& error) {
        throw std::runtime_error(path + ": " + error.what());
    }
}

// One file may hold several certificates, and each becomes an anchor. A file that cannot be read
// already has its path in the message from read, so only parsing errors get it here.
morvel::TrustStore read_trust_store(const std::vector<std::string>& files) {
    morvel::TrustStore store;
    for (const std::string& file : files) {
        try {
            for (morvel::Certificate& certificate : morvel::Certificate::parse_file(read(file))) {
                store.anchors.push_back(std::move(certificate));
            }
        } catch (const morvel::DerError& error) {
            throw std::runtime_error(file + ": " + error.what());
        }
    }
    return store;
}

// The options point to the store and the comparer refers to the engine, so both have to live in
// this method until the verification has returned.
morvel::VerificationReport verify(const Arguments& arguments) {
    const morvel::TrustStore store = read_trust_store(arguments.trust);
    morvel::VerifyOptions options;
    // One store serves the signers and the time-stamps. Without "--trust" both pointers keep their
    // defaults rather than point to an empty store.
    if (!arguments.trust.empty()) options.signature_store = options.timestamp_store = &store;
    options.check_revocation = arguments.online;
    std::optional<orvan::pdf::Engine> engine;  // only a few files need it
    options.comparer = [&](const auto& pdf, const auto& password) {
        // Made at the first comparison and used again for later ones.
        if (!engine) engine.emplace();
        return orvan::pdf::signed_pages_comparer(*engine)(pdf, password);
    };
    return morvel::verify_pdf_signatures(options, orvan::share(read(arguments.file)));
}

// With "--json" the error goes to standard output, where the report would have been, so that a
// program reading it gets JSON in either case.
int fail(const Arguments& arguments, const std::string& text) {
    if (arguments.json) {
        std::cout << morvel_verify::json_error(text) << "\n";
    } else {
        std::cerr << text << "\n";
    }
    return 1;
}

}  // namespace

int main(int count, char** words) {
    // Declared outside the try block because the handlers ask it for the output format. If reading
    // the words fails, it still has its defaults, so the usage text goes to standard error even
    // with "--json".
    Arguments arguments;
    try {
        arguments = read_arguments(count, words);
        const morvel::VerificationReport report = verify(arguments);
        std::cout << (arguments.json ? morvel_verify::json_report(report) + "\n"
                                     : morvel_verify::text_report(report));
        // The report has been written in either case. A status of 2 thus comes with a full report,
        // while 1 means there is only an error message.
        return morvel_verify::are_all_intact(report) ? 0 : not_intact;
    } catch (const morvel::MorvelError& error) {
        return fail(arguments, error.display());
    } catch (const std::exception& error) {
        return fail(arguments, error.what());
    }
}
