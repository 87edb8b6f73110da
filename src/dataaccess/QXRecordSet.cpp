/*
 * Runs a command and keeps the rows it returns in memory, block by block. InternalOpen calls
 * Execute, which runs the command, sets up or updates the field descriptions and fetches one block
 * or all; Fetch brings later blocks through FetchBlock. The state of the command's cursor tells
 * whether rows are left, while cancelOpening_ and fetchFailure_ carry a cancellation or an error
 * to a later step. GetField and PutField convert mapped values, and encryptedFields_ lists the
 * fields that are stored encrypted.
 */
#include "dataaccess/QXRecordSet.h"

#include <algorithm>
#include <exception>
#include <limits>

#include "dataaccess/Messages.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/SQLInfo.h"
#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {

constexpr TOptionField<TQXRecordSet> TQXRecordSet::kOptions[] = {
    {prLongTextAsString, &TQXRecordSet::longTextAsString_},
    {prInlineLongValues, &TQXRecordSet::inlineLongValues_},
    {prRefreshAllTables, &TQXRecordSet::refreshAllTables_},
    {prLockFetchAll, &TQXRecordSet::lockFetchAll_},
    {prResolveFieldTables, &TQXRecordSet::resolveFieldTables_},
    {prAlwaysReportColumnsInfo, &TQXRecordSet::alwaysReportColumnsInfo_},
    {prRefreshAllKeys, &TQXRecordSet::refreshAllKeys_},
    {prReadOnlyOtherTables, &TQXRecordSet::readOnlyOtherTables_},
    {prTrackChangedFields, &TQXRecordSet::trackChangedFields_},
    {prFieldOrigins, &TQXRecordSet::fieldOrigins_},
    {prEncryptedFields, &TQXRecordSet::encryptedFieldNames_},
    {prKeyFields, &TQXRecordSet::keyFieldNames_},
};

TQXRecordSet::TQXRecordSet(std::unique_ptr<TQXCommand> command,
                           std::unique_ptr<TQXMapRules> mapRules)
    : command_(std::move(command)), mapRules_(std::move(mapRules)) {}

TQXRecordSet::~TQXRecordSet() = default;

void TQXRecordSet::SetProp(TOption code, const TVariant& value) {
  if (SetOptionField(kOptions, *this, code, value)) return;
  switch (code) {
    case prUniDirectional:
      uniDirectional_ = value.ToBool();
      // A whole result can't be kept when each block drops the one before. Turning
      // prUniDirectional off again doesn't bring fetchAllOnExecute_ back.
      if (uniDirectional_) fetchAllOnExecute_ = false;
      break;
    case prFetchAllOnExecute:
      if (!lockFetchAll_) fetchAllOnExecute_ = value.ToBool() && !uniDirectional_;
      break;
    case prFetchRows: {
      const std::int32_t rows = value.ToInt32();
      Assert(rows >= 1 && rows <= std::numeric_limits<std::uint16_t>::max(),
             "FetchRows must be between 1 and 65535");
      fetchRows_ = rows;
      break;
    }
    case prIndexFieldNames:
      SetIndexFieldNames(value.ToText());
      break;
    case prUpdatingTable:
      updatingTable_ = value.ToText();
      if (GetActive()) GetUpdatingTableInfo();  // throws for an unknown table
      break;
    default:
      AssertionFailed(std::to_string(code));
  }
}

TVariant TQXRecordSet::GetProp(TOption code) const {
  TVariant value = fetchAllOnExecute_;
  const bool known = GetOptionField(kOptions, *this, code, value) || code == prFetchAllOnExecute;
  Assert(known, std::to_string(code));
  return value;
}

// ---- Running the command

void TQXRecordSet::SetSQL(std::string_view text) {
  Close();
  Unprepare();
  command_->SetSQL(text);
}

