#!/usr/bin/env python3
"""Small documents as other programs write them.

documents.py write FOLDER      writes a document for each case
documents.py check FOLDER      compares what the player made of them, a line for each difference
documents.py scatter FOLDER    writes a document into folders and packages as people and tools make them
"""

import base64
import os
import re
import struct
import subprocess
import sys
import zipfile
import xml.etree.ElementTree as xml

import geometry as g

# Values, as the elements of documents hold them.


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


# Geometry: squares, 100 long and 50 wide, one for each kind of set.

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

COLORS = [RED, GREEN, BLUE, YELLOW]
POSITIONS = g.array(g.POSITIONS, 1, SQUARE)
INDICES = g.array(g.VERTEX_INDICES, 8, [0, 1, 2, 0, 2, 3])
SETS = {
    'points': g.geo_set(g.POINTS, 4, [POSITIONS, g.array(g.COLORS, 7, COLORS)],
                        colors=g.PER_VERTEX),
    'lines': g.geo_set(g.LINES, 2, [POSITIONS, g.array(g.COLORS, 7, [RED, BLUE])],
                       colors=g.PER_PRIMITIVE, width=3, stipple=(0x0F0F, 2)),
    'line strips': g.geo_set(g.LINE_STRIPS, 2, [
        g.array(g.POSITIONS, 1, corners(0, 1, 2, 2, 3)), g.array(g.LENGTHS, 9, [3, 2])]),
    'triangles': g.geo_set(g.TRIANGLES, 2, [
        g.array(g.POSITIONS, 1, corners(0, 1, 2, 0, 2, 3)), g.array(g.NORMALS, 1, UP * 2),
        g.array(g.COLORS, 7, corners(0, 1, 2, 0, 2, 3, of=COLORS)),
        g.array(g.TEX_COORDS, 6, [(0, 0), (1, 0), (1, 1), (0, 0), (1, 1), (0, 1)])],
        g.PER_PRIMITIVE, g.PER_VERTEX, cull=2),
    'triangle strips': g.geo_set(g.TRIANGLE_STRIPS, 2, [
        g.array(g.POSITIONS, 1, corners(0, 1, 3, 2, 0, 1, 2)), g.array(g.LENGTHS, 8, [4, 3]),
        g.array(g.NORMALS, 1, UP * 7)], g.PER_VERTEX),
    'indexed triangles': g.geo_set(g.INDEXED_TRIANGLES, 2, [
        POSITIONS, INDICES, g.array(g.NORMALS, 1, UP), g.array(g.NORMAL_INDICES, 9, [0] * 6),
        g.array(g.COLORS, 7, COLORS), g.array(g.COLOR_INDICES, 8, [2, 1])],
        g.PER_VERTEX, g.PER_PRIMITIVE),
    'indexed strips': g.geo_set(g.INDEXED_STRIPS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 3, 2]), g.array(g.LENGTHS, 9, [4]),
        g.array(g.NORMALS, 1, UP), g.array(g.TEX_COORDS, 6, [(0, 0), (2, 2)]),
        g.array(g.TEX_INDICES, 9, [0, 1, 0, 1])], g.OVERALL),
    'indexed polygons': g.geo_set(g.INDEXED_POLYGONS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 2, 3]), g.array(g.LENGTHS, 9, [4]),
        g.array(g.NORMALS, 1, UP), g.array(g.NORMAL_INDICES, 9, [0])], g.PER_PRIMITIVE),
    'one index': g.geo_set(g.MONO_STRIPS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 3, 2]), g.array(g.LENGTHS, 9, [4]),
        g.array(g.NORMALS, 1, UP * 4), g.array(g.COLORS, 7, COLORS)], g.PER_VERTEX, g.PER_VERTEX),
    '16 bits': plain(2, 4),
    '8 bits': plain(3, 5),
}


class Case:
    """A document.

    `becomes` replaces parts of it by what is expected of them, `seen` says what objects and views
    are like, `form` makes the file's bytes, `beside` has the contents of other files by their
    extensions."""

    def __init__(self, tree='', registry='', more='', geodes=PARTS, becomes=(), version='6.900000',
                 seen=None, form=str.encode, beside=None, **geometry):
        self.geodes, self.geometry, self.seen, self.form = geodes, geometry, seen or {}, form
        self.beside = beside or {}
        self.text = ('<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
                     '<DocumentVRK Version="%s" VersionTrellane="6.11.0.2227" FileIdent="5f1e">'
                     '<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1" NodeType="0">'
                     '%s</CLitAssyRoot>%s</Server>%s</DocumentVRK>') % (version, tree, registry, more)
        self.expected = self.text
        for old, new in becomes:
            assert old in self.expected, old
            self.expected = self.expected.replace(old, new)


def mesh(name):
    return thing('CLitActorMesh', name.replace(' ', ''), values(Actor_Name=name), IdentGeom=name)


LINE = data('points', 'fff', 0, 0, 0, 100, 0, 0, 100, 50, 0)
HERE = (10, 20, 30)
THERE = (90, 20, 30)
ON_PLATE = dict(to='a')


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

