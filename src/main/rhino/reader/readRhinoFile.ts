import { readFileSync } from 'node:fs';
import loadLibrary, {
  type File3dm,
  type GeometryBase,
  type ObjectAttributes,
  type RhinoModule,
} from 'rhino3dm';
import type { RhinoCatalog, RhinoObject, RhinoPackage } from '../../../shared/cad/rhino/document';
import {
  MAX_DRAWN_DISTANCE_M,
  type RhinoModelNode,
  rhinoDisplayColors,
  rhinoFrameAround,
  writeRhinoGlb,
} from '../../../shared/cad/rhino/glb';
import { replaceFile } from '../../files/replaceFile';

import { choiceNames, colorOf, itemsOf, readCatalog } from './catalog';
import { drawnBuffers, ShapeReader } from './shapes';
import { type Bounds, mainBounds } from './transforms';

export interface RhinoFileResult {
  readonly package: RhinoPackage;
  /** Number of objects with faces that could be drawn. `unmeshed` counts those that couldn't. */
  readonly meshed: number;
  readonly unmeshed: number;
  /** Number of objects with neither faces nor lines, such as texts. */
  readonly undrawn: number;
  /** Number of objects in the 3D model. */
  readonly nodes: number;
}

const PROGRESS_EVERY = 500;
/** Size of a point's marker, as a fraction of the model's diagonal. */
const POINT_SIZE = 0.005;

/** Reads a file without Rhino. Also writes its 3D model to `glbPath`, unless that is null. */
export async function readRhinoFile(
  path: string,
  glbPath: string | null,
  progress: (message: string) => void,
): Promise<RhinoFileResult> {
  // The library's own output would end up in the app's log.
  const rhino = await loadLibrary({ print: () => {}, printErr: () => {} });
  // Synchronous reading is faster for large files, and nothing else runs in this process.
  const file = rhino.File3dm.fromByteArray(readFileSync(path)) as File3dm | null;
  if (!file) throw new Error('not a readable Rhino file');
  const catalog = readCatalog(rhino, file, path);
  progress(`Units: ${catalog.units}`);

  const shapes = new ShapeReader(rhino, file);
  const placed: { readonly geometry: GeometryBase; readonly attributes: ObjectAttributes }[] = [];
  for (const object of itemsOf(file.objects())) {
    const geometry = object.geometry() as GeometryBase | null;
    if (!geometry) continue;
    const attributes = object.attributes();
    if (attributes.isInstanceDefinitionObject) shapes.addMember(attributes.id, geometry);
    else placed.push({ geometry, attributes });
  }
  const boxes = placed.map(({ geometry }) => shapes.boundsOf(geometry));
  const main = mainBounds(boxes);
  const frame = rhinoFrameAround(main, catalog.unit_scale_m, MAX_DRAWN_DISTANCE_M);
  const pointSize = Math.max(POINT_SIZE * diagonalOf(main), 10 * catalog.tolerance);

  const recordOf = objectRecords(rhino, catalog);
  const objects: RhinoObject[] = [];
  const nodes: RhinoModelNode[] = [];
  let meshed = 0;
  let unmeshed = 0;
  let undrawn = 0;
  for (const [place, { geometry, attributes }] of placed.entries()) {
    const object = recordOf(attributes, shapes.typeOf(geometry), boxes[place] ?? null);
    objects.push(object);
    if (glbPath !== null) {
      const { pieces, hasFaces } = shapes.shapesOf(geometry, pointSize);
      const { mesh, lines } = drawnBuffers(pieces, frame);
      if (hasFaces && mesh) meshed += 1;
      else if (hasFaces) unmeshed += 1;
      else if (!lines) undrawn += 1;
      const colors = rhinoDisplayColors(object.color);
      const { id, name, layer_path, layer, type, hidden } = object;
      if (mesh || lines) {
        nodes.push({
          id,
          extras: { id, name, layer: layer_path ?? '', layer_id: layer ?? '', type, hidden },
          meshes: mesh ? [{ ...mesh, color: colors.faces }] : [],
          lines: lines ? [{ positions: lines, color: hasFaces ? colors.edges : colors.lines }] : [],
        });
      }
    }
    if (place % PROGRESS_EVERY === 0) {
      const done = place.toLocaleString();
      const total = placed.length.toLocaleString();
      progress(`Reading the Rhino file… ${done} / ${total} objects`);
    }
  }
  if (glbPath !== null) {
    progress('Writing the model…');
    const { units, unit_scale_m } = catalog;
    await replaceFile(glbPath, writeRhinoGlb(nodes, { units, unit_scale_m, origin: frame.origin }));
  }
  return {
    package: { tier: 'file', revision: null, catalog, objects },
    meshed,
    unmeshed,
    undrawn,
    nodes: nodes.length,
  };
}

function diagonalOf(bounds: Bounds | null): number {
  if (!bounds) return 1;
  const [min, max] = bounds;
  return Math.hypot(max[0] - min[0], max[1] - min[1], max[2] - min[2]);
}

function objectRecords(rhino: RhinoModule, { layers }: RhinoCatalog) {
  const sourceName = choiceNames(rhino.ObjectColorSource);
  return (attributes: ObjectAttributes, type: string, bounds: Bounds | null): RhinoObject => {
    const layer = layers[attributes.layerIndex];
    const color_source = sourceName(attributes.colorSource) ?? 'ColorFromLayer';
    const isFromLayer = color_source === 'ColorFromLayer' || color_source === 'ColorFromParent';
    return {
      id: attributes.id,
      type,
      description: type,
      name: attributes.name ?? '',
      layer: layer?.id ?? null,
      layer_path: layer?.path ?? null,
      color: isFromLayer && layer ? layer.color : colorOf(attributes.objectColor),
      color_source,
      material_index: attributes.materialIndex,
      material_source: 'MaterialFromLayer',
      hidden: !attributes.visible,
      // Only a running Rhino provides these values.
      locked: false,
      groups: [],
      geometry_crc: 0,
      attributes_crc: 0,
      block: null,
      bounds,
      user_text: userTextOf(attributes),
    };
  };
}

function userTextOf(attributes: ObjectAttributes): Readonly<Record<string, string>> {
  if (attributes.userStringCount === 0) return {};
  try {
    // Contrary to the library's types, the method returns pairs.
    const pairs = attributes.getUserStrings() as unknown as readonly (readonly [string, string])[];
    return Object.fromEntries(pairs.map(([key, value]) => [key, String(value)]));
  } catch {
    return {};
  }
}
