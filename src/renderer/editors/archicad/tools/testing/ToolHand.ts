import type { ArchicadLiveState } from '../../../../../shared/cad/archicad/link';
import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import type { PlanPointer } from '../../../../plans/planTypes';
import { planOf } from '../../../../plans/testing/planOf';
import type {
  ArchicadEdits,
  ArchicadOutcome,
  ArchicadToolSpec,
  CreateSpec,
  EditSpec,
} from '../../editorTypes';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { initialDrawSettings } from '../settings/toolSettings';
import { createToolSession, endUnfitTools } from '../toolSession';

/** So many pixels are a metre. */
const SCALE = 100;

type Held = Partial<Pick<PlanPointer, 'shift' | 'alt' | 'ctrl' | 'hit'>>;

/** Works with the tools of a project that is open in Archicad, and notes what they ask for. Nothing snaps. */
export class ToolHand {
  readonly store = createArchicadEditorStore('/house.pln');
  readonly created: CreateSpec[] = [];
  readonly edited: { readonly spec: EditSpec; readonly ids: readonly string[] | undefined }[] = [];
  /** What becomes of each edit. */
  outcome: ArchicadOutcome = { became: 'waiting' };
  readonly tools;

  constructor(elements: readonly PlanElement[] = [], changes: Partial<PlanDocument> = {}) {
    const edits: Partial<ArchicadEdits> = {
      runCreate: async (spec) => {
        this.created.push(spec);
        return {
          status: 'applied',
          created: spec.items.map((_, at) => `new ${at}`),
          outcome: this.outcome,
        };
      },
      runEdit: async (spec, ids) => {
        this.edited.push({ spec, ids });
        return this.outcome;
      },
    };
    // Tools use no other of them.
    this.tools = createToolSession(this.store, edits as ArchicadEdits);
    endUnfitTools(this.store, this.tools);
    this.store.getState().setPlan(planOf(elements, changes), null);
    this.store.setState({ snapPrefs: { off: true, kinds: {}, angleStep: 0 } });
    this.setLive();
    const view = { scale: SCALE, ox: 0, oy: 0 };
    this.tools.bindCanvas({ view: () => view, redraw: () => {}, scene: () => null });
  }

  setLive(changes: Partial<ArchicadLiveState> = {}): void {
    const live = { state: 'live', tracking: true, agentBusy: false, revision: 's.1.a', message: '' };
    this.store.getState().setLive({ ...live, ...changes } as ArchicadLiveState);
  }

  take(tool: ArchicadToolSpec, method?: string, values: Readonly<Record<string, unknown>> = {}): void {
    const settings = initialDrawSettings(tool);
    if (tool.draws) {
      this.store.getState().setDrawSettings(tool.tool, { method: method ?? settings.method, values });
    }
    this.tools.start(tool);
  }

  pointer(x: number, y: number, held: Held = {}): PlanPointer {
    const screen = { x: x * SCALE, y: -y * SCALE };
    const none = { button: 0, buttons: 1, shift: false, alt: false, ctrl: false, hit: null };
    return { plan: { x, y }, screen, ...none, ...held };
  }

  move(x: number, y: number, held: Held = {}): void {
    this.tools.handlers.move(this.pointer(x, y, held));
  }

  press(x: number, y: number, held: Held = {}): void {
    this.move(x, y, held);
    this.tools.handlers.down(this.pointer(x, y, held));
  }

  release(x: number, y: number, held: Held = {}): void {
    this.tools.handlers.up(this.pointer(x, y, held));
  }

  click(...points: readonly (readonly [x: number, y: number])[]): void {
    for (const [x, y] of points) {
      this.press(x, y);
      this.release(x, y);
    }
  }

  key(...keys: readonly string[]): void {
    for (const key of keys) this.tools.onKey({ key } as KeyboardEvent);
  }

  /** What the status line asks for. */
  get hint(): string | undefined {
    return this.store.getState().toolUi?.hint;
  }
}