ANNOTATIONS = {
    'CLitText': (TEXT + FONT, [0, 4]),
    'CLitCallout': (TEXT, [0, 4]),
    'CLitTextMultiplePoints': (TEXT, [0, 1, 2]),
    'CLitCalloutMP': (TEXT, [0, 1, 2]),
    'CLitQuotationLinear': (STYLE, [0]),
    'CLitQuotationBetweenPoints': (STYLE, [0, 1]),
    'CLitQuotationAngle': (STYLE, [0, 1, 2]),
    'CLitQuotationArc': (STYLE, [0]),
    'CLitQuotationCoord': (STYLE, [0]),
    'CLitQuotationGDT': (STYLE, [0]),
    'CLitQuotationDiameter': (STYLE, [0]),
    'CLitQuotationRadius': (STYLE, [0]),
    'CLitQuotationBetweenLines': (STYLE, [0, 1]),
    'CLitQuotationLinePoint': (STYLE, [0, 1]),
    'CLitQuotationBetweenAxis': (STYLE, [0, 1]),
    'CLitQuotationBetweenCentres': (STYLE, [0, 1]),
    'CLitQuotationBetweenPlanes': (STYLE, [0, 1]),
    'CLitQuotationPlanePoint': (STYLE, [0, 1]),
    'CLitQuotationBetweenObjects': (STYLE, [0, 1]),
    'CLitQuotationProjected': (STYLE, [0, 1, 2, 3]),
    'CLitQuotationVolume': (STYLE, [0]),
    'CLitQuotationArea': (STYLE, [0]),
    'CLitQuotationPipeLength': (STYLE, [0]),
    'CLitQuotationVolumeMultiplePoints': (STYLE, [0, 1]),
    'CLitQuotationAreaMultiplePoints': (STYLE, [0, 1]),
    'CLitQuotationPipeLengthMultiplePoints': (STYLE, [0, 1]),
    'CLitActorCurvePolyline': (STYLE + WIDTH % ('ActorCurve.Line.Width', .6), [0, 1, 2]),
    'CLitActorCurvePolylinePath': (STYLE, [0, 1, 2]),
    'CLitRLCircle': (STYLE + values(Actor_Radius=12), [0]),
    'CLitRLArrowLinear': (STYLE + values(Actor_Gradient=1), [0, 1]),
    'CLitRLArrowCorner': (STYLE + values(Actor_Length2=45), [0]),
    'CLitRLArrowCircular': (STYLE + values(Actor_Angle=200, Actor_Radius=25), [0]),
    'CLitText2d': (TEXT, [0]),
    'CLitText2dPaperSpace': (TEXT, [0]),
}

PLACES = {
    'CLitCS': values(CoordinateSystem_FactorSize='0.7'),
    'CLitGrid': '',
    'CLitDummy': '',
    'CLitActorAxis': values(Axis_Lenght=40),
    'CLitActorPrim': values(Domain1_DomainType=6, Domain1_Height=50, Cube_Depth=40, Cube_Width=30),
    'CLitActorPoint': '',
    'CLitPanel': values(Panel_Height=16, Panel_Width=24),
    'CLitVectorImage3D': values(Panel_Width=36),
}

WIDGETS = {
    'CLit2dWidgetText': values(Text_String='Title', Widget_Left=35, Widget_Top=2, Widget_Width=30),
    'CLit2dWidgetTextPaperSpace': values(Text_String='Note', Widget_Left=8, Widget_Top=176),
    'CLit2dWidgetImage': values(Widget_Left=2, Widget_Top=3),
    'CLit2dWidgetImageFromDigger': values(Widget_Left=2, Widget_Top=40),
    'CLit2dWidgetImagePaperSpace': values(Widget_Left=240, Widget_Top=166),
    'CLit2dWidgetImagePaperSpaceFromCropArea': values(Widget_Left=240, Widget_Top=166),
    'CLit2dWidgetImagePaperSpaceFromDigger': values(Widget_Left=240, Widget_Top=166),
    'CLitVectorImage': values(Widget_Left=240, Widget_Top=126),
    'CLitVectorImageFromDetailView': values(Widget_Left=240, Widget_Top=126),
}

def server(kind, content):
    return '<Server Type="%s">%s</Server>' % (kind, content)


DEFINITIONS = server('PropertyDefinitions', '<MetaProperties>%s</MetaProperties>' % ''.join(
    '<Meta Name="Meta.%s" Type="%s" DefaultLabel="%s" Mergeable="1" AnimAble="0" VizAble="1" '
    'VizOrder="1" VizGroup="27" %s/>' % item
    for item in (('Number', 'string', 'Part number', ''), ('Color', 'color', 'Paint', ''),
                 ('Count', 'int', 'Count', 'Unit="None" Bounded="1" MinValue="0" MaxValue="9"'),
                 ('Size', 'float', 'Size', 'Unit="Length" Bounded="0" MinValue="0" MaxValue="1"'),
                 ('Bought', 'bool', 'Bought', ''))))
OWN = ('<Meta.Number Value="SC-1"/><Meta.Count Value="7"/>'
       '<Meta.Color R="1" G="2" B="3"/><Meta.Bought Value="1"/><Meta.Size Value="12.5"/>')

