#!/usr/bin/env python3
"""Writes conversions.txt: values of one data type as another, as Python's own modules have them.

A line holds source type, source value, target type, length and scale of the target, the status and
the value that is nearest, separated by tabs. Bytes are in hexadecimal.
"""
import datetime
import decimal
import math
import pathlib
import random
import struct
import uuid
from decimal import Decimal

random.seed(5)
decimal.getcontext().prec = 80
lines = []

INTEGERS = {'dkInt8': '<b', 'dkInt16': '<h', 'dkInt32': '<i', 'dkInt64': '<q',
            'dkUInt8': '<B', 'dkUInt16': '<H', 'dkUInt32': '<I', 'dkUInt64': '<Q'}


def bounds(kind):
    bits = 8 * struct.calcsize(INTEGERS[kind])
    return (0, 2**bits - 1) if 'U' in kind else (-2**(bits - 1), 2**(bits - 1) - 1)


def add(source, value, target, nearest, status='csSuccess', length=-1, scale=-1):
    lines.append('\t'.join(str(x) for x in (source, value, target, length, scale, status, nearest)))


def to_integer(source, text, value, target):
    """The value is a Decimal, infinities included."""
    low, high = bounds(target)
    if not low <= (value.to_integral_value(decimal.ROUND_DOWN) if value.is_finite() else value) <= high:
        add(source, text, target, high if value > 0 else low, 'csValueOutOfRange')
    else:
        add(source, text, target, int(value),
            'csSuccess' if value == int(value) else 'csFractionTruncated')


def integers():
    for source in INTEGERS:
        low, high = bounds(source)
        for value in {low, high, random.randint(low, high), max(low, -1), 0}:
            for target in INTEGERS:
                if target != source:
                    to_integer(source, value, Decimal(value), target)
            add(source, value, 'dkString', value)
            add(source, value, 'dkWideMemo', value)
            add(source, value, 'dkBoolean', int(value != 0))
            add(source, value, 'dkDouble', float(value))
            add(source, value, 'dkFmtBCD', value)
            image = struct.pack(INTEGERS[source], value).hex()
            add(source, value, 'dkBytes', image)
            add('dkBlob', image, source, value)
            add('dkString', f' {value} ', source, value)


def floats():
    values = [0.5, -0.5, 2.5, -2.5, 127.99, 300.5, -1.0, 2.0**63, -2.0**63, 2.0**64, 1.8e19, 1e20,
              -1e300, math.inf, -math.inf, 1234.5, 0.1, 1e15, 123456789012345.0, 1.5e-7, -2.5e20]
    values += [random.uniform(-1, 1) * 10.0**random.randint(-12, 25) for _ in range(40)]
    for value in values:
        for target in INTEGERS:
            to_integer('dkDouble', value, Decimal(value), target)
        add('dkDouble', value, 'dkString', general(value, 15))
        add('dkDouble', value, 'dkVarBytes', struct.pack('<d', value).hex())
        add('dkBytes', struct.pack('<d', value).hex(), 'dkDouble', value)
        single = math.copysign(3.4e38, value) if abs(value) > 3.4e38 else value
        single = struct.unpack('<f', struct.pack('<f', single))[0]
        add('dkDouble', value, 'dkSingle', single,
            'csValueOutOfRange' if abs(value) > 3.4e38 else 'csSuccess')
        add('dkSingle', single, 'dkWideString', general(single, 10))
        if math.isfinite(value):
            add('dkString', repr(value), 'dkDouble', value)
            if abs(value) < 1e64:
                add('dkDouble', value, 'dkFmtBCD', plain(Decimal('%.14e' % value)))


def general(value, digits):
    if math.isinf(value):
        return '+Inf' if value > 0 else '-Inf'
    number = Decimal('%.*e' % (digits - 1, value)).normalize()
    exponent = number.adjusted()
    if -5 <= exponent < digits or number == 0:
        return plain(number)
    mantissa = plain(number.scaleb(-exponent))
    return f'{mantissa}E{exponent}'


def plain(number):
    text = format(number, 'f')
    text = text.rstrip('0').rstrip('.') if '.' in text else text
    return '0' if text in ('-0', '') else text


def decimals():
    texts = ['0', '1', '-1', '0.5', '-0.5', '1.5', '123.4567', '-123.4567', '123.45678', '0.00005',
             '922337203685477.5807', '922337203685477.5808', '-922337203685477.5808', '1e20', '1e25',
             '18446744073709551615.9', '-9223372036854775808']
    texts += ['%d.%0*d' % (random.randint(-10**12, 10**12), random.randint(1, 6), random.randint(0, 9))
              for _ in range(20)]
    for text in texts:
        value = Decimal(text)
        for target in INTEGERS:
            to_integer('dkFmtBCD', text, value, target)
            to_integer('dkString', text, value, target)
        add('dkFmtBCD', text, 'dkString', plain(value))
        add('dkFmtBCD', text, 'dkDouble', float(value))
        units = int(value * 10000)
        low, high = bounds('dkInt64')
        if low <= units <= high:
            add('dkFmtBCD', text, 'dkBCD', units,
                'csSuccess' if value * 10000 == units else 'csFractionTruncated')
            add('dkBCD', units, 'dkFmtBCD', plain(Decimal(units) / 10000))
            add('dkBCD', units, 'dkHeapString', plain(Decimal(units) / 10000))
            add('dkBCD', units, 'dkDouble', units / 10000.0)
            add('dkBCD', units, 'dkBlob', struct.pack('<q', units).hex())
        else:
            add('dkFmtBCD', text, 'dkBCD', high if units > 0 else low, 'csValueOutOfRange')
        for precision, scale in ((0, 0), (5, 2), (4, 2), (10, 0), (20, 3)):
            fit(text, value, precision, scale)


