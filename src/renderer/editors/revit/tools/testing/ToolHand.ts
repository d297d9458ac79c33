import type { PlanDocument, PlanElement, PlanStory } from '../../../../../shared/cad/plan';
import { planOf } from '../../../../plans/testing/planOf';
import { placementStatus, refusedEdit } from '../../../kit/edits/outcome';
import { PlanHand } from '../../../kit/testing/PlanHand';
import type {
  RevitCreateSpec,
  RevitDocState,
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
import type { PlacementValues } from '../placement/defaults';

const STORIES: readonly PlanStory[] = [
  { index: 0, name: 'Level 1', level: 0, height: 3, revitId: 10, revitViewId: 20 },
  { index: 1, name: 'Level 2', level: 3, height: 3, revitId: 11, revitViewId: 21 },
];

const DONE: RevitOutcome = { status: 'done', reply: {} };

/** Works with the tools of a model that is open in Revit, and notes what they ask for. */
export class ToolHand extends PlanHand<RevitDocState> {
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
  /** Takes up the offer to send the last placement again. */
  retry: () => void = () => {};
  readonly edits: RevitEditsController;
  readonly tools;
  #nextId = 1000;

  constructor(elements: readonly PlanElement[] = [], changes: Partial<PlanDocument> = {}) {
    super();
    const edits: Partial<RevitEditsController> = {
      runCreate: async (spec, onRetry) => {
        this.created.push(spec);
        this.retry = () => onRetry?.(spec.key);
        const made = spec.ops.map(({ key }) => [key, [this.#nextId++]] as const);
        const refused = this.refuses ? refusedEdit('Revit refused it') : DONE;
        const outcome: RevitOutcome = this.losesAnswers ? { status: 'unknown', message: '' } : refused;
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
    this.edits = edits as RevitEditsController;
    this.tools = createRevitToolHost(this.store, this.edits, () => ({
      off: !this.snaps,
      // It points exactly.
      kinds: { alignment: false, angle: false },
      angleStep: 0,
    }));
    const plan = planOf(elements, { app: 'revit', stories: STORIES, activeStory: 0, ...changes });
    this.store.getState().setPlan(plan, null);
    this.holdPlan();
  }

  /** What each placement says of its first element. */
  get placed() {
    return this.created.map(({ ops }) => ops[0]?.data ?? {});
  }

  /** With settings in place of those that the tool begins with. */
  take(tool: RevitToolSpec, values: PlacementValues = {}): void {
    this.tools.start(tool);
    this.store.getState().updatePlacement((placement) => ({ values: { ...placement.values, ...values } }));
  }
}
