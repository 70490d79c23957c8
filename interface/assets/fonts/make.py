#!/usr/bin/python3
"""Joins the font package's script subsets into one file a weight.
Needs Debian's python3-fonttools and python3-brotli. Run: make.py"""
from pathlib import Path
from fontTools import merge, subset
from fontTools.ttLib import TTFont

HERE = Path(__file__).parent
PACKAGE = HERE.parents[2] / 'node_modules/@fontsource/onest/files'
WEIGHTS = {400: 'Regular', 500: 'Medium', 600: 'SemiBold', 700: 'Bold', 800: 'ExtraBold'}
SCRIPTS = ['latin', 'cyrillic', 'latin-ext', 'cyrillic-ext']

for weight, name in WEIGHTS.items():
    parts, seen = [], set()
    for script in SCRIPTS:
        font = TTFont(PACKAGE / f'onest-{script}-{weight}-normal.woff2')
        own = set(font.getBestCmap()) - seen
        seen |= own
        # Letters that two subsets share would otherwise stand in the joined font twice.
        cut = subset.Subsetter(subset.Options(layout_features=['*'], notdef_outline=True))
        cut.populate(unicodes=own)
        cut.subset(font)
        font.flavor = None
        part = Path(f'/tmp/onest-{script}-{weight}.ttf')
        font.save(part)
        parts.append(str(part))
    joined = merge.Merger().merge(parts)
    joined.flavor = 'woff2'
    joined.save(HERE / f'Onest_{weight}{name}.woff2')