def fit(text, value, precision, scale):
    nearest, status = value, 'csSuccess'
    if precision > 0 or scale > 0:
        cut = value.quantize(Decimal(1).scaleb(-scale), decimal.ROUND_DOWN)
        if cut != value:
            nearest, status = cut, 'csInvalidValueScale'
        digits = plain(abs(nearest)).replace('.', '').lstrip('0')
        if len(digits) > precision:
            nearest = Decimal(10**precision - 1).scaleb(-scale).copy_sign(value)
            status = 'csValueOutOfRange'
    add('dkFmtBCD', text, 'dkFmtBCD', plain(nearest), status, precision, scale)


def dates():
    epoch = datetime.datetime(1899, 12, 30)
    moments = [datetime.datetime(2024, 2, 29), datetime.datetime(2024, 2, 29, 13, 5, 9),
               datetime.datetime(1, 1, 1), datetime.datetime(9999, 12, 31, 23, 59, 59), epoch,
               datetime.datetime(1899, 12, 30, 1, 2, 3)]
    moments += [datetime.datetime(random.randint(1, 9999), random.randint(1, 12), random.randint(1, 28),
                                  random.randint(0, 23), random.randint(0, 59), random.randint(0, 59))
                for _ in range(20)]
    for moment in moments:
        whole, date, time = moment.isoformat(' '), moment.date().isoformat(), moment.time().isoformat()
        on_date = 'csSuccess' if time == '00:00:00' else 'csDataTruncated'
        on_time = 'csSuccess' if date == '1899-12-30' else 'csDataTruncated'
        add('dkString', whole, 'dkDate', date, on_date)
        add('dkString', whole, 'dkTime', time)
        add('dkWideString', f' {whole} ', 'dkDateTime', whole)
        add('dkMemo', whole + '.123456', 'dkSQLTimeStamp', whole + '.123456')
        for source in ('dkDateTime', 'dkSQLTimeStamp'):
            add(source, whole, 'dkDate', date, on_date)
            add(source, whole, 'dkTime', time, on_time)
        add('dkSQLTimeStamp', whole, 'dkDateTime', whole)
        add('dkDateTime', whole, 'dkSQLTimeStamp', whole)
        add('dkSQLTimeStamp', whole, 'dkString', whole)
        add('dkDate', date, 'dkWideString', date)
        add('dkTime', time, 'dkString', time)
        day = moment.toordinal()
        msecs = (moment - datetime.datetime.combine(moment.date(), datetime.time())).seconds * 1000
        stamp = struct.pack('<6HI', moment.year, moment.month, moment.day, moment.hour, moment.minute,
                            moment.second, 0)
        for kind, text, image in (('dkDate', date, struct.pack('<i', day)),
                                  ('dkTime', time, struct.pack('<i', msecs)),
                                  ('dkDateTime', whole, struct.pack('<d', day * 86400000 + msecs)),
                                  ('dkSQLTimeStamp', whole, stamp)):
            add(kind, text, 'dkBytes', image.hex())
            add('dkHeapVarBytes', image.hex(), kind, text)


def guids():
    for _ in range(5):
        guid = uuid.UUID(int=random.getrandbits(128))
        text = f'{{{guid}}}'
        add('dkString', str(guid), 'dkGuid', text)
        add('dkWideString', f' {text.upper()} ', 'dkGuid', text.upper())
        add('dkGuid', text, 'dkVarBytes', guid.bytes.hex())
        add('dkBytes', guid.bytes.hex(), 'dkGuid', text.upper())


def texts():
    for text in ('', 'plain', 'Größe', '漢字', '😀 beyond'):
        utf8, utf16 = text.encode().hex(), text.encode('utf-16-le').hex()
        for source, target in (('dkString', 'dkWideString'), ('dkWideMemo', 'dkHeapString'),
                               ('dkMemo', 'dkMemo'), ('dkString', 'dkWideMemo')):
            if source != target:
                add(source, text, target, text)
        add('dkString', text, 'dkBytes', utf8)
        add('dkHeapWideString', text, 'dkBytes', utf16)
        add('dkVarBytes', utf8, 'dkString', text)
        add('dkBytes', utf8 + '0000', 'dkString', text)
        add('dkBlob', utf16, 'dkWideString', text)


for family in (integers, floats, decimals, dates, guids, texts):
    family()
path = pathlib.Path(__file__).with_name('conversions.txt')
path.write_text('\n'.join(dict.fromkeys(lines)) + '\n', encoding='utf-8')
