import type { PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { polylineWithArcs } from '../../../../shared/geometry/arcs';
import { pointInRing, signedArea } from '../../../../shared/geometry/rings';
import { numberOr } from '../../../../shared/read';
import { areaText } from '../../../kit/text/typedNumber';
import { fillElements } from '../../../plans/draw/highlights';
import type { DrawingSurface } from '../../../plans/draw/screen';
import type { PlanScene } from '../../../plans/planTypes';
import { nextElementName } from '../../../plans/rooms/nextElementName';
import { tracedOutline } from '../../../plans/rooms/roomOutline';
import { type RoomRaster, RoomRasterCache, roomArea, roomLabelAt } from '../../../plans/rooms/roomRaster';
import { spaceOutline } from '../../../plans/rooms/spaceOutline';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../plans/tools/toolTypes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { nextRevitRoomNumber } from './placement/names';
import { revitCurrentLevel, roomBoundaryTest, storyViewElements, unreadPlanReason } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { startOnLevel } from './placement/startRevitPlacement';
import { planXY, roundLength, setPlacementValues, valueText } from './placement/values';

const VARIANTS = {
  room: { kind: 'Room', category: 'revit:room' },
  space: { kind: 'Space', category: 'revit:space' },
} as const;

export const roomTools = {
  room: {
    ribbonId: 'arch.room',
    tool: 'room',
    label: 'Room',
    views: ['plan'],
    creates: true,
    settings: settingsOf('room', {
      elements: 'Rooms',
      fixedType: { family: 'Room', type: 'Room' },
    }),
    create: (context, spec) => createRoomTool(context, spec, 'room'),
  },
  space: {
    ribbonId: 'ana.space',
    tool: 'space',
    label: 'Space',
    views: ['plan'],
    creates: true,
    phase: 4,
    settings: settingsOf('space', { elements: 'Spaces' }),
    create: (context, spec) => createRoomTool(context, spec, 'space'),
  },
} as const satisfies Readonly<Record<string, RevitToolSpec>>;

/** The region under the pointer. */
interface Region {
  /** Label of the region in the raster: 0 on a wall, -1 outside of the raster. */
  readonly label: number;
  readonly isPlaceable: boolean;
  /** Why no room can be placed here, or a warning to expect from Revit. */
  readonly message: string | null;
}

/** Regions enclosed by the walls of a story. */
interface Regions {
  readonly of: readonly PlanElement[];
  readonly raster: RoomRaster;
  /** Existing rooms or spaces. */
  readonly taken: readonly NonNullable<PlanElement['zone']>[];
  /** Outlines computed so far, keyed by the label of their region. */
  readonly spaces: Map<number, Space>;
}

interface Space {
  readonly outline: PlanRing;
  /** Area in square metres. */
  readonly area: number;
}

const ON_BOUNDARY: Region = { label: 0, isPlaceable: false, message: null };

function createRoomTool(
  context: RevitToolContext<keyof typeof VARIANTS>,
  spec: RevitToolSpec,
  tool: keyof typeof VARIANTS,
): RevitTool {
  const { kind, category } = VARIANTS[tool];
  const { store } = context;
  const rasters = new RoomRasterCache();
  let last: Regions | null = null;
  let cursor: PlanPoint | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const name = () => valueText(values().ROOM_NAME).trim() || kind;
  const highlights = () => values().highlightBoundaries === true;

  function number(): string {
    const { plan } = store.getState();
    return valueText(values().ROOM_NUMBER).trim() || (plan ? nextRevitRoomNumber(plan, category) : '1');
  }

  function regionsAround(point: PlanPoint): Regions {
    const of = storyViewElements(context);
    const raster = rasters.at(of, point, roomBoundaryTest(context));
    if (last?.raster !== raster) {
      const taken = of.flatMap(({ zone }) => (zone?.category === category ? [zone] : []));
      last = { of, raster, taken, spaces: new Map() };
    }
    return last;
  }

  function regionAt(point: PlanPoint): Region {
    const unread = unreadPlanReason(context);
    if (unread !== null) return { label: -1, isPlaceable: false, message: unread };
    const { raster, taken } = regionsAround(point);
    const label = roomLabelAt(raster, point);
    if (label === 0) return ON_BOUNDARY;
    if (label < 0 || raster.open.has(label)) {
      return { label, isPlaceable: false, message: `${kind} is not in a properly enclosed region` };
    }
    const other = taken.find(({ stamp, outline }) => {
      // Rooms without a stamp in Revit have theirs at the origin, so a corner of the outline is used.
      const at = stamp.x !== 0 || stamp.y !== 0 ? stamp : outline[0];
      return (at && roomLabelAt(raster, at) === label) || pointInRing(point, outline);
    });
    if (!other) return { label, isPlaceable: true, message: null };
    const called = [other.number, other.name].filter(Boolean).join(' ');
    const message = `This region already has a ${tool} (${called}): Revit will warn that ${tool}s overlap`;
    return { label, isPlaceable: true, message };
  }

  /**
   * Returns the outline of a region. The raster alone would make it one cell smaller than the room in Revit.
   */
  function spaceAt(point: PlanPoint, label: number): Space {
    const { of, raster, spaces } = regionsAround(point);
    const known = spaces.get(label);
    if (known) return known;
    const traced = tracedOutline(raster, label);
    const found = spaceOutline(of, point, raster);
    const outline = found ? polylineWithArcs(found.ring, found.arcs, true) : traced;
    const gained = Math.abs(signedArea(outline)) - Math.abs(signedArea(traced));
    const space = { outline, area: roomArea(raster, label) + gained };
    spaces.set(label, space);
    return space;
  }

  function place(at: PlanPoint, { label }: Region): void {
    const level = revitCurrentLevel(context);
    const placement = context.placement();
    if (!level || !placement) return;
    const called = name();
    const tried = number();
    const next = nextElementName(number());
    const comments = valueText(placement.values.ALL_MODEL_INSTANCE_COMMENTS);
    const op = revitCreateOp(
      kind,
      {
        point: planXY(at),
        level: { id: level.id },
        name: called,
        number: tried,
        parameters: {
          ROOM_UPPER_LEVEL: { id: numberOr(placement.values.ROOM_UPPER_LEVEL, level.id) },
          ROOM_UPPER_OFFSET: roundLength(numberOr(placement.values.ROOM_UPPER_OFFSET, 2.5)),
          ROOM_LOWER_OFFSET: roundLength(numberOr(placement.values.ROOM_LOWER_OFFSET, 0)),
          ...(comments !== '' && { ALL_MODEL_INSTANCE_COMMENTS: comments }),
        },
      },
      {
        class: kind,
        parameters: { ROOM_NUMBER: { value: tried }, ROOM_NAME: { value: called } },
        room: { enclosed: true },
      },
      1,
    );
    const ghost: readonly PreviewShape[] = [
      { kind: 'poly', rings: [spaceAt(at, label).outline] },
      { kind: 'label', at, text: `${called}\n${tried}` },
    ];
    sent++;
    setPlacementValues(context, { ROOM_NUMBER: next });
    const made = revitModelSpec(context, { label: `Create ${kind} ${tried}`, tool, ops: [op], ghost });
    runRevitPlacement(context, made, (isDone) => {
      // A number that the user has typed in the meantime is kept.
      if (!isDone && number() === next) setPlacementValues(context, { ROOM_NUMBER: tried });
    });
  }

  function follow({ raw }: ToolPointer): void {
    cursor = raw;
  }

  function drawBoundaries(surface: DrawingSurface, scene: PlanScene | null): void {
    if (!scene) return;
    const ids = new Set(
      storyViewElements(context)
        .filter(roomBoundaryTest(context))
        .map(({ guid }) => guid),
    );
    const fill = surface.paper.dark ? 'rgba(110,152,255,0.4)' : 'rgba(47,107,255,0.25)';
    fillElements(surface, scene, ids, fill, 'rgb(47,107,255)');
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // The tool finds the region by itself.
    noSnaps: true,
    start: () => startOnLevel(context, spec),
    down(pointer) {
      follow(pointer);
      const region = regionAt(pointer.raw);
      if (region.isPlaceable) place(pointer.raw, region);
    },
    move: follow,
    overlay(surface, scene) {
      if (highlights()) drawBoundaries(surface, scene);
      const region = cursor ? regionAt(cursor) : ON_BOUNDARY;
      if (!cursor || region.label === 0) return;
      const { label, isPlaceable } = region;
      const space = isPlaceable ? spaceAt(cursor, label) : null;
      const area = space ? areaText(space.area) : '';
      const text = [name(), number(), area].join('\n');
      const shapes: readonly PreviewShape[] = [
        ...(space ? [{ kind: 'poly', rings: [space.outline] } as const] : []),
        { kind: 'label', at: cursor, text },
      ];
      drawPreviewShapes(surface, shapes, isPlaceable ? 'place' : 'refused');
    },
    ui() {
      const { isPlaceable, message } = cursor ? regionAt(cursor) : ON_BOUNDARY;
      const hint =
        isPlaceable && message
          ? `Click to place the ${tool}. ${message}.`
          : `Click in an enclosed region to place a ${tool}. Highlight Boundaries shows what bounds ${tool}s.`;
      return { phase: 'place', hint, warning: isPlaceable ? null : message, chain: sent };
    },
    command(id) {
      if (id !== 'place.highlightBoundaries') return;
      setPlacementValues(context, { highlightBoundaries: !highlights() });
    },
    pressed: (id) => (id === 'place.highlightBoundaries' ? highlights() : undefined),
  };
}
