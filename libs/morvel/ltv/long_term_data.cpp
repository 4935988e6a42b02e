/*
 * Determines whether stored data suffices to check certificates later without their issuers, and
 * fetches what is lacking. The check starts from the subjects and works through a growing queue of
 * issuers and OCSP responders, noting for each what is missing or revoked. The builder repeats
 * that check in rounds: it asks for the missing pieces in parallel, adds them to the data and
 * checks again, since a newly found issuer raises new questions. It stops when a round has nothing
 * left to ask, and returns that round's verdict.
 */
#include "long_term_data.h"

#include <algorithm>
#include <future>
#include <set>

#include "../core/errors.h"
#include "../core/raw_signature.h"
#include "kept_answer.h"

namespace morvel {

namespace {

// An answer that doesn't say when the next one comes is good for this long.
constexpr std::chrono::minutes shortest_validity(15);

// More than any signature needs; issuers that name ever new ones would go on for ever.
constexpr std::size_t most_questions = 40;

// A responder with this extension is good for as long as its certificate (RFC 6960, 4.2.2.2.1).
constexpr std::string_view ocsp_no_check = "1.3.6.1.5.5.7.48.1.5";

std::vector<Certificate> parse_all(const std::vector<Bytes>& list) {
    std::vector<Certificate> certificates;
    for (const Bytes& der : list) {
        try {
            certificates.push_back(Certificate::parse(der));
        } catch (const DerError&) {
            // It can be nobody's issuer.
        }
    }
    return certificates;
}

bool was_current(const KeptAnswer& answer, UtcTime time) {
    // An answer last dated 12:00 without a next update is current at 12:14 but no longer at 12:15.
    return answer.next_update.value_or(answer.last + shortest_validity) > time;
}

// Good for one run, which moves the verdict out. Data and subjects are held by reference and must
// outlive it.
class LongTermCheck {
  public:
    LongTermCheck(const DssData& data, const LongTermSubjects& subjects)
        : data_(data), subjects_(subjects), pool_(parse_all(data.certificates)) {}

    LongTermVerdict run() {
        for (const Certificate& subject : subjects_.certificates)
            add(subject);
        const std::size_t subject_count = waiting_.size();
        // `check` may append to `waiting_`, hence the index in place of iterators and the copy of
        // the element: a reference into the vector would dangle when it grows. The subjects are
        // counted beforehand, as they are the first entries.
        for (std::size_t i = 0; i < waiting_.size(); ++i)
            check(Certificate(waiting_[i]), i < subject_count);
        return std::move(verdict_);
    }

  private:
    void add(const Certificate& certificate) {
        // Queueing a certificate once also keeps the loop in `run` from going round for ever when
        // certificates lead back to each other.
        if (std::ranges::find(waiting_, certificate) == waiting_.end())
            waiting_.push_back(certificate);
    }

    void check(const Certificate& certificate, bool is_subject) {
        // The walk ends at an anchor, which needs neither an issuer nor an answer, even if it is a
        // subject.
        if (std::ranges::find(subjects_.anchors, certificate) != subjects_.anchors.end()) return;
        const bool is_root = certificate.self_issued();
        // A self-issued certificate reached from below ends the walk quietly; one that is itself a
        // subject is reported as lacking an issuer.
        if (is_root && !is_subject) return;
        const auto issuer = std::ranges::find_if(pool_, [&](const Certificate& candidate) {
            return has_issued(candidate, certificate);
        });
        // Whoever vouches for himself has nobody who does.
        if (is_root || issuer == pool_.end()) {
            verdict_.missing.push_back({MissingData::Kind::Issuer, certificate});
            return;
        }
        // Queued before the answers are looked at, so a missing one doesn't hide what is missing
        // further up.
        add(*issuer);
        if (!has_answer(certificate, *issuer)) {
            verdict_.missing.push_back({MissingData::Kind::Revocation, certificate});
        }
    }

    bool has_answer(const Certificate& certificate, const Certificate& issuer) {
        using Kind = RevocationStatus::Kind;
        const auto answers = find_kept_answers(data_, certificate, issuer, subjects_.time);
        // A revocation outweighs valid answers, whatever their order, and counts even if the
        // answer is no longer current. It is an answer too, so nothing is reported as missing.
        if (std::ranges::any_of(answers, [](const KeptAnswer& answer) {
                return answer.status.kind == Kind::Revoked;
            })) {
            verdict_.revoked.push_back(certificate);
            return true;
        }
        for (const KeptAnswer& answer : answers) {
            // Nobody can say of himself that he is still to be trusted.
            if (answer.status.kind != Kind::Valid || !was_current(answer, subjects_.time) ||
                answer.responder == certificate) {
                continue;
            }
            // The response is worth no more than its signer, so the responder joins the queue and
            // needs an answer itself, unless its certificate exempts it.
            if (answer.responder && !answer.responder->extension(ocsp_no_check))
                add(*answer.responder);
            return true;
        }
        return false;
    }

