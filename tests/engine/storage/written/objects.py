"""Every kind of geometry, object and animation."""

from elements import *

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


def placed(content):
    return {'CLitActorMesh at 15': '<At><Actor.Location>%s</Actor.Location></At>' % content}


AT_15 = {
    'location': placed('<Frame>%s</Frame>' % vector('Origin', 0, 22.5, 60)),
    'path that turns to a target': placed(frame('Frame', (100, 0, 0), (0, 0, -1))),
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


REGISTRY = {
    'BOM table': thing('CLitVectorImageBOM', 'CLitActorBOMId', values(
        Widget_Left=12, Widget_BOM_Percentage=30) + color('Widget.BOM.OddCellColor', 1, 2, 3)),
    'BOM texts': '<CLitBOMInfo><Neutral>%s</Neutral></CLitBOMInfo>' % BOM_TEXTS,
    'changing ground': thing('CLitActorGround', 'CLitActorGroundId', '', track(
        t0=color('Ground.Color', 50, 60, 70), t10=color('Ground.Color', 70, 60, 50))),
    'changing background': thing('CLitViewport', 'p', '', track(
        t0=color('Viewport.Bk.Color', 50, 60, 70), t10=color('Viewport.Bk.Color', 70, 60, 50))),
    'changing hot spot': '<CLitSelectionHotSpot Name="Round" Ident="h"><Actors>a#</Actors><Neutral/>'
                         '<Tracks>%s</Tracks></CLitSelectionHotSpot>' % track(
                             t0=color('HotSpot.Color', 9, 8, 7), t10=color('HotSpot.Color', 7, 8, 9)),
}

MANAGERS = {
    'CLitUnitManager': ''.join('<Unit.%s Type="%d" Range="%d" Precision="4" Separator="44" '
                               'ShowName="1" RangeLitToSI="%d"/>' % item for item in (
                                   ('Length', 0, 2, 2), ('Angle', 1, 1, 1), ('Area', 6, 3, 2),
                                   ('Volume', 7, 3, 2))),
    'CLitPaperOutputManager': values(Vectorize_Paper_Format='A3', Vectorize_Paper_Width=297,
                                     Vectorize_Paper_Height=420, Vectorize_Paper_Landscape=0,
                                     PaperOutput_PointSize=3),
    'CLitCalloutManager': values(CalloutMinSize=3, CalloutAutoSize=0),
    'CLitKDisplayDataManager': values(DisplayData_AssemblyTree_ColumnWidth=99),
    'CLitIOManager': values(IOCompressionBits=8, LaunchAction=1),
}


LEFT_OUT = {
    'triangles': g.geo_set(g.TRIANGLES, 2, [
        g.array(g.POSITIONS, 1, corners(0, 1, 2, 0, 2, 3))], computed=1),
    'strips': g.geo_set(g.TRIANGLE_STRIPS, 1, [
        g.array(g.POSITIONS, 1, corners(0, 1, 3, 2)), g.array(g.LENGTHS, 8, [4])], computed=1),
    'indexed triangles': g.geo_set(g.INDEXED_TRIANGLES, 2, [POSITIONS, INDICES], computed=1),
    'indexed strips': g.geo_set(g.INDEXED_STRIPS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 3, 2]), g.array(g.LENGTHS, 9, [4])],
        computed=1),
    'indexed polygons': g.geo_set(g.INDEXED_POLYGONS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 2, 3]), g.array(g.LENGTHS, 9, [4])],
        computed=1),
    'one index': g.geo_set(g.MONO_STRIPS, 1, [
        POSITIONS, g.array(g.VERTEX_INDICES, 9, [0, 1, 3, 2]), g.array(g.LENGTHS, 9, [4])],
        computed=1),
}
COARSE = g.geo_set(g.TRIANGLES, 1, [g.array(g.POSITIONS, 1, corners(0, 1, 2)),
                                    g.array(g.NORMALS, 1, UP)], g.OVERALL, level=1)
MOVED_UP = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 40, 1]
SHIFT = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, .5, 0, 0, 1]
PAINTED = g.material((1, 1, 1), textures=[
    ((2, *SHIFT, 0, 0, 0, 0x2100, 1), 'Maß.png'),
    ((1, *SHIFT, 1, 1, 0, 0x2101, 0), 'C:\\Maps\\shine.jpg')])