UP_THERE = ((0, 0, 80), (0, 1, 0), (-1, 0, 0))
MOVES = track(t0=location((0, 0, 9)), t10=location(*UP_THERE), t30=location((0, 90, 0)))
CURVED = track(t0=location((0, 0, 9)), t10='<Actor.Location>%s%s</Actor.Location>' % (
    frame('Frame', *UP_THERE, more=vector('LeftCtrl', -10, 0, 80) + vector('RightCtrl', 10, 0, 90)),
    frame('Pivot', (5, 5, 80))))


def moving(tracks, neutral='', more=''):
    return PLATE + thing('CLitActorMesh', 'b', values(Actor_Name='Cover') + neutral, tracks,
                         more, IdentGeom='cover')


TRACKS = {
    'location': moving(MOVES),
    'path curved': moving(CURVED, values(Actor_Interpolator_Location=2)),
    'path smooth': moving(MOVES, values(Actor_Interpolator_Location=4)),
    'path that turns to a target': moving(track(**{
        't%d' % time: location((100, 10 * time - 150, 0), pivot=((0, 0, 0), (0, 1, 0), (-1, 0, 0)))
        for time in (0, 10, 20, 30)}), values(Actor_Interpolator_Location=5)),
    'color': moving(track(t0=color('Actor.Color', 255, 0, 0), t9=color('Actor.Color', 0, 0, 255))),
    'opacity': moving(track(t0=value('Actor.Alpha', 255), t9=value('Actor.Alpha', 20))),
    'anchor': PLATE + thing('CLitText', 'x', TEXT + anchor(0, HERE, 'a'),
                            track(t0=anchor(0, HERE, 'a'), t12=anchor(0, THERE, 'a')),
                            anchors(0)),
    'text': PLATE + thing('CLitText', 'x', TEXT + anchor(0, HERE, 'a'),
                          track(t0=LINES, t5=value('Text.String', 'Two')),
                          anchors(0)),
}

AT_15 = {
    'location': {'CLitActorMesh at 15': '<At><Actor.Location><Frame>%s</Frame></Actor.Location></At>' %
                 vector('Origin', 0, 22.5, 60)},
    'path that turns to a target': {'CLitActorMesh at 15': '<At><Actor.Location>%s</Actor.Location></At>' % frame(
        'Frame', (100, 0, 0), (0, 0, -1))},
    'color': {'CLitActorMesh at 15': '<At>%s</At>' % color('Actor.Color', 0, 0, 255)},
    'opacity': {'CLitActorMesh at 15': '<At>%s</At>' % value('Actor.Alpha', 20)},
    'text': {'CLitText at 15': '<At>%s</At>' % value('Text.String', 'Two')},
}

LISTS = {
    'selections': server('CLitList', '<CLitSelection Name="Both" Ident="s1">a#b#</CLitSelection>'
                                     '<CLitSelection Name="None" Ident="s2"/>'),
    'layout': server('CLitViewportManager', values(Layout=2, CameraSmoothThreshold=77)),
    'keyframer': server('CLitKKeyframer', '<Play FPS="30" InterFramesMax="12"/><Markers>'
                        '<CLitMarker Pos="0" Label="Start"/><CLitMarker Pos="12" Label="Ü &lt;1&gt;"/>'
                        '</Markers>'),
}

FRONT = ((50, -800, 10), (1, 0, 0), (0, 0, 1))
TOP = ((50, 50, 900), (1, 0, 0), (0, 1, 0))


def camera(at, name='Actor.Location'):
    """Where a camera stands, and what it turns around."""
    return location(*at, name=name, pivot=((50, 25, 10), *at[1:]))


def eye(at):
    return anchor(1, *at[:1], x=at[1], y=at[2]) + anchor(2, (50, 25, 10), x=at[1], y=at[2])


def view(content, kind=1, name='CLitView', ident='v', **attributes):
    return server('CLitList', '<%s Ident="%s" Name="View" Type="%d" %s>%s</%s>' % (
        name, ident, kind, numbers(**attributes), content, name))


def of_camera(values):
    return '<Camera><CLitModifiable Ident="CameraActorId">%s</CLitModifiable></Camera>' % values


PERSPECTIVE = values(Navigator_Camera_Fov='0.7', Navigator_Camera_Proj_Persp=1)
AS_NOW = '<Navigator>%s</Navigator>' % (camera(FRONT) + PERSPECTIVE)
VIEWS = {
    'as now': AS_NOW + of_camera(eye(FRONT) + PERSPECTIVE),
    'in the navigator': AS_NOW,
    'in the older navigator': '<Navigator>%s</Navigator>' % camera(FRONT, 'Navigator.Camera.Location'),
    'in the camera': of_camera(eye(FRONT)),
    'in the camera beside other settings': '<Navigator>%s</Navigator>' % values(
        Navigator_Fly_Speed='0.01') + of_camera(eye(FRONT)),
    'in the older camera': of_camera(camera(FRONT)),
    'in the oldest camera': of_camera(camera(FRONT, 'Navigator.Camera.Location')),
}

