import type { MepBlock, PlanConnector, PlanPoint } from '../../../../shared/cad/plan';
import { circlePolygon, orientedRectangle } from '../../../../shared/geometry/rings';
import { itemsOf, numberOr, recordsOf, textOr } from '../../../../shared/read';
import {
  boxCentre,
  boxSize,
  curvesOf,
  heightOf,
  loopsOf,
  pointOf,
  radiansOf,
  rounded,
  roundedPoint,
  sizeOf,
} from '../values';
import { type ElementParts, type ElementSource, planRepOf } from './source';

const DUCT_PEN = 6;
const PIPE_PEN = 7;
const CABLE_PEN = 8;
const FRAMING_PEN = 4;

const PENS: ReadonlyMap<string, number> = new Map([
  ['OST_DuctCurves', DUCT_PEN],
  ['OST_FlexDuctCurves', DUCT_PEN],
  ['OST_DuctInsulations', DUCT_PEN],
  ['OST_DuctFitting', DUCT_PEN],
  ['OST_DuctAccessory', DUCT_PEN],
  ['OST_DuctTerminal', DUCT_PEN],
  ['OST_PipeCurves', PIPE_PEN],
  ['OST_FlexPipeCurves', PIPE_PEN],
  ['OST_PipeInsulations', PIPE_PEN],
  ['OST_PipeFitting', PIPE_PEN],
  ['OST_PipeAccessory', PIPE_PEN],
  ['OST_Sprinklers', PIPE_PEN],
  ['OST_CableTray', CABLE_PEN],
  ['OST_Conduit', CABLE_PEN],
  ['OST_CableTrayFitting', CABLE_PEN],
  ['OST_ConduitFitting', CABLE_PEN],
  ['OST_StructuralFraming', FRAMING_PEN],
]);
const penOf = (builtin: string): number => PENS.get(builtin) ?? 1;

const RUNS: ReadonlySet<string> = new Set([
  'OST_DuctCurves',
  'OST_PipeCurves',
  'OST_FlexDuctCurves',
  'OST_FlexPipeCurves',
  'OST_CableTray',
  'OST_Conduit',
]);

function domainOf(builtin: string): string {
  if (/^OST_(Flex)?Duct/.test(builtin)) return 'hvac';
  if (/^OST_(Flex)?Pipe/.test(builtin)) return 'piping';
  return builtin === '' ? '' : 'electrical';
}

/** Reads beams, and services that run through a building: ducts, pipes, cable trays and conduits. */
export function readBeamOrRun(source: ElementSource): ElementParts | null {
  const { record, builtin, box, line, ends } = source;
  const pen = penOf(builtin);
  const isRun = record.kind === 'mep' || RUNS.has(builtin);
  const parts = {
    type: 'Beam',
    pens: { contour: pen },
    connectors: connectorsOf(record.connectors, textOr(line.system, null)),
    planRep: isRun ? 'below' : planRepOf(source, 'below'),
  } as const;
  if (!ends) {
    if (!box) return null;
    const object = { origin: boxCentre(box), dimensions: boxSize(box), angle: 0, reflected: false, pen };
    return { ...parts, object };
  }
  const size = box && boxSize(box);
  const width = sizeOf(line.width_m, line.diameter_m, size && Math.min(size.x, size.y)) ?? 0.1;
  const height = sizeOf(line.height_m, line.diameter_m) ?? width;
  const z = box?.zMax ?? (heightOf(line.a) ?? 0) + height / 2;
  const beam = { begin: ends.a, end: ends.b, width, height, z };
  return { ...parts, beam, ...(isRun && runParts(source, ends, beam)) };
}

function runParts(
  { record, builtin, line }: ElementSource,
  { a, b }: { readonly a: PlanPoint; readonly b: PlanPoint },
  { width, height, z }: { readonly width: number; readonly height: number; readonly z: number },
): ElementParts {
  const za = heightOf(line.a) ?? z - height / 2;
  const zb = heightOf(line.b) ?? za;
  const diameter = sizeOf(line.diameter_m);
  const isUpright = Math.hypot(b.x - a.x, b.y - a.y) < 0.001 && Math.abs(zb - za) > 0.001;
  const vertical = line.vertical === true || isUpright;
  const mep: MepBlock = {
    a: { ...a, z: rounded(za) },
    b: { ...b, z: rounded(zb) },
    shape: diameter ? 'round' : /oval/i.test(textOr(line.shape, '')) ? 'oval' : 'rect',
    ...(diameter ? { diameter } : { width, height }),
    domain: textOr(line.domain, domainOf(builtin)),
    systemType: textOr(line.system, null),
    ...(vertical && { vertical }),
  };
  if (!vertical) return { mep };
  const cut = loopsOf(record.cut);
  const section = diameter ? circlePolygon(a, diameter / 2, 24) : orientedRectangle(a, width, height, 0);
  const closed = [...section, ...section.slice(0, 1)].map(({ x, y }) => roundedPoint(x, y));
  return { mep, cut: cut.length > 0 ? cut : [closed] };
}

/**
 * Returns undefined if there are no connectors. `system` is the system of the run, for connectors that name
 * none.
 */
function connectorsOf(list: unknown, system: string | null): readonly PlanConnector[] | undefined {
  const connectors = recordsOf(list).flatMap((connector): readonly PlanConnector[] => {
    const { index, id, origin, direction, shape, domain, is_connected } = connector;
    if (!Array.isArray(origin)) return [];
    const [x = 0, y = 0, z = 0] = origin.map((each) => rounded(numberOr(each, 0)));
    return [
      {
        index: numberOr(index, undefined),
        id: numberOr(id, undefined),
        x,
        y,
        z,
        dir: itemsOf(direction).map((each) => numberOr(each, 0)),
        shape:
          ['rect', 'round', 'oval'].find((known) => textOr(shape, '').toLowerCase().includes(known)) ?? null,
        width: numberOr(connector.width_m, undefined),
        height: numberOr(connector.height_m, undefined),
        radius: numberOr(connector.radius_m, undefined),
        domain: textOr(domain, ''),
        connected: is_connected === true,
        system: textOr(connector.system, system),
      },
    ];
  });
  return connectors.length > 0 ? connectors : undefined;
}

/** Reads elements that are placed as a whole: furniture, fixtures, equipment and fittings. */
export function readInstance({ record, builtin, box }: ElementSource): ElementParts | null {
  if (!box) return null;
  const { x, y, z } = boxSize(box);
  const angle = radiansOf(record.rotation_deg);
  // The box is aligned with the project's axes, so width and depth are swapped for an element that is turned
  // by about 90°.
  const isAcross = Math.abs(Math.sin(angle)) > Math.SQRT1_2;
  return {
    type: 'Object',
    object: {
      origin: pointOf(record.point) ?? boxCentre(box),
      dimensions: isAcross ? { x: y, y: x, z } : { x, y, z },
      angle,
      reflected: record.mirrored === true,
      libPart: textOr(record.family, undefined),
      pen: penOf(builtin),
    },
    symbol: curvesOf(record.symbol),
    connectors: connectorsOf(record.connectors, null),
    planRep: 'below',
  };
}