    const DssData& data_;
    const LongTermSubjects& subjects_;
    std::vector<Certificate> pool_;
    std::vector<Certificate> waiting_;  // the subjects, then those whom they stand on
    LongTermVerdict verdict_;
};

DssData ask_for_revocation(const Certificate& certificate, const std::vector<Certificate>& known,
                           const LongTermSources& sources) {
    DssData answers;
    const auto issuer = std::ranges::find_if(
        known, [&](const Certificate& candidate) { return has_issued(candidate, certificate); });
    if (issuer == known.end()) return answers;
    const auto is_good = [&] {
        // Runs the fetched data through the same reading as the later check, so an answer that
        // can't be used there isn't taken here. With the maximum as the limit, a revocation counts
        // whatever its date.
        return std::ranges::any_of(find_kept_answers(answers, certificate, *issuer, UtcTime::max()),
                                   [](const KeptAnswer& answer) {
                                       return answer.status.kind != RevocationStatus::Kind::Unknown;
                                   });
    };
    try {
        add_dss_ocsp_response(answers, fetch_ocsp_response(sources.ocsp, certificate, *issuer));
        if (is_good()) return answers;
    } catch (const LtvError&) {
        // Its list may be there.
    }
    // Discards a response that proved nothing, or it would be returned along with the list.
    answers = {};
    if (auto list = fetch_crl(sources.crl, certificate)) add_dss_crl(answers, std::move(*list));
    if (is_good()) return answers;
    // Responders seldom name a list, but stand in the one that their issuer keeps for others.
    for (const Certificate& other : known) {
        if (other == certificate || !std::ranges::equal(other.issuer(), certificate.issuer()))
            continue;
        answers = {};
        if (auto list = fetch_crl(sources.crl, other)) add_dss_crl(answers, std::move(*list));
        if (is_good()) return answers;
    }
    return {};
}

DssData ask_for(const MissingData& missing, const std::vector<Certificate>& known,
                const LongTermSources& sources) {
    if (missing.kind == MissingData::Kind::Revocation)
        return ask_for_revocation(missing.certificate, known, sources);
    DssData found;
    if (const auto issuer = fetch_issuer(sources.issuers, missing.certificate))
        add_dss_certificate(found, issuer->der());
    return found;
}

void add_all(DssData& data, const DssData& more) {
    for (const Bytes& der : more.certificates)
        add_dss_certificate(data, der);
    for (const Bytes& der : more.ocsp_responses)
        add_dss_ocsp_response(data, der);
    for (const Bytes& der : more.crls)
        add_dss_crl(data, der);
}

}  // namespace

LongTermVerdict check_long_term_data(const DssData& data, const LongTermSubjects& subjects) {
    return LongTermCheck(data, subjects).run();
}

LongTermVerdict build_dss_data(DssData& data, const LongTermSubjects& subjects,
                               const LongTermSources& sources) {
    // The subjects join the pool as well, as one of them may have issued another.
    for (const Certificate& subject : subjects.certificates)
        add_dss_certificate(data, subject.der());
    // Kept across the rounds, so a question that brought nothing isn't asked again. The kind is
    // part of the key, because the same certificate can first lack its issuer and then its
    // revocation answer.
    std::set<std::pair<MissingData::Kind, Bytes>> asked;
    for (;;) {
        // Say the pool holds a leaf alone: the first round asks for its issuer, and the second for
        // the leaf's revocation and, unless that issuer is an anchor or self-issued, for the next
        // issuer up.
        LongTermVerdict verdict = check_long_term_data(data, subjects);
        const std::vector<Certificate> known = parse_all(data.certificates);
        std::vector<std::future<DssData>> answers;
        for (const MissingData& missing : verdict.missing) {
            if (asked.size() == most_questions) break;
            if (!asked.emplace(missing.kind, missing.certificate.der()).second) continue;
            // The tasks refer to `verdict`, `known` and `sources` and leave `data` alone.
            // `answers` is declared last and so destroyed first, and its futures wait for their
            // tasks, so the references hold even if an exception ends the round.
            answers.push_back(
                std::async(std::launch::async, [&] { return ask_for(missing, known, sources); }));
        }
        // Nothing was added since the check, so the verdict fits the data as it now stands.
        if (answers.empty()) return verdict;
        // Merged here, on the calling thread and in the order of the questions, so `data` needs no
        // lock.
        for (std::future<DssData>& answer : answers)
            add_all(data, answer.get());
    }
}

}  // namespace morvel