def sees(place='', living='a#b#', ghostly=''):
    return '<Seen Living="%s" Ghostly="%s">%s</Seen>' % (living, ghostly, place)


def full_view(content, behavior=0):
    """One that says everything, and therefore lists only some of the objects."""
    return server('CLitIOManager', values(View_VisibleBehavior=behavior)) + view(
        AS_NOW + of_camera(eye(FRONT) + PERSPECTIVE) +
        '<Viewport>%s</Viewport>' % color('Viewport.Bk.Color', 200, 210, 220) + content)


GROUPED = PLATE + thing('CLitAssyGroup', 'g', after=COVER + thing(
    'CLitActorMesh', 'c', IdentGeom='cover'))
LISTED = {
    'that lists living parts': ('<Living>a#g.c#</Living>', 0, 'a#g.c#', ''),
    'that lists hidden parts': ('<Ghostly>g.b#</Ghostly><Invisible>a#</Invisible>', 1, 'g.c#', 'g.b#'),
    'that lists living groups': ('<Living>g#</Living>', 2, 'g.b#g.c#', ''),
    'that lists hidden groups': ('<Invisible>g#</Invisible>', 3, 'a#', ''),
}

def navigator(values='', tracks=''):
    return thing('CLitNavigator', '', values, tracks)


def viewport(content='', values='', tracks=''):
    return thing('CLitViewport', 'p', values, tracks, after=content)


OLDER = 'Navigator.Camera.Location'
FLIGHT = track(t0=camera(TOP, OLDER), t10=camera(FRONT, OLDER), t30=camera(FRONT, OLDER))
SPOT = '<Digger.Position X="%d" Y="80" Z="0" Unit="1"/>'
VERTICAL = values(Navigator_Camera_Vertical=1, Viewport_Render_Lighting_Static=0)
OPENING = {
    'camera': thing('CLitCameraActor', 'CameraActorId', eye(FRONT) + PERSPECTIVE),
    'older camera': thing('CLitCameraActor', 'CameraActorId', camera(FRONT) + PERSPECTIVE),
    'navigator': viewport(navigator(camera(FRONT) + PERSPECTIVE)),
    'older navigator': viewport(navigator(camera(FRONT, OLDER) + PERSPECTIVE)),
    'converted navigator': navigator(camera(FRONT) + PERSPECTIVE) + viewport('', VERTICAL),
}

def declare(text, encoding):
    return text.replace('UTF-8', encoding).encode(encoding)


def indent(text):
    """As editors lay it out: white space also around texts."""
    return re.sub('(<[^/][^>]*>)([^<>]+)(</)', r'\1\n  \2\n\3', text).replace('><', '>\n  <').encode()


FORMS = {
    'with a mark of the byte order': lambda text: text.encode('utf-8-sig'),
    'in UTF-16': lambda text: declare(text, 'UTF-16'),
    'in Latin-1': lambda text: declare(text, 'ISO-8859-1'),
    'in the code page of Windows': lambda text: declare(text, 'Windows-1252'),
    'indented': indent,
    'with comments': lambda text: text.replace('<Neutral>', '<!-- a --><Neutral><!-- <b/> -->').encode(),
    'with decimal commas': lambda text: re.sub(r'="(-?\d+)\.(\d+)"', r'="\1,\2"', text).encode(),
    'with other quotes': lambda text: text.replace('"', "'").encode(),
    'with characters by number': lambda text: text.encode('ascii', 'xmlcharrefreplace'),
    'with a name space': lambda text: text.replace('<DocumentVRK', '<DocumentVRK xmlns="urn:x"').encode(),
    'with Windows line ends': lambda text: indent(text).replace(b'\n', b'\r\n'),
}
PLAIN = (thing('CLitActorMesh', 'a', values(Actor_Name='Größe') + location((0, 0, -1.5)),
               IdentGeom='plate') + COVER +
         thing('CLitText', 'x', values(Text_String='Maß') + anchor(0, HERE, 'a'), more=anchors(0)))

def older(version, kind, old, new, ids=(0,), after='', **more):
    """What earlier versions wrote in another way."""
    return Case(annotation(kind, NAMED + old, ids, after=after, **more), version=version,
                becomes=[(old, new)])


