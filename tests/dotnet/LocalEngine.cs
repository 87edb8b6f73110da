// Finds the entries of the local engine, as the module finds those of this assembly.
using System;
using System.Runtime.InteropServices;

static class LocalEngine {
  const string Library = "liblocalengine.so";  // beside this assembly
  const int LoadAssemblyAndGetFunctionPointer = 5;

  delegate int FindEntry(string assembly, string type, string method, string delegateType,
                         IntPtr reserved, out IntPtr entry);

  [DllImport(Library)]
  static extern int hostfxr_initialize_for_runtime_config(string path, IntPtr parameters,
                                                          out IntPtr context);
  [DllImport(Library)]
  static extern int hostfxr_get_runtime_delegate(IntPtr context, int type, out IntPtr function);
  [DllImport(Library)]
  static extern int hostfxr_close(IntPtr context);

  static readonly string assembly = typeof(LocalEngine).Assembly.Location;
  static readonly FindEntry findEntry = Start();

  static FindEntry Start() {
    IntPtr context, function;
    hostfxr_initialize_for_runtime_config(assembly, IntPtr.Zero, out context);
    hostfxr_get_runtime_delegate(context, LoadAssemblyAndGetFunctionPointer, out function);
    hostfxr_close(context);
    return Marshal.GetDelegateForFunctionPointer<FindEntry>(function);
  }

  public static T Find<T>(string type, string method) {
    string end = ", " + typeof(LocalEngine).Assembly.GetName().Name;
    IntPtr entry;
    if (findEntry(assembly, type + end, method, type + "+" + method + "Delegate" + end, IntPtr.Zero,
                  out entry) < 0)
      throw new MissingMethodException(type, method);
    return Marshal.GetDelegateForFunctionPointer<T>(entry);
  }
}
