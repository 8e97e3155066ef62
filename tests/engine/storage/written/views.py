"""Every form of views and cameras, also of earlier versions."""

from elements import *

FRONT = ((50, -800, 10), (1, 0, 0), (0, 0, 1))
TOP = ((50, 50, 900), (1, 0, 0), (0, 1, 0))
OLDER = 'Navigator.Camera.Location'


def camera(at, name='Actor.Location'):
    """Where a camera stands, and what it turns around."""
    return location(*at, name=name, pivot=((50, 25, 10), *at[1:]))


def stand(at):
    return anchor(1, at[0], x=at[1], y=at[2])


def eye(at):
    return stand(at) + anchor(2, (50, 25, 10), x=at[1], y=at[2])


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
    'in the older navigator': '<Navigator>%s</Navigator>' % camera(FRONT, OLDER),
    'in the camera': of_camera(eye(FRONT)),
    'in the camera beside other settings': '<Navigator>%s</Navigator>' % values(
        Navigator_Fly_Speed='0.01') + of_camera(eye(FRONT)),
    'in the older camera': of_camera(camera(FRONT)),
    'in the oldest camera': of_camera(camera(FRONT, OLDER)),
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
    'that lists hidden parts': (
        '<Ghostly>g.b#</Ghostly><Invisible>a#</Invisible>', 1, 'g.c#', 'g.b#'),
    'that lists living groups': ('<Living>g#</Living>', 2, 'g.b#g.c#', ''),
    'that lists hidden groups': ('<Invisible>g#</Invisible>', 3, 'a#', ''),
}


def navigator(values='', tracks=''):
    return thing('CLitNavigator', '', values, tracks)


def viewport(content='', values='', tracks=''):
    return thing('CLitViewport', 'p', values, tracks, after=content)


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

CASES = {
    **{'opening view of a ' + name: Case(PLATE + COVER, text, becomes=[(text, OPENING['camera'])],
                                         seen={'opening view': sees(camera(FRONT) + PERSPECTIVE)})
       for name, text in OPENING.items()},
    'moving camera': Case(PLATE + COVER, thing(
        'CLitCameraActor', 'CameraActorId', eye(TOP) + PERSPECTIVE,
        track(t0=stand(TOP), t10=stand(FRONT), t30=stand(FRONT)))),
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
    'view of notes from a model': Case(GROUPED, more=view(
        AS_NOW + '<Living>a#</Living><Neutral>%s</Neutral>' %
        values(CADView_AppliedToPMIOnly=1), 3, 'CLitCADView')),
    'view with texts of the BOM': Case(PLATE, more=view(
        '<Living>a#</Living><BOMInfo>%s</BOMInfo>' % BOM_TEXTS)),
    'view of the whole scene': Case(GROUPED, more=view(
        AS_NOW + '<Living>a#g.b#g.c#</Living>', AppliedZoomFitAll=1, AppliedToDigger=0,
        AppliedToVisibility=0, AppliedToProperties=2, AppliedLocationProp=1, AppliedToOpacityProp=1,
        AppliedToMaterialProp=1, AppliedToLinkProp=1, AppliedToSelectedProperties=1)),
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
                            becomes=[(OLDER, 'Actor.Location')] if OLDER in text else [],
                            seen={'view v': sees(camera(FRONT))}) for name, text in VIEWS.items()},
}
