import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { revitToolElement, storyViewElements, visibleViewElements } from '../placement/plan';
import { settingsOf } from '../placement/settingsOf';
import { planXY, setPlacementValues } from '../placement/values';
import { placeAnnotation, startAnnotation } from './annotation';
import { drawTarget, elementAround } from './pointing';
import { revitCategoryName, taggableCategory, taggedIn } from './taggable';

export const LOADED_TAGS = { family: 'Tags', type: 'Loaded tag of each category' };

const TAGS = settingsOf('tag', { elements: 'Tags', fixedType: LOADED_TAGS });
const ROOM_TAGS = settingsOf('roomTag', {
  elements: 'Room Tags',
  fixedType: { family: 'Room Tag', type: 'Loaded room or space tag' },
});

const toolFor = (ribbonId: string, label: string, tags?: 'room' | 'space'): RevitToolSpec => ({
  ribbonId,
  // The tools for room and space tags share their settings.
  tool: tags ? 'roomTag' : 'tag',
  label,
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  ...(tags && { tags }),
  settings: tags ? ROOM_TAGS : TAGS,
  create: createTagTool,
});

export const tagTools = {
  byCategory: toolFor('ann.tagByCategory', 'Tag by Category'),
  room: toolFor('ann.roomTag', 'Room Tag', 'room'),
  space: toolFor('ann.spaceTag', 'Space Tag', 'space'),
  analyzedSpace: toolFor('ana.spaceTag', 'Space Tag', 'space'),
};

const lines = (...texts: readonly string[]) => texts.filter(Boolean).join('\n');

function createTagTool(context: RevitToolContext<'tag' | 'roomTag'>, spec: RevitToolSpec): RevitTool {
  const { tags, label } = spec;
  let target: PlanElement | null = null;
  let cursor: PlanPoint | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const hasLeader = () => values().leader === true;

  function targetAt({ raw, hit }: ToolPointer): PlanElement | null {
    if (tags) {
      const category = `revit:${tags}`;
      return elementAround(visibleViewElements(context), raw, ({ zone }) =>
        zone?.category === category ? { outline: zone.outline } : null,
      );
    }
    const element = hit === null ? undefined : revitToolElement(context, hit);
    return element && taggableCategory(context, element) !== null ? element : null;
  }

  function nameOf(element: PlanElement): string {
    const { zone } = element;
    return zone ? `${zone.number} ${zone.name}`.trim() : revitCategoryName(context, element);
  }

  function follow(pointer: ToolPointer): void {
    cursor = pointer.raw;
    target = targetAt(pointer);
  }

  function place(at: PlanPoint, element: PlanElement): void {
    const view = context.targetView();
    if (!view) return;
    const { zone, guid } = element;
    sent++;
    placeAnnotation(context, spec, view, {
      kind: 'Tag',
      label: `Tag ${nameOf(element)}`,
      data: {
        element: Number(guid),
        point: planXY(at),
        ...(hasLeader() && { leader: true }),
        ...(values().orientation === 'vertical' && { orientation: 'vertical' }),
      },
      ghost: [{ kind: 'label', at, text: zone ? lines(zone.name, zone.number) : '[tag]' }],
      dependsOn: [guid],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start: () => startAnnotation(context, spec, tags ? label : 'Tag'),
    down(pointer) {
      follow(pointer);
      if (target) place(pointer.raw, target);
    },
    move: follow,
    overlay(surface, scene) {
      if (!target || !cursor) return;
      drawTarget(surface, scene, target);
      const { zone } = target;
      const usual = tags === 'space' ? 'Space' : 'Room';
      const text = zone ? lines(zone.name || usual, zone.number) : revitCategoryName(context, target);
      drawPreviewShapes(surface, [{ kind: 'label', at: cursor, text }], 'place');
    },
    ui() {
      const ask = tags
        ? `Click inside a ${tags} to tag it.`
        : 'Click an element to tag it (Tag by Category). Leader and orientation are on the Options bar.';
      if (!target) return { phase: 'pick', hint: ask, chain: sent };
      const kind = target.zone?.category === 'revit:space' ? 'space' : 'room';
      const what = target.zone ? `${kind} ${nameOf(target)}`.trim() : nameOf(target);
      const isTagged = taggedIn(storyViewElements(context)).has(target.guid);
      const again = isTagged ? ' It already has a tag; Revit adds another.' : '';
      return { phase: 'pick', hint: `Click to tag ${what}.${again}`, chain: sent };
    },
    command(id) {
      if (id === 'place.leader') setPlacementValues(context, { leader: !hasLeader() });
    },
    pressed: (id) => (id === 'place.leader' ? hasLeader() : undefined),
  };
}
