import type { PlanPoint } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import { countedNoun } from '../../../../kit/text/text';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type {
  ArchicadTool,
  ArchicadToolContext,
  ArchicadToolSpec,
  SettingValues,
  ToolSetting,
} from '../../editorTypes';
import { snapAngle } from '../../geometry/points';
import type { CreatedItem } from '../creating/createdItem';
import { type PayloadContext, placeElements } from '../creating/placeElements';

type Fields = Readonly<Record<string, unknown>>;

/** Describes an element that is placed at a point. */
export interface PointKind<Name extends string, Item> {
  readonly noun: string;
  /** `facing` is the direction set by a second click. Without it, the direction comes from the settings. */
  payload(context: PayloadContext<Name>, at: PlanPoint, facing: number | undefined): CreatedItem<Item>;
  ghost(at: PlanPoint, angle: number, values: SettingValues<NoInfer<Name>>): readonly PreviewShape[];
  /** Setting that is required before an element can be placed, and the message if it is missing. */
  readonly needs?: { readonly setting: ToolSetting<Name>; readonly text: string };
}

/** With "rotated", a second click sets the direction. */
export const PLACING_METHODS = [
  { id: 'point', label: 'Orthogonal' },
  { id: 'rotated', label: 'Rotated' },
] as const;

/**
 * Creates a tool that places an element with a click. With the method "rotated", a second click sets its
 * direction.
 */
export function pointTool<Name extends string, Item extends Fields>(
  kind: PointKind<Name, Item>,
): ArchicadToolSpec<Name>['create'] {
  return (context, spec) => placesPoints(context, spec, kind);
}

function placesPoints<Name extends string, Item extends Fields>(
  context: ArchicadToolContext<Name>,
  spec: ArchicadToolSpec,
  kind: PointKind<Name, Item>,
): ArchicadTool {
  let placed: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;
  let shift = false;

  const isRotated = () => context.settings().method === 'rotated';
  const facing = (from: PlanPoint, to: PlanPoint) =>
    snapAngle(Math.atan2(to.y - from.y, to.x - from.x), shift);
  const ghost = (at: PlanPoint, towards?: PlanPoint) => {
    const values = context.values();
    const { angle }: SettingValues = values;
    return kind.ghost(at, towards ? facing(at, towards) : (number(angle) ?? 0), values);
  };

  function create(at: PlanPoint, towards?: PlanPoint): void {
    const angle = towards && facing(at, towards);
    void placeElements(context, {
      kind: spec.draws?.kind,
      label: `Place ${countedNoun(1, kind.noun)}`,
      items: (payload) => [kind.payload(payload, at, angle)],
      ghost: ghost(at, towards),
    });
    placed = null;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      const { needs } = kind;
      if (!needs || context.values()[needs.setting.key]) return undefined;
      context.store.getState().openDialog({ id: 'toolSettings', tool: spec.tool });
      return needs.text;
    },
    down(pointer) {
      shift = pointer.shift;
      if (placed) create(placed, pointer.point);
      else if (isRotated()) placed = pointer.point;
      else create(pointer.point);
    },
    move(pointer) {
      [cursor, shift] = [pointer.point, pointer.shift];
    },
    escape() {
      if (!placed) return 'exit';
      placed = null;
      return 'consumed';
    },
    // This tool has no `anchor`, because Shift turns the element in steps instead of keeping the pointer on
    // an axis.
    overlay(surface) {
      if (!cursor) return;
      const shapes: readonly PreviewShape[] = placed
        ? [...ghost(placed, cursor), { kind: 'path', points: [placed, cursor], dash: true }]
        : ghost(cursor);
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      if (placed) {
        return {
          phase: 'direction',
          hint: 'Click the direction it faces · Shift = 15° steps · Esc steps back',
        };
      }
      const then = isRotated() ? ', then its direction' : '';
      return { phase: 'place', hint: `Click to place the ${kind.noun}${then} · Esc leaves the tool` };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) placed = null;
    },
    dispose() {
      placed = null;
    },
  };
}