MESH = thing('CLitActorMesh', 'x', NAMED, IdentGeom='plate')
WIRE = thing('CLitActorCurveWire', 'x', NAMED, IdentGeom='line strips')
PMI = thing('CLitActorCompositePmi', 'x', NAMED, after=thing('CLitDrawPolyline', 'p', after=LINE))
STRIPS = [g.geode('line strips', [FLAT, SETS['line strips']])]
OLD = {
    'lines in one text': older('6.300000', 'CLitText', value('Text.String', 'Two§lines'), LINES),
    'width of a line': older('3.000000', 'CLitActorCurvePolyline', value('ActorCurve.Line.Width', 2),
                             WIDTH % ('ActorCurve.Line.Width', .7425), (0, 1)),
    'width of a border': older('3.000000', 'CLitActorCurvePolyline',
                               value('ActorCurve.Border.Width', 2),
                               WIDTH % ('ActorCurve.Border.Width', 1.485), (0, 1)),
    'curve on paper': older('6.700000', 'CLitActorCurvePolyline', '<Actor.ToolTip Value="t"/>',
                            values(Actor_ToolTip='t', ActorCurve_PresetInPaper=0), (0, 1)),
    'head of an arrow': older('6.700000', 'CLitRLArrowLinear', value('ActorArrow.Extremity.x', 3), '',
                              (0, 1)),
    'place of an arrow': Case(thing('CLitRLArrowLinear', 'x', location(HERE) + values(Length=100)),
                              version='0.800000',
                              becomes=[(
                                  location(HERE) + values(Length=100),
                                  anchor(0, HERE) + anchor(1, (110, 20, 30)))]),
    'mesh': Case(MESH.replace('Mesh', ''), becomes=[('CLitActor ', 'CLitActorMesh '),
                                                    ('/CLitActor>', '/CLitActorMesh>')]),
    'wire': Case(WIRE.replace('Wire', ''), becomes=[('CLitActorCurve', 'CLitActorCurveWire')],
                 geodes=STRIPS),
    'tolerance': Case(PMI.replace('Pmi', ''),
                      becomes=[('CLitActorComposite', 'CLitActorCompositePmi')]),
    'redline': Case(thing('CLitRedline', 'x', NAMED, IdentGeom='line strips'), version='3.000000',
                    geodes=STRIPS, becomes=[('IdentGeom="line strips"', ''), (
                        '</CLitRedline>', '<CLitDrawPolyline Ident="">%s</CLitDrawPolyline>'
                        '</CLitRedline>' % data('points', 'fff', 0, 0, 0, 100, 0, 0, 100, 50, 0,
                                                100, 50, 0, 0, 50, 0))]),
    'keyframer': Case(PLATE, more=LISTS['keyframer'].replace('KKey', 'Key'),
                      becomes=[('CLitKeyframer', 'CLitKKeyframer')]),
    'view': Case(PLATE, more='<Server Type="CLitList"><CLitView Ident="v" Name="View" '
                 'IsConfiguration="1"><Living>a#</Living></CLitView></Server>',
                 becomes=[('IsConfiguration', 'Type')]),
    'points': Case(thing('CLitActorPoint', 'x', NAMED, IdentGeom='points'),
                   geodes=[g.geode('points', [FLAT, SETS['points']])],
                   becomes=[('IdentGeom="points"', '')]),
}

def scenario(content):
    return '<ScenarioVRK Version="6.900000">%s</ScenarioVRK>' % content


def animation(kind, ident, tracks):
    return '<%s Name="any" NetGuid="%s"><Tracks>%s</Tracks></%s>' % (kind, ident, tracks, kind)


STAGED = thing('CLitAssyGroup', 'g', after=thing('CLitActorMesh', 'b', NAMED, IdentGeom='cover'))
MOVED = STAGED.replace('<Tracks></Tracks></CLitActorMesh>', '<Tracks>%s</Tracks></CLitActorMesh>' % MOVES)
LATER = re.sub('Time="(\\d+)"', lambda time: 'Time="%d"' % (int(time[1]) + 5), MOVED)
SHOWN = view('<Living>a#</Living>' + AS_NOW)
def named(ident, inside=False):
    """A part that a label, a group and a view refer to."""
    part = thing('CLitActorMesh', ident, values(Actor_Name='Plate'), IdentGeom='plate')
    path = 'g.' + ident if inside else ident
    return Case((thing('CLitAssyGroup', 'g', after=part) if inside else part) +
                thing('CLitText', 'x', TEXT + anchor(0, HERE, path), more=anchors(0)),
                more=view('<Living>%s#</Living>' % path) + server(
                    'CLitList', '<CLitSelection Name="Own" Ident="s">%s#</CLitSelection>' % path),
                seen={'view v': sees(living=path + '#')})


IDENTS = ['Größe 图', 'a/b\\c:d', 'x&lt;y&gt;&amp;', '-1a', '7', 'CameraActor', '%41']
FILES = {
    'scenario': Case(STAGED, more=LISTS['keyframer'], becomes=[(STAGED, MOVED)], beside={
        'vrkSce': scenario(server('CLitServerModifiable', animation('CLitActorMesh', 'g.b', MOVES)) +
                           LISTS['keyframer'])}),
    'scenario of a sub-assembly': Case(STAGED, becomes=[(STAGED, LATER)], beside={
        'vrkSce': scenario('<ScenarioChilds><Child Priority="0" Ident="s" IsInstanceOf="beside scenario '
                           'of a sub-assembly.part" TimeStart="5" NetGuid="g" Operator="merge"/>'
                           '</ScenarioChilds>'),
        'part': scenario(server('CLitServerModifiable', animation('CLitActorMesh', 'b', MOVES)))},
        seen={'CLitActorMesh at 15': '<At><Actor.Location>%s</Actor.Location></At>' % frame(
            'Frame', *UP_THERE)}),
    'views': Case(PLATE, beside={'vrkView': '<ViewsVRK Version="6.900000">%s</ViewsVRK>' % SHOWN},
                  becomes=[('</DocumentVRK>', SHOWN + '</DocumentVRK>')],
        seen={'view v': sees(camera(FRONT), 'a#')}),
}

