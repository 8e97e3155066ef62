"""Documents inside others, and what the one around them does with their parts."""

from elements import *
from objects import AT_15, DEFINITIONS, MOVES, OWN
from views import AS_NOW, FRONT, camera, sees, view

TURNED = ((100, 0, 0), (0, 1, 0), (-1, 0, 0))
MIRRORED = ((0, 0, 0), (1, 0, 0), (0, 1, 0), (0, 0, -1))


def case(inner, place='', around='', tracks='', inside=None, becomes=(), **more):
    """A document whose only unit is another one, with these objects."""
    attributes = {name: more.pop(name) for name in ('NeutralVisibility',) if name in more}
    group = thing('CLitAssyGroup', 'g', place, tracks, IsInstanceOf='*.xml', **attributes)
    # A package has everything in one.
    whole = thing('CLitAssyGroup', 'g', place, tracks, after=inner, **attributes)
    return Case(group + around, beside={'xml': Case(inner, **(inside or {})).text},
                becomes=[(group, whole), *becomes], **more)


PARTS_INSIDE = PLATE + COVER
COLORED = color('Actor.Color', 1, 2, 250)
HOT_SPOT = ('<CLitSelectionHotSpot Name="Round" Ident="h"><Actors>%s</Actors><Neutral/>'
            '</CLitSelectionHotSpot>')
SELECTION = server('CLitList', '<CLitSelection Name="Both" Ident="s">%s</CLitSelection>')
END, END_OF_TREE = '</DocumentVRK>', '</CLitAssyRoot>'

