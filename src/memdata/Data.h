// The base of every data set: its life cycle, its columns and the access to their values. It owns
// the store that holds columns and records; TMemData keeps and walks the records, and the record
// set of the data-access core fetches them.
//
// Life: created, prepared (if wanted), open, closed, unprepared. Columns described by the driver
// last until the data set is neither open nor prepared, or is opened with others; a driver that
// can't tell describes them anew each time. One thread uses a data set at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <utility>

#include "foundation/Handler.h"
#include "foundation/Variant.h"
#include "memdata/Compare.h"
#include "memdata/Condition.h"
#include "memdata/DataStore.h"

namespace vornask {

// Half away from zero at `scale` decimal places; a scale of 0 leaves the value as it is.
double RoundToScale(int scale, double value);

class TData {
 public:
  TData() : store_(std::make_shared<TDataStore>()) {}
  // Drops the records. A final class that has something to close calls Close() in its destructor.
  virtual ~TData() = default;
  TData(const TData&) = delete;
  TData& operator=(const TData&) = delete;

  virtual void Prepare();
  virtual void Unprepare();
  void Open();           // a failure leaves the data set closed
  virtual void Close();  // the data set is closed even if this throws
  virtual void Reopen();
  bool GetActive() const { return active_; }
  bool GetPrepared() const { return prepared_; }

  // Columns.
  TFieldDescs& GetFields() const { return store_->Fields; }
  TFieldDesc* FindField(std::string_view name) const { return GetFields().FindField(name); }
  TFieldDesc& FieldByName(std::string_view name) const { return GetFields().FieldByName(name); }
  virtual void InitFieldDescs();  // describes the columns and lays records out by them

  // A value as its field gives it out and takes it: of the type that DataTypes.def names for
  // the kind, texts trimmed and line breaks converted as set.
  virtual TVariant GetField(const TFieldDesc& field, TRecord record) const;
  virtual void PutField(const TFieldDesc& field, TRecord record, const TVariant& value);

  // A value as it counts in filters, searches and orders: dates without a time and times without a
  // date, whatever the driver put into the record. And whether the blanks at the end of such texts
  // don't count.
  TVariant ValueOf(const TFieldDesc& field, TRecord record) const;
  static TVariant Counted(const TFieldDesc& field, TVariant value);
  static TDateTime Counted(const TFieldDesc& field, TDateTime value);
  bool IsTrimmed(const TFieldDesc& field) const;

  // A value as any variant. Reading gives dates without a time and times without a date; with
  // `fromRollback` a changed blob gives its old value. Writing converts to the field's kind, rounds
  // to its scale unless `exact`, and cuts a text that is too long. What the field can't hold throws
  // and changes nothing: EConvertError or EVariantError, EAssertionFailed for too many bytes.
  TVariant GetFieldAsVariant(const TFieldDesc& field, TRecord record,
                             bool fromRollback = false) const;
  void PutFieldAsVariant(const TFieldDesc& field, TRecord record, const TVariant& value,
                         bool exact = false) const;

  bool GetNull(const TFieldDesc& field, TRecord record) const;

  // Putting a value into a field marks it as written, in a data set that keeps such marks.
  virtual void SetFieldChanged(const TFieldDesc&, TRecord, bool /*value*/) const {}

  // The order of a value and a field's value, or of two records by one field: below 0, 0 or above 0
  // as the first comes before, equals or comes after the second. Null comes before all values. A
  // text is compared with the text of any field that has one, or else throws EConvertError.
  int CompareFieldValue(const TVariant& value, const TFieldDesc& field, TRecord record,
                        TCompareOptions options = 0) const;
  int CompareRecordField(const TFieldDesc& field, TRecord first, TRecord second,
                         TCompareOptions options = 0) const;
  // The same for a value that the caller has read from the field.
  virtual int CompareValues(const TVariant& value, const TFieldDesc& field,
                            const TVariant& fieldValue, TCompareOptions options) const;

