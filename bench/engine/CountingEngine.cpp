// An engine that does nothing but count its calls. Behind the module it shows what a statement
// costs the module itself, and how often the engine is asked for it. Every query has the same
// columns, and as many equal rows as the number at the end of its text says: "SELECT 1" has one.
// Any other statement changes one row.
//
// It is loaded as the real engine is: the hosting functions are at the end of this file.
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <string_view>
#include <type_traits>

#define EXPORT extern "C" __attribute__((visibility("default")))

namespace {

using std::int16_t;
using std::int32_t;
using std::int64_t;
using std::int8_t;
using std::uint16_t;
using std::uint32_t;
using std::uint64_t;
using std::uint8_t;
using Handle = void*;
using Status = int32_t;

// ---- The answers of most entries

constexpr std::u16string_view kText = u"account";

struct Column {
  std::u16string_view Name;
  int32_t Type;  // as System.Data.DbType numbers it
};
constexpr Column kColumns[] = {{u"id", 12},   {u"quantity", 11}, {u"price", 8},   {u"name", 16},
                               {u"city", 16}, {u"active", 3},    {u"created", 6}, {u"weight", 8}};
constexpr int32_t kColumnCount = std::size(kColumns);

// The columns of the table that describes a result. The first two say the column's name.
constexpr std::u16string_view kSchemaColumns[] = {
    u"ColumnName",   u"BaseColumnName", u"BaseTableName", u"ColumnSize", u"NumericPrecision",
    u"NumericScale", u"ProviderType",   u"AllowDBNull",   u"IsKey",      u"IsAutoIncrement"};

Handle TextHandle(const std::u16string_view& text) {
  return const_cast<std::u16string_view*>(&text);
}

// Numbers stay as they are: the module hands in zeros. Any object or text is the same one.
template <class T>
void AnswerOut(T) {}
void AnswerOut(Handle* out) { *out = TextHandle(kText); }

template <class Result, class... Parameters>
Result Succeed(Parameters... parameters) {
  (AnswerOut(parameters), ...);
  return Result();
}

struct Defaults {
#define ENTRY(group, name, result, parameters) static constexpr result(*name) parameters = &Succeed;
#include "engine/bridge/engine_entries.def"
};

// ---- The entries that know more

struct Command {
  int32_t Rows = -1;  // below 0: it isn't a query
};

struct Reader {
  int32_t Rows = -1;
  bool IsSchema = false;
  int32_t Next = 0;
};

Reader& ReaderOf(Handle handle) { return *static_cast<Reader*>(handle); }

struct Entries : Defaults {
  static Handle CreateFactory(Handle*) { return TextHandle(kText); }

  static const char16_t* GetStringPtr(Handle handle, int32_t* count) {
    const auto& text = *static_cast<const std::u16string_view*>(handle);
    *count = static_cast<int32_t>(text.size());
    return text.data();
  }

  static Status CreateConnectionCommand(Handle, Handle* command) {
    *command = new Command;
    return 0;
  }
  static Status ReleaseCommand(Handle command) {
    delete static_cast<Command*>(command);
    return 0;
  }
  static Status SetCommandText(Handle command, const char16_t* text, int32_t count) {
    if (!std::u16string_view(text, static_cast<std::size_t>(count)).starts_with(u"SELECT"))
      return 0;
    int32_t rows = 0;
    for (int32_t i = 0, digit = 0; i < count; ++i) {
      digit = text[i] - u'0';
      rows = digit >= 0 && digit <= 9 ? rows * 10 + digit : 0;
    }
    static_cast<Command*>(command)->Rows = rows;
    return 0;
  }
  static Status ExecuteCommandReader2(Handle command, int32_t, Handle* reader) {
    *reader = new Reader{static_cast<Command*>(command)->Rows};
    return 0;
  }

