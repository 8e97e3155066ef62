"""A document with a picture, a sub-assembly and geometry beside it, as people and tools do it."""

import os
import subprocess

from elements import *

PICTURE = 'Maß 100%.png'
PIXEL = base64.b64decode('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAC'
                         'hwGA60e6kgAAAABJRU5ErkJggg==')
PAINTED = thing('CLitActorMesh', 'a', values(Texture_Activation=1) +
                value('Texture.Map.Path', 'C:\\Pictures\\' + PICTURE), IdentGeom='plate')
APART = {
    'Main.vrkXml': (
        PAINTED + thing('CLitActorMesh', 'b', IdentGeom=r'Ref:Ext:Parts #2\Far.vrkGeom#cover') +
        thing('CLitActorMesh', 'c', IdentGeom=r'Ref:Ext:Parts #2\Far.vrkGeom') +
        thing('CLitAssyGroup', 'g', IsInstanceOf=r'Parts #2\Sub Ü.vrkXml')),
    'Main.vrkGeom': PARTS,
    PICTURE: PIXEL,
    'Parts #2/Sub Ü.vrkXml': PLATE,
    'Parts #2/Sub Ü.vrkGeom': PARTS,
    'Parts #2/Far.vrkGeom': PARTS,
}
TOGETHER = {
    'product.vrkXml': PAINTED + COVER + thing('CLitActorMesh', 'c', IdentGeom='cover') + thing('CLitAssyGroup', 'g', after=PLATE),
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
    'zip stored': 'zip -q -0 %s *',
    'with other things': r"""mkdir ../Notes; touch ../Notes/a.txt '../Notes\b.txt'
        zip -q -r %s * ../Notes '../Notes\b.txt'""",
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