FILES = {
    'textures': dict(geodes=[g.geode('plate', [PAINTED, SETS['triangles']])]),
    'levels of detail': dict(geodes=[g.geode('plate', [FLAT, plain(), COARSE])]),
    'a signature': dict(agreement='Nur für Größe 5'),
    'several parts of the stream': dict(members=4),
    'a tree of its own': dict(nodes=[
        (g.GROUP, g.NONE, [1, 3], None), (g.TRANSFORM, g.NONE, [2], MOVED_UP),
        (g.GEODE, 0, [], None), (g.GEODE, 1, [], None)]),
}


def mesh(name):
    return thing('CLitActorMesh', name.replace(' ', ''), values(Actor_Name=name), IdentGeom=name)


CASES = {
    'sets': Case(''.join(mesh(name) for name in SETS),
                 geodes=[g.geode(name, [FLAT, content], (SQUARE[0], SQUARE[2]))
                         for name, content in SETS.items()]),
    'sets without normals': Case(
        ''.join(mesh(name) for name in LEFT_OUT),
        geodes=[g.geode(name, [FLAT, content]) for name, content in LEFT_OUT.items()]),
    **{'geometry with ' + name: Case(PLATE, **content) for name, content in FILES.items()},
    **{kind + where: Case(annotation(kind, neutral, ids, to))
       for kind, (neutral, ids) in ANNOTATIONS.items() for where, to in (('', 'a'), (' in space', ''))},
    **{kind: Case(thing(kind, 'x', NAMED + location(HERE, (0, 1, 0), (0, 0, 1)) + neutral))
       for kind, neutral in PLACES.items()},
    **{kind: Case(thing(kind, 'x', NAMED + neutral)) for kind, neutral in WIDGETS.items()},
    **{'track of ' + name: Case(tree, seen=AT_15.get(name)) for name, tree in TRACKS.items()},
    **{name: Case(PLATE + COVER, more=text) for name, text in LISTS.items()},
    **{name: Case(PLATE + COVER, text) for name, text in REGISTRY.items()},
    **{'settings of ' + kind: Case(PLATE, more=server(kind, text)) for kind, text in MANAGERS.items()},
    'path of a part': Case(moving(MOVES) + thing(
        'CLitActorCurvePolylinePathAssociative', 'x', STYLE + anchor(0, HERE, 'b'), more=anchors(0))),
    'image area': Case(PLATE + thing('CLit2dWidgetArea', 'x', values(
        ActorArea_Shape=1, Widget_Left=40, Widget_Top=30, Widget_Width=50, Widget_Height=50),
        after=value('WidgetAreaId', 2))),
    'target': Case(PLATE + thing('CLitTargetObject', 'CLitTargetObjectId', anchor(1001, HERE) +
                                 value('TargetDOF.AutoMode', 1), more=anchors(1001))),
    'changing light': Case(thing('CLitLight', 'x', values(Light_Type=2) + anchor(1000, HERE) +
                                 anchor(1001, THERE), track(t0=value('Light.OnOff', 1),
                                                            t10=value('Light.OnOff', 0)),
                                 more=anchors(1000, 1001))),
    'groups': Case(thing('CLitAssyGroup', 'outer', values(Actor_Name='Outer') + location(*UP_THERE),
                         after=PLATE + thing('CLitAssyGroup', 'inner', location(HERE), after=COVER,
                                             NodeType=2), NodeType=0, NeutralVisibility=0)),
    **{'link %d' % kind: Case(thing('CLitAssyGroup', 'g', values(
        KinematicLink_Type=kind, KinematicLink_Axis=axis, KinematicLink_BoundariesActivation=1,
        KinematicLink_DOF5MinValue=-1, KinematicLink_DOF5MaxValue='1.5'), after=PLATE))
       for kind, axis in ((1, 2), (3, 1))},
    'forms of values': Case(thing('CLitActorMesh', 'a', (
        '<Link Value="http://x/?a=1&amp;b=2" AutoLink="0" ResourcePack="0"/>' +
        vector('Actor.PathCenter', 1.5, -2, 3e6) +
        '<Actor.Location>%s</Actor.Location>' % frame('Frame', (1, 2, 3), (2, 0, 0), (0, 1, 0),
                                                      (0, 0, -1)) +
        values(Actor_Shininess=12, Actor_Emission='0.5', Texture_UV_Scale=40,
               Actor_BomId='4 &lt;b&gt;')), IdentGeom='plate')),
    'user properties from a file': Case(
        thing('CLitActorMesh', 'a', OWN, IdentGeom='plate'),
        more='<Server Type="PropertyDefinitions" FileName="*.defs"/>',
        becomes=[('<Server Type="PropertyDefinitions" FileName="*.defs"/>', DEFINITIONS)],
        beside={'defs': DEFINITIONS[DEFINITIONS.index('<Meta'):-len('</Server>')]}),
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
