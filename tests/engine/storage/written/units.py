"""Documents inside others, and what the one around them does with their parts."""

from elements import *
from objects import MOVES
from views import AS_NOW, FRONT, camera, sees, view

TURNED = ((100, 0, 0), (0, 1, 0), (-1, 0, 0))
MIRRORED = ((0, 0, 0), (1, 0, 0), (0, 1, 0), (0, 0, -1))


def unit(text, place='', ident='g', tracks=''):
    """The group that stands for the document beside, and how a package has it."""
    group = thing('CLitAssyGroup', ident, place, tracks, IsInstanceOf='*.xml')
    return group, thing('CLitAssyGroup', ident, place, tracks, after=text)


def case(inner, place='', around='', **more):
    """A document whose only unit has these objects."""
    group, whole = unit(inner, place)
    more.setdefault('becomes', []).append((group, whole))
    return Case(group + around, beside={'xml': Case(inner).text}, **more)


PARTS_INSIDE = PLATE + COVER
COLORED = color('Actor.Color', 1, 2, 250)

CASES = {
    'unit with a view of its parts': case(PARTS_INSIDE, more=view(
        '<Living>g.a#</Living><Ghostly>g.b#</Ghostly>' + AS_NOW),
        seen={'view v': sees(camera(FRONT), 'g.a#', 'g.b#')}),
    'unit with a view of properties': case(PARTS_INSIDE, more=view(
        '<Living>g.a#g.b#</Living><Configuration><CLitModifiable Ident="g.a">%s</CLitModifiable>'
        '</Configuration>' % COLORED)),
    'unit with selected parts': case(PARTS_INSIDE, more=server(
        'CLitList', '<CLitSelection Name="Both" Ident="s">g.a#g.b#</CLitSelection>')),
    'unit with a hot spot': case(PARTS_INSIDE, registry='<CLitSelectionHotSpot Name="Round" Ident="h">'
        '<Actors>g.a#</Actors><Neutral/></CLitSelectionHotSpot>'),
    'unit with a plane around it': case(PARTS_INSIDE, around=thing(
        'CLitCuttingPlane', 'x', NAMED, after='<ListActors>g.a#</ListActors>')),
    'unit with a label on its part': case(PARTS_INSIDE, around=thing(
        'CLitText', 'x', TEXT + anchor(0, HERE, 'g.a'), track(
            t0=anchor(0, HERE, 'g.a'), t12=anchor(0, THERE, 'g.b')), anchors(0))),
    'unit with a distance to its part': case(PARTS_INSIDE, around=thing('CLitActorMesh', 'b', IdentGeom='cap') + thing(
        'CLitQuotationBetweenPoints', 'x', STYLE + anchor(0, HERE, 'g.a') + anchor(1, THERE, 'b'),
        more=anchors(0, 1)), geodes=[*PARTS, g.geode('cap', [FLAT, plain()])]),
    'unit with a path of its part': case(PLATE + thing(
        'CLitActorMesh', 'b', NAMED, MOVES, IdentGeom='cover'), around=thing(
            'CLitActorCurvePolylinePathAssociative', 'x', STYLE + anchor(0, HERE, 'g.b'),
            more=anchors(0))),
    'unit that is turned and mirrored': case(
        thing('CLitAssyGroup', 'h', location(*MIRRORED), after=PARTS_INSIDE), location(*TURNED)),
}
