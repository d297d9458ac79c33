import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { PlanRing } from '../../../../shared/cad/plan';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, number, numberOr, numbersOf, recordsOf } from '../../../../shared/read';
import type { Details, ElementParts } from './construction';

type Point3 = readonly [x: number, y: number, z: number];

const MIN_NORMAL_LENGTH = 1e-9;
/**
 * Minimum vertical part of a face's normal, which has length 1. Steeper faces count as sides and are not
 * drawn.
 */
const LOOKS_UP = 0.5;

export function readMorph(details: Details): ElementParts {
  const fill = details.useCoverFillType === true ? guidOf(details.coverFillType) : null;
  return {
    morph: {
      top: morphTop(details),
      fill: fill
        ? {
            fill,
            foreground: numberOr(details.coverFillPen, 1),
            background: numberOr(details.coverFillBGPen, -1),
          }
        : undefined,
      cutPen: number(details.cutLinePen),
      uncutPen: number(details.uncutLinePen),
      overheadPen: number(details.overheadLinePen),
    },
  };
}

function morphTop(details: Details): readonly PlanRing[] {
  const body = fieldsOf(details.body);
  const place = placement(details);
  const vertices = recordsOf(body.vertices).map((vertex) => place(point3(vertex, [0, 0, 0])));
  const faces = recordsOf(body.polygons).map(({ vertexIds }) => numbersOf(vertexIds));
  if (vertices.length < 3 || faces.length === 0) return [];

  const counted = faces.flat();
  const countsFromZero = counted.some((id) => id === 0 || id > vertices.length);
  return faces.flatMap((ids) => {
    if (ids.length < 3) return [];
    const corners = ids.flatMap((id) => {
      const vertex = vertices[countsFromZero ? id : id - 1];
      return vertex ? [vertex] : [];
    });
    return corners.length >= 3 && looksUp(corners)
      ? [corners.map(([x, y]) => ({ x: roundTo(x, 4), y: roundTo(y, 4) }))]
      : [];
  });
}

function placement({ origin, xAxis, yAxis, zAxis }: Details): (point: Point3) => Point3 {
  const [ox, oy, oz] = point3(origin, [0, 0, 0]);
  const [ax, ay, az] = point3(xAxis, [1, 0, 0]);
  const [bx, by, bz] = point3(yAxis, [0, 1, 0]);
  const [cx, cy, cz] = point3(zAxis, [0, 0, 1]);
  return ([x, y, z]) => [
    ox + x * ax + y * bx + z * cx,
    oy + x * ay + y * by + z * cy,
    oz + x * az + y * bz + z * cz,
  ];
}

function point3(value: unknown, missing: Point3): Point3 {
  if (!isRecord(value)) return missing;
  return [numberOr(value.x, 0), numberOr(value.y, 0), numberOr(value.z, 0)];
}

/**
 * Whether a face is visible from above. Newell's method also works if the corners are not exactly in one
 * plane.
 */
function looksUp(corners: readonly Point3[]): boolean {
  let nx = 0;
  let ny = 0;
  let nz = 0;
  let previous = corners.at(-1) ?? [0, 0, 0];
  for (const corner of corners) {
    const [x0, y0, z0] = previous;
    const [x1, y1, z1] = corner;
    nx += (y0 - y1) * (z0 + z1);
    ny += (z0 - z1) * (x0 + x1);
    nz += (x0 - x1) * (y0 + y1);
    previous = corner;
  }
  const length = Math.hypot(nx, ny, nz);
  return length >= MIN_NORMAL_LENGTH && nz / length >= LOOKS_UP;
}
