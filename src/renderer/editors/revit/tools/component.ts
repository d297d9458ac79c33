import { toast } from 'sonner';
import type { PlanPoint } from '../../../../shared/cad/plan';
import type { RevitCreateKind } from '../../../../shared/cad/revit/operations';
import { numberOr } from '../../../../shared/read';
import { rotatedRectangle, type WallHit } from '../../../plans/rooms/wallHits';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../plans/tools/toolTypes';
import type {
  RevitPlaceableType,
  RevitPlacementState,
  RevitTool,
  RevitToolContext,
  RevitToolSpec,
  RevitToolTraits,
  RevitTypeSource,
} from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { revitCurrentLevel, shownOfType, toolScale, wallAt } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { isLevelBased } from './placement/startRevitPlacement';
import { createTypedPlacement } from './placement/typedPlacement';
import { identityParameters, planXY, roundLength, setPlacementValues } from './placement/values';

/** Columns come last, because they have a tool of their own. */
const COMPONENTS = [
  'OST_Furniture',
  'OST_FurnitureSystems',
  'OST_Casework',
  'OST_GenericModel',
  'OST_SpecialityEquipment',
  'OST_PlumbingFixtures',
  'OST_MechanicalEquipment',
  'OST_ElectricalEquipment',
  'OST_ElectricalFixtures',
  'OST_LightingFixtures',
  'OST_DuctTerminal',
  'OST_Planting',
  'OST_Entourage',
  'OST_Columns',
] as const;

const toolFor = (
  ribbonId: string,
  label: string,
  categories: readonly RevitTypeSource[],
  more: Partial<RevitToolTraits> = {},
): RevitToolSpec => ({
  ribbonId,
  tool: 'component',
  label,
  views: ['plan', 'ceiling'],
  creates: true,
  categories,
  settings: settingsOf('component'),
  create: createComponent,
  ...more,
});

export const componentTools = {
  component: toolFor('arch.component', 'Component', COMPONENTS),
  systemsComponent: toolFor('sys.component', 'Component', COMPONENTS),
  column: toolFor('arch.column', 'Column', ['OST_Columns']),
  structuralColumn: toolFor('str.column', 'Structural Column', ['OST_StructuralColumns'], {
    phase: 4,
    structural: true,
  }),
  airTerminal: toolFor('sys.airTerminal', 'Air Terminal', ['OST_DuctTerminal']),
  mechanicalEquipment: toolFor('sys.mechEquipment', 'Mechanical Equipment', ['OST_MechanicalEquipment']),
  plumbingFixture: toolFor('sys.plumbingFixture', 'Plumbing Fixture', ['OST_PlumbingFixtures']),
  electricalEquipment: toolFor('sys.electricalEquipment', 'Electrical Equipment', [
    'OST_ElectricalEquipment',
  ]),
  lightingFixture: toolFor('sys.lightingFixture', 'Lighting Fixture', ['OST_LightingFixtures']),
};

const CREATE_KINDS: Readonly<Record<string, RevitCreateKind>> = {
  OST_Columns: 'Column',
  OST_StructuralColumns: 'Column',
  OST_MechanicalEquipment: 'MechanicalEquipment',
};

const WALL_REACH_PX = 12;
/** Maximum distance in metres at which Space aligns an element to a wall. */
const ALIGN_REACH = 0.3;
const DEFAULT_SIZE = 0.6;

const inDegrees = (radians: number) => (radians * 180) / Math.PI;
const inRadians = (degrees: number) => (degrees * Math.PI) / 180;
const angleTo = (from: PlanPoint, to: PlanPoint) => inDegrees(Math.atan2(to.y - from.y, to.x - from.x));
/** Normalizes an angle to the range from 0 to 360 degrees, without rounding errors. */
const wholeTurn = (degrees: number) => roundLength(((degrees % 360) + 360) % 360) % 360;

const isWallHosted = ({ placement }: RevitPlaceableType) => placement === 'OneLevelBasedHosted';
const nameOf = ({ family, name }: RevitPlaceableType) => (family ? `${family}: ${name}` : name);

const onAxis = ({ a, b, t }: WallHit): PlanPoint => ({ x: a.x + (b.x - a.x) * t, y: a.y + (b.y - a.y) * t });

