#include "foundation/Charsets.h"

#include "foundation/Text.h"

namespace vornask {
namespace {

struct TCharset {
  int CodePage;
  std::string_view Names;  // separated by blanks
};

constexpr TCharset kCharsets[] = {
    {20127,
     "US-ASCII ANSI_X3.4-1968 iso-ir-6 ANSI_X3.4-1986 ISO_646.irv:1991 ASCII ISO646-US us IBM367 "
     "cp367 csASCII"},
    {949, "KS_C_5601-1987 iso-ir-149 KS_C_5601-1989 KSC_5601 korean csKSC56011987"},
    {50225, "ISO-2022-KR csISO2022KR"},
    {51949, "EUC-KR csEUCKR"},
    {50220, "ISO-2022-JP"},
    {50221, "csISO2022JP"},
    {936,
     "GB_2312-80 iso-ir-58 chinese csISO58GB231280 GBK CP936 MS936 windows-936 GB2312 csGB2312"},
    {28591, "ISO-8859-1 ISO_8859-1:1987 iso-ir-100 ISO_8859-1 latin1 l1 IBM819 CP819 csISOLatin1"},
    {28592, "ISO-8859-2 ISO_8859-2:1987 iso-ir-101 ISO_8859-2 latin2 l2 csISOLatin2"},
    {28593, "ISO-8859-3 ISO_8859-3:1988 iso-ir-109 ISO_8859-3 latin3 l3 csISOLatin3"},
    {28594, "ISO-8859-4 ISO_8859-4:1988 iso-ir-110 ISO_8859-4 latin4 l4 csISOLatin4"},
    {28596, "ISO-8859-6"},
    {708, "ISO_8859-6:1987 iso-ir-127 ISO_8859-6 ECMA-114 ASMO-708 arabic csISOLatinArabic"},
    {28597,
     "ISO-8859-7 ISO_8859-7:1987 iso-ir-126 ISO_8859-7 ELOT_928 ECMA-118 greek greek8 "
     "csISOLatinGreek"},
    {28598, "ISO-8859-8 ISO_8859-8:1988 iso-ir-138 ISO_8859-8 hebrew csISOLatinHebrew"},
    {38598, "ISO-8859-8-I ISO_8859-8-I csISO88598I"},
    {28595, "ISO-8859-5 ISO_8859-5:1988 iso-ir-144 ISO_8859-5 cyrillic csISOLatinCyrillic"},
    {28599, "ISO-8859-9 ISO_8859-9:1989 iso-ir-148 ISO_8859-9 latin5 l5 csISOLatin5"},
    {10000, "macintosh mac csMacintosh"},
    {37, "IBM037 cp037 ebcdic-cp-us ebcdic-cp-ca ebcdic-cp-wt ebcdic-cp-nl csIBM037"},
    {20273, "IBM273 CP273 csIBM273 x-EBCDIC-Germany"},
    {20277, "IBM277 EBCDIC-CP-DK EBCDIC-CP-NO csIBM277 x-EBCDIC-DenmarkNorway"},
    {20278, "IBM278 CP278 ebcdic-cp-fi ebcdic-cp-se csIBM278 x-EBCDIC-FinlandSweden"},
    {20280, "IBM280 CP280 ebcdic-cp-it csIBM280 x-EBCDIC-Italy"},
    {20284, "IBM284 CP284 ebcdic-cp-es csIBM284 X-EBCDIC-Spain"},
    {20285, "IBM285 CP285 ebcdic-cp-gb csIBM285 x-EBCDIC-UK"},
    {20290, "IBM290 cp290 EBCDIC-JP-kana csIBM290 x-EBCDIC-JapaneseKatakana"},
    {20297, "IBM297 cp297 ebcdic-cp-fr csIBM297"},
    {20420, "IBM420 cp420 ebcdic-cp-ar1 csIBM420 x-EBCDIC-Arabic"},
    {20423, "IBM423 cp423 ebcdic-cp-gr csIBM423 x-EBCDIC-Greek"},
    {20424, "IBM424 cp424 ebcdic-cp-he csIBM424 x-EBCDIC-Hebrew"},
    {437, "IBM437 cp437 437 csPC8CodePage437"},
    {500, "IBM500 CP500 ebcdic-cp-be ebcdic-cp-ch csIBM500"},
    {775, "IBM775 cp775 csPC775Baltic"},
    {850, "IBM850 cp850 850 csPC850Multilingual"},
    {852, "IBM852 cp852 852 csPCp852"},
    {855, "IBM855 cp855 855 csIBM855"},
    {857, "IBM857 cp857 857 csIBM857"},
    {860, "IBM860 cp860 860 csIBM860"},
    {861, "IBM861 cp861 861 cp-is csIBM861"},
    {863, "IBM863 cp863 863 csIBM863"},
    {864, "IBM864 cp864 csIBM864"},
    {865, "IBM865 cp865 865 csIBM865"},
    {866, "IBM866 cp866 866 csIBM866"},
    {869, "IBM869 cp869 869 cp-gr csIBM869"},
    {870, "IBM870 CP870 ebcdic-cp-roece ebcdic-cp-yu csIBM870"},
    {20871, "IBM871 CP871 ebcdic-cp-is csIBM871 x-EBCDIC-Icelandic"},
    {20880, "IBM880 cp880 EBCDIC-Cyrillic csIBM880 x-EBCDIC-CyrillicRussian"},
    {20905, "IBM905 CP905 ebcdic-cp-tr csIBM905 x-EBCDIC-Turkish"},
    {1026, "IBM1026 CP1026 csIBM1026"},
    {20866, "KOI8-R csKOI8R"},
    {21866, "KOI8-U"},
    {858, "IBM00858 CCSID00858 CP00858 PC-Multilingual-850+euro"},
    {20924, "IBM00924 CCSID00924 CP00924 ebcdic-Latin9--euro"},
    {1140, "IBM01140 CCSID01140 CP01140 ebcdic-us-37+euro x-ebcdic-cp-us-euro"},
    {1141, "IBM01141 CCSID01141 CP01141 ebcdic-de-273+euro x-ebcdic-germany-euro"},
    {1142,
     "IBM01142 CCSID01142 CP01142 ebcdic-dk-277+euro ebcdic-no-277+euro "
     "x-ebcdic-denmarknorway-euro"},
    {1143,
     "IBM01143 CCSID01143 CP01143 ebcdic-fi-278+euro ebcdic-se-278+euro "
     "x-ebcdic-finlandsweden-euro X-EBCDIC-France"},
    {1144, "IBM01144 CCSID01144 CP01144 ebcdic-it-280+euro x-ebcdic-italy-euro"},
    {1145, "IBM01145 CCSID01145 CP01145 ebcdic-es-284+euro x-ebcdic-spain-euro"},
    {1146, "IBM01146 CCSID01146 CP01146 ebcdic-gb-285+euro x-ebcdic-uk-euro"},
    {1147, "IBM01147 CCSID01147 CP01147 ebcdic-fr-297+euro x-ebcdic-france-euro"},
    {1148, "IBM01148 CCSID01148 CP01148 ebcdic-international-500+euro x-ebcdic-international-euro"},
    {1149, "IBM01149 CCSID01149 CP01149 ebcdic-is-871+euro x-ebcdic-icelandic-euro"},
    {1201, "UTF-16BE unicodeFFFE"},
    {1200, "UTF-16LE UTF-16"},
    {12000, "UTF-32 UTF-32LE"},
    {12001, "UTF-32BE"},
    {65001, "UTF-8"},
    {28603, "ISO-8859-13"},
    {28605, "ISO-8859-15 ISO_8859-15 Latin-9"},
    {54936, "GB18030"},
    {932, "Shift_JIS MS_Kanji csShiftJIS"},
    {20932, "EUC-JP Extended_UNIX_Code_Packed_Format_for_Japanese csEUCPkdFmtJapanese"},
    {862, "DOS-862"},
    {874, "windows-874"},
    {875, "cp875 x-EBCDIC-GreekModern"},
    {1047, "IBM01047"},
    {1361, "Johab"},
    {10001, "x-mac-japanese"},
    {10002, "x-mac-chinesetrad"},
    {10003, "x-mac-korean"},
    {10004, "x-mac-arabic"},
    {10005, "x-mac-hebrew"},
    {10006, "x-mac-greek"},
    {10007, "x-mac-cyrillic"},
    {10008, "x-mac-chinesesimp"},
    {10010, "x-mac-romanian"},
    {10017, "x-mac-ukrainian"},
    {10021, "x-mac-thai"},
    {10029, "x-mac-ce"},
    {10079, "x-mac-icelandic"},
    {10081, "x-mac-turkish"},
    {10082, "x-mac-croatian"},
    {20000, "x-Chinese-CNS"},
    {20001, "x-cp20001"},
    {20002, "x-Chinese-Eten"},
    {20003, "x-cp20003"},
    {20004, "x-cp20004"},
    {20005, "x-cp20005"},
    {20105, "x-IA5"},
    {20106, "x-IA5-German"},
    {20107, "x-IA5-Swedish"},
    {20108, "x-IA5-Norwegian"},
    {20261, "x-cp20261"},
    {20269, "x-cp20269"},
    {20833, "x-EBCDIC-KoreanExtended"},
    {20936, "x-cp20936"},
    {20949, "x-cp20949"},
    {21025, "cp1025 x-EBCDIC-CyrillicSerbianBulgarian"},
    {29001, "x-Europa"},
    {50227, "x-cp50227"},
    {51936, "EUC-CN"},
    {57002, "x-iscii-de"},
    {57003, "x-iscii-be"},
    {57004, "x-iscii-ta"},
    {57005, "x-iscii-te"},
    {57006, "x-iscii-as"},
    {57007, "x-iscii-or"},
    {57008, "x-iscii-ka"},
    {57009, "x-iscii-ma"},
    {57010, "x-iscii-gu"},
    {57011, "x-iscii-pa"},
    {50930, "x-EBCDIC-JapaneseAndKana"},
    {50939, "x-EBCDIC-JapaneseAndJapaneseLatin"},
    {50931, "x-EBCDIC-JapaneseAndUSCanada"},
    {50933, "x-EBCDIC-KoreanAndKoreanExtended"},
    {50935, "x-EBCDIC-SimplifiedChinese"},
    {20838, "x-EBCDIC-Thai IBM-Thai csIBMThai"},
    {50937, "x-EBCDIC-TraditionalChinese"},
    {65000, "UTF-7"},
    {950, "Big5 csBig5"},
    {52936, "HZ-GB-2312"},
    {1250, "windows-1250"},
    {1251, "windows-1251"},
    {1252, "windows-1252"},
    {1253, "windows-1253"},
    {1254, "windows-1254"},
    {1255, "windows-1255"},
    {1256, "windows-1256"},
    {1257, "windows-1257"},
    {1258, "windows-1258"},
    {720, "DOS-720"},
    {737, "ibm737"},
};

bool Contains(std::string_view names, std::string_view name) {
  while (!names.empty()) {
    const std::string_view first = names.substr(0, names.find(' '));
    if (SameTextAscii(first, name)) return true;
    names.remove_prefix(first.size() == names.size() ? first.size() : first.size() + 1);
  }
  return false;
}

}  // namespace

int CodePageOfCharset(std::string_view name) {
  for (const TCharset& charset : kCharsets)
    if (Contains(charset.Names, name)) return charset.CodePage;
  return kUtf8CodePage;
}

}  // namespace vornask
