import type { PlanDocument, PlanElement, PlanStory } from '../../../../../shared/cad/plan';
import type { PlanPointer } from '../../../../plans/planTypes';
import { planOf } from '../../../../plans/testing/planOf';
import { placementStatus, refusedEdit } from '../../../kit/edits/outcome';
import type {
  PlacementValue,
  RevitCreateSpec,
  RevitEditSpec,
  RevitEditsController,
  RevitNamed,
  RevitOutcome,
  RevitParameters,
  RevitToolSpec,
  RevitTypeRecord,
} from '../../editorTypes';
import { createRevitDocStore } from '../../store/createRevitDocStore';
import { createRevitToolHost } from '../createRevitToolHost';

/** So many pixels are a metre. */
const SCALE = 100;

type Held = Partial<Pick<PlanPointer, 'shift' | 'alt' | 'ctrl' | 'hit'>>;

const STORIES: readonly PlanStory[] = [
  { index: 0, name: 'Level 1', level: 0, height: 3, revitId: 10, revitViewId: 20 },
  { index: 1, name: 'Level 2', level: 3, height: 3, revitId: 11, revitViewId: 21 },
];

const DONE: RevitOutcome = { became: 'done', reply: {} };

/** Works with the tools of a model that is open in Revit, and notes what they ask for. */
export class ToolHand {
  readonly store = createRevitDocStore('/house.rvt');
  readonly created: RevitCreateSpec[] = [];
  readonly edited: { readonly edit: RevitEditSpec; readonly ids: readonly string[] | undefined }[] = [];
  /** What the model has to place. */
  types: readonly RevitTypeRecord[] = [];
  /** Whether Revit is at hand to list them. */
  listsTypes = true;
  /** What it answers to a lookup; null when it can't be asked. */
  items: readonly RevitNamed[] | null = [];
  /** Whether the pointer snaps to the plan. */
  snaps = false;
  /** What Revit tells of types and elements, by their ids. */
  parameters: ReadonlyMap<string, RevitParameters> = new Map();
  /** Whether Revit turns down whatever is placed. */
  refuses = false;
  /** Whether nobody hears what became of it. */
  losesAnswers = false;
  readonly tools;
  #nextId = 1000;

  constructor(elements: readonly PlanElement[] = [], changes: Partial<PlanDocument> = {}) {
    const edits: Partial<RevitEditsController> = {
      runCreate: async (spec) => {
        this.created.push(spec);
        const made = spec.ops.map(({ key }) => [key, [this.#nextId++]] as const);
        const refused = this.refuses ? refusedEdit('Revit refused it') : DONE;
        const outcome: RevitOutcome = this.losesAnswers ? { became: 'unknown', message: '' } : refused;
        const created = new Map(outcome === DONE ? made : []);
        return { status: placementStatus(outcome), created, touched: [], outcome };
      },
      runEdit: async (edit, ids) => {
        this.edited.push({ edit, ids });
        return DONE;
      },
      loadPlaceableTypes: async () => {
        if (!this.listsTypes) throw new Error('Revit is busy');
        return this.types;
      },
      readParameters: async () => this.parameters,
      syncLevels: async () => {},
      lookup: async () => {
        if (!this.items) throw new Error('Revit is busy');
        return this.items;
      },
      revisions: async () => [],
      createdBy: () => undefined,
    };
    // Tools use no other of them.
    this.tools = createRevitToolHost(this.store, edits as RevitEditsController, () => ({
      off: !this.snaps,
      // It points exactly.
      kinds: { alignment: false, angle: false },
      angleStep: 0,
    }));
    const plan = planOf(elements, { app: 'revit', stories: STORIES, activeStory: 0, ...changes });
    this.store.getState().setPlan(plan, null);
    const view = { scale: SCALE, ox: 0, oy: 0 };
    this.tools.bindCanvas({ view: () => view, redraw: () => {}, scene: () => null });
  }

  /** With settings in place of those that the tool begins with. */
  take(tool: RevitToolSpec, values: Readonly<Record<string, PlacementValue>> = {}): void {
    this.tools.start(tool);
    this.store.getState().updatePlacement((placement) => ({ values: { ...placement.values, ...values } }));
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

  /** What the status bar asks for. */
  get hint(): string | undefined {
    return this.store.getState().toolUi?.hint;
  }
}