void TQXRecordSet::Prepare() {
  if (GetPrepared()) return;
  TMemData::Prepare();
  if (!CommandIsCursor()) return;
  try {
    InitFieldDescs();
  } catch (...) {
    // Otherwise the record set would count as prepared without usable fields, and the next Prepare
    // would return at once.
    prepared_ = false;
    InternalUnprepare();
    throw;
  }
}

void TQXRecordSet::Unprepare() {
  tablesInfo_.Clear();
  TMemData::Unprepare();
}

void TQXRecordSet::ExecCommand(std::int32_t iterations, std::int32_t offset) {
  const TParamDescs& params = command_->GetParams();
  const bool isSingle = params.Count() == 0 || params[0].GetArraySize() <= 1;
  // The plain call serves only a single run from the start without arrays. One iteration at offset
  // 3, or a first parameter with an array of 10, goes to ExecuteBatch.
  if (iterations == 1 && offset == 0 && isSingle)
    command_->ExecuteOnce();
  else
    command_->ExecuteBatch(iterations, offset);
  cancelOpening_ = false;
  // A failure belongs to the run that it ended; left here, FetchBlock would throw it for the new
  // rows.
  fetchFailure_ = nullptr;
}

void TQXRecordSet::Reopen() {
  if (HasSourceData() || !GetActive()) return TMemData::Reopen();
  try {
    InternalClose();
    Store().FreeRecords();
    // While this is false, a Close from a hook takes the path through CancelOpening.
    active_ = false;
    InternalOpen(true);
    active_ = true;
    AfterOpen();
  } catch (...) {
    active_ = true;  // for its clones, which end with it
    try {
      Close();
    } catch (const std::exception&) {
      // What failed first is reported.
    }
    throw;
  }
}

void TQXRecordSet::Close() {
  if (!GetActive()) CancelOpening();
  TMemData::Close();
}

void TQXRecordSet::InternalOpen(bool isAgain) {
  cancelOpening_ = false;
  convertEOL_ = GetConnection() && GetConnection()->GetProp(prConvertEOL).ToBool();
  try {
    Execute(isAgain);
  } catch (...) {
    if (!GetPrepared()) InternalUnprepare();
    try {
      command_->Close();  // unread rows would keep the table locked
    } catch (const std::exception&) {
      // What failed first is reported.
    }
    // Puts the cursor where IsFetched is true, so that a later Fetch doesn't ask the failed
    // command for rows.
    if (command_->GetCursorState() > TCursorState::csExecuting)
      command_->SetCursorState(GetPrepared() ? TCursorState::csPrepared : TCursorState::csInactive);
    throw;
  }
}

void TQXRecordSet::Execute(bool isAgain) {
  ExecCommand(command_->GetProp(prBatchIters).ToInt32(),
              command_->GetProp(prBatchOffset).ToInt32());
  // On a reopening, the descriptions hold if the mapping rules and the encrypted fields are still
  // those they were made with. On a first opening, the record set must be prepared and the
  // encrypted fields unchanged.
  const bool areFieldsKnown =
      GetFields().Count() > 0 &&
      (isAgain ? AreFieldsKept() : GetPrepared() && FindEncryptedFields() == encryptedFields_);
  areFieldsKnown ? UpdateFieldDescs() : InitFieldDescs();
  try {
    fetchAllOnExecute_ ? FetchAll() : static_cast<void>(Fetch());
  } catch (...) {
    AfterExecuteHook(false);
    throw;
  }
  AfterExecuteHook(true);
  // The hook too may have cancelled. Throwing here sends InternalOpen through its cleanup.
  if (cancelOpening_) throw Exception(daconsts::sOpeningCanceled);
}

bool TQXRecordSet::AreFieldsKept() {
  const TFieldMapping mapping = Mapping();
  for (int i = 0; i < GetFields().Count(); ++i) {
    const TQXFieldDesc& field = Field(i);
    const auto rule = mapRules_->Enabled ? mapping.FindRule(field.Name, field.DBType,
                                                            field.DBLength, field.DBScale)
                                         : nullptr;
    // Compares the rule objects, not their contents. With mapping switched off, rule is null, so a
    // field that still has a rule asks for new descriptions.
    if (rule != field.MapRule) return false;
  }
  return FindEncryptedFields() == encryptedFields_;
}

