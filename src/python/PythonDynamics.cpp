// The module's layer for Dynamics 365, and the module's entry: the only thing that the library
// exports.
#include "engine/AdoNetColumnTypes.h"
#include "engine/DynamicsClasses.h"
#include "engine/DynamicsConnectionString.h"
#include "engine/signin/DynamicsOAuth.h"
#include "python/PythonConnectionStringBuilder.h"
#include "python/PythonDocs.h"
#include "python/PythonModuleType.h"
#include "python/PythonOAuth.h"

namespace vornask {
namespace {

class TPythonDynamicsModuleInfo final : public TPythonModuleInfo {
 public:
  // Must match the end of PyInit_vornask, the name by which the interpreter finds the entry.
  std::string GetModuleName() const override { return "vornask"; }
  std::string GetProductName() const override { return "Dynamics 365"; }
  std::string GetShortName() const override { return "dynamics"; }
  std::string GetVersion() const override { return VORNASK_VERSION; }
  std::string GetDescription() const override { return std::string(kModuleDescription); }
};

// Its connection string has the parameters of the Python connection and of the Dynamics one.
class TPythonDynamicsConnectionStringBuilder final : public TPythonConnectionStringBuilder {
 public:
  TPythonDynamicsConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp)
      : TPythonConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
    // Adds the Dynamics parameters to those of the base, which must be built before it can take a
    // nested builder.
    SetNestedBuilder<TDynamicsConnectionStringBuilder>();
  }
};

class TPythonDynamicsConnection final : public TPythonAdoNetConnection {
 protected:
  // Makes the engine's connection; the base class does the rest through this type's overrides.
  std::unique_ptr<TQXConnection> CreateConnection() const override {
    return std::make_unique<TDynamicsConnection>();
  }
  // The two accessors are moved along, so the builder reads and writes the options of whoever
  // passed them.
  std::unique_ptr<TPythonConnectionStringBuilder> CreateConnectionStringBuilder(
      TConnectionStringBuilder::TGetPropProc getProp,
      TConnectionStringBuilder::TSetPropProc setProp) const override {
    return std::make_unique<TPythonDynamicsConnectionStringBuilder>(std::move(getProp),
                                                                    std::move(setProp));
  }

  // Decimals without a fraction are integers, of the size that their precision needs.
  void AddMapRules(TQXMapRules& rules) const override {
    // The general rules are kept; those below are added to them.
    TPythonAdoNetConnection::AddMapRules(rules);
    for (const TAdoNetType type : {TAdoNetType::antDecimal, TAdoNetType::antDouble}) {
      const auto add = [&](std::int32_t minimum, std::int32_t maximum, TDataType dataType) {
        // The bounds are the least and greatest precision, then the scale, held at 0 so that a
        // column with decimal places never matches.
        rules.AddRule({.DBType = AdoNetDBType(type),
                       .DBBounds = {minimum, maximum, 0, 0},
                       .DataType = dataType});
      };
      // The limits are the digits that always fit: 9999 fits 16 bits but 99999 doesn't, and 9
      // digits fit 32 bits, 18 digits 64. A precision of 19 or more gets no rule here.
      add(1, 4, dkInt16);
      add(5, 9, dkInt32);
      add(10, 18, dkInt64);
    }
  }
};

class TPythonDynamicsModule final : public TPythonOAuthModule {
 public:
  std::unique_ptr<TPythonConnection> CreateConnection() const override {
    return std::make_unique<TPythonDynamicsConnection>();
  }

 protected:
  TAdoNetFactoryLoader& GetEngineLoader() const override { return DynamicsEngineLoader(); }
  std::unique_ptr<TConnectionStringBuilder> CreateConnectionStringBuilder() const override {
    // No connection stands behind this builder: each option reads as an empty variant, and what is
    // written is dropped.
    return std::make_unique<TDynamicsConnectionStringBuilder>([](TOption) { return TVariant(); },
                                                              [](TOption, const TVariant&) {});
  }
  // The sign-in is already started when the object is returned, and the caller owns it from then
  // on. Only the server and the proxy are taken from the options here.
  std::unique_ptr<TAdoNetOAuth> StartSignIn(const TSignInOptions& options,
                                            TSyncOAuthCallback callback) const override {
    auto oauth = std::make_unique<TDynamicsOAuth>(ModuleType().ModuleInfo().GetFullProductTitle(),
                                                  std::move(callback));
    oauth->StartSignIn(options.Server, options.Proxy);
    return oauth;
  }
};

class TPythonDynamicsModuleType final : public TPythonModuleType {
 public:
  TPythonDynamicsModuleType() : TPythonModuleType(std::make_unique<TPythonDynamicsModuleInfo>()) {}

  std::unique_ptr<TPythonModule> CreateModule() const override {
    return std::make_unique<TPythonDynamicsModule>();
  }
};

}  // namespace

}  // namespace vornask

// Lies outside the namespace because the interpreter looks it up by its plain name.
VORNASK_MODULE_INIT PyInit_vornask() {
  // Passes a way to make the module type, not the object, so CreatePythonModule decides when it is
  // built. The stated return type turns the derived pointer into the base one.
  return vornask::CreatePythonModule([]() -> std::unique_ptr<vornask::TPythonModuleType> {
    return std::make_unique<vornask::TPythonDynamicsModuleType>();
  });
}