/** Returns the base and top of a column. */
function columnHeights({ values }: RevitPlacementState): Readonly<Record<string, unknown>> {
  const base = roundLength(numberOr(values.INSTANCE_ELEVATION_PARAM, 0));
  const top = numberOr(values.colTop, -1);
  const height = numberOr(values.colHeight, 0);
  const topOffset = roundLength(numberOr(values.colTopOffset, 0));
  return {
    ...(base !== 0 && { base_offset: base }),
    ...(top === -1
      ? { height: height > 0 ? roundLength(height) : 3 }
      : { top_level: { id: top }, ...(topOffset !== 0 && { top_offset: topOffset }) }),
  };
}

type Context = RevitToolContext<'component'>;

/** A click in the plan. `degrees` is the rotation of the element, unless the next click sets it. */
interface Click {
  readonly point: PlanPoint;
  readonly wall: WallHit | null;
  readonly degrees: number;
}

const typeIn = (context: Context) => context.placement()?.type ?? null;
const rotatesAfter = (context: Context) => context.placement()?.values.rotateAfter === true;

/** Returns why the type can't be placed there, or null. */
function typeProblem(type: RevitPlaceableType, isOnWall: boolean): string | null {
  const family = type.family || type.name;
  if (!isLevelBased(type)) {
    return `${family} needs a face or a work plane to sit on: ask Dolva in the chat to place it`;
  }
  return isWallHosted(type) && !isOnWall ? `${family} is hosted by a wall: move over a wall` : null;
}

function footprint(context: Context): { readonly width: number; readonly depth: number } {
  const type = typeIn(context);
  const { width_m: width, depth_m: depth } = type?.dims ?? {};
  if (width) return { width, depth: depth || width };
  const shown = shownOfType(context, type, ({ object }) => object);
  if (!shown) return { width: DEFAULT_SIZE, depth: DEFAULT_SIZE };
  const { x, y } = shown.dimensions;
  // The dimensions in the plan refer to its axes, so they are swapped for elements turned sideways.
  const isAcross = Math.abs(Math.sin(shown.angle)) > 0.7;
  return isAcross ? { width: y, depth: x } : { width: x, depth: y };
}

function shapesAt(context: Context, point: PlanPoint, degrees: number): readonly PreviewShape[] {
  const { width, depth } = footprint(context);
  const radians = inRadians(degrees);
  const tick = {
    x: point.x + Math.cos(radians) * 0.45 * depth,
    y: point.y + Math.sin(radians) * 0.45 * depth,
  };
  return [
    { kind: 'poly', rings: [rotatedRectangle(point, width, depth, radians)] },
    { kind: 'path', points: [point, tick] },
    { kind: 'circle', center: point, r: 0.04 },
  ];
}

function place(context: Context, at: PlanPoint, degrees: number, host: WallHit | null): void {
  const placement = context.placement();
  const level = revitCurrentLevel(context);
  const type = typeIn(context);
  if (!placement || !level || !type) return;
  const kind = CREATE_KINDS[type.category ?? ''] ?? 'FamilyInstance';
  const offset = roundLength(numberOr(placement.values.INSTANCE_ELEVATION_PARAM, 0));
  const rotation = wholeTurn(degrees);
  const of = { type: { id: type.id } };
  const op = revitCreateOp(
    kind,
    {
      ...of,
      point: planXY(at),
      level: { id: level.id },
      ...(kind === 'Column' ? columnHeights(placement) : offset !== 0 && { offset }),
      ...(rotation !== 0 && { rotation_deg: rotation }),
      ...(host && { host_id: Number(host.el.guid) }),
      ...identityParameters(placement),
    },
    { ...of, ...(type.category && { category: { builtin: type.category } }) },
    1,
  );
  const made = { label: `Place ${nameOf(type)}`, tool: 'component', ops: [op] };
  const ghost = shapesAt(context, at, degrees);
  const dependsOn = host ? [host.el.guid] : [];
  runRevitPlacement(context, revitModelSpec(context, { ...made, ghost, dependsOn }));
}

