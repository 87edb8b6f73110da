#include "dataaccess/QXSmartFetch.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "dataaccess/Messages.h"
#include "dataaccess/parser/SQLClauses.h"
#include "foundation/Exceptions.h"

namespace vornask {

TQXSmartFetch::TQXSmartFetch(std::unique_ptr<TQXRecordSet> statement,
                             std::unique_ptr<TQXRecordSet> reader)
    : statement_(std::move(statement)), reader_(std::move(reader)) {
  reader_->SetProp(prUniDirectional, true);  // what was read is copied here
  FilterRecordHook = [this](TRecord row) { return GetStatus(row) != TFetchedStatus::fsDeleted; };
}

// ---- Opening

void TQXSmartFetch::InternalOpen(bool) {
  InitFieldDescs();
  ReadKeys();
}

void TQXSmartFetch::CreateFieldDescs() {
  statement_->InitFieldDescs();
  for (int i = 0; i < statement_->GetFields().Count(); ++i)
    GetFields().Add(std::make_unique<TQXFieldDesc>(statement_->Field(i)));
}

void TQXSmartFetch::InitFields() {
  TMemData::InitFields();
  statusOffset_ = Store().Layout->Reserve(1);
}

void TQXSmartFetch::ReadKeys() {
  if (OrdersByNumber(statement_->GetCommand().GetSQL()))
    throw ESmartFetchError(daconsts::sOrderByNumber);
  TQXRecordSet::TFieldList prefetched;
  for (const std::string& name : PrefetchedFields)
    prefetched.push_back(&static_cast<TQXFieldDesc&>(statement_->FieldByName(name)));
  TDASQLGenerator generator(*statement_);
  keyFields_ = generator.GetRowKeys();
  TGeneratedSQL statement = generator.GenerateKeyOnlySQL(prefetched);
  std::string keysSQL = KeyValuesSQLHook();
  if (!keysSQL.empty()) statement.SQL = std::move(keysSQL);
  const TColumns columns = OpenReader(statement);

  laterFields_.clear();
  for (const auto& field : GetFields())
    if (std::ranges::find(columns, field.get(), &TColumn::Target) == columns.end())
      laterFields_.push_back(field.get());
  block_.clear();
  for (reader_->GetNextRecord(); !reader_->GetEOF(); reader_->GetNextRecord()) {
    TRecordBuffer row = NewRecord();
    TakeRow(row.Record(), columns, TFetchedStatus::fsNotFetched);
    AppendRecord(std::move(row));
  }
  reader_->Close();
  SetToBegin();
}

TQXSmartFetch::TColumns TQXSmartFetch::OpenReader(const TGeneratedSQL& statement) {
  reader_->Close();
  statement.GiveTo(reader_->GetCommand());
  reader_->Open();
  TColumns columns;
  for (const auto& source : reader_->GetFields()) {
    const TFieldDesc* target = FindField(source->Name);
    if (!target || target->DataType != source->DataType)
      throw ESmartFetchError(daconsts::sFieldsDoNotCorrespond);
    columns.push_back({source.get(), target});
  }
  return columns;
}

void TQXSmartFetch::TakeRow(TRecord row, const TColumns& columns, TFetchedStatus status) const {
  const TRecord source = reader_->CurrentRecord();
  for (const auto& [from, to] : columns) row.SetValue(*to, source.GetValue(*from));
  SetStatus(row, status);
}

// ---- Reading whole rows

std::optional<TRecord> TQXSmartFetch::ReadRecord() {
  TItemHeader* item = Store().Blocks.Find(GetBookmark().Item);
  Assert(item != nullptr, "There is no current record");
  const TRecord row = Store().RecordOf(item);
  if (GetStatus(row) == TFetchedStatus::fsNotFetched) ReadBlock(item);
  return GetStatus(row) == TFetchedStatus::fsFetched ? std::optional(row) : std::nullopt;
}

// Reads the row and those after it that aren't there yet, or before it at the end of the result.
void TQXSmartFetch::ReadBlock(TItemHeader* item) {
  if (LiveBlock) ReleaseBlock();
  std::vector<TRecord> rows;
  const TItemList& items = Store().Items;
  const auto addRows = [&](TItemHeader* next, auto direction) {
    for (; next && std::ssize(rows) < BlockRows; next = (items.*direction)(next)) {
      if (GetStatus(Store().RecordOf(next)) != TFetchedStatus::fsNotFetched) return;
      rows.push_back(Store().RecordOf(next));
      block_.push_back(Store().Blocks.IdOf(next));
    }
  };
  addRows(item, &TItemList::Next);
  addRows(items.Prior(item), &TItemList::Prior);

  BeforeKeyDataFetchHook();
  try {
    ReadRows(std::move(rows));
  } catch (...) {
    AfterKeyDataFetchHook();
    throw;
  }
  AfterKeyDataFetchHook();
}

void TQXSmartFetch::ReadRows(std::vector<TRecord> rows) {
  // Both lay out a record alike, since their fields are the same.
  const TColumns columns = OpenReader(TDASQLGenerator(*statement_).GenerateKeysSQL(rows));
  for (reader_->GetNextRecord(); !reader_->GetEOF(); reader_->GetNextRecord()) {
    const auto row =
        std::ranges::find_if(rows, [&](TRecord known) { return HasSameKeys(known, columns); });
    // Nobody asked for this row, but for one with the same keys.
    if (row == rows.end()) throw ESmartFetchError(daconsts::snokeyfields);
    TakeRow(*row, columns, TFetchedStatus::fsFetched);
    rows.erase(row);
  }
  reader_->Close();
  for (const TRecord& row : rows) SetStatus(row, TFetchedStatus::fsDeleted);
  if (!rows.empty()) FilterUpdated();
}

bool TQXSmartFetch::HasSameKeys(TRecord row, const TColumns& columns) const {
  const TRecord source = reader_->CurrentRecord();
  return std::ranges::all_of(keyFields_, [&](const TFieldDesc* key) {
    const TColumn& column = columns[static_cast<std::size_t>(key->FieldNo) - 1];
    return row.GetValue(*column.Target) == source.GetValue(*column.Source);
  });
}

void TQXSmartFetch::ReleaseBlock() {
  for (const TItemId& id : std::exchange(block_, {})) {
    TRecord row = Store().RecordOf(Store().Blocks.Find(id));
    if (GetStatus(row) != TFetchedStatus::fsFetched) continue;
    for (const TFieldDesc* field : laterFields_) row.SetNull(*field);
    SetStatus(row, TFetchedStatus::fsNotFetched);
  }
}

}  // namespace vornask