  // The value of an expression for a record; in the second form, with a value in place of a
  // field's.
  TVariant EvalFilter(const TExpressionNode& node, TRecord record) const;
  TVariant EvalForField(const TExpressionNode& node, TRecord record, const TFieldDesc& field,
                        const TVariant& value) const;
  // Throw a violated constraint's message. PutField checks the constraint of its field.
  void CheckFieldConstraint(const TFieldDesc& field, TRecord record, const TVariant& value,
                            const TConstraint& constraint) const;
  void CheckRecordConstraints(TRecord record,
                              std::span<const TConstraint* const> constraints) const;

  // Large objects in parts. Positions and sizes are bytes of the value as UTF-16 or as 8-bit text,
  // whichever the caller asks for; a cut falls between whole characters. If the field holds the
  // other kind of text, each call converts all of it, and what is written must consist of whole
  // characters. The first change keeps the old value for a rollback.
  std::size_t GetBlobFieldSize(const TFieldDesc& field, TRecord record, bool fromRollback,
                               bool asUnicode) const;
  std::size_t ReadBlobField(const TFieldDesc& field, TRecord record, std::size_t position,
                            std::span<std::uint8_t> target, bool fromRollback,
                            bool asUnicode) const;
  void WriteBlobField(const TFieldDesc& field, TRecord record, std::size_t position,
                      std::span<const std::uint8_t> source, bool asUnicode) const;
  void TruncateBlobField(const TFieldDesc& field, TRecord record, std::size_t size,
                         bool asUnicode) const;  // to 0: null
  void SetBlobFieldSize(const TFieldDesc& field, TRecord record, std::size_t size,
                        bool asUnicode) const;  // filled up with zeros; never null

  // The attributes of structured fields.
  void CreateObjectFields(const TObjectType& type, TFieldDesc* parent);  // adds child fields
  TVariant GetChildFieldData(const TFieldDesc& field, TRecord record) const;
  bool GetChildFieldNull(const TFieldDesc& field, TRecord record) const;
  void PutChildField(const TFieldDesc& field, TRecord record, const TVariant& value) const;

  bool TrimFixedChar = false;             // cut trailing blanks of fixed-length texts
  bool TrimVarChar = false;               // and of the others
  bool EmptyStrAsNull = false;            // an empty text that is put into a field makes it null
  bool SingleElementCollections = false;  // of a collection, show the first element alone
  // The driver describes the columns; switched off by who adds them by hand.
  bool AutoInitFields = true;

  THandler<void()> AfterDescribeHook;  // the driver has described its columns
  THandler<void()> FieldsChangedHook;  // columns were described or cleared
  // Before a record is inserted, updated or deleted; an exception prevents it.
  THandler<void(TRecord)> InsertRecordHook, UpdateRecordHook, DeleteRecordHook;

 protected:
  virtual bool NeedConvertEOL() const { return false; }  // GetField turns LF into CR LF

  // What a driver does at each step.
  virtual void InternalPrepare() {}
  virtual void InternalUnprepare() {}
  virtual void InternalOpen(bool /*isAgain*/) {}
  virtual void InternalClose() {}
  virtual void CreateFieldDescs() {}  // adds a CreateFieldDesc() for each column to GetFields()
  virtual std::unique_ptr<TFieldDesc> CreateFieldDesc() const;

  virtual void InternalInitFieldDescs();
  virtual void ClearFields() { GetFields().Clear(); }
  void MakeFieldNamesUnique();  // also for a driver that needs the final names earlier
  virtual void InitFields();    // lays out a record; a descendant may reserve room of its own
  virtual void FieldsChanged();
  // Around what a user sees of the open data set.
  virtual void AfterOpen() {}
  virtual void BeforeClose() {}

  bool IsFulfilled(const TCondition& condition, TRecord record) const;

  TDataStore& Store() const { return *store_; }
  const std::shared_ptr<TDataStore>& SharedStore() const { return store_; }
  void ShareStore(std::shared_ptr<TDataStore> store) { store_ = std::move(store); }

  bool active_ = false;
  bool prepared_ = false;

 private:
  TVariant StoredValue(const TFieldDesc& field, TRecord record) const;
  void StoreValue(const TFieldDesc& field, TRecord record, const TVariant& value) const;
  TVariant Trimmed(const TFieldDesc& field, TVariant value) const;
  void DropDescribedFields();

  std::shared_ptr<TDataStore> store_;
};

}  // namespace vornask
