/*
 * Runs the life cycle of a data set around the steps that a driver supplies. Open and Close frame
 * the driver's work with clearing the store, and failures end in the closed state. Described
 * columns are dropped once the data set is neither open nor prepared. InitFieldDescs has the
 * columns described, then lays out the record and sizes the blocks by that layout.
 */
#include "memdata/Data.h"

#include <exception>
#include <string>
#include <unordered_map>

#include "foundation/Exceptions.h"
#include "foundation/TextOrder.h"
#include "memdata/Messages.h"

namespace vornask {

void TData::Prepare() {
  InternalPrepare();
  prepared_ = true;
}

void TData::Unprepare() {
  if (!prepared_) return;
  prepared_ = false;
  DropDescribedFields();
  InternalUnprepare();
}

void TData::Open() {
  if (active_) return;
  store_->FreeRecords();
  try {
    InternalOpen(false);
  } catch (...) {
    store_->FreeRecords();
    throw;
  }
  // Set before AfterOpen, so that Close runs the driver's closing steps if that fails.
  active_ = true;
  try {
    AfterOpen();
  } catch (...) {
    Close();
    throw;
  }
}

void TData::Close() {
  std::exception_ptr failure;
  if (active_) {
    try {
      BeforeClose();
      InternalClose();
    } catch (...) {
      // Kept until the records are freed and the state is reset, then thrown on.
      failure = std::current_exception();
    }
  }
  active_ = false;
  store_->FreeRecords();
  if (!prepared_) DropDescribedFields();
  if (failure) std::rethrow_exception(failure);
}

void TData::Reopen() {
  Close();
  Open();
}

std::unique_ptr<TFieldDesc> TData::CreateFieldDesc() const {
  return std::make_unique<TFieldDesc>();
}

void TData::InitFieldDescs() {
  Assert(!store_->Items.First(), daconsts::sRecordsRemain);  // before they lose their fields
  InternalInitFieldDescs();
  InitFields();
  // Needs the layout that InitFields has just made.
  store_->Blocks.SetRecordSize(store_->Layout->RecordSize());
  FieldsChanged();
}

void TData::InternalInitFieldDescs() {
  if (!AutoInitFields) return;
  ClearFields();
  CreateFieldDescs();
  AfterDescribeHook();
  MakeFieldNamesUnique();
}

void TData::InitFields() {
  store_->Layout = std::make_shared<TRecordLayout>();
  store_->Layout->InitFields(store_->Fields);
}

void TData::FieldsChanged() { FieldsChangedHook(); }

void TData::DropDescribedFields() {
  if (!AutoInitFields) return;
  ClearFields();
  FieldsChanged();
}

// The first of several equal names stays, the others become NAME_1, NAME_2 and so on; a column
// without a name becomes _0.
void TData::MakeFieldNamesUnique() {
  std::unordered_map<std::string, int> numbers;  // the next one for each name
  for (const auto& field : GetFields()) {
    if (field->ParentField) continue;
    int& number = numbers[UpperName(field->Name)];
    if (number > 0 || field->Name.empty()) {
      std::string candidate;
      do {
        // FindField sees later columns too: of A, A and A_1, the second becomes A_2 because A_1 is
        // taken.
        candidate = field->Name + "_" + std::to_string(number++);
      } while (FindField(candidate));
      field->Name = candidate;
    } else {
      ++number;
    }
  }
}

}  // namespace vornask
