"""Geometry files, written and read byte by byte."""

import gzip
import math
import struct

POINTS, LINES, LINE_STRIPS, TRIANGLES, TRIANGLE_STRIPS = 0, 1, 2, 3, 5
INDEXED_TRIANGLES, INDEXED_STRIPS, INDEXED_POLYGONS, MONO_STRIPS = 12, 14, 17, 23
OFF, OVERALL, PER_PRIMITIVE, PER_VERTEX = 0, 1, 2, 3
GROUP, TRANSFORM, GEODE = 1, 2, 3
NONE = 0xFFFFFFFF

# Roles of arrays, and for each encoding its struct format, numbers an element, and largest value.
(POSITIONS, NORMALS, COLORS, TEX_COORDS, VERTEX_INDICES, NORMAL_INDICES, TEX_INDICES, COLOR_INDICES,
 LENGTHS) = 1, 2, 3, 4, 8, 9, 10, 11, 12
ENCODINGS = {1: ('f', 3, 0), 2: ('H', 3, 65535), 3: ('B', 3, 255), 4: ('h', 3, 32767),
             5: ('b', 3, 127), 6: ('f', 2, 0), 7: ('B', 4, 255), 8: ('I', 1, 0), 9: ('H', 1, 0)}
LAYER = '<i16fBBHii'


def chunk(kind, payload):
    payload += bytes(-len(payload) % 4)
    return struct.pack('<HHI', kind, 0, len(payload)) + payload


def record(tag, payload, needed=True):
    payload += bytes(-len(payload) % 4)
    return struct.pack('<4sHHQ', tag, 1, needed, len(payload)) + payload