function createComponent(context: Context, spec: RevitToolSpec): RevitTool {
  const noun = spec.label.toLowerCase();
  const typedPlacement = createTypedPlacement(
    context,
    spec,
    {
      reading: 'Reading the family types from Revit…',
      choose: 'Choose a type in the Properties palette first',
      noneLoaded:
        'No family of this category is loaded. Load one in Revit (Insert › Load Family), then Refresh.',
      noneLoadedToast: `No ${noun} family is loaded. Load one in Revit (Insert › Load Family), then Refresh.`,
    },
    onClick,
  );
  let cursor: PlanPoint | null = null;
  let wall: WallHit | null = null;
  /** Position of the next element while the user sets its direction. */
  let pending: { readonly point: PlanPoint; readonly host: WallHit | null } | null = null;
  let turn = 0;
  let alignedTo: string | null = null;
  let sent = 0;

  const angle = () => turn + numberOr(context.placement()?.values.rotation, 0);

  function warning(): string | null {
    const type = typeIn(context);
    // An element that already has its position is only rotated, so it needs no wall under the pointer.
    return typedPlacement.missing() ?? (type && typeProblem(type, wall !== null || pending !== null));
  }

  function follow({ point, raw }: ToolPointer): void {
    cursor = point;
    wall = wallAt(context, raw, WALL_REACH_PX / toolScale(context));
    if (alignedTo && wallAt(context, point, ALIGN_REACH)?.el.guid !== alignedTo) alignedTo = null;
  }

  /** `now` is the context at the time of the click. */
  function onClick({ point, wall: under, degrees }: Click, now: Context): void {
    const type = typeIn(now);
    const problem = type && typeProblem(type, under !== null || pending !== null);
    if (!type || problem !== null) {
      // The warning was not visible yet when the user clicked.
      if (problem !== null && now !== context) toast.message(problem);
      return;
    }
    const host = isWallHosted(type) ? under : null;
    const at = host ? onAxis(host) : point;
    if (!pending && rotatesAfter(now)) {
      pending = { point: at, host };
      return;
    }
    sent++;
    if (pending) place(now, pending.point, angleTo(pending.point, point), pending.host);
    else place(now, at, degrees, host);
    pending = null;
  }

  /** Turns the element by 90 degrees. The first time near a wall, it is aligned to that wall instead. */
  function rotate(): void {
    const near = cursor && wallAt(context, cursor, ALIGN_REACH);
    if (near && near.el.guid !== alignedTo) {
      turn = angleTo(near.a, near.b);
      alignedTo = near.el.guid;
    } else turn = (turn + 90) % 360;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      if (!revitCurrentLevel(context)) return `${spec.label}: this plan has no Revit level to place on`;
      typedPlacement.start();
      context.store.getState().setSelected([]);
      return undefined;
    },
    down(pointer) {
      follow(pointer);
      const { point } = pointer;
      typedPlacement.place({ point, wall, degrees: angle() }, shapesAt(context, point, angle()));
    },
    move: follow,
    escape() {
      if (!pending) return 'exit';
      pending = null;
      return 'consumed';
    },
    key({ key }) {
      if (key === ' ') rotate();
      return key === ' ';
    },
    anchor: () => pending?.point ?? null,
    overlay(surface) {
      const at = pending?.point ?? cursor;
      if (!at || !cursor) return;
      const shapes = [...shapesAt(context, at, pending ? angleTo(at, cursor) : angle())];
      if (pending) shapes.push({ kind: 'path', points: [at, cursor], dash: true });
      const isPlaceable = typeIn(context) ? warning() === null : typedPlacement.canDraw();
      drawPreviewShapes(surface, shapes, isPlaceable ? 'place' : 'refused');
    },
    ui() {
      const type = typeIn(context);
      const what = type ? nameOf(type) : `the ${noun}`;
      return {
        phase: pending ? 'angle' : 'point',
        hint: pending ? 'Click to set the rotation.' : `Click to place ${what}. Space rotates.`,
        warning: warning(),
        chain: sent,
      };
    },
    command(id) {
      if (id !== 'place.rotateAfter') return;
      setPlacementValues(context, { rotateAfter: !rotatesAfter(context) });
    },
    pressed(id) {
      if (id === 'place.onLevel') return true;
      return id === 'place.rotateAfter' ? rotatesAfter(context) : undefined;
    },
  };
}
