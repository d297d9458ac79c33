import { toast } from 'sonner';
import { numberOr } from '../../../../shared/read';
import { toastButton } from '../../../kit/notices/toastButton';
import { nextElementName } from '../../../plans/rooms/nextElementName';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { RevitLevelDialog } from '../dialogs/RevitLevelDialog';
import type {
  PlacementValue,
  RevitCreateSpec,
  RevitDialogTool,
  RevitToolContext,
  RevitToolSpec,
} from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { storyPlanView } from '../store/readers';
import type { PlacementValues } from './placement/defaults';
import { revitModelSpec } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { startRevitPlacement } from './placement/startRevitPlacement';
import { roundLength, setPlacementValues, valueText } from './placement/values';

/** Maximum difference in metres between elevations that count as the same level. */
const SAME_LEVEL = 0.0005;
const DEFAULT_SPACING = 4;
const MIN_SPACING = 0.5;

const toolFor = (ribbonId: string): RevitToolSpec => ({
  ribbonId,
  tool: 'level',
  label: 'Level',
  views: ['plan', 'ceiling', '3d', 'image'],
  creates: true,
  settings: settingsOf('level', {
    elements: 'Levels',
    fixedType: { family: 'Level', type: 'Level Head' },
  }),
  Dialog: RevitLevelDialog,
  create: createLevel,
});

export const levelTools = {
  architecture: toolFor('arch.level'),
  structure: toolFor('str.level'),
};

const elevationIn = (value: PlacementValue | undefined): number | null => numberOr(value, null);

type Proposal = Readonly<Record<'DATUM_TEXT' | 'LEVEL_ELEV', PlacementValue>>;

interface NewLevel {
  readonly spec: RevitCreateSpec;
  readonly name: string;
  readonly plan: boolean;
  readonly ceiling: boolean;
  /** Values that the dialog proposes for the next level. */
  readonly next: Proposal;
}

/** Creates levels. Their names and elevations are typed in a dialog, or elevations are picked on a strip. */
function createLevel(context: RevitToolContext<'level'>, spec: RevitToolSpec): RevitDialogTool {
  const { store, edits } = context;
  /** Levels that Revit has not listed yet. */
  const sending = new Set<{ readonly name: string; readonly elevation_m: number }>();
  let proposed: Proposal | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const set = (changes: PlacementValues<'level'>) => setPlacementValues(context, changes);
  const makesPlan = () => values().makePlanView !== false;
  const makesCeiling = () => values().makeCeilingPlan === true;

  function refusal(name: string, elevation: number | null): string | null {
    const levels = [...store.getState().levels, ...sending];
    if (name === '') return 'A level needs a name';
    if (elevation === null) return 'Type the elevation of the new level';
    if (levels.some((level) => level.name === name)) {
      return `The name "${name}" is already in use by another level`;
    }
    const same = levels.find(({ elevation_m }) => Math.abs(elevation_m - elevation) <= SAME_LEVEL);
    return same ? `Level ${same.name} is already at that elevation` : null;
  }

  function spacingBelow(elevation: number): number {
    const below = [...store.getState().levels, ...sending].filter(
      ({ elevation_m }) => elevation_m < elevation,
    );
    const gap = elevation - Math.max(...below.map(({ elevation_m }) => elevation_m));
    return Number.isFinite(gap) && gap > MIN_SPACING ? gap : DEFAULT_SPACING;
  }

  async function place(): Promise<void> {
    if (!context.placement()) return;
    // Pressing OK or Enter twice must not create a level that was only proposed.
    const { DATUM_TEXT, LEVEL_ELEV } = values();
    const isUnchanged = DATUM_TEXT === proposed?.DATUM_TEXT && LEVEL_ELEV === proposed?.LEVEL_ELEV;
    if (sending.size > 0 && isUnchanged) return;
    const name = valueText(values().DATUM_TEXT).trim();
    const elevation = elevationIn(values().LEVEL_ELEV);
    const problem = refusal(name, elevation);
    if (problem !== null || elevation === null) {
      toast.message(problem);
      return;
    }
    const plan = makesPlan();
    const ceiling = makesCeiling();
    const op = revitCreateOp(
      'Level',
      { elevation: roundLength(elevation), name, plan_view: plan, ...(ceiling && { ceiling_plan: true }) },
      { class: 'Level', name },
      1,
    );
    const made: NewLevel = {
      spec: revitModelSpec(context, { label: `Create Level ${name}`, tool: 'level', ops: [op] }),
      name,
      plan,
      ceiling,
      next: {
        DATUM_TEXT: nextElementName(name),
        LEVEL_ELEV: roundLength(elevation + spacingBelow(elevation)),
      },
    };
    set({ DATUM_TEXT: name });
    await send(made, made.spec.key, { DATUM_TEXT: name, LEVEL_ELEV: elevation });
  }

  /** Proposes new values, but keeps those that the user has changed in the meantime. */
  function propose(next: Proposal, last: Proposal): void {
    const current = values();
    set({
      ...(current.DATUM_TEXT === last.DATUM_TEXT && { DATUM_TEXT: next.DATUM_TEXT }),
      ...(current.LEVEL_ELEV === last.LEVEL_ELEV && { LEVEL_ELEV: next.LEVEL_ELEV }),
    });
  }

  async function send(level: NewLevel, key: string, tried: Proposal): Promise<void> {
    const { spec, name, next } = level;
    const underway = { name, elevation_m: numberOr(tried.LEVEL_ELEV, 0) };
    sending.add(underway);
    sent++;
    proposed = next;
    propose(next, tried);
    context.publish();
    try {
      const { status, created } = await edits.runCreate({ ...spec, key }, (again) => {
        void send(level, again, tried);
      });
      if (status !== 'applied') {
        propose(tried, next);
        return;
      }
      await edits.syncLevels();
      showCreated(name, created.get(spec.ops[0]?.key ?? '')?.[0], level);
    } finally {
      sending.delete(underway);
      context.publish();
    }
  }

  function showCreated(name: string, id: number | undefined, made: Pick<NewLevel, 'plan' | 'ceiling'>): void {
    const { plan } = store.getState();
    const story = plan?.stories.find(({ revitId }) => revitId !== undefined && revitId === id);
    const plans = [made.plan && 'floor', made.ceiling && 'ceiling'].filter(Boolean).join(' and ');
    const withPlans = plans && ` with its ${plans} plan${made.plan && made.ceiling ? 's' : ''}`;
    const open = () => {
      if (story) store.getState().openView(storyPlanView(story.index, store.getState().plan));
    };
    toast.success(`${name} created${withPlans}`, story && toastButton('Open', open));
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start() {
      startRevitPlacement(context, spec);
      return undefined;
    },
    ui: () => ({
      phase: sending.size > 0 ? 'sending' : 'card',
      hint: 'Level: type the elevation and the name, or click on the strip; OK places it, Esc closes.',
      chain: sent,
    }),
    ok: () => void place(),
    command(id) {
      if (id === 'place.makePlanView') set({ makePlanView: !makesPlan() });
      else if (id === 'place.makeCeilingPlan') set({ makeCeilingPlan: !makesCeiling() });
    },
    pressed(id) {
      if (id === 'place.makePlanView') return makesPlan();
      return id === 'place.makeCeilingPlan' ? makesCeiling() : undefined;
    },
  };
}
