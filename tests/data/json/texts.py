"""Exchanges JSON texts with Python's own json module.

texts.py make FILE          writes texts, one in each line
texts.py check FILE ANSWER  compares them with an answer of two lines for each: the text as it was
                            read and written, and once more after a stay in BSON, or "refused"
"""

import json
import random
import re
import struct
import sys

CHARACTERS = "ab \"\\/\b\f\n\r\t\0\x01\x1f\x7fé€\u2028\U0001f600\ud800\udfff"


def make_number(dice):
    if dice.random() < 0.5:
        return dice.choice((-1, 1)) * dice.getrandbits(dice.choice((1, 31, 32, 63, 64, 200)))
    number = struct.unpack("d", struct.pack("Q", dice.getrandbits(64)))[0]
    return number if abs(number) < float("inf") else 0.1


def make_text(dice):
    return "".join(dice.choice(CHARACTERS) for _ in range(dice.randrange(6)))


def make_value(dice, depth):
    kind = dice.randrange(5 if depth < 4 else 3)
    if kind == 0:
        return make_number(dice)
    if kind == 1:
        return make_text(dice)
    if kind == 2:
        return dice.choice((None, True, False))
    if kind == 3:
        return [make_value(dice, depth + 1) for _ in range(dice.randrange(4))]
    return {make_name(dice): make_value(dice, depth + 1) for _ in range(dice.randrange(4))}


def make_name(dice):
    return make_text(dice).replace("\0", "")  # which BSON refuses in names


def make(name):
    dice = random.Random(1)
    with open(name, "w") as file:
        for _ in range(1000):
            value = {"values": [make_value(dice, 0) for _ in range(4)]}
            indent = " " if dice.random() < 0.5 else ""
            file.write(json.dumps(value, separators=("," + indent, ":" + indent)) + "\n")


def plain(value):
    """Without halves of surrogate pairs, and with numbers as BSON can hold them."""
    if isinstance(value, str):
        return re.sub("[\ud800-\udfff]", "\ufffd", value)
    if isinstance(value, list):
        return [plain(item) for item in value]
    if isinstance(value, dict):
        if list(value) == ["$numberLong"]:
            return int(value["$numberLong"])
        return {plain(name): plain(item) for name, item in value.items()}
    return value


def as_bson(value):
    """Whole numbers beyond 64 bits as floats; ValueError when that loses a digit."""
    if isinstance(value, list):
        return [as_bson(item) for item in value]
    if isinstance(value, dict):
        return {name: as_bson(item) for name, item in value.items()}
    if isinstance(value, int) and not -(2**63) <= value < 2**63:
        if int(float(value)) != value:
            raise ValueError(value)
        return float(value)
    return value


def check(name, answer):
    with open(name) as texts, open(answer, encoding="utf-8", newline="\n") as answers:
        for text in texts:
            value = plain(json.loads(text))
            assert json.loads(next(answers)) == value, text
            in_bson = next(answers).rstrip("\n")
            try:
                expected = as_bson(value)
            except ValueError:
                assert in_bson == "refused", text
            else:
                assert plain(json.loads(in_bson)) == expected, (text, in_bson)
        assert not answers.read()


{"make": make, "check": check}[sys.argv[1]](*sys.argv[2:])