CASES = {
    'unit with a view of its parts': case(PARTS_INSIDE, more=view(
        '<Living>g.a#</Living><Ghostly>g.b#</Ghostly>' + AS_NOW),
        seen={'view v': sees(camera(FRONT), 'g.a#', 'g.b#')}),
    'unit with a view of properties': case(PARTS_INSIDE, more=view(
        '<Living>g.a#g.b#</Living><Configuration><CLitModifiable Ident="g.a">%s</CLitModifiable>'
        '</Configuration>' % COLORED)),
    'unit with selected parts': case(PARTS_INSIDE, more=SELECTION % 'g.a#g.b#'),
    'unit with a hot spot': case(PARTS_INSIDE, registry=HOT_SPOT % 'g.a#'),
    'unit with a plane around it': case(PARTS_INSIDE, around=thing(
        'CLitCuttingPlane', 'x', NAMED, after='<ListActors>g.a#</ListActors>')),
    'unit with a label on its part': case(PARTS_INSIDE, around=thing(
        'CLitText', 'x', TEXT + anchor(0, HERE, 'g.a'), track(
            t0=anchor(0, HERE, 'g.a'), t12=anchor(0, THERE, 'g.b')), anchors(0))),
    'unit with a distance to its part': case(
        PARTS_INSIDE, around=thing('CLitActorMesh', 'b', IdentGeom='cap') + thing(
            'CLitQuotationBetweenPoints', 'x', STYLE + anchor(0, HERE, 'g.a') +
            anchor(1, THERE, 'b'), more=anchors(0, 1)), geodes=[*PARTS, g.geode('cap', [FLAT, plain()])]),
    'unit with a path of its part': case(PLATE + thing(
        'CLitActorMesh', 'b', NAMED, MOVES, IdentGeom='cover'), around=thing(
            'CLitActorCurvePolylinePathAssociative', 'x', STYLE + anchor(0, HERE, 'g.b'),
            more=anchors(0))),
    'unit that is turned and mirrored': case(
        thing('CLitAssyGroup', 'h', location(*MIRRORED), after=PARTS_INSIDE), location(*TURNED)),
    'unit with a moving part': case(
        PLATE + thing('CLitActorMesh', 'b', NAMED, MOVES, IdentGeom='cover'),
        seen=AT_15['location']),
    'unit that moves, with a moving part': case(
        PLATE + thing('CLitActorMesh', 'b', NAMED, MOVES, IdentGeom='cover'), tracks=MOVES),
    'unit with a view of its own': case(PARTS_INSIDE, inside=dict(more=view(
        '<Living>a#</Living><Ghostly>b#</Ghostly>' + AS_NOW)), seen={
            'view v': sees(camera(FRONT), 'g.a#', 'g.b#')}),
    'unit with a hot spot of its own': case(
        PARTS_INSIDE, inside=dict(registry=HOT_SPOT % 'a#'),
        becomes=[(END_OF_TREE, END_OF_TREE + HOT_SPOT % 'g.a#')]),
    'unit with selections of its own': case(
        PARTS_INSIDE, inside=dict(more=SELECTION % 'a#b#'),
        becomes=[(END, SELECTION % 'g.a#g.b#' + END)]),
    'unit with a plane of its own': case(
        PARTS_INSIDE + thing('CLitCuttingPlane', 'x', NAMED, after='<ListActors>a#</ListActors>'),
        becomes=[('<ListActors>a#', '<ListActors>g.a#')]),
    'unit with notes of its own': case(
        PARTS_INSIDE + thing('CLitText', 'x', TEXT + anchor(0, HERE, 'a'), more=anchors(0)) +
        thing('CLitQuotationBetweenPoints', 'y', STYLE + anchor(0, HERE, 'a') +
              anchor(1, THERE, 'b'), more=anchors(0, 1)),
        becomes=[('AttachId="', 'AttachId="g.')]),
    'unit that is a ghost': case(PARTS_INSIDE, NeutralVisibility=2, seen={
        'opening view': sees('', '', 'g.a#g.b#')}),
    'unit of an older version': case(
        PLATE + thing('CLitActorCurvePolyline', 'x', NAMED + value('ActorCurve.Line.Width', 2) +
                      anchor(0, HERE) + anchor(1, THERE), more=anchors(0, 1)),
        inside=dict(version='3.000000'), becomes=[
            (value('ActorCurve.Line.Width', 2), WIDTH % ('ActorCurve.Line.Width', .7425))]),
    'unit of a newer version': case(
        PLATE + thing('CLitActorCurvePolyline', 'x', NAMED + WIDTH % ('ActorCurve.Line.Width', 2) +
                      anchor(0, HERE) + anchor(1, THERE), more=anchors(0, 1)),
        around=thing('CLitActorCurvePolyline', 'x', NAMED + value('ActorCurve.Line.Width', 2) +
                      anchor(0, HERE) + anchor(1, THERE), more=anchors(0, 1)),
        version='3.000000', becomes=[
            (value('ActorCurve.Line.Width', 2), WIDTH % ('ActorCurve.Line.Width', .7425))]),
    'unit with user properties': case(
        thing('CLitActorMesh', 'a', OWN, IdentGeom='plate'), inside=dict(more=DEFINITIONS),
        becomes=[(END, DEFINITIONS + END)]),
    'unit with a changing label': case(PLATE + thing(
        'CLitText', 'x', TEXT + anchor(0, HERE, 'a'), track(
            t0=LINES, t5=value('Text.String', 'Two')) + track(
                t0=anchor(0, HERE, 'a'), t12=anchor(0, THERE, 'a')), anchors(0)),
        becomes=[('AttachId="', 'AttachId="g.')]),
    'unit with pictures in 2D': case(PLATE + thing('CLit2dWidgetText', 'x', NAMED + values(
        Text_String='Title', Widget_Left=35, Widget_Top=2, Widget_Width=30)) + thing(
            'CLitPanel', 'y', NAMED + location(HERE) + values(Panel_Height=16, Panel_Width=24))),
    'unit twice': Case(
        thing('CLitAssyGroup', 'g', IsInstanceOf='*.xml') +
        thing('CLitAssyGroup', 'h', location((0, 0, 200)), IsInstanceOf='*.xml'),
        beside={'xml': Case(PARTS_INSIDE).text}, more=view(
            '<Living>g.a#</Living><Ghostly>h.b#</Ghostly>' + AS_NOW),
        becomes=[(' IsInstanceOf="*.xml"', ''),
                 ('</CLitAssyGroup>', PARTS_INSIDE + '</CLitAssyGroup>')],
        seen={'view v': sees(camera(FRONT), 'g.a#', 'h.b#')}),
    'unit with a link': case(PARTS_INSIDE, values(
        KinematicLink_Type=1, KinematicLink_Axis=2, KinematicLink_BoundariesActivation=1,
        KinematicLink_DOF5MinValue=-1, KinematicLink_DOF5MaxValue='1.5')),
}