// ---- Fetching

bool TQXRecordSet::IsFetched() const {
  const TCursorState state = command_->GetCursorState();
  return state <= TCursorState::csPrepared || state == TCursorState::csFetched;
}

void TQXRecordSet::FetchAll() {
  while (Fetch()) {
  }
}

bool TQXRecordSet::Fetch() {
  if (HasSourceData()) return TMemData::Fetch();
  if (IsFetched() || IsFetchCanceled() || IsFetched()) return false;  // a hook may have closed it
  bool found = false;
  try {
    found = FetchBlock();
  } catch (...) {
    AfterFetchHook();
    throw;
  }
  AfterFetchHook();
  if (IsFetched() && !GetPrepared()) {
    // Nobody will run the statement again, so the provider's side of it can go.
    const TCommandType type = command_->GetCommandType();
    InternalUnprepare();
    command_->SetCommandType(type);
  }
  return found;
}

bool TQXRecordSet::IsFetchCanceled() {
  const bool isCanceled = FetchCancelHook();
  // Comes before the hook's answer: a cancelled opening ends with an exception, a cancelled fetch
  // just with no more rows.
  if (cancelOpening_) throw Exception(daconsts::sOpeningCanceled);
  if (!isCanceled) return false;
  // Rows fetched so far stay, and IsFetched ends further fetching. Before the first block the
  // state is left alone, so a later Fetch asks the hook again.
  if (command_->GetCursorState() >= TCursorState::csFetching)
    command_->SetCursorState(TCursorState::csFetched);
  return true;
}

bool TQXRecordSet::FetchBlock() {
  // A failed block isn't tried again: each further call throws the same error until ExecCommand
  // runs the command anew.
  if (fetchFailure_) std::rethrow_exception(fetchFailure_);
  if (command_->GetCursorState() < TCursorState::csFetching)
    command_->SetCursorState(TCursorState::csFetching);
  if (uniDirectional_) DropFetchedRecords();
  // Most results that are fetched whole are a row, as a look-up by key is, or many.
  constexpr std::int32_t kFewRows = 2;
  const bool isFirst = fetchAllOnExecute_ && GetRecordCount() == 0;
  // When everything is fetched at once and fetchRows_ is 25, the first block has room for 2 rows
  // and later ones for 25; with fetchRows_ at 1, each has room for 1.
  TFetchBlock block(Store(), isFirst ? std::min(kFewRows, fetchRows_) : fetchRows_);
  std::int32_t count = 0;
  try {
    count = InternalFetch(block);
    // Decryption comes before the block is linked, so linked records hold plain values, and a
    // field that can't be decrypted keeps the whole block out. The mark records whether the stored
    // value was encrypted.
    for (const TQXFieldDesc* field : encryptedFields_)
      for (std::int32_t i = 0; i < count; ++i)
        SetMark(encryptedOffset_, *field, block[i], DecryptField(*Encryptor, *field, block[i]));
  } catch (...) {
    fetchFailure_ = std::current_exception();
    throw;
  }
  LinkFetchedBlock(block, count);
  return count > 0;
}

void TQXRecordSet::CheckIndexFieldNames() const {
  if (uniDirectional_) throw Exception(daconsts::sIndexFieldNamesUniDirectional);
}

void TQXRecordSet::InitSortColumn(TSortColumn& column) const {
  if (GetConnection())
    column.SortType = static_cast<TSortType>(GetConnection()->GetProp(prDefaultSortType).ToInt32());
}

// Earlier blocks are gone in this mode, so the only way back is to the beginning.
void TQXRecordSet::GetPriorRecord() { uniDirectional_ ? SetToBegin() : TMemData::GetPriorRecord(); }

// ---- The table that is changed, and its fields

