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
import type { PlacementValues } from '../placement/defaults';
import { createToolSession } from '../toolSession';

const STORIES: readonly PlanStory[] = [
  { index: 0, name: 'Level 1', level: 0, height: 3, revitId: 10, revitViewId: 20 },
  { index: 1, name: 'Level 2', level: 3, height: 3, revitId: 11, revitViewId: 21 },
];

const DONE: RevitOutcome = { status: 'done', reply: {} };

/** Operates the drawing tools of a simulated Revit model and records their requests. */
export class ToolHand extends PlanHand<RevitDocState> {
  readonly store = createRevitDocStore('/house.rvt');
  readonly created: RevitCreateSpec[] = [];
  readonly edited: { readonly edit: RevitEditSpec; readonly ids: readonly string[] | undefined }[] = [];
  /** Types available in the model. */
  types: readonly RevitTypeRecord[] = [];
  /** Whether Revit returns its types. */
  listsTypes = true;
  /** Result of a lookup; null if the lookup fails. */
  items: readonly RevitNamed[] | null = [];
  /** Whether the pointer snaps to the plan. */
  snaps = false;
  /** Parameters of types and elements, keyed by id. */
  parameters: ReadonlyMap<string, RevitParameters> = new Map();
  /** Whether Revit rejects all placements. */
  refuses = false;
  /** Whether the responses to placements get lost. */
  losesAnswers = false;
  /** Retries the last placement, as the user can from its error message. */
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
    // Tools call no other functions of the controller.
    this.edits = edits as RevitEditsController;
    this.tools = createToolSession(this.store, this.edits, () => ({
      off: !this.snaps,
      // The tests use exact coordinates.
      kinds: { alignment: false, angle: false },
      angleStep: 0,
    }));
    const plan = planOf(elements, { app: 'revit', stories: STORIES, activeStory: 0, ...changes });
    this.store.getState().setPlan(plan, null);
    this.holdPlan();
  }

  /** Data of the first operation of each placement. */
  get placed() {
    return this.created.map(({ ops }) => ops[0]?.data ?? {});
  }

  /** Starts a tool and overrides some of its initial values. */
  take(tool: RevitToolSpec, values: PlacementValues = {}): void {
    this.tools.start(tool);
    this.store.getState().updatePlacement((placement) => ({ values: { ...placement.values, ...values } }));
  }
}
