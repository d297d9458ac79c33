import type { RhinoPoint } from '../../shared/cad/rhino/document';
import {
  type RhinoModelFrame,
  type RhinoModelNode,
  rhinoDisplayColors,
  rhinoFrameAround,
  rhinoViewerPoint,
  writeRhinoGlb,
} from '../../shared/cad/rhino/glb';
import type { Document } from './Document';
import { colorOf, drawingIn, layerPath } from './records';
import { boundsOf, typeNames } from './shapes';
import type { State, Thing } from './state';

/** Half the length of the cross that marks a point, in millimetres. */
const CROSS = 50;

export function frameOf({ state }: Document): RhinoModelFrame {
  const all = [...state.objects.values()].map((thing) => boundsOf(thing.shape, drawingIn(state, thing)));
  const corner = (place: 0 | 1, choose: (a: number, b: number) => number): RhinoPoint => {
    const along = (axis: 0 | 1 | 2) =>
      all.reduce((found, box) => choose(found, box[place][axis]), all[0]?.[place][axis] ?? 0);
    return [along(0), along(1), along(2)];
  };
  return rhinoFrameAround([corner(0, Math.min), corner(1, Math.max)], state.units.scale);
}

/** Returns the objects in the form that the viewer draws. Objects with nothing to draw are included. */
export function nodesOf(
  state: State,
  things: readonly Thing[],
  frame: RhinoModelFrame,
): readonly RhinoModelNode[] {
  const placed = (points: readonly RhinoPoint[]) =>
    Float32Array.from(points.flatMap(([x, y, z]) => rhinoViewerPoint(frame, x, y, z)));
  return things.map((thing) => {
    const { id, shape, name, layer, hidden } = thing;
    const { triangles, lines } = drawingIn(state, thing);
    const colors = rhinoDisplayColors(colorOf(state, thing));
    const segments = [...lines, ...crossOf(thing)].flatMap((line) =>
      line.slice(1).flatMap((to, index) => [line[index] ?? to, to]),
    );
    const corners = triangles.flat();
    return {
      id,
      extras: {
        id,
        name,
        layer: layerPath(state, layer),
        layer_id: layer,
        type: typeNames[shape.kind][0],
        hidden,
      },
      meshes:
        corners.length > 0
          ? [
              {
                positions: placed(corners),
                normals: null,
                color: colors.faces,
                indices: Uint32Array.from(corners.keys()),
              },
            ]
          : [],
      lines:
        segments.length > 0
          ? [{ positions: placed(segments), color: corners.length > 0 ? colors.edges : colors.lines }]
          : [],
    };
  });
}

function crossOf({ shape }: Thing): readonly (readonly RhinoPoint[])[] {
  if (shape.kind !== 'point') return [];
  const x = shape.matrix[3] ?? 0;
  const y = shape.matrix[7] ?? 0;
  const z = shape.matrix[11] ?? 0;
  return [
    [
      [x - CROSS, y, z],
      [x + CROSS, y, z],
    ],
    [
      [x, y - CROSS, z],
      [x, y + CROSS, z],
    ],
    [
      [x, y, z - CROSS],
      [x, y, z + CROSS],
    ],
  ];
}

export const modelFile = (
  { units }: State,
  nodes: readonly RhinoModelNode[],
  { scale, origin }: RhinoModelFrame,
): Uint8Array => writeRhinoGlb(nodes, { units: units.name, unit_scale_m: scale, origin });
