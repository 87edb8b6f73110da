// Extensions of certificates, revocation lists and their entries. They are only read: each knows
// its raw value, and those with a class of their own what it says.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>

#include "foundation/VlPersistent.h"
#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlOId.h"

namespace vornask {

// An extension of any kind; by itself, one that has no class.
class TVlCertificateExtension : public TVlPersistentValue<TVlCertificateExtension> {
 public:
  TVlOId OId;
  bool Critical = false;
  TBytes Value;  // what the OCTET STRING holds

  // Of the class that belongs to the identifier. seWrongExtensionData
  static std::unique_ptr<TVlCertificateExtension> Create(std::string_view oid, bool critical,
                                                         TBytes value);

  // Sets the members of a class by the value; called once, by Create.
  virtual void Decode() {}
  virtual std::string GetText() const;  // for people; without a class, the value in hexadecimal

 protected:
  // The value by its description.
  TVlASN1Compiler DecodeValue(TVlASN1Description description) const;
};

// Gives a class of extensions its copies.
template <class Extension, class Base = TVlCertificateExtension>
using TExtension = TVlPersistentValue<Extension, Base>;

class TVlExtensions : public TVlPersistentObjectList<TVlCertificateExtension> {
 public:
  // In the order of the field, an extension for each. One that can't be decoded throws.
  static TVlExtensions Parse(const TVlLexemInfo& node);

  // The first one of exactly this class, or null.
  template <class Extension>
  const Extension* Find() const {
    return static_cast<const Extension*>(FindExtensionByClass(typeid(Extension)));
  }
  // Whether one of this class, be it the first or not, is such.
  template <class Extension, class Predicate>
  bool HasAny(const Predicate& isSuch) const {
    return std::any_of(begin(), end(), [&](const auto& item) {
      const auto* extension = dynamic_cast<const Extension*>(item.get());
      return extension && isSuch(*extension);
    });
  }
  const TVlCertificateExtension* FindByOid(std::string_view oid) const;  // null when missing

 private:
  const TVlCertificateExtension* FindExtensionByClass(const std::type_info& type) const;
};

}  // namespace vornask
