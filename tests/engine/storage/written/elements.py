"""What documents are made of: values, objects and parts."""

import base64
import struct

import geometry as g


def numbers(**attributes):
    return ' '.join('%s="%s"' % item for item in attributes.items())


def value(name, text):
    return '<%s Value="%s"/>' % (name, text)


def values(**texts):
    return ''.join(value(name.replace('_', '.'), text) for name, text in texts.items())


def color(name, red, green, blue):
    return '<%s R="%d" G="%d" B="%d"/>' % (name, red, green, blue)


def vector(name, x, y, z, more=''):
    return '<%s X="%g" Y="%g" Z="%g"%s/>' % (name, x, y, z, more)


def frame(name, origin=None, x=(1, 0, 0), y=(0, 1, 0), z=None, more=''):
    if not origin:
        return '<%s/>' % name
    return '<%s>%s</%s>' % (name, vector('Origin', *origin) + vector('VX', *x) + vector('VY', *y) +
                            (vector('VZ', *z) if z else '') + more, name)


def location(*at, name='Actor.Location', pivot=None):
    return '<%s>%s%s</%s>' % (name, frame('Frame', *at), frame('Pivot', *(pivot or at)), name)


def anchor(number, origin=None, to='', x=(1, 0, 0), y=(0, 1, 0), drag=1):
    return '<Anchor.%d AnchorId="%d"%s DragAble="%d">%s</Anchor.%d>' % (
        number, number, ' AttachId="%s"' % to if to else '', drag, frame('Frame', origin, x, y),
        number)


def track(**keys):
    return '<Track>%s</Track>' % ''.join(
        '<Key Time="%s">%s</Key>' % (time[1:], key) for time, key in keys.items())


def thing(kind, ident, neutral='', tracks='', more='', after='', **attributes):
    """An object of the tree."""
    return '<%s Ident="%s" %s>%s<Neutral>%s</Neutral><Tracks>%s</Tracks>%s</%s>' % (
        kind, ident, numbers(**attributes), more, neutral, tracks, after, kind)


def anchors(*ids, kind='Anchor'):
    return '<Dynamic><%s>%s</%s></Dynamic>' % (kind, ''.join('%d#' % i for i in ids), kind)


def data(name, form, *items):
    """An array inside an element: its size and its bytes."""
    return '<%s size="%d"><Data Value="%s"/></%s>' % (
        name, len(items) // len(form), base64.b64encode(
            struct.pack('<%d%s' % (len(items), form[0]), *items)).decode(), name)


def server(kind, content):
    return '<Server Type="%s">%s</Server>' % (kind, content)


# Parts: squares, 100 long and 50 wide.

SQUARE = [(0, 0, 0), (100, 0, 0), (100, 50, 0), (0, 50, 0)]
RED, GREEN, BLUE, YELLOW = (1, 0, 0, 1), (0, 1, 0, 1), (0, 0, 1, 1), (1, 1, 0, .6)
UP = [(0, 0, 1)]


def corners(*order, of=SQUARE):
    return [of[i] for i in order]


def plain(encoding=1, normals=1):
    box = (SQUARE[0], (100, 50, 0))
    return g.geo_set(g.TRIANGLES, 2, [
        g.array(g.POSITIONS, encoding, corners(0, 1, 2, 0, 2, 3), box),
        g.array(g.NORMALS, normals, UP)], g.OVERALL)


FLAT = g.material((.8, .3, .1))
CLEAR = g.material((.1, .4, .8), .5, 0, 0, 3)
PARTS = [g.geode('plate', [FLAT, plain()]), g.geode('cover', [CLEAR, plain()])]
PLATE = thing('CLitActorMesh', 'a', values(Actor_Name='Plate'), IdentGeom='plate')
COVER = thing('CLitActorMesh', 'b', values(Actor_Name='Cover') + location((0, 0, 40)),
              IdentGeom='cover')

LINE = data('points', 'fff', 0, 0, 0, 100, 0, 0, 100, 50, 0)
HERE = (10, 20, 30)
THERE = (90, 20, 30)


def annotation(kind, neutral='', ids=(0,), to='a', **more):
    """With an anchor for each number, on the plate or free."""
    places = ''.join(anchor(i, (10 + 20 * i, 10 + i * i, 0), to) for i in ids)
    return PLATE + thing(kind, 'x', neutral + places, more=anchors(*ids), **more)


NAMED = values(Actor_Name='Note')
STYLE = color('Actor.Color', 10, 200, 30) + NAMED + values(Actor_ToolTip='Read me')
LINES = '<Text.String><Line Value="Two"/><Line Value="lines"/></Text.String>'
TEXT = STYLE + LINES + values(Text_Halo=1)
FONT = ('<Text.Font CharSet="1" ClipPrecision="2" Escapement="0" FaceName="Arial" Height="-19" '
        'Italic="1" Orientation="0" OutPrecision="3" PitchAndFamily="34" Quality="1" StrikeOut="0" '
        'Underline="1" Weight="700" Width="0"/>')
WIDTH = '<%s Value="%g" Unit="1"/>'


BOM_TEXTS = ('<GroupInfoPropSet><GroupInfo.List><GroupInfo>%s</GroupInfo></GroupInfo.List>'
             '<GroupInfo.Guid Value="0123456789abcdef"/></GroupInfoPropSet>' %
             values(Name='Bolt', Description='M5', Id=1))


class Case:
    """A document.

    `becomes` replaces parts of it by what is expected of them, `seen` says what objects and views
    are like, `form` makes the file's bytes, `beside` has the contents of other files by their
    extensions; references to them begin with "*."."""

    def __init__(self, tree='', registry='', more='', geodes=PARTS, becomes=(), version='6.900000',
                 seen=None, form=str.encode, beside=None, **geometry):
        self.geodes, self.geometry, self.seen, self.form = geodes, geometry, seen or {}, form
        self.beside = beside or {}
        self.text = ('<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
                     '<DocumentVRK Version="%s" VersionTrellane="6.11.0.2227" FileIdent="5f1e">'
                     '<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1" NodeType="0">'
                     '%s</CLitAssyRoot>%s</Server>%s</DocumentVRK>') % (
                         version, tree, registry, more)
        self.expected = self.text
        for old, new in becomes:
            assert old in self.expected, old
            self.expected = self.expected.replace(old, new)
