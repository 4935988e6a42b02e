#pragma once

#include <functional>
#include <string>
#include <vector>

#include "scan/scanners.h"

namespace orvan::scan {

// Scanners that do what a test says. Everything that they are told is noted down, as a word each.
class ScriptedScanners : public Scanners {
  public:
    std::unique_ptr<Browser> browse(ReportFound report) override {
        found = std::move(report);
        log += "browse ";
        return std::make_unique<Ending<Browser>>(*this, "stop ");
    }
    std::unique_ptr<Device> open(const std::string& id, ReportDevice report) override {
        tell = std::move(report);
        log += "open:" + id + " ";
        return std::make_unique<ScriptedDevice>(*this);
    }

    std::string take_log() { return std::exchange(log, {}); }

    ReportFound found;
    ReportDevice tell;  // of the scanner that was opened last
    PageSettings settings;
    std::string log;
    std::function<void()> on_unit = [] {};

  private:
    template <typename Base>
    class Ending : public Base {
      public:
        Ending(ScriptedScanners& scanners, const char* word) : scanners_(scanners), word_(word) {}
        ~Ending() override { scanners_.log += word_; }

      protected:
        ScriptedScanners& scanners_;

      private:
        const char* word_;
    };

    class ScriptedDevice : public Ending<Device> {
      public:
        explicit ScriptedDevice(ScriptedScanners& scanners) : Ending(scanners, "closed ") {}
        void select_unit(Unit unit) override {
            scanners_.log += unit == Unit::Feeder ? "feeder " : "flatbed ";
            scanners_.on_unit();
        }
        void scan(const PageSettings& settings) override {
            scanners_.settings = settings;
            scanners_.log += "scan ";
        }
        void cancel() override { scanners_.log += "cancel "; }
    };
};

}  // namespace orvan::scan