CASES = {
    **{'name %d%s' % (i, where): named(ident, inside) for i, ident in enumerate(IDENTS)
       for where, inside in (('', False), (' in a group', True))},
    'equal names': Case(PLATE + PLATE + thing('CLitAssyGroup', 'g', after=PLATE)),
    'bare': Case('<CLitActorMesh Ident="a" IdentGeom="plate"/><CLitAssyGroup Ident="g"/>'),
    **{'beside ' + name: case for name, case in FILES.items()},
    **{'older ' + name: case for name, case in OLD.items()},
    **{'file ' + name: Case(PLAIN, more=view('<Living>a#b#</Living><Invisible>x#</Invisible>' + AS_NOW) +
                            LISTS['selections'], form=form,
                            seen={'view v': sees(camera(FRONT))}) for name, form in FORMS.items()},
    **{'opening view of a ' + name: Case(PLATE + COVER, text, becomes=[(text, OPENING['camera'])],
                                         seen={'opening view': sees(camera(FRONT) + PERSPECTIVE)})
       for name, text in OPENING.items()},
    'moving navigator': Case(
        PLATE + COVER, viewport(navigator(camera(TOP, OLDER) + PERSPECTIVE, FLIGHT)),
        becomes=[(FLIGHT, ''), (camera(TOP, OLDER) + PERSPECTIVE, '')],
        seen={'CLitCameraActor at 15': '<At>%s</At>' % eye(FRONT)}),
    'moving lens': Case(PLATE, viewport(thing('CLitDigger', '', SPOT % 40, track(
        t0=SPOT % 40, t30=SPOT % 60) + track(t0=value('Inspector.Enabled', 0),
                                             t10=value('Inspector.Enabled', 1)))),
                        seen={'CLitDigger at 15': '<At>%s</At>' % (SPOT % 50)}),
    **{'view ' + name: Case(GROUPED, more=full_view(lists, behavior),
                            seen={'view v': sees(camera(FRONT), living, ghostly)})
       for name, (lists, behavior, living, ghostly) in LISTED.items()},
    'view with ghosts': Case(GROUPED, more=view(
        '<Living>a#</Living><Ghostly>g.b#</Ghostly><Invisible>g.c#</Invisible>' + AS_NOW),
        seen={'view v': sees(camera(FRONT), 'a#', 'g.b#')}),
    'view of one part': Case(GROUPED, more=view('<Living>a#</Living><Invisible>g.c#</Invisible>',
                                                AppliedToSelection=1),
                             seen={'view v': sees(living='a#g.b#')}),
    'view of properties': Case(GROUPED, more=view(
        '<Living>a#g.b#g.c#</Living><Configuration><CLitModifiable Ident="a">%s</CLitModifiable>'
        '</Configuration>' % (color('Actor.Color', 1, 2, 250) + location(HERE)))),
    'view of the camera alone': Case(GROUPED, more=view(AS_NOW, AppliedToObject=0),
                                     seen={'view v': sees(camera(FRONT), 'a#g.b#g.c#')}),
    'layer': Case(GROUPED, more=view('<Ghostly>a#</Ghostly><Living>g.b#</Living>', 2),
                  seen={'view v': sees('', 'g.b#', 'a#')}),
    'view from a model': Case(GROUPED, more=view(
        AS_NOW + '<Living>a#</Living><Neutral>%s</Neutral>' %
        values(CADView_AppliedToPMIOnly=0), 4, 'CLitCADView'), seen={'view v': sees(living='a#')}),
    'view with a lens': Case(PLATE, more=view(
        '<Living>a#</Living><Digger><Digger.Position X="90" Y="80" Z="0" Unit="1"/>'
        '<Digger.Radius Value="30" Unit="1"/><DigXRay/></Digger>')),
    **{'view of older documents %s ground' % word: Case(PLATE, more=view(
        AS_NOW + '<Living>a#</Living><Viewport>%s</Viewport>' % (
            values(Viewport_Render_GroundGrid=grid) + color('Viewport.Bk.Color', 1, 2, 3))),
        version='6.000000', becomes=[(values(Viewport_Render_GroundGrid=grid), ''),
                                     ('<Living>a#</Living>', '<Living>%s</Living>' % living)])
       for word, grid, living in (('without', 0, '-1#'), ('with', 1, '-1#CLitActorGroundId#'))},
    **{'view ' + name: Case(PLATE + COVER, more=view('<Living>a#b#</Living>' + text),
                            becomes=[(old, 'Actor.Location') for old in {'Navigator.Camera.Location'}
                                     if old in text],
                            seen={'view v': sees(camera(FRONT))}) for name, text in VIEWS.items()},
    'sets': Case(''.join(mesh(name) for name in SETS),
                 geodes=[g.geode(name, [FLAT, content], (SQUARE[0], SQUARE[2]))
                         for name, content in SETS.items()]),
    **{kind + where: Case(annotation(kind, neutral, ids, to))
       for kind, (neutral, ids) in ANNOTATIONS.items() for where, to in (('', 'a'), (' in space', ''))},
    **{kind: Case(thing(kind, 'x', NAMED + location(HERE, (0, 1, 0), (0, 0, 1)) + neutral))
       for kind, neutral in PLACES.items()},
    **{kind: Case(thing(kind, 'x', NAMED + neutral)) for kind, neutral in WIDGETS.items()},
    **{'track of ' + name: Case(tree, seen=AT_15.get(name)) for name, tree in TRACKS.items()},
    **{name: Case(PLATE + COVER, more=text) for name, text in LISTS.items()},
    'groups': Case(thing('CLitAssyGroup', 'outer', values(Actor_Name='Outer') + location(*UP_THERE),
                         after=PLATE + thing('CLitAssyGroup', 'inner', location(HERE), after=COVER,
                                             NodeType=2), NodeType=0, NeutralVisibility=0)),
    'user properties': Case(thing('CLitActorMesh', 'a', OWN, IdentGeom='plate'), more=DEFINITIONS),
    'user properties of older documents': Case(
        thing('CLitActorMesh', 'a', values(Actor_Name='Plate'), more=OWN, IdentGeom='plate'),
        more=DEFINITIONS, becomes=[(OWN, ''), ('<Neutral>', '<Neutral>' + OWN)]),
    'plane': Case(PLATE + COVER + thing('CLitCuttingPlane', 'x', NAMED,
                                        after='<ListActors>a#</ListActors>')),
    'hot spot': Case(PLATE + COVER, '<CLitSelectionHotSpot Name="Round" Ident="h"><Actors>a#</Actors>'
                     '<Neutral><HotSpot.Tooltip Value="Turn"/><HotSpot.Color R="9" G="8" B="7"/>'
                     '<Link Value="view://ref:first" AutoLink="1" ResourcePack="0"/></Neutral>'
                     '</CLitSelectionHotSpot>'),
    'light': Case(PLATE + thing('CLitLight', 'x', NAMED + values(Light_Type=2) + anchor(1000, HERE) +
                                anchor(1001, THERE), more=anchors(1000, 1001))),
    'ground': Case(PLATE, thing('CLitActorGround', 'CLitActorGroundId', values(
        Ground_Diameter=7, Ground_FallOff=20) + color('Ground.Color', 50, 60, 70))),
    'box': Case(PLATE + thing('CLitActorBBox', 'x', color('ActorBBox.Color', 5, 6, 7) +
                              anchor(1001, HERE) + anchor(1002, THERE), more=anchors(1001, 1002))),
    'magnetic line': Case(PLATE + thing('CLitActorMagnetLine', 'x', ''.join(
        vector('ActorMagnetLine.pnt' + end, x, 50, 0) for end, x in (('A', 10), ('B', 100))) +
        values(ActorMagnetLine_LineWidth=90),
        more=anchors(1000, 1001, 1002, 1003, kind='Anchor2D'))),
    'redline': Case(annotation('CLitRedline', NAMED, after='<CLitDrawPolyline Ident=""><Neutral/>'
                               '<Tracks/>%s</CLitDrawPolyline>' % LINE)),
    'wire': Case(thing('CLitActorCurveWire', 'x', NAMED + WIDTH % ('ActorCurve.Width', 3),
                       IdentGeom='line strips'), geodes=[
                           g.geode('line strips', [FLAT, SETS['line strips']])]),
    'cut': Case(thing('CLitCuttingLine', 'x', NAMED, IdentGeom='line strips'), geodes=[
        g.geode('line strips', [FLAT, SETS['line strips']])]),
    'section': Case(thing('CLitActorCompositeIntersect', 'x', NAMED, after=thing(
        'CLitDrawPolyline', 'p', WIDTH % ('ActorCurve.Line.Width', .3) +
        color('ActorCurve.Line.Color', 255, 0, 0), after=LINE))),
    'tolerance': Case(PLATE + thing('CLitActorCompositePmi', 'x', NAMED, IdentGeom='plate', after=thing(
        'CLitDrawText3DTexture', '', values(Text_String='±0.1', Text3D_Size=9)) + thing(
            'CLitDrawSurface', '', after=data('points', 'fff', 0, 0, 0, 9, 0, 0, 0, 9, 0) +
            data('triangles', 'i', 3) + data('indices', 'i', 0, 1, 2) + data('types', 'i', 0)))),
}


