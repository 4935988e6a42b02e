#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace orvan::card {

class Pkcs11Module;

// The loaded card drivers (PKCS#11 modules) by their paths.
class Pkcs11ModuleCache {
  public:
    // No path: the module that ORVANPDF_EID_PKCS11_MODULE names, else all that the system knows.
    // Throws AppError.
    std::shared_ptr<Pkcs11Module> load(const std::string& path);

  private:
    std::mutex mutex_;
    std::unordered_map<std::string, std::shared_ptr<Pkcs11Module>> modules_;
};

std::string module_path_or_default(const std::string& path);

}  // namespace orvan::card
