"""What earlier versions and other editors write, and what lies beside documents."""

import re

from elements import *
from objects import LISTS, MOVES, SETS, UP_THERE
from views import AS_NOW, FRONT, camera, sees, view


def declare(text, encoding):
    return text.replace('UTF-8', encoding).encode(encoding)


def indent(text):
    """As editors lay it out: white space also around texts."""
    text = re.sub('(<[^/][^>]*>)([^<>]+)(</)', r'\1\n  \2\n\3', text)
    return text.replace('><', '>\n  <').encode()


FORMS = {
    'with a mark of the byte order': lambda text: text.encode('utf-8-sig'),
    'in UTF-16': lambda text: declare(text, 'UTF-16'),
    'in Latin-1': lambda text: declare(text, 'ISO-8859-1'),
    'in the code page of Windows': lambda text: declare(text, 'Windows-1252'),
    'indented': indent,
    'with comments': lambda text: text.replace('<Neutral>', '<!-- a --><Neutral><!-- b -->').encode(),
    'with decimal commas': lambda text: re.sub(r'="(-?\d+)\.(\d+)"', r'="\1,\2"', text).encode(),
    'with other quotes': lambda text: text.replace('"', "'").encode(),
    'with characters by number': lambda text: text.encode('ascii', 'xmlcharrefreplace'),
    'with a name space': lambda text: text.replace(' VersionT', ' xmlns="urn:x" VersionT').encode(),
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
    'width of a line': older('3.000000', 'CLitActorCurvePolyline',
                             value('ActorCurve.Line.Width', 2),
                             WIDTH % ('ActorCurve.Line.Width', .7425), (0, 1)),
    'width of a border': older('3.000000', 'CLitActorCurvePolyline',
                               value('ActorCurve.Border.Width', 2),
                               WIDTH % ('ActorCurve.Border.Width', 1.485), (0, 1)),
    'curve on paper': older('6.700000', 'CLitActorCurvePolyline', '<Actor.ToolTip Value="t"/>',
                            values(Actor_ToolTip='t', ActorCurve_PresetInPaper=0), (0, 1)),
    'head of an arrow': older('6.700000', 'CLitRLArrowLinear',
                              value('ActorArrow.Extremity.x', 3), '', (0, 1)),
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


def staged(tracks=''):
    return thing('CLitAssyGroup', 'g', after=thing('CLitActorMesh', 'b', NAMED, tracks,
                                                   IdentGeom='cover'))


STAGED, MOVED = staged(), staged(MOVES)


def later(text, by):
    return re.sub('Time="(\\d+)"', lambda time: 'Time="%d"' % (int(time[1]) + by), text)


LATER = later(MOVED, 5)
LONGER = MOVED.replace('</Track>', later(MOVES, 40)[len('<Track>'):])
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
        'vrkSce': scenario('<ScenarioChilds><Child Priority="0" Ident="s" IsInstanceOf="*.part" '
                           'TimeStart="5" NetGuid="g" Operator="merge"/>'
                           '</ScenarioChilds>'),
        'part': scenario(server('CLitServerModifiable', animation('CLitActorMesh', 'b', MOVES)))},
        seen={'CLitActorMesh at 15': '<At><Actor.Location>%s</Actor.Location></At>' % frame(
            'Frame', *UP_THERE)}),
    'scenario of several files': Case(STAGED, becomes=[(STAGED, LONGER)], beside={
        'vrkSce': scenario('<ScenarioChilds>'
                           '<Child Priority="7" Ident="t" IsInstanceOf="*.two" TimeStart="40" '
                           'NetGuid="" Operator="MERGE" ForceResolution="1"/>'
                           '<Child Priority="2" Ident="s" PathXml="*.one" NetGuid="g"/>'
                           '</ScenarioChilds>')} | {
        extension: scenario(server('CLitServerModifiable', animation('CLitActorMesh', ident, MOVES)))
        for extension, ident in (('one', 'b'), ('two', 'Old.g.b'))}),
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
}
