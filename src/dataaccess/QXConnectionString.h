// Connection strings: name=value pairs separated by ";", read into an owner's options and written
// back from them. A builder holds the table of the parameters that its owner knows and no values:
// those it reads and writes through the owner's two callbacks, by option code.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/ConnectionParams.h"
#include "foundation/Exceptions.h"
#include "foundation/Handler.h"
#include "foundation/Variant.h"

namespace vornask {

// A text that can't be parsed or applied, or settings that can't be written. The values of secret
// options show as "***" in its message.
class EConnectionStringError : public Exception {
 public:
  using Exception::Exception;
};

class TConnectionStringBuilder {
 public:
  using TGetPropProc = std::function<TVariant(TOption)>;
  using TSetPropProc = std::function<void(TOption, const TVariant&)>;
  struct TPair {
    std::string Name, Value;
  };
  using TPairs = std::vector<TPair>;

  // A descendant adds its parameters in its constructor, from the table of its provider.
  TConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp);
  virtual ~TConnectionStringBuilder() = default;
  TConnectionStringBuilder(const TConnectionStringBuilder&) = delete;
  TConnectionStringBuilder& operator=(const TConnectionStringBuilder&) = delete;

  // What differs from the defaults.
  std::string GetConnectionString() const;
  // Sets every parameter, to its default where the text doesn't name it. After an
  // EConnectionStringError the owner has its previous settings.
  void SetConnectionString(std::string_view text);

  // Here or in the nested builder; null when there is none.
  const TConnectionStringParam* FindParamByCode(TOption code) const;
  const TConnectionStringParam* FindParamByName(std::string_view name) const;
  std::vector<const TConnectionStringParam*> GetAllParams() const;  // the nested builder's last

  // For an owner whose users write other values than it has, or that has other defaults than the
  // table. They hold for the nested builder too.
  struct THooks {
    THandler<std::string(TOption, std::string_view text)> OnBeforeStringToValue;
    THandler<std::string(TOption, std::string_view text)> OnAfterValueToString;
    THandler<void(TOption, TVariant& value)> OnGetParamDefault;
  };
  THooks& GetHooks() { return *hooks_; }

  static TPairs ParseConnectionString(std::string_view text);

  // The value as it stands in a connection string: in double quotes when it holds a character that
  // would end or change it. A value that is quoted already stays as it is.
  static constexpr std::string_view kQuotingChars = "\";=";
  static std::string QuoteValue(std::string_view value,
                                std::string_view quotingChars = kQuotingChars);
  static void AppendNameValue(std::string& text, std::string_view name, std::string_view value);
  static void AppendText(std::string& text, std::string_view part);  // ";" between parts

 protected:
  // The table has to live on. A parameter with the code of an earlier one takes its place.
  void AddParams(const TConnectionStringParams& params);
  void DeleteParam(TOption code);

  // A second table for the same owner, behind this one.
  template <class Builder>
  void SetNestedBuilder() {
    nestedBuilder_ = std::make_unique<Builder>(getProp_, setProp_);
    for (auto* each = nestedBuilder_.get(); each; each = each->nestedBuilder_.get())
      each->hooks_ = hooks_;
  }

  // True drops a pair that no parameter knows; otherwise it is an error.
  virtual bool IgnoreUnknownParam(const TPair&) const { return false; }
  // Takes the pairs that no parameter knows and leaves those that it doesn't take.
  virtual void ApplyExtraParams(TPairs& pairs);
  // Appends what ApplyExtraParams took.
  virtual void AppendExtraParams(std::string&) const {}

  TVariant GetProp(TOption code) const { return getProp_(code); }
  void SetProp(TOption code, const TVariant& value) { setProp_(code, value); }

 private:
  void Apply(std::string_view text);
  void ApplyDefaults();
  void ApplyParamsByPriority(TPairs& pairs);
  void ApplyParam(const TConnectionStringParam& param, std::string_view text);
  void AppendParams(std::string& text) const;
  void BuildConnectionString(std::string& text, const TConnectionStringParam& param) const;
  const TVariant& GetParamDefault(const TConnectionStringParam& param, TVariant& changed) const;
  std::string ValueToString(const TConnectionStringParam& param, const TVariant& value) const;

  std::vector<const TConnectionStringParam*> params_;
  TGetPropProc getProp_;
  TSetPropProc setProp_;
  std::shared_ptr<THooks> hooks_ = std::make_shared<THooks>();
  std::unique_ptr<TConnectionStringBuilder> nestedBuilder_;
};

}  // namespace vornask
