"""Compares documents with what is expected of them: a line for each difference."""

import xml.etree.ElementTree as xml


def is_same(text, other):
    if text.endswith('#'):
        return sorted(text.split('#')) == sorted(other.split('#'))
    try:
        return abs(float(text) - float(other)) <= 1e-4 * max(1, abs(float(text)))
    except ValueError:
        return text == other


def key(element):
    """What tells an element from others of its name."""
    names = 'Name', 'Type', 'Time', 'Pos', 'Id'
    return element.tag, ident(element), *(element.get(name) for name in names)


def ident(element):
    """Without the number that tells siblings of the same identifier apart."""
    return element.get('Ident') and element.get('Ident').split('~')[0]


def compare(expected, found, place=''):
    """Everything that is expected is there; there may be more."""
    for name, text in expected.attrib.items():
        if name != 'Ident' and not is_same(text, found.get(name, '')):
            yield '%s %s = %s instead of %s' % (place, name, found.get(name), text)
    if sorted((expected.text or '').split('#')) != sorted((found.text or '').split('#')):
        yield '%s = %s instead of %s' % (place, found.text, expected.text)
    if expected.tag in ('Tracks', 'Track', 'Markers') and len(expected) != len(found):
        yield '%s has %d children instead of %d' % (place, len(found), len(expected))
    others = list(found)
    for child in expected:
        there = place + '/' + child.tag + ''.join(' ' + i for i in key(child)[1:] if i)
        other = next((other for other in others if key(other) == key(child)), None)
        if other is None:
            yield there + ' is missing'
        else:
            others.remove(other)
            yield from compare(child, other, there)


def compare_values(expected, seen, found):
    """What the objects are like, whatever is stored."""
    def visit(element, path):
        for child in element:
            if child.tag.startswith('CLitDraw') or child.find('Neutral') is None:
                continue
            ident = path + child.get('Ident')
            other = objects.get(ident)
            if other is None:
                yield ident + ' is missing'
            else:
                yield from compare(child.find('Neutral'), other, ident)
            yield from visit(child, ident + '.')

    objects = {child.get('Ident'): child for child in found}
    for server in expected.findall('Server'):
        for root in server.findall('CLitAssyRoot'):
            yield from visit(root, '')
    for view, place in seen.items():
        yield from compare(xml.fromstring(place), objects[view], view)


def compare_geometry(expected, found):
    def flat(item):
        if not isinstance(item, (tuple, list)):
            return [item]
        return [number for part in item for number in flat(part)]

    for ident, sets in expected.items():
        others = found.get(ident, [])
        if [s[0] for s in sets] != [s[0] for s in others]:
            yield 'geometry %s has the sets %s instead of %s' % (
                ident, [s[0] for s in others], [s[0] for s in sets])
            continue
        for (kind, primitives), (_, others) in zip(sets, others):
            a, b = flat(primitives), flat(others)
            if len(a) != len(b) or any(abs(x - y) > .01 for x, y in zip(a, b)):
                yield 'geometry %s: kind %s draws %s instead of %s' % (ident, kind, b, a)
