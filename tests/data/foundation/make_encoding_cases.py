#!/usr/bin/env python3
"""Writes encodings.txt: code page number, bytes, their text in UTF-8, and the text as bytes again.

All as Python's codecs have it, or the iconv program for code pages that Python lacks. Single-byte code pages show the half that differs from ASCII (EBCDIC ones all 256
bytes), the others a text. Bytes without a character there are "?". Pages that systems read apart in a few
characters show a text, too.
"""
import pathlib
import subprocess

SINGLE_BYTE = {
    437: "cp437", 737: "cp737", 775: "cp775", 850: "cp850", 852: "cp852", 855: "cp855", 857: "cp857", 858: "cp858",
    860: "cp860", 861: "cp861", 862: "cp862", 863: "cp863", 864: "cp864", 865: "cp865", 866: "cp866", 869: "cp869",
    874: "cp874", 1250: "cp1250", 1251: "cp1251", 1252: "cp1252", 1253: "cp1253", 1254: "cp1254", 1255: "cp1255",
    1256: "cp1256", 1257: "cp1257", 10029: "mac_latin2",
    20866: "koi8_r", 21866: "koi8_u", 708: "iso8859_6", 38598: "iso8859_8",
    **{28590 + n: f"iso8859_{n}" for n in (1, 2, 3, 4, 5, 6, 7, 8, 9, 13, 15)}}
EBCDIC = {37: "cp037", 500: "cp500", 1140: "cp1140"}
TEXTS = {875: ("cp875", "αβγ"), 1258: ("cp1258", "đơn €"), 10000: ("mac_roman", "Grüße"), 10007: ("mac_cyrillic", "цена"),
         10079: ("mac_iceland", "Þæö"), 20273: ("cp273", "Grüße {1}?"),
         932: ("cp932", "日本語ｶﾅ~"), 936: ("gbk", "中文a字"), 949: ("cp949", "한국어 똠"), 950: ("cp950", "繁體中文"),
         1361: ("johab", "한국어"), 12000: ("utf-32-le", "a😀"), 12001: ("utf-32-be", "a😀"), 20932: ("euc_jp", "日本語"),
         50220: ("iso2022_jp", "a日本語"), 50225: ("iso2022_kr", "한국어"), 51936: ("gb2312", "中文"),
         51949: ("euc_kr", "한국어"), 54936: ("gb18030", "中文😀"), 65000: ("utf-7", "a é😀"),
         1200: ("utf-16-le", "aé😀"), 1201: ("utf-16-be", "aé😀"), 65001: ("utf-8", "aé😀")}
ICONV = {
    20277: ("IBM277", "Æøå {1}"), 20278: ("IBM278", "Åäö é"), 20280: ("IBM280", "è ù §"), 20284: ("IBM284", "ñ ¿"),
    20285: ("IBM285", "£ ¬"), 20290: ("IBM290", "アイ ¥"), 20297: ("IBM297", "é à ç"), 20420: ("IBM420", "ب ت"),
    20423: ("IBM423", "αβγ"), 20424: ("IBM424", "אבג"), 870: ("IBM870", "łŐž"), 20871: ("IBM871", "Þæö"),
    20880: ("IBM880", "ЖДЯ"), 20905: ("IBM905", "ğış"), 1026: ("IBM1026", "ğış"), 1047: ("IBM1047", "é [1]"),
    1141: ("IBM1141", "ü €"), 1142: ("IBM1142", "ø €"), 1143: ("IBM1143", "å €"), 1144: ("IBM1144", "è €"),
    1145: ("IBM1145", "ñ €"), 1146: ("IBM1146", "£ €"), 1147: ("IBM1147", "é €"), 1148: ("IBM1148", "é €"),
    1149: ("IBM1149", "Þ €"), 21025: ("CP1025", "ЖДЯ"), 10017: ("MAC-UK", "Ґї"), 20105: ("ASCII", "a~"),
    20106: ("ISO646-DE", "Grüße"), 20107: ("ISO646-SE", "Åäö"), 20108: ("ISO646-NO", "Æøå"), 20261: ("T.61-8BIT", "é ñ"),
    20269: ("ISO_6937", "é ñ"), 20936: ("EUC-CN", "中文"), 20949: ("EUC-KR", "한국어"), 50227: ("ISO-2022-CN", "中文"),
    50930: ("IBM930", "日本"), 50933: ("IBM933", "한국어"), 50935: ("IBM935", "中文"), 50937: ("IBM937", "繁體"),
    50939: ("IBM939", "日本")}


def by_iconv(charset, text):
    return subprocess.run(["iconv", "-f", "UTF-8", "-t", charset], input=text.encode(), capture_output=True,
                          check=True).stdout


def main():
    lines = [(page, codec, text.encode(codec)) for page, (codec, text) in TEXTS.items()]
    lines += [(page, codec, bytes(range(128, 256))) for page, codec in SINGLE_BYTE.items()]
    lines += [(page, codec, bytes(range(256))) for page, codec in EBCDIC.items()]
    with open(pathlib.Path(__file__).parent / "encodings.txt", "w") as cases:
        for page, (charset, text) in sorted(ICONV.items()):
            source = by_iconv(charset, text).hex()
            print(page, source, text.encode().hex(), source, file=cases)
        for page, codec, source in sorted(lines):
            text = source.decode(codec, "replace").replace("\ufffd", "?")
            print(page, source.hex(), text.encode().hex(), text.encode(codec).hex(), file=cases)


main()