  static Status GetDataReaderSchemaTable(Handle, Handle* table) {
    *table = TextHandle(kText);
    return 0;
  }
  static Status CreateDataTableReader(Handle, Handle* reader) {
    *reader = new Reader{kColumnCount, true};
    return 0;
  }
  static Status IndexOfColumnName(Handle, const char16_t* name, int32_t, int32_t* index) {
    *index = -1;
    for (const auto& column : kSchemaColumns)
      if (column == name) *index = static_cast<int32_t>(&column - kSchemaColumns);
    return 0;
  }

  static Status ReleaseDataReader(Handle reader) {
    delete &ReaderOf(reader);
    return 0;
  }
  static Status GetDataReaderFieldCount(Handle reader, int32_t* count) {
    *count = ReaderOf(reader).Rows < 0 ? 0 : kColumnCount;
    return 0;
  }
  static Status GetDataReaderRecordsAffected(Handle, int32_t* count) {
    *count = 1;
    return 0;
  }
  static Status ReadDataReader(Handle handle, int32_t* found) {
    Reader& reader = ReaderOf(handle);
    *found = reader.Next < reader.Rows;
    reader.Next += *found;
    return 0;
  }
  static Status GetFieldName(Handle, int32_t column, Handle* name) {
    *name = TextHandle(kColumns[column].Name);
    return 0;
  }
  static Status GetFieldDBType(Handle, int32_t column, uint16_t* type) {
    *type = static_cast<uint16_t>(kColumns[column].Type);
    return 0;
  }
  static Status GetFieldAsString(Handle handle, int32_t column, Handle* text) {
    const Reader& reader = ReaderOf(handle);
    *text = TextHandle(reader.IsSchema && column < 2 ? kColumns[reader.Next - 1].Name : kText);
    return 0;
  }
  static Status GetFieldAsInt32(Handle handle, int32_t, int32_t* value) {
    const Reader& reader = ReaderOf(handle);
    *value = reader.IsSchema ? kColumns[reader.Next - 1].Type : 4711;
    return 0;
  }
  static Status GetFieldAsCharpTicks(Handle, int32_t, int64_t* ticks) {
    *ticks = 599'266'080'000'000'000;  // 1900-01-01
    return 0;
  }
};

// ---- Counting

enum EntryNumber {
#define ENTRY(group, name, result, parameters) k##name,
#include "engine/bridge/engine_entries.def"
  kEntryCount
};

int64_t calls[kEntryCount];

template <int Number, auto Answer, class Result, class... Parameters>
Result Count(Parameters... parameters) {
  ++calls[Number];
  return Answer(parameters...);
}

template <int Number, auto Answer, class Result, class... Parameters>
void* Address(Result (*)(Parameters...)) {
  return reinterpret_cast<void*>(&Count<Number, Answer, Result, Parameters...>);
}

struct Entry {
  const char* Name;
  void* Function;
};
const Entry kEntries[] = {
#define ENTRY(group, name, result, parameters) \
  {#name, Address<k##name, Entries::name>(Entries::name)},
#include "engine/bridge/engine_entries.def"
};

int FindEntry(const char*, const char*, const char* method, const char*, void*, void** function) {
  for (const Entry& entry : kEntries)
    if (std::strcmp(entry.Name, method) == 0) *function = entry.Function;
  return 0;
}

}  // namespace

// ---- What the library exports

EXPORT int32_t hostfxr_initialize_for_runtime_config(const char*, const void*, void** context) {
  static char host;
  *context = &host;
  return 0;
}

EXPORT int32_t hostfxr_get_runtime_delegate(void*, int32_t, void** delegate) {
  *delegate = reinterpret_cast<void*>(&FindEntry);
  return 0;
}

EXPORT int32_t hostfxr_close(void*) { return 0; }

// The counters, for the program that measures: one for each entry, in the order of the call table.
EXPORT int32_t engine_entry_count() { return kEntryCount; }
EXPORT const char* engine_entry_name(int32_t entry) { return kEntries[entry].Name; }
EXPORT const int64_t* engine_calls() { return calls; }