# Comparison


def is_same(text, other):
    if text.endswith('#'):
        return sorted(text.split('#')) == sorted(other.split('#'))
    try:
        return abs(float(text) - float(other)) <= 1e-4 * max(1, abs(float(text)))
    except ValueError:
        return text == other


def key(element):
    """What tells an element from others of its name."""
    return element.tag, *(element.get(name) for name in ('Ident', 'Name', 'Type', 'Time', 'Pos', 'Id'))


def compare(expected, found, place=''):
    """Everything that is expected is there; there may be more."""
    for name, text in expected.attrib.items():
        if not is_same(text, found.get(name, '')):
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
        return [n for part in item for n in flat(part)] if isinstance(item, (tuple, list)) else [item]

    for ident, sets in expected.items():
        others = found.get(ident, [])
        if [s[0] for s in sets] != [s[0] for s in others]:
            yield 'geometry %s has the sets %s instead of %s' % (
                ident, [s[0] for s in others], [s[0] for s in sets])
            continue
        for (kind, primitives), (_, others) in zip(sets, others):
            a, b = flat(primitives), flat(others)
            if len(a) != len(b) or any(abs(x - y) > .01 for x, y in zip(a, b)):
                yield 'geometry %s: kind %d draws %s instead of %s' % (ident, kind, b, a)


