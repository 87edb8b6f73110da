#include "python/PythonModuleType.h"

#include <algorithm>
#include <string_view>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "python/Messages.h"
#include "python/PythonBinary.h"
#include "python/PythonConnectionPool.h"
#include "python/PythonConnectionType.h"
#include "python/PythonCursorType.h"
#include "python/PythonDateTime.h"
#include "python/PythonDbTypes.h"
#include "python/PythonDescription.h"
#include "python/PythonError.h"
#include "python/PythonSpecialNumbers.h"

namespace vornask {
namespace {

struct TTypes {
  explicit TTypes(const std::string& moduleName) : ModuleName(moduleName) {}

  // Makes the types and exceptions usable; doing it again after a failure goes on where it failed.
  void Ready() {
    ImportDateTime();
    Error.CreateClasses(ModuleName);
    Connection.AddErrorClasses(Error);
    for (TPythonObjectType* type : std::initializer_list<TPythonObjectType*>{
             &Connection, &Cursor, &Description, &Binary, &DbTypes, &NaN, &Infinity, &NegInfinity,
             &ConnectionPool, &ConnectionPooling})
      type->Ready();
  }

  const std::string ModuleName;
  TPythonErrorType Error;
  TPythonConnectionType Connection{ModuleName};
  TPythonCursorType Cursor{ModuleName};
  TPythonDescriptionType Description{ModuleName};
  TPythonBinaryType Binary{ModuleName};
  TPythonDbTypesType DbTypes{ModuleName};
  TPythonNaNType NaN{ModuleName};
  TPythonInfinityType Infinity{ModuleName};
  TPythonNegInfinityType NegInfinity{ModuleName};
  TPythonConnectionPoolType ConnectionPool{ModuleName};
  TPythonConnectionPoolingType ConnectionPooling{ModuleName, ConnectionPool};
};

// None is ever destroyed: objects of the module may outlive everything else in the process.
TPythonModuleType* moduleType = nullptr;
TTypes* moduleTypes = nullptr;
TPythonModule* currentModule = nullptr;

template <class T>
T& Existing(T* object) {
  Assert(object != nullptr);
  return *object;
}

TTypes& Types() { return Existing(moduleTypes); }

// "3.11" of "3.11.2 (main, ...".
constexpr std::string_view PythonSeries(std::string_view version) {
  return version.substr(0, version.find('.', version.find('.') + 1));
}

// The types are laid out for one series of Python, and any other would read wild pointers from
// them. The module's file name doesn't keep it from trying.
bool CheckPythonSeries() {
  constexpr std::string_view kSeries = PythonSeries(PY_VERSION);
  if (PythonSeries(Py_GetVersion()) == kSeries) return true;
  PyErr_SetString(PyExc_ImportError, Format(pythonconsts::sOtherPython, kSeries).c_str());
  return false;
}

}  // namespace

// ---- Texts

std::string TPythonModuleInfo::GetShortName() const {
  std::string name = LowerAscii(GetProductName());
  std::erase(name, ' ');
  return name;
}

std::string TPythonModuleInfo::GetProductPath() const { return "python/" + GetShortName(); }

std::string TPythonModuleInfo::GetProductTitle() const {
  return "Python Connector for " + GetProductName();
}

std::string TPythonModuleInfo::GetFullProductTitle() const { return "Tarnel " + GetProductTitle(); }

std::string TPythonModuleInfo::GetHomepage() const {
  return "https://www.tarnel.example/" + GetProductPath();
}

std::string TPythonModuleInfo::GetModuleDoc() const {
  return GetFullProductTitle() + "\r\n\r\n" + GetDescription() +
         "\r\n\r\nVersion: " + GetVersion() + "\r\n\r\nHomepage:\r\n    " + GetHomepage();
}

// ---- The module

TPythonModuleType::TPythonModuleType(std::unique_ptr<const TPythonModuleInfo> info)
    : info_(std::move(info)), name_(info_->GetModuleName()), doc_(info_->GetModuleDoc()) {
  moduleDef_.m_base = PyModuleDef_HEAD_INIT;
  moduleDef_.m_name = name_.c_str();
  moduleDef_.m_doc = doc_.c_str();
  moduleDef_.m_size = -1;  // one module in the process, with global state
  moduleDef_.m_methods = ModuleFunctions();
}

PyObject* CreatePythonModule(std::unique_ptr<TPythonModuleType> (*createType)()) {
  if (!CheckPythonSeries()) return nullptr;
  return Guard(TDbError::ImportError, [&] {
    if (!moduleType) moduleType = createType().release();
    if (!moduleTypes) moduleTypes = new TTypes(moduleType->ModuleInfo().GetModuleName());
    moduleTypes->Ready();
    if (!currentModule) currentModule = moduleType->CreateModule().release();
    return currentModule->CreateModule().Release();
  });
}

TPythonModuleType& ModuleType() { return Existing(moduleType); }
TPythonModule& CurrentModule() { return Existing(currentModule); }

const TPythonErrorType& ErrorType() { return Types().Error; }
TPythonConnectionType& ConnectionType() { return Types().Connection; }
TPythonCursorType& CursorType() { return Types().Cursor; }
TPythonDescriptionType& DescriptionType() { return Types().Description; }
TPythonBinaryType& BinaryType() { return Types().Binary; }
TPythonDbTypesType& DbTypesType() { return Types().DbTypes; }
TPythonNaNType& NaNType() { return Types().NaN; }
TPythonInfinityType& InfinityType() { return Types().Infinity; }
TPythonNegInfinityType& NegInfinityType() { return Types().NegInfinity; }
TPythonConnectionPoolType& ConnectionPoolType() { return Types().ConnectionPool; }
TPythonConnectionPoolingType& ConnectionPoolingType() { return Types().ConnectionPooling; }

}  // namespace vornask
