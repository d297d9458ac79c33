import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { revitElementCategory, revitToolElement } from '../placement/plan';
import { settingsOf } from '../placement/settingsOf';
import { placementTypeRef, planXY, setPlacementValues, valueText } from '../placement/values';
import type { RevitToolCommand } from '../toolCommands';
import { placeAnnotation, startAnnotation } from './annotation';
import { drawTarget } from './pointing';

export const keynoteTool: RevitToolSpec = {
  ribbonId: 'ann.keynote',
  tool: 'keynote',
  label: 'Keynote',
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  categories: ['OST_KeynoteTags'],
  settings: settingsOf('keynote', { elements: 'Keynote Tags' }),
  create: createKeynoteTool,
};

const SOURCES: Readonly<Partial<Record<RevitToolCommand, string>>> = {
  'place.keynoteElement': 'element',
  'place.keynoteUser': 'user',
};

function createKeynoteTool(context: RevitToolContext<'keynote'>, spec: RevitToolSpec): RevitTool {
  let target: PlanElement | null = null;
  let cursor: PlanPoint | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const isUser = () => values().source === 'user';
  const key = () => valueText(values().key).trim();
  const hasLeader = () => values().leader !== false;
  const lacksKey = () => isUser() && key() === '';

  function follow({ raw, hit }: ToolPointer): void {
    cursor = raw;
    const element = hit === null ? undefined : revitToolElement(context, hit);
    const isNoted =
      element &&
      !element.annotation &&
      !element.zone &&
      element.type !== 'Grid' &&
      revitElementCategory(context, element) !== null;
    target = isNoted ? element : null;
  }

  function place(at: PlanPoint, { guid, category = 'element' }: PlanElement): void {
    const view = context.targetView();
    if (!view) return;
    const type = placementTypeRef(context.placement());
    sent++;
    placeAnnotation(context, spec, view, {
      kind: 'Keynote',
      label: `Keynote ${category}`,
      data: {
        element: Number(guid),
        source: isUser() ? 'user' : 'element',
        ...(isUser() && { key: key() }),
        point: planXY(at),
        ...(hasLeader() && { leader: true }),
        ...(values().orientation === 'vertical' && { orientation: 'vertical' }),
        ...(type && { type }),
      },
      ghost: [{ kind: 'label', at, text: isUser() ? key() : '[keynote]' }],
      dependsOn: [guid],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start: () => startAnnotation(context, spec),
    down(pointer) {
      follow(pointer);
      if (target && !lacksKey()) place(pointer.raw, target);
    },
    move: follow,
    overlay(surface, scene) {
      if (!target || !cursor) return;
      drawTarget(surface, scene, target);
      const text = isUser() ? key() || 'Key?' : `${target.category ?? 'Element'} keynote`;
      const style = lacksKey() ? 'refused' : 'place';
      drawPreviewShapes(surface, [{ kind: 'label', at: cursor, text }], style);
    },
    ui() {
      const what = isUser() ? `key ${key() || '?'}` : 'its own keynote';
      return {
        phase: 'pick',
        hint: target
          ? `Click to keynote this element (${target.category ?? 'element'}, ${what}).`
          : `Click an element to keynote it (${isUser() ? 'User' : 'Element'} Keynote).`,
        warning: lacksKey() ? 'User Keynote: type the key on the Options bar first' : null,
        chain: sent,
      };
    },
    command(id) {
      const source = SOURCES[id];
      if (source) setPlacementValues(context, { source });
      else if (id === 'place.leader') setPlacementValues(context, { leader: !hasLeader() });
    },
    pressed(id) {
      if (id === 'place.leader') return hasLeader();
      return id in SOURCES ? SOURCES[id] === (isUser() ? 'user' : 'element') : undefined;
    },
  };
}
