import type { ArchicadLiveState } from '../../../../../shared/cad/archicad/link';
import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import { planOf } from '../../../../plans/testing/planOf';
import { PlanHand } from '../../../kit/testing/PlanHand';
import type {
  ArchicadEditorState,
  ArchicadEdits,
  ArchicadOutcome,
  ArchicadToolSpec,
  CreateSpec,
  EditSpec,
} from '../../editorTypes';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { initialDrawSettings } from '../settings/toolSettings';
import { createToolSession, endUnavailableTools, noPlacedElements } from '../toolSession';

/** Operates the tools of a project that is open in Archicad, and records their edits. Snapping is off. */
export class ToolHand extends PlanHand<ArchicadEditorState> {
  readonly store = createArchicadEditorStore('/house.pln');
  readonly created: CreateSpec[] = [];
  readonly edited: { readonly spec: EditSpec; readonly ids: readonly string[] | undefined }[] = [];
  /** Result of every edit. */
  outcome: ArchicadOutcome = { status: 'waiting' };
  readonly placed = noPlacedElements();
  readonly tools;

  constructor(elements: readonly PlanElement[] = [], changes: Partial<PlanDocument> = {}) {
    super();
    const edits: Partial<ArchicadEdits> = {
      runCreate: async (spec) => {
        this.created.push(spec);
        return {
          status: this.outcome.status === 'refused' ? 'failed' : 'applied',
          created: spec.items.map((_, at) => `new ${at}`),
          outcome: this.outcome,
        };
      },
      runEdit: async (spec, ids) => {
        this.edited.push({ spec, ids });
        return this.outcome;
      },
    };
    // Tools use only these two methods.
    this.tools = createToolSession(this.store, edits as ArchicadEdits, this.placed);
    endUnavailableTools(this.store, this.tools);
    this.store.getState().setPlan(planOf(elements, changes), null);
    this.store.getState().changeSnaps({ off: true });
    this.setLive();
    this.holdPlan();
  }

  /** Returns the data of the last created element, as it is sent to Archicad. */
  get lastMade() {
    return JSON.parse(JSON.stringify(this.created.at(-1)?.items[0] ?? null));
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
}