def string(text):
    units = text.encode('utf-16-le')
    return struct.pack('<I', len(units) // 2) + units + bytes(-len(units) % 4)


def seal(rights):
    """The rights and their complement, enciphered."""
    y, z, total = rights, rights ^ 0xFFFFFFFF, 0
    for _ in range(32):
        total = total + 0x7C4A9E3B & 0xFFFFFFFF
        y = y + ((z << 4) + 0x56524B31 ^ z + total ^ (z >> 5) + 0x56524B32) & 0xFFFFFFFF
        z = z + ((y << 4) + 0x56524B33 ^ y + total ^ (y >> 5) + 0x56524B34) & 0xFFFFFFFF
    return struct.pack('<II', y, z)


def array(role, encoding, values, box=None):
    form, size, most = ENCODINGS[encoding]
    numbers = [n for value in values for n in (value if size > 1 else [value])]
    if encoding in (2, 3):
        low, high = box
        numbers = [math.floor((n - low[i % 3]) / ((high[i % 3] - low[i % 3]) or 1) * most + .5)
                   for i, n in enumerate(numbers)]
    elif most:
        numbers = [round(n * most) for n in numbers]
    return chunk(role, struct.pack('<B3xI', encoding, len(values)) +
                 struct.pack('<%d%s' % (len(numbers), form), *numbers))


def material(color, alpha=1, specular=.5, shininess=30, width=1, textures=()):
    """Textures are ((mapping, matrix, alpha test, transparency, 0, mode, wrap), file)."""
    light = [*(c * .2 for c in color), alpha, *color, alpha, *[specular] * 3, 1, 0, 0, 0, 1]
    return chunk(4, struct.pack('<39f3I', *light, *light, *color, 1, width, shininess, shininess,
                                0, 0, len(textures)) +
                 b''.join(struct.pack(LAYER, *values) + string(name) for values, name in textures))


def textures(data):
    at = 168
    for _ in range(struct.unpack_from('<I', data, 164)[0]):
        name = text(data, at + struct.calcsize(LAYER))
        yield struct.unpack_from(LAYER, data, at), name
        at += struct.calcsize(LAYER) + len(string(name))


def geo_set(kind, count, arrays, normals=OFF, colors=OFF, material=1, computed=0, level=0, cull=255,
            width=0, stipple=(0, 0)):
    return chunk(5, struct.pack('<4BIIii4BfHH', kind, normals, colors, computed, count, material,
                                level, -1, 0, 0, cull, 0, width, *stipple) + b''.join(arrays))


def geode(ident, contents, box=((0, 0, 0), (0, 0, 0)), name='', layer='', persistent=None):
    data = struct.pack('<iff3I9fB3xi', 0, 0, 0, 0, 0, 0, *[0] * 9, 0, 0)
    return record(b'GEOD', chunk(1, string(ident)) +
                  chunk(2, data + string(layer) + string('') + string(name)) +
                  chunk(3, struct.pack('<6f', *box[0], *box[1])) + b''.join(contents))


def write(path, geodes, quantisation='a', rights=0x1FF, nodes=None, members=1, agreement=None):
    """Nodes are (kind, geode or NONE, children, matrix); without any, a group holds all geodes."""
    nodes = nodes or ([(GROUP, NONE, range(1, len(geodes) + 1), None)] +
                      [(GEODE, i, [], None) for i in range(len(geodes))])
    tree = struct.pack('<I', len(nodes))
    for kind, number, children, matrix in nodes:
        tree += chunk(1, struct.pack('<B3xII%dI' % len(children), kind, number, len(children),
                                     *children) +
                      (struct.pack('<16f', *matrix) if kind == TRANSFORM else b'') + string('node'))
    header = struct.pack('<dB3xIdfI8sI4xQ6f', 2.0, ord(quantisation), 1, .001, 0, 7, seal(rights),
                         len(geodes), 0, 0, 0, 0, 100, 100, 100) + string('0123456789abcdef')
    signature = [] if agreement is None else [
        record(b'SIGN', struct.pack('<3I', 1, 0, 0) + string('') + string(agreement))]
    records = [record(b'VGEO', header), record(b'NEWS', b'what later versions add', False),
               *signature, *geodes, record(b'TREE', tree)]
    records.append(record(b'ENDR', struct.pack('<I', len(records))))
    size = -(-len(records) // members)
    with open(path, 'wb') as file:
        for i in range(0, len(records), size):
            file.write(gzip.compress(b''.join(records[i:i + size]), 9))


def chunks(data, at):
    while at + 8 <= len(data):
        kind, _, length = struct.unpack_from('<HHI', data, at)
        yield kind, data[at + 8:at + 8 + length]
        at += 8 + length


def text(data, at=0):
    length, = struct.unpack_from('<I', data, at)
    return data[at + 4:at + 4 + 2 * length].decode('utf-16-le')


def values(data, box):
    encoding, count = struct.unpack_from('<B3xI', data)
    form, size, most = ENCODINGS[encoding]
    numbers = struct.unpack_from('<%d%s' % (count * size, form), data, 8)
    if encoding in (2, 3):
        numbers = [box[i % 3] + n * (box[3 + i % 3] - box[i % 3]) / most
                   for i, n in enumerate(numbers)]
    elif most:
        numbers = [n / most for n in numbers]
    return [numbers[i:i + size] for i in range(0, len(numbers), size)]


def corners(data, box, color):
    """What the primitives of a set draw at each corner: position, normal, colour, texture place."""
    kind, normals, colors, is_computed, count = struct.unpack_from('<4BI', data)
    arrays = {role: values(payload, box) for role, payload in chunks(data, 32)}
    plain = {POINTS: 1, LINES: 2, TRIANGLES: 3, INDEXED_TRIANGLES: 3}.get(kind)
    lengths = [plain] * count if plain else [n for n, in arrays[LENGTHS]]
    corner = 0
    for primitive, length in enumerate(lengths):
        result = []
        for corner in range(corner, corner + length):
            def index(role):
                return arrays[role][corner][0] if role in arrays else corner

            def bound(binding, role, indices):
                if binding == OFF or role not in arrays:
                    return ()
                if binding == OVERALL:
                    return arrays[role][0]
                if binding == PER_PRIMITIVE:
                    own = arrays.get(indices)
                    return arrays[role][own[primitive][0] if own else primitive]
                return arrays[role][index(VERTEX_INDICES if kind == MONO_STRIPS else indices)]

            result.append((arrays[POSITIONS][index(VERTEX_INDICES)],
                           (0, 0, 1) if is_computed else bound(normals, NORMALS, NORMAL_INDICES),
                           bound(colors, COLORS, COLOR_INDICES) or color,
                           bound(PER_VERTEX, TEX_COORDS, TEX_INDICES)))
        corner += 1
        yield result


def read(path):
    """For each geode, by its identifier: its sets as ((kind, level of detail, textures),
    primitives).

    What was signed stands under None."""
    with gzip.open(path) as file:
        data = file.read()
    at, geodes = 0, {}
    while at < len(data):
        tag, _, _, length = struct.unpack_from('<4sHHQ', data, at)
        payload = data[at + 16:at + 16 + length]
        at += 16 + length
        if tag == b'SIGN':
            picture, = struct.unpack_from('<I', payload, 12)
            agreement = text(payload, 16 + (picture * 2 + 3) // 4 * 4)
            geodes[None] = [(payload[0], [ord(letter) for letter in agreement])]
        if tag != b'GEOD':
            continue
        parts = list(chunks(payload, 0))
        box = struct.unpack('<6f', next(part for kind, part in parts if kind == 3))
        materials = [((), []), *((struct.unpack_from('<4f', part, 16), list(textures(part)))
                                 for kind, part in parts if kind == 4)]
        sets = geodes[text(parts[0][1])] = []
        for kind, part in parts:
            if kind == 5:
                number, level = struct.unpack_from('<Ii', part, 8)
                color, layers = materials[number]
                sets.append(((part[0], level, layers), list(corners(part, box, color))))
    return geodes