std::vector<std::string> TQXRecordSet::SplitNames(std::string_view names) const {
  return command_->GetSQLInfo().NamesToList(names, true);
}

// Callers compare the returned pointer with the TableInfo of fields, so it has to point into
// tablesInfo_. Without a name the first table counts, or null if there is none. A name is added as
// a table when the list is empty.
const TQXTableInfo* TQXRecordSet::GetUpdatingTableInfo() {
  const std::string name = command_->GetSQLInfo().NormalizeName(updatingTable_);
  if (name.empty()) return tablesInfo_.GetCount() > 0 ? &tablesInfo_.GetItem(0) : nullptr;
  if (tablesInfo_.GetCount() == 0) return &tablesInfo_.Add(name);
  int index = tablesInfo_.IndexOfName(name);
  if (index < 0) index = tablesInfo_.IndexOfAlias(name);
  if (index < 0) throw Exception(Format(daconsts::sWrongUpdatingTable, name));
  return &tablesInfo_.GetItem(index);
}

// Tries three sources and stops at the first that gives fields: the names in the option, the
// fields of the updating table marked as keys, and the hook. An empty list means that no key is
// known.
TQXRecordSet::TFieldList TQXRecordSet::GetKeyFieldDescs() {
  TFieldList fields;
  for (const std::string& name : SplitNames(keyFieldNames_))
    fields.push_back(&static_cast<TQXFieldDesc&>(FieldByName(name)));
  if (!fields.empty()) return fields;
  const TQXTableInfo* table = GetUpdatingTableInfo();
  for (int i = 0; table && i < GetFields().Count(); ++i)
    if (Field(i).IsKey && Field(i).TableInfo == table) fields.push_back(&Field(i));
  if (!fields.empty() || !table || !KeyFieldNamesHook) return fields;
  for (const std::string& name : SplitNames(KeyFieldNamesHook(*table))) {
    auto* field = static_cast<TQXFieldDesc*>(FindField(name));
    // Names that the result lacks or takes from another table are skipped, so the list can be
    // shorter than the hook's.
    if (field && field->TableInfo == table) fields.push_back(field);
  }
  return fields;
}

void TQXRecordSet::ApplyReadOnlyOtherTables() {
  const TQXTableInfo* table = GetUpdatingTableInfo();
  for (int i = 0; i < GetFields().Count(); ++i)
    Field(i).SetFieldReadOnly(readOnlyOtherTables_, table);
}

TQXRecordSet::TFieldList TQXRecordSet::GetDataFieldDescs(bool forRefresh) {
  const TQXTableInfo* table = GetUpdatingTableInfo();
  TFieldList fields;
  for (int i = 0; i < GetFields().Count(); ++i) {
    TQXFieldDesc& field = Field(i);
    const bool isOfTable = table && field.TableInfo == table;
    // A refresh takes fields of other tables too. Read-only fields are left out either way, and
    // without a table only a refresh gives any.
    if (field.FieldDescKind == TFieldDescKind::fdkData && !field.ReadOnly &&
        (forRefresh || isOfTable))
      fields.push_back(&field);
  }
  return fields;
}

// ---- The fields and their values

std::string TQXRecordSet::GetDataTypeName(const TQXFieldDesc& field) {
  const TDBTypeInfo* info = DBTypeInfos().FindTypeInfo(field.DBType);
  return info ? std::string(info->Name) : std::to_string(field.DataType);
}

std::unique_ptr<TFieldDesc> TQXRecordSet::CreateFieldDesc() const {
  // The casts to TQXFieldDesc in this class rely on this type.
  return std::make_unique<TQXFieldDesc>();
}

void TQXRecordSet::InternalInitFieldDescs() {
  TMemData::InternalInitFieldDescs();
  if (mapRules_->Enabled)
    for (int i = 0; i < GetFields().Count(); ++i) Mapping().ApplyTo(Field(i));
  // Comes last, as it needs the fields; InitFields decides by this list whether to reserve room
  // for marks.
  encryptedFields_ = FindEncryptedFields();
}

