/*
 * Loads rows by running one prepared INSERT again and again, with a parameter for each column.
 * PutColumnData fills the parameters of the current row and, when the next row begins, has
 * FlushRows execute the one before. Two counters steer this: loadedRows_ is the last row executed
 * and currentRow_ the last one begun, so they differ by one while a row is pending and are equal
 * otherwise.
 */
#include "dataaccess/QXLoader.h"

#include <algorithm>
#include <cstddef>

#include "dataaccess/Messages.h"
#include "dataaccess/QXCommand.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/SQLInfo.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "memdata/FieldDesc.h"

namespace vornask {

TQXLoaderColumn::TQXLoaderColumn(const TFieldDesc& field)
    : Name(field.ActualName), DataType(field.DataType), SubDataType(field.SubDataType) {
  const bool isNumber = (DataType >= dkInt8 && DataType <= dkDouble) ||
                        (DataType >= dkCurrency && DataType <= dkFmtBCD);
  if (!isNumber) Size = field.Length;
}

TQXLoader::TQXLoader(TQXConnection& connection) : connection_(connection) {}
TQXLoader::~TQXLoader() = default;

void TQXLoader::Prepare() {
  Finish();
  if (Trim(TableName).empty()) throw Exception(daconsts::stablenamenotdefined);
  const TSQLInfo& dialect = connection_.GetSQLInfo();
  std::string names, markers;
  for (const TQXLoaderColumn& column : Columns) {
    names += (names.empty() ? "" : ",") + dialect.QuotePlain(column.Name);
    markers += markers.empty() ? "?" : ",?";
  }
  auto command = connection_.CreateCommand();
  command->SetConnection(&connection_);
  command->SetSQL("INSERT INTO " + dialect.NormalizeName(Trim(TableName)) + "(" + names +
                  ") VALUES (" + markers + ")");
  for (std::size_t i = 0; i < Columns.size(); ++i) {
    TParamDesc& param = command->GetParams()[static_cast<int>(i)];
    param.SetParamType(TParamDirection::pdInput);
    param.SetDataType(Columns[i].DataType);
    param.SetSubDataType(Columns[i].SubDataType);
    param.SetSize(Columns[i].Size);
  }
  command->Prepare();
  // Kept only once it is prepared: after a failure above, command_ stays null and PutColumnData
  // refuses values.
  command_ = std::move(command);
}

void TQXLoader::PutColumnData(std::int32_t column, std::int32_t row, const TVariant& value) {
  if (column < 0 || column >= static_cast<std::int32_t>(Columns.size()))
    throw Exception(daconsts::sInvalidColumnNumber);
  // With row 2 loaded and row 3 pending, only 3 and 4 pass; right after Prepare, only 1.
  if (row <= loadedRows_ || row - currentRow_ > 1) throw Exception(daconsts::sInvalidRowNumber);
  if (!command_) throw Exception(daconsts::sLoaderNotPrepared);
  // Has to come before the new value is set, which would otherwise overwrite a parameter of the
  // pending row.
  if (row > currentRow_) FlushRows();
  currentRow_ = row;
  command_->GetParams()[column].SetValue(value);
}

void TQXLoader::FlushRows() {
  if (currentRow_ == loadedRows_) return;
  // If this throws, the counters and parameters stay as they are, so the row is still pending and
  // can be corrected.
  command_->Execute();
  loadedRows_ = currentRow_;
  for (const auto& param : command_->GetParams())
    if (NullAfterRow) param->SetNull(true);
}

void TQXLoader::Finish() {
  command_.reset();
  currentRow_ = loadedRows_ = 0;
}

std::int32_t TQXLoader::ColumnByName(std::string_view name) const {
  const auto column = std::ranges::find_if(
      Columns, [&](const TQXLoaderColumn& known) { return SameText(known.Name, name); });
  if (column == Columns.end()) throw Exception(daconsts::sInvalidColumnName);
  return static_cast<std::int32_t>(column - Columns.begin());
}

}  // namespace vornask
