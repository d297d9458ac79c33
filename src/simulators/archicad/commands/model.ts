import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import { type IfcProduct, ifcFile, ifcGuid } from '../../geometry/ifc';
import { cross, distance, minus } from '../../geometry/points';
import { type Corner, meshOf } from '../../geometry/solids';
import { openingRing } from '../../geometry/walls';
import { libraryFolder } from '../../house/surfacePictures';
import { REFUSED, Refusal } from '../Archicad';
import { attributeGuid } from '../attributes';
import { type Element, FLOOR_PLAN, type Project } from '../Project';
import { bodyOf, placeOf } from '../shape/shapes';
import { solidsOf } from '../shape/solids';
import { guidFor, numberOf, pointOf, recordOf, textOf } from '../values';
import { type Commands, done, each, elementOf, requiredText } from './command';

const ifcTypes: Readonly<Record<string, string>> = {
  Wall: 'IFCWALL',
  Door: 'IFCDOOR',
  Window: 'IFCWINDOW',
  Slab: 'IFCSLAB',
  Roof: 'IFCSLAB',
  Column: 'IFCCOLUMN',
  Beam: 'IFCBEAM',
  Stair: 'IFCSTAIR',
  Railing: 'IFCRAILING',
  CurtainWall: 'IFCCURTAINWALL',
  Morph: 'IFCBUILDINGELEMENTPROXY',
  Shell: 'IFCBUILDINGELEMENTPROXY',
  Mesh: 'IFCBUILDINGELEMENTPROXY',
  Object: 'IFCFURNISHINGELEMENT',
  Lamp: 'IFCFURNISHINGELEMENT',
};

/**
 * Returns the openings of a wall for IFC. Each is slightly deeper than the wall, so that no thin layer
 * remains.
 */
function voidsOf(project: Project, wall: Element): NonNullable<IfcProduct['voids']> {
  return project.dependentsOf(wall.guid).flatMap((opening) => {
    const place = placeOf(project, opening);
    const body = place && bodyOf(project, opening);
    if (!body) return [];
    const { left, right } = place.wall;
    const outline = openingRing({
      ...place,
      wall: { ...place.wall, left: left + 0.05, right: right + 0.05 },
    });
    const guid = guidFor(`void ${opening.guid}`);
    return [{ guid, solid: { ...body, kind: 'prism', surface: '', outline }, filledBy: opening.guid }];
  });
}

/** Returns the whole model as an IFC file. */
function ifcOf(project: Project): string {
  const products = project.elementsIn(FLOOR_PLAN.guid).flatMap((element): readonly IfcProduct[] => {
    const { guid, type, id, floorIndex, details } = element;
    const ifcType = ifcTypes[type];
    const solids = ifcType ? solidsOf(project, element) : [];
    if (!ifcType || solids.length === 0) return [];
    const name = textOf(recordOf(details.libPart).name, id);
    return [
      {
        guid,
        type: ifcType,
        name,
        tag: id,
        story: floorIndex,
        solids,
        ...(type === 'Wall' && { voids: voidsOf(project, element) }),
      },
    ];
  });
  return ifcFile({
    name: project.name,
    guid: guidFor(`project ${project.name}`),
    stories: project.stories.map(({ ifcId, index, name, level }) => ({ guid: ifcId, index, name, level })),
    surfaces: (project.attributes.get('Surface') ?? []).map(({ name, fields }) => {
      const { red, green, blue } = recordOf(fields.surfaceColor);
      const transparency = numberOf(fields.transparency) / 100;
      return { name, red: numberOf(red), green: numberOf(green), blue: numberOf(blue), transparency };
    }),
    products,
  });
}

/**
 * Whether a face is on the outside of an outer wall. These faces have brick, which the IFC export lacks
 * because it supports only one surface for each body.
 */
function isOutside({ type, details }: Element, face: readonly Corner[]): boolean {
  const from = pointOf(details.begCoordinate);
  const to = pointOf(details.endCoordinate);
  if (type !== 'Wall' || details.referenceLineLocation !== 'Outside' || !from || !to) return false;
  const way = minus(to, from);
  return face.every((at) => Math.abs(cross(way, minus(at, from))) < 0.001 * distance(from, to));
}

/** Commands that return the 3D model. */
export const modelCommands: Commands = {
  GetIFCExportTranslators: () => ({
    translators: [{ name: 'Exact Geometry Export' }, { name: 'General Translator' }],
  }),
  IFCFileOperation: ({ project }, { method, ifcFilePath }) => {
    const path = requiredText(ifcFilePath, 'ifcFilePath');
    if (method !== 'save') throw new Refusal(REFUSED, 'Only the method “save” is supported');
    if (!isAbsolute(path)) throw new Refusal(REFUSED, 'The path must be absolute');
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, ifcOf(project));
    return done;
  },
  Get3DGeometryOfElements: (archicad, { elements }) => ({
    geometries3D: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      const bodies = solidsOf(archicad.project, element).map((solid) => {
        const { vertices, faces } = meshOf(solid);
        const polygons = faces.map((vertexIds) => {
          const corners = vertexIds.flatMap((id) => vertices[id] ?? []);
          const surface = isOutside(element, corners) ? 'Brick' : solid.surface;
          return { surfaceId: { attributeId: { guid: attributeGuid('Surface', surface) } }, vertexIds };
        });
        return { vertices, polygons };
      });
      return { bodies };
    }),
  }),
  GetIFCIdsOfElements: (archicad, { elements }) => ({
    ifcIdsOfElements: each(elements, (entry) => ({ ifcId: ifcGuid(elementOf(archicad, entry).guid) })),
  }),
  GetLibraries: () => ({
    libraries: [
      { name: 'House Library', path: libraryFolder(), type: 'LocalLibrary', available: true },
      { name: 'Old Library', path: '/Library/Old Library', type: 'LocalLibrary', available: false },
    ],
  }),
  GetArchicadLocation: ({ version }) => ({ archicadLocation: `/Applications/Archicad ${version}` }),
};
