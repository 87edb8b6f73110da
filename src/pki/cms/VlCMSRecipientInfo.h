// For whom the key of an enveloped message is encrypted, and how. Only the first kind is used for
// encrypting and decrypting; the others are read and written.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "foundation/VlPersistent.h"
#include "pki/cms/VlCMSIdentifier.h"

namespace vornask {

// Whom to encrypt a message for.
struct TVlCMSRecipient {
  TCertificatePtr Certificate;
  TVlCMSSubjectIdentifierType IdentifierType =
      TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber;
};

enum class TVlCMSRecipientInfoType : std::uint8_t {
  ritKeyTransport,
  ritKeyAgreement,
  ritKEK,
  ritPassword,
};

class TVlCMSRecipientInfo : public TVlPersistent {
 public:
  TVlASN1AlgorithmIdentifier KeyEncryptionAlgorithm;
  TBytes EncryptedKey;

  virtual TVlCMSRecipientInfoType GetRecipientInfoType() const = 0;
  virtual int GetVersion() const = 0;

  // Of the alternative that an element has chosen. seInvalidRecipientInfo for an unknown one.
  static std::unique_ptr<TVlCMSRecipientInfo> Create(const TVlLexemInfo& alternative);
  TBytes Encode() const;

 private:
  virtual TVlASN1Description GetDescription() const = 0;
  // All but the two members above and the version.
  virtual void ParseRecipient(const TVlLexemInfo& node) = 0;
  virtual void WriteRecipient(TVlLexemInfo& node) const = 0;
};

class TVlCMSKeyTransRecipientInfo final
    : public TVlPersistentValue<TVlCMSKeyTransRecipientInfo, TVlCMSRecipientInfo> {
 public:
  TVlCMSSubjectIdentifier RecipientIdentifier;

  TVlCMSKeyTransRecipientInfo() = default;
  explicit TVlCMSKeyTransRecipientInfo(const TVlCMSRecipient& recipient);

  TVlCMSRecipientInfoType GetRecipientInfoType() const override {
    return TVlCMSRecipientInfoType::ritKeyTransport;
  }
  int GetVersion() const override { return RecipientIdentifier.ChooseVersion(0, 2); }

 private:
  TVlASN1Description GetDescription() const override;
  void ParseRecipient(const TVlLexemInfo& node) override;
  void WriteRecipient(TVlLexemInfo& node) const override;
};

class TVlCMSKeyAgreeRecipientInfo final
    : public TVlPersistentValue<TVlCMSKeyAgreeRecipientInfo, TVlCMSRecipientInfo> {
 public:
  TVlCMSSubjectIdentifier RecipientIdentifier;
  TVlCMSOriginatorIdentifierOrKey Originator;
  // An empty one isn't the same as none: both sides derive their key from it.
  std::optional<TBytes> Ukm = TBytes();

  TVlCMSRecipientInfoType GetRecipientInfoType() const override {
    return TVlCMSRecipientInfoType::ritKeyAgreement;
  }
  int GetVersion() const override { return 3; }

 private:
  TVlASN1Description GetDescription() const override;
  void ParseRecipient(const TVlLexemInfo& node) override;
  void WriteRecipient(TVlLexemInfo& node) const override;
};

// A key that both sides have already
class TVlCMSKEKRecipientInfo final
    : public TVlPersistentValue<TVlCMSKEKRecipientInfo, TVlCMSRecipientInfo> {
 public:
  TBytes KeyIdentifier;
  std::optional<std::chrono::sys_seconds> Date;

  TVlCMSRecipientInfoType GetRecipientInfoType() const override {
    return TVlCMSRecipientInfoType::ritKEK;
  }
  int GetVersion() const override { return 4; }

 private:
  TVlASN1Description GetDescription() const override;
  void ParseRecipient(const TVlLexemInfo& node) override;
  void WriteRecipient(TVlLexemInfo& node) const override;
};

class TVlCMSPasswordRecipientInfo final
    : public TVlPersistentValue<TVlCMSPasswordRecipientInfo, TVlCMSRecipientInfo> {
 public:
  std::optional<TVlASN1AlgorithmIdentifier> KeyDerivationAlgorithm;

  TVlCMSRecipientInfoType GetRecipientInfoType() const override {
    return TVlCMSRecipientInfoType::ritPassword;
  }
  int GetVersion() const override { return 0; }

 private:
  TVlASN1Description GetDescription() const override;
  void ParseRecipient(const TVlLexemInfo& node) override;
  void WriteRecipient(TVlLexemInfo& node) const override;
};

using TVlCMSRecipientInfos = TVlPersistentObjectList<TVlCMSRecipientInfo>;

}  // namespace vornask