def write(folder):
    for name, case in CASES.items():
        with open('%s/%s.vrkXml' % (folder, name), 'wb') as file:
            file.write(case.form(case.text))
        for extension, text in case.beside.items():
            with open('%s/%s.%s' % (folder, name, extension), 'w', encoding='utf-8') as file:
                file.write(text)
        g.write('%s/%s.vrkGeom' % (folder, name), case.geodes, **case.geometry)


def check(folder):
    for name, case in CASES.items():
        expected = xml.fromstring(case.expected.encode())
        used = {actor.get('IdentGeom') for actor in expected.iter()}
        geometry = {ident: sets for ident, sets in g.read('%s/%s.vrkGeom' % (folder, name)).items()
                    if ident in used}
        for copy in ('.values', '.1.vrkXml.values', '.2.vrk.values', '.2.vrk'):
            path = '%s/%s%s' % (folder, name, copy)
            if copy.endswith('.values'):
                differences = compare_values(expected, case.seen, xml.parse(path).getroot())
            else:
                with zipfile.ZipFile(path) as package:
                    found = xml.fromstring(package.read('product.vrkXml'))
                    found.attrib.update(expected.attrib)
                    differences = [*compare(expected, found), *compare_geometry(
                        geometry, g.read(package.open('product.vrkGeom')))]
            for difference in differences:
                print('%s%s: %s' % (name, copy, difference))


# One document with a picture, a sub-assembly and geometry of its own beside it.

PICTURE = 'Maß 100%.png'
PIXEL = base64.b64decode('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6'
                         'kgAAAABJRU5ErkJggg==')
PAINTED = thing('CLitActorMesh', 'a', values(Texture_Activation=1) +
                value('Texture.Map.Path', 'C:\\Pictures\\' + PICTURE), IdentGeom='plate')
APART = {
    'Main.vrkXml': PAINTED + thing('CLitActorMesh', 'b', IdentGeom=r'Ref:Ext:Parts #2\Far.vrkGeom#cover') +
                   thing('CLitAssyGroup', 'g', IsInstanceOf=r'Parts #2\Sub Ü.vrkXml'),
    'Main.vrkGeom': PARTS,
    PICTURE: PIXEL,
    'Parts #2/Sub Ü.vrkXml': PLATE,
    'Parts #2/Sub Ü.vrkGeom': PARTS,
    'Parts #2/Far.vrkGeom': PARTS,
}
TOGETHER = {
    'product.vrkXml': PAINTED + COVER + thing('CLitAssyGroup', 'g', after=PLATE),
    'product.vrkGeom': PARTS,
    PICTURE: PIXEL,
}
FOLDERS = {
    'Entwürfe 2024': {},
    '图纸 чертёж': {},
    'a #1 100% & more;x=y': {},
    "it's [x] {y} ~`^": {},
    'other case': {'Main.vrkXml': 'MAIN.VRKXML', 'Main.vrkGeom': 'main.vrkgeom',
                   'Parts #2/Sub Ü.vrkXml': 'Parts #2/SUB ü.vrkxml',
                   'Parts #2/Far.vrkGeom': 'Parts #2/far.VRKGEOM', PICTURE: 'MAß 100%.PNG'},
}
TOOLS = {
    'zip': 'zip -q %s *',
    'zip streamed': 'zip -q - * | cat >%s',
    'zip bzip2': 'zip -q -Z bzip2 %s *',
    'zip secret': 'zip -q -P secret %s *',
    '7z': '7z a -tzip %s * >/dev/null',
    '7z secret': '7z a -tzip -psecret -mem=AES256 %s * >/dev/null',
    'python': 'python3 -m zipfile -c %s *',
}


def scatter(folder):
    def put(place, files, names):
        for name, content in files.items():
            path = os.path.join(folder, place, names.get(name, name))
            os.makedirs(os.path.dirname(path), exist_ok=True)
            if content is PARTS:
                g.write(path, content)
                continue
            with open(path, 'wb') as file:
                file.write(content if content is PIXEL else Case(content).text.encode())

    for place, names in FOLDERS.items():
        put(place, APART, names)
    put('unpacked', TOGETHER, {})
    for name, command in TOOLS.items():
        subprocess.run(command % ("'../%s.vrk'" % name), shell=True, check=True,
                       cwd=folder + '/unpacked')


if __name__ == '__main__':
    {'write': write, 'check': check, 'scatter': scatter}[sys.argv[1]](sys.argv[2])
