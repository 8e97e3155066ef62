#!/usr/bin/env python3
"""Small documents as other programs write them.

documents.py write FOLDER      writes a document for each case
documents.py check FOLDER      compares what the player made of them
documents.py scatter FOLDER    writes one into folders and packages as people and tools make them
"""

import sys
import xml.etree.ElementTree as xml
import zipfile

import files
import geometry as g
import objects
import units
import views
from comparison import compare, compare_geometry, compare_values
from places import scatter

CASES = {**objects.CASES, **views.CASES, **files.CASES, **units.CASES}


def write(folder):
    for name, case in CASES.items():
        with open('%s/%s.vrkXml' % (folder, name), 'wb') as file:
            file.write(case.form(case.text.replace('*.', name + '.')))
        for extension, text in case.beside.items():
            with open('%s/%s.%s' % (folder, name, extension), 'w', encoding='utf-8') as file:
                file.write(text.replace('*.', name + '.'))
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


if __name__ == '__main__':
    {'write': write, 'check': check, 'scatter': scatter}[sys.argv[1]](sys.argv[2])
