// The Dynamics 365 provider: the classes of the engine's provider with a sign-in of its own.
#pragma once

#include <memory>
#include <string>

#include "engine/AdoNetConnection.h"
#include "engine/AdoNetParamDesc.h"
#include "engine/AdoNetRecordSet.h"
#include "engine/DynamicsConsts.h"

namespace vornask {

// The one loader of the process. It finds the engine when it is told to start it.
TAdoNetFactoryLoader& DynamicsEngineLoader();

class TDynamicsConnection final : public TAdoNetConnection {
 public:
  TDynamicsConnection();

  std::unique_ptr<TQXCommand> CreateCommand() override;
  std::unique_ptr<TQXRecordSet> CreateRecordSet() override;

 protected:
  TAdoNetFactoryLoader& GetFactoryLoader() const override { return DynamicsEngineLoader(); }
  void BuildEngineConnectionString(std::string& text) const override;
  TCacheMetadata GetCacheMetadata() const override;
};

class TDynamicsParamDesc final : public TAdoNetParamDesc {
 public:
  TDynamicsParamDesc() { BytesAsGuid = true; }
};

class TDynamicsCommand final : public TAdoNetCommand {
 protected:
  std::unique_ptr<TParamDesc> CreateParamDesc() const override {
    return std::make_unique<TDynamicsParamDesc>();
  }
};

class TDynamicsRecordSet final : public TAdoNetRecordSet {
 public:
  TDynamicsRecordSet() : TAdoNetRecordSet(std::make_unique<TDynamicsCommand>()) {}
};

}  // namespace vornask
