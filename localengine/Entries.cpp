/*
 * Resolves an entry's name to the C function that a host calls. The list in engine_entries.def
 * expands into one table, where Address picks either the operation itself or an EntryPoint
 * wrapper; FindEntry searches it. A wrapped call that throws ends in AnswerFailure, and
 * GetLastError later hands the kept text out as a new handle.
 */
#include "Entries.h"

#include <algorithm>
#include <iterator>

#include "Command.h"
#include "Connection.h"
#include "DataReader.h"
#include "DataTable.h"
#include "EntryPoint.h"
#include "Parameter.h"

namespace vornask::local_engine {
namespace {

// The address of a text or of bytes, and how many there are.
template <class Unit>
const Unit* GetContent(const char* entry, Handle handle, std::int32_t* length) {
  // A handle without content gives an empty span, so the host gets a null pointer and length 0,
  // not an error.
  const auto read = [](const auto& content) {
    return content ? (*content).Get() : std::span<const Unit>();
  };
  const std::span<const Unit> units = IsOnlyThread() ? read(Registry::Peek<Content<Unit>>(handle))
                                                     : read(Registry::Use<Content<Unit>>(handle));
  *length = static_cast<std::int32_t>(units.size());
  // These entries return no status, so they take their faults here. With len=3 a text of 10 units
  // reports 3 beside its real address; with null the real length stays.
  if (FaultsOrdered()) [[unlikely]] {
    const auto fault = TakeFault(entry);
    if (fault && fault->action == FaultAction::Length) *length = fault->number;
    if (fault && fault->action == FaultAction::NullPointer) return nullptr;
  }
  return units.data();
}

// The entries that aren't operations of an object.
struct BaseApi {
  static const char16_t* GetStringPtr(Handle handle, std::int32_t* length) {
    return GetContent<char16_t>("GetStringPtr", handle, length);
  }
  static void ReleaseString(Handle handle) { Registry::Get().Release<TextContent>(handle); }
  static const std::uint8_t* GetBufferPtr(Handle handle, std::int32_t* length) {
    return GetContent<std::uint8_t>("GetBufferPtr", handle, length);
  }
  static void ReleaseBuffer(Handle handle) { Registry::Get().Release<BytesContent>(handle); }
};

struct LastErrorApi {
  static Handle GetLastError(Handle handle) {
    Handle text = nullptr;
    Return(Registry::Get().GetError(handle), &text);
    return text;
  }
};

struct DynamicsApi {
  static Handle CreateFactory(Handle* errorMessage) {
    *errorMessage = nullptr;
    // No object exists yet whose handle could keep an error, so the text goes out through
    // errorMessage. The fault point is inside the try so that an ordered failure takes the same
    // way.
    try {
      FaultPoint("CreateFactory");
      return Registry::Get().Add(std::make_shared<Factory>());
    } catch (const std::exception& error) {
      Return(error.what(), errorMessage);
      return nullptr;
    }
  }
};

// Each group of entries is the class whose operations it holds.
using ProviderFactoryApi = Factory;
using ConnectionApi = Connection;
using TransactionApi = Transaction;
using CommandApi = Command;
using DataTableApi = DataTable;
using DataReaderApi = DataReader;
using ColumnCollectionApi = ColumnCollection;
using ColumnApi = Column;
using ParameterCollectionApi = ParameterCollection;
using ParameterApi = Parameter;

// A static operation that already has the entry's exact type is exported as it is. Status(Handle)
// is excepted: such a release still needs EntryPoint to meet faults and to turn exceptions into a
// status.
template <EntryName Name, auto Operation, class Signature>
void* Address() {
  if constexpr (std::is_same_v<std::decay_t<Signature>, std::remove_cv_t<decltype(Operation)>> &&
                !std::is_same_v<Signature, Status(Handle)>)
    return reinterpret_cast<void*>(Operation);
  else
    return reinterpret_cast<void*>(&EntryPoint<Name, Operation, Signature>::Call);
}

using std::int16_t;
using std::int32_t;
using std::int64_t;
using std::int8_t;
using std::uint16_t;
using std::uint32_t;
using std::uint64_t;
using std::uint8_t;

// The same name serves the lookup and, in wrapped entries, the fault point, so a test's rule and a
// host's request can't differ.
const Entry kEntries[] = {
#define ENTRY(group, name, result, parameters) \
  {#group, #name, Address<#name, &group::name, result parameters>()},
#include "engine/bridge/engine_entries.def"
};

}  // namespace

// Call it only from a catch block, since it rethrows the current exception to sort it by type.
// BadHandle derives from std::exception and must be caught first; no text is kept for it.
Status AnswerFailure(Handle handle) {
  try {
    throw;
  } catch (const BadHandle&) {
    return kBadHandle;
  } catch (const std::exception& error) {
    Registry::Get().SetError(handle, error.what());
    return kFailure;
  }
}

const Entry* FindEntry(std::string_view name) {
  // The name alone decides, and the first match wins. LoadEntry compares the group afterwards.
  const auto* found = std::find_if(std::begin(kEntries), std::end(kEntries),
                                   [&](const Entry& entry) { return entry.name == name; });
  return found == std::end(kEntries) ? nullptr : found;
}

}  // namespace vornask::local_engine
