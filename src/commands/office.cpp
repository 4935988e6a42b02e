/*
 * Manages the office engine, which turns documents into PDF, and runs conversions with it. The
 * engine lives in a subfolder of the app's data folder, which the status, install, remove and
 * convert commands all work from. An install is guarded by a lock and publishes its cancel flag in
 * state.office, where the cancel command finds it. Conversions take numbered jobs instead and wait
 * for each other on one mutex.
 */
#include "base/app_error.h"
#include "base/system_text.h"
#include "command.h"
#include "create/temp_files.h"
#include "office/conversion.h"
#include "office/engine.h"
#include "office/engine_download.h"
#include "office/engine_install.h"
#include "task.h"

namespace orvan::commands {

namespace {

namespace fs = std::filesystem;

// Turns a filesystem error into an AppError with the system's own text for the code, so callers
// have one kind of error to deal with.
fs::path engine_folder(AppState& state) {
    try {
        return state.platform.data_folder() / "office-engine";
    } catch (const fs::filesystem_error& error) {
        throw AppError("Could not resolve the app data folder: " +
                       system_text(error.code().value()));
    }
}

// Lets the install that holds the lock be cancelled.
class InstallCancel {
  public:
    // Puts this install's flag into the shared slot. Both members are initialised before the body
    // runs, so the flag exists by then.
    explicit InstallCancel(OfficeState& office) : slot_(office.install_cancel) {
        slot_.with([this](CancelFlag& flag) { flag = flag_; });
    }
    ~InstallCancel() {
        slot_.with([this](CancelFlag& flag) {
            // Clears the slot only while it still holds this object's flag, so that a flag set by
            // another install in the meantime survives.
            if (flag == flag_) flag = nullptr;
        });
    }
    // A copy would share the flag, and its destructor would empty the slot while the install is
    // still running.
    InstallCancel(const InstallCancel&) = delete;
    InstallCancel& operator=(const InstallCancel&) = delete;

    const std::atomic<bool>& is_cancelled() const { return *flag_; }

  private:
    Guarded<CancelFlag>& slot_;
    const CancelFlag flag_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace

Answer office_engine_status(AppState& state, const Arguments&) {
    return run_task("Status task failed: ", [&](JsonWriter& json) {
        // A replacing engine counts as ready at once, and the data folder is then not even looked
        // up.
        const office::EngineStatus status =
            office::replacing_engine() ? office::EngineStatus{office::EngineStatus::Ready, "env"}
                                       : office::engine_status(engine_folder(state));
        status.write(json);
    });
}

Answer office_engine_manifest(AppState&, const Arguments&) {
    return run_task("Manifest task failed: ", [](JsonWriter& json) {
        const office::EngineOffer offer = office::fetch_engine_offer();
        json.object({{"version", offer.version}, {"size", offer.size}});
    });
}

Answer office_engine_install(AppState& state, const Arguments& arguments) {
    const Channel on_progress = arguments.channel("onProgress");
    return run_task("Install task failed: ", [&](JsonWriter& json) {
        // First: an install that the lock refuses must not take the running one's flag.
        const office::InstallLock lock(engine_folder(state));
        // Destroyed before the lock, as locals go in reverse order, so the slot is emptied while
        // no other install can hold the lock.
        const InstallCancel cancel(state.office);
        const auto report = [&](const office::InstallStep& step) {
            on_progress.send(step.to_json());
        };
        office::install_engine(lock, cancel.is_cancelled(), report).write(json);
    });
}

Answer office_engine_remove(AppState& state, const Arguments&) {
    return run_task("Remove task failed: ", [&](JsonWriter& json) {
        office::remove_engine(engine_folder(state));
        json.null();
    });
}

// Answers whether an install was there to be told, not whether it has stopped. The install notices
// the flag later, and relaxed order is enough because no other data is passed along with it.
Answer office_engine_cancel_install(AppState& state, const Arguments&) {
    const bool installing = state.office.install_cancel.with([](CancelFlag& flag) {
        if (flag) flag->store(true, std::memory_order_relaxed);
        return flag != nullptr;
    });
    return value_answer(installing);
}

Answer convert_office_to_pdf(AppState& state, const Arguments& arguments) {
    const std::string document = arguments.path("path");
    const Channel on_progress = arguments.channel("onProgress");
    return run_task("Conversion task failed: ", [&](JsonWriter& json) {
        // The number is taken and sent before waiting for the turn, so a conversion that is still
        // queued can be cancelled too. Its flag is handed over only once its turn has come.
        const NumberedJob job(state.office.jobs, state.office.next_job_id);
        on_progress.send({{"stage", "queued"}, {"jobId", job.id()}});

        // Held to the end of the task, so only one conversion runs at a time. Looking for the
        // engine after this point takes account of what changed during the wait.
        const std::lock_guard turn(state.office.queue);
        const fs::path engine = office::find_engine(engine_folder(state));
        const fs::path result = create::temp_create_path("pdf");
        on_progress.send({{"stage", "converting"}});
        office::convert_to_pdf(engine, document, result, job.is_cancelled(), [&] {
            on_progress.send({{"stage", "finishing"}});
        });
        // The answer is the path of the temporary file; it is left in place for the client to use.
        json.value(text_of_path(result.string()));
    });
}

Answer office_convert_cancel(AppState& state, const Arguments& arguments) {
    return value_answer(state.office.jobs.cancel(arguments.unsigned_number("jobId")));
}

}  // namespace orvan::commands