TFieldMapping TQXRecordSet::Mapping() const {
  return {*mapRules_, GetConnection() ? &GetConnection()->GetMapRules() : nullptr};
}

const TFetchConverter* TQXRecordSet::GetMapFetchConverter(std::string_view fieldName,
                                                          std::uint16_t dbType,
                                                          std::int32_t dbLength,
                                                          std::int32_t dbScale) const {
  // Fetching runs before decryption, so a converter would get the encrypted form. GetField can
  // convert the plain value later.
  if (IsEncryptedFieldName(fieldName)) return nullptr;
  return Mapping().FindFetchConverter(fieldName, dbType, dbLength, dbScale);
}

TVariant TQXRecordSet::GetField(const TFieldDesc& field, TRecord record) const {
  TVariant value = TMemData::GetField(field, record);
  const auto& column = static_cast<const TQXFieldDesc&>(field);
  return column.FetchConverter && !value.IsNull() ? ConvertMapped(column, std::move(value), false)
                                                  : value;
}

void TQXRecordSet::PutField(const TFieldDesc& field, TRecord record, const TVariant& value) {
  const auto& column = static_cast<const TQXFieldDesc&>(field);
  // Turns a value back from the mapped type to the one that the record holds; empty and null ones
  // go in unconverted.
  const bool isMapped = column.FetchConverter && !value.IsEmptyOrNull();
  TMemData::PutField(field, record, isMapped ? ConvertMapped(column, value, true) : value);
}

bool TQXRecordSet::IsEncryptedFieldName(std::string_view name) const {
  if (!Encryptor) return false;
  const auto names = SplitNames(encryptedFieldNames_);
  return std::ranges::any_of(
      names, [&](const std::string& encrypted) { return SameText(encrypted, name); });
}

TVariant TQXRecordSet::GetStoredValue(const TQXFieldDesc& field, TRecord record) const {
  const TVariant value = record.GetValue(field);
  // The list is filled only while Encryptor is set, so Encryptor has to stay set as long as the
  // list is in use.
  return std::ranges::find(encryptedFields_, &field) == encryptedFields_.end()
             ? value
             : EncryptValue(*Encryptor, value);
}

TQXRecordSet::TFieldList TQXRecordSet::FindEncryptedFields() const {
  if (!Encryptor) return {};
  TFieldList fields;
  for (int i = 0; i < GetFields().Count(); ++i) {
    TQXFieldDesc& field = Field(i);
    // For a column ssn selected as s, either name in the option matches.
    if (!IsEncryptedFieldName(field.Name) && !IsEncryptedFieldName(field.ActualName)) continue;
    if (field.FieldDescKind == TFieldDescKind::fdkCalculated || !IsEncryptable(field.DataType))
      throw Exception(Format(daconsts::sCannotEncryptType, GetDataTypeName(field)));
    fields.push_back(&field);
  }
  return fields;
}

void TQXRecordSet::InitFields() {
  TMemData::InitFields();
  const auto reserve = [this](bool isNeeded) {
    const auto count = static_cast<std::uint32_t>(GetFields().Count());
    // An offset of 0 stands for marks that aren't kept; otherwise Reserve gets the number of
    // fields.
    return isNeeded ? Store().Layout->Reserve(count) : 0;
  };
  changedOffset_ = reserve(trackChangedFields_);
  encryptedOffset_ = reserve(!encryptedFields_.empty());
}

void TQXRecordSet::SetFieldChanged(const TFieldDesc& field, TRecord record, bool value) const {
  SetMark(changedOffset_, field, record, value);
  // A new value goes to the database encrypted, so this mark follows whether there is a value, not
  // whether the field counts as changed.
  if (std::ranges::find(encryptedFields_, &field) != encryptedFields_.end())
    SetMark(encryptedOffset_, field, record, !record.IsNull(field));
}

}  // namespace vornask
