import { toast } from 'sonner';
import { filledText, number } from '../../../../../shared/read';
import {
  checkOpeningPlacement,
  type OpeningPlacement,
  openingRangesOnWall,
  wallUnderPoint,
} from '../../../../plans/rooms/wallHits';
import { drawWallEndDimensions } from '../../../../plans/tools/dimensionLines';
import { DOOR_HANDS, type DoorHand, handMarker, openingShapes } from '../../../../plans/tools/openingShapes';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import { DoorToolIcon, WindowToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { OPENING_PROBLEMS } from '../../edits/openingSlides';
import { openingSideFromHand } from '../../geometry/openings';
import { roundCoord } from '../../geometry/points';
import { type PayloadContext, placeElements } from '../creating/placeElements';
import { LIBRARY_PART_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

type Kind = 'door' | 'window';

const WALL_REACH_PX = 14;
const MIDDLE_REACH_PX = 10;
const USUAL_WIDTH = { door: 0.9, window: 1.2 };

function opensWalls(tool: Kind, label: 'Door' | 'Window'): ArchicadToolSpec {
  return {
    tool,
    label,
    ribbonId: `tool.${tool}`,
    draws: {
      ...(tool === 'door' ? { icon: DoorToolIcon, keys: ['D'] } : { icon: WindowToolIcon }),
      kind: label,
      defaultsType: label,
      methods: [{ id: 'place', label: 'Place in Wall' }],
      settings: [
        LIBRARY_PART_SETTING,
        sizeSetting('width', 'Width', { info: true, from: 'width' }),
        sizeSetting('height', 'Height', { info: true, from: 'height' }),
        toolSetting('length', 'sillHeight', 'Sill', { info: true, from: 'sillHeight' }),
      ],
    },
    create: (context, spec) => createOpeningTool(context, spec, tool),
  };
}

export const doorTool = opensWalls('door', 'Door');
export const windowTool = opensWalls('window', 'Window');

/**
 * Creates the tool for doors and windows in straight walls. The first click sets the position, the second one
 * the opening direction.
 */
function createOpeningTool(context: ArchicadToolContext, spec: ArchicadToolSpec, kind: Kind): ArchicadTool {
  let hovered: OpeningPlacement | null = null;
  let chosen: OpeningPlacement | null = null;
  let refusal: string | null = null;
  let hand: DoorHand = { side: 'right', hinge: 'start' };
  let turnsReveal = false;

  function placementAt({ raw }: ToolPointer): OpeningPlacement | null {
    const scale = scaleOf(context);
    const hit = wallUnderPoint(context.storyElements(), raw, WALL_REACH_PX / scale);
    const width = number(context.values().width) ?? USUAL_WIDTH[kind];
    const occupied = hit && openingRangesOnWall(context.allStoryElements(), hit);
    return occupied && checkOpeningPlacement(hit, width, scale, occupied, MIDDLE_REACH_PX);
  }

  /** Returns why there is no place for an opening under the pointer, or null if no wall is there. */
  function refusalAt({ hit }: ToolPointer): string | null {
    const elements = context.storyElements();
    const element = elements.find(({ guid }) => guid === hit);
    // The pointer may be on another opening of the wall.
    const owner = element?.opening && elements.find(({ guid }) => guid === element.opening?.owner);
    return (owner ?? element)?.wall?.arc ? `A ${kind} can only be placed in a straight wall` : null;
  }

  function drop(): void {
    [hovered, chosen, refusal, turnsReveal] = [null, null, null, false];
  }

  function create(placement: OpeningPlacement): void {
    const { hit, along } = placement;
    const { refSide, ...flags } = openingSideFromHand(hand);
    const side = { ...flags, refSide: refSide !== turnsReveal };
    void placeElements(context, {
      kind: spec.draws?.kind,
      label: `Place a ${kind}`,
      items: (payload) => [openingPayload(payload, hit.el.guid, along, side)],
      ghost: openingShapes(kind, placement, hand),
      hostIds: [hit.el.guid],
    });
    drop();
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // The tool finds the wall itself.
    noSnaps: true,
    start: () =>
      context.allStoryElements().some(({ wall }) => wall && !wall.arc)
        ? undefined
        : `There is no straight wall on this story for a ${kind}.`,
    down(pointer) {
      if (chosen) {
        hand = handTowards(pointer, chosen);
        create(chosen);
        return;
      }
      const placement = placementAt(pointer);
      if (!placement || placement.problem) {
        const reason = placement ? null : refusalAt(pointer);
        if (reason) toast.message(reason, { id: 'typed' });
        return;
      }
      chosen = placement;
      hand = handTowards(pointer, placement);
    },
    move(pointer) {
      if (chosen) hand = handTowards(pointer, chosen);
      else {
        hovered = placementAt(pointer);
        refusal = hovered ? null : refusalAt(pointer);
      }
    },
    escape() {
      if (!chosen) return 'exit';
      drop();
      return 'consumed';
    },
    tab() {
      if (chosen) turnsReveal = !turnsReveal;
      return chosen !== null;
    },
    overlay(surface) {
      const placement = chosen ?? hovered;
      if (!placement) return;
      const { hit, along, width, problem } = placement;
      const shapes = openingShapes(kind, placement, hand, chosen ? turnsReveal : undefined);
      drawPreviewShapes(surface, shapes, problem ? 'refused' : 'place');
      drawWallEndDimensions(surface, hit.a, hit.b, along - width / 2, along + width / 2);
      if (!chosen) return;
      for (const choice of DOOR_HANDS) {
        const isCurrent = choice.side === hand.side && choice.hinge === hand.hinge;
        const marker = handMarker(placement, choice, surface.view.scale);
        drawPreviewShapes(surface, marker, isCurrent ? 'place' : 'edit');
      }
    },
    ui() {
      if (chosen) {
        return {
          phase: 'swing',
          hint: `Click to choose ${spec.label} Opening Direction and Orientation. Press Tab to change Reveal Side.`,
        };
      }
      return {
        phase: 'place',
        hint: `Click on a Wall to Place ${spec.label} Centerpoint.`,
        warning: hovered?.problem ? OPENING_PROBLEMS[hovered.problem] : refusal,
      };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) drop();
    },
    dispose: drop,
  };
}

/** Returns the side of the wall that the pointer is on, and the end of the opening that is closer to it. */
function handTowards({ raw }: ToolPointer, { hit: { a, b, length }, along }: OpeningPlacement): DoorHand {
  const dx = (b.x - a.x) / length;
  const dy = (b.y - a.y) / length;
  const x = raw.x - a.x;
  const y = raw.y - a.y;
  return {
    side: dx * y - dy * x >= 0 ? 'left' : 'right',
    hinge: dx * x + dy * y < along ? 'start' : 'end',
  };
}

function openingPayload(
  { values, keepsOpeningDefaults }: PayloadContext,
  wall: string,
  along: number,
  side: ReturnType<typeof openingSideFromHand>,
) {
  const favoriteName = filledText(values.favoriteName);
  const libraryPartName = filledText(values.libraryPartName);
  return {
    ownerWallId: { guid: wall },
    centerOffset: roundCoord(Math.max(0, along)),
    ...side,
    width: number(values.width),
    height: number(values.height),
    sillHeight: number(values.sillHeight),
    // Older plugins would also change the defaults of Archicad's own tool.
    ...(keepsOpeningDefaults
      ? { favoriteName, libraryPartName }
      : favoriteName && { post: { favorite: favoriteName } }),
  };
}
