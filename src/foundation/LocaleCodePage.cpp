#include "foundation/LocaleCodePage.h"

#include <cstdlib>
#include <iterator>

#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr int kWestern = 1252;

struct TRow {
  std::string_view Name;
  int CodePage;
};

constexpr TRow kLanguages[] = {
    {"ar", 1256},      {"az-cyrl", 1251}, {"az-latn", 1254}, {"be", 1251},      {"bg", 1251},
    {"cs", 1250},      {"el", 1253},      {"et", 1257},      {"fa", 1256},      {"he", 1255},
    {"hr", 1250},      {"hu", 1250},      {"ja", 932},       {"kk", 1251},      {"ko", 949},
    {"lt", 1257},      {"lv", 1257},      {"mk", 1251},      {"pa-arab", 1256}, {"pl", 1250},
    {"ro", 1250},      {"ru", 1251},      {"sk", 1250},      {"sl", 1250},      {"sq", 1250},
    {"sr-cyrl", 1251}, {"sr-latn", 1250}, {"th", 874},       {"tr", 1254},      {"uk", 1251},
    {"ur", 1256},      {"uz-arab", 1256}, {"uz-cyrl", 1251}, {"uz-latn", 1254}, {"vi", 1258},
};

// Chinese is written in two scripts, which the territory tells apart.
constexpr TRow kChinese[] = {
    {"zh_cn", 936},      {"zh_hk", 950}, {"zh-hans_hk", 936}, {"zh_mo", 950},
    {"zh-hans_mo", 936}, {"zh_sg", 936}, {"zh_tw", 950},
};

template <std::size_t N>
int Find(const TRow (&rows)[N], std::string_view name, int otherwise) {
  for (const TRow& row : rows)
    if (row.Name == name) return row.CodePage;
  return otherwise;
}

std::string_view Before(std::string_view text, char separator) {
  return text.substr(0, text.find(separator));
}

std::string LocaleName(std::string_view lang) {
  const std::size_t dot = lang.find('.');
  std::string name(lang.substr(0, dot));
  if (dot != std::string_view::npos && dot > 0) name += ".utf8";
  return name;
}

std::string_view OwnLanguage() {
  const char* lang = std::getenv("LANG");
  return lang ? lang : "en_US";
}

}  // namespace

int CodePageOfLanguage(std::string_view lang) {
  const std::string name = LowerAscii(LocaleName(lang));
  if (name.starts_with('z'))
    return Find(kChinese, Before(name, '@'), name.starts_with("zh") ? 936 : kWestern);
  return Find(kLanguages, Before(name, '_'), kWestern);
}

int GetLocaleCodePage() { return CodePageOfLanguage(OwnLanguage()); }
std::string GetLocaleName() { return LocaleName(OwnLanguage()); }

}  // namespace vornask
