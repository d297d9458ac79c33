import type { PlanElement, PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import { rotatedRectangle, wallUnderPoint } from '../../../../plans/rooms/wallHits';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { OpeningToolIcon, SkylightToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundCoord, roundPoint } from '../../geometry/points';
import type { CreatedItem } from '../creating/createdItem';
import { type PayloadContext, placeElements } from '../creating/placeElements';
import { elementUnder } from '../dimensions/level';
import { drawTool } from '../drawTool';
import { sizeSetting, toolSetting } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

/** The tools in this file make holes in the element under the pointer. */

type Fields = Readonly<Record<string, unknown>>;

const SKYLIGHT_SIZE = 0.8;
const OPENING_SIZE = 1;
const WALL_REACH_PX = 14;
const SILL_IN_WALL = 0.9;

interface Place {
  readonly host: PlanElement;
  readonly at: PlanPoint;
  readonly ring: PlanRing;
}

interface HoleKind<Item> {
  readonly noun: string;
  /** Elements that can contain the hole, as named in messages. */
  readonly hosts: string;
  canHost(element: PlanElement): boolean;
  placeAt(context: ArchicadToolContext, point: PlanPoint): Place | null;
  /** Returns the size of the preview where no element can contain the hole. */
  size(context: ArchicadToolContext): number;
  payload(context: PayloadContext, place: Place): CreatedItem<Item>;
  /** Returns the outline of the element that gets the hole, for tools that highlight it. */
  hostOutline?(host: PlanElement): PlanRing | undefined;
}

const square = (at: PlanPoint, side: number) => rotatedRectangle(at, side, side, 0);
const skylightSize = (context: ArchicadToolContext) => number(context.values().width) ?? SKYLIGHT_SIZE;

export const skylightTool = drawTool({
  tool: 'skylight',
  label: 'Skylight',
  draws: {
    icon: SkylightToolIcon,
    kind: 'Skylight',
    defaultsType: 'Skylight',
    methods: [{ id: 'place', label: 'Place in Roof' }],
    settings: [
      sizeSetting('width', 'Width', { info: true, from: 'width' }),
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
    ],
  },
  create: makesHoles({
    noun: 'skylight',
    hosts: 'a roof',
    size: skylightSize,
    canHost: ({ roof }) => roof !== undefined,
    placeAt(context, at) {
      const host = elementUnder(context.storyElements(), at, ({ roof }) => roof);
      return host && { host, at, ring: square(at, skylightSize(context)) };
    },
    hostOutline: ({ roof }) => roof?.outline,
    payload: ({ values }, { host, at }) => ({
      ownerElementId: { guid: host.guid },
      anchorPosition: roundPoint(at),
      width: number(values.width),
      height: number(values.height),
    }),
  }),
});

export const openingTool = drawTool({
  tool: 'opening',
  label: 'Opening',
  draws: {
    icon: OpeningToolIcon,
    kind: 'Opening',
    defaultsType: null,
    methods: [{ id: 'place', label: 'Place in Wall, Slab or Roof' }],
    settings: [toolSetting('length', 'sillHeight', 'Bottom (to Story)', { info: true })],
  },
  create: makesHoles({
    noun: 'opening',
    hosts: 'a wall, slab or roof',
    size: () => OPENING_SIZE,
    canHost: ({ wall, slab, roof }) => (wall && !wall.arc) || slab !== undefined || roof !== undefined,
    placeAt(context, point) {
      const elements = context.storyElements();
      const wall = wallUnderPoint(elements, point, WALL_REACH_PX / scaleOf(context));
      if (wall) {
        const { el: host, a, b, t, width } = wall;
        const at = { x: a.x + (b.x - a.x) * t, y: a.y + (b.y - a.y) * t };
        const angle = Math.atan2(b.y - a.y, b.x - a.x);
        return { host, at, ring: rotatedRectangle(at, OPENING_SIZE, width, angle) };
      }
      const host = elementUnder(elements, point, ({ slab, roof }) => slab ?? roof);
      return host && { host, at: point, ring: square(point, OPENING_SIZE) };
    },
    payload: ({ story, values }, { host, at }) => ({
      parentElementId: { guid: host.guid },
      point: {
        ...roundPoint(at),
        z: roundCoord(story.level + (number(values.sillHeight) ?? (host.wall ? SILL_IN_WALL : 0))),
      },
    }),
  }),
});

function makesHoles<Item extends Fields>(kind: HoleKind<Item>): ArchicadToolSpec['create'] {
  return (context, spec) => createHoleTool(context, spec, kind);
}

function createHoleTool<Item extends Fields>(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  kind: HoleKind<Item>,
): ArchicadTool {
  const { noun, hosts } = kind;
  let cursor: PlanPoint | null = null;
  let place: Place | null = null;

  function updatePlace(point: PlanPoint): void {
    [cursor, place] = [point, kind.placeAt(context, point)];
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // The tool finds the position itself.
    noSnaps: true,
    start: () =>
      context.allStoryElements().some(kind.canHost)
        ? undefined
        : `There is no ${hosts.replace(/^a /, '')} on this story for ${noun === 'opening' ? 'an' : 'a'} ${noun}.`,
    down({ raw }) {
      updatePlace(raw);
      if (!place) return;
      const chosen = place;
      void placeElements(context, {
        kind: spec.draws?.kind,
        label: `Place ${noun === 'opening' ? 'an' : 'a'} ${noun}`,
        items: (payload) => [kind.payload(payload, chosen)],
        ghost: [{ kind: 'poly', rings: [chosen.ring] }],
        hostIds: [chosen.host.guid],
      });
    },
    move: ({ raw }) => updatePlace(raw),
    overlay(surface) {
      if (!cursor) return;
      const shape: PreviewShape = {
        kind: 'poly',
        rings: [place?.ring ?? square(cursor, kind.size(context))],
      };
      const points = place && kind.hostOutline?.(place.host);
      const outline: PreviewShape[] = points ? [{ kind: 'path', points, closed: true, dash: true }] : [];
      drawPreviewShapes(surface, [shape, ...outline], place ? 'place' : 'refused');
    },
    ui: () => ({
      phase: 'place',
      hint: `Hover ${hosts} and click where the ${noun} goes · Esc leaves the tool`,
      warning: cursor && !place ? `Not on ${hosts}` : null,
    }),
  };
}
