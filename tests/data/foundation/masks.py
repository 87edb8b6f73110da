#!/usr/bin/env python3
"""Writes masks.txt: random masks, texts and whether they match, as Python's fnmatch sees it."""
import fnmatch
import pathlib
import random

random.seed(1)
lines = []
while len(lines) < 2000:
    mask = "".join(random.choices(["a", "b", "c", "*", "?", "[ab]", "[!b]", "[a-b]"], k=random.randint(1, 7)))
    text = "".join(random.choices("abc", k=random.randint(1, 8)))
    matches = fnmatch.fnmatchcase(text, mask)
    # "*?" also stands for no character here, and few random pairs match.
    if "*?" not in mask and (matches or random.random() < 0.2):
        lines.append(f"{mask} {text} {int(matches)}\n")
pathlib.Path(__file__).with_suffix(".txt").write_text("".join(lines))
