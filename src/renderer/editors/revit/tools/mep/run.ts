import { toast } from 'sonner';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { numberOr } from '../../../../../shared/read';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type {
  RevitCreateSpec,
  RevitNamed,
  RevitTool,
  RevitToolContext,
  RevitToolSettings,
  RevitToolSpec,
} from '../../editorTypes';
import { systemList } from '../../options/optionLists';
import { LineDraft, lineVector } from '../LineDraft';
import type { PlacementValues } from '../placement/defaults';
import { holdDrawing } from '../placement/holdDrawing';
import { revitCurrentLevel, revitToolElement } from '../placement/plan';
import { revitModelSpec, runRevitPlacement } from '../placement/runRevitPlacement';
import { settingsOf } from '../placement/settingsOf';
import { startOnLevel } from '../placement/startRevitPlacement';
import { roundLength, setPlacementValues } from '../placement/values';
import type { RevitToolCommand } from '../toolCommands';
import { type RunKind, type RunTool, type RunValueName, revitMepTable } from './runKinds';
import {
  endHeight,
  joint,
  mepRiserSymbol,
  type RunProgress,
  riserFrom,
  runOutline,
  runSegment,
} from './runSegment';
import { heightOf, isOpenEnd, type RunTarget, runTargetAt } from './runTarget';
import { connectorSize, ELEVATION, inheritedSize, runLook } from './runValues';

const MIN_LENGTH = 0.02;
const SAME_ELEVATION = 1e-6;
/** Maximum difference in metres between heights that count as equal. */
const SAME_HEIGHT = 0.01;
/** Sine of the smallest angle between segments that count as a bend. */
const BENT = 0.001;

const toolFor = (
  tool: RunTool,
  label: string,
  mep: NonNullable<RevitToolSpec['mep']>,
  phase: number,
  more: RevitToolSettings = {},
): RevitToolSpec => ({
  ribbonId: `sys.${tool}`,
  tool,
  label,
  phase,
  mep,
  views: ['plan', 'ceiling'],
  creates: true,
  categories: [revitMepTable[mep].category],
  settings: settingsOf(tool, {
    elements: `${label}s`,
    ...more,
  }),
  create: createRun,
});

export const runTools = {
  duct: toolFor('duct', 'Duct', 'Duct', 3, {
    lists: systemList('duct'),
    sizes: ({ width_m, height_m, diameter_m }) => ({
      ...(width_m && { RBS_CURVE_WIDTH_PARAM: width_m }),
      ...(height_m && { RBS_CURVE_HEIGHT_PARAM: height_m }),
      ...(diameter_m && { RBS_CURVE_DIAMETER_PARAM: diameter_m }),
    }),
  }),
  pipe: toolFor('pipe', 'Pipe', 'Pipe', 3, {
    lists: systemList('pipe'),
    sizes: ({ diameter_m }) => ({ ...(diameter_m && { RBS_PIPE_DIAMETER_PARAM: diameter_m }) }),
  }),
  cableTray: toolFor('cableTray', 'Cable Tray', 'CableTray', 4),
  conduit: toolFor('conduit', 'Conduit', 'Conduit', 4),
};

type Systems = readonly RevitNamed[] | 'reading' | 'failed';

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\d]/gu, '');

/**
 * Finds the system type in the name of a system. Revit numbers the systems of each type, as in "Exhaust Air
 * 2".
 */
const systemNamed = (systems: readonly RevitNamed[], text: string): RevitNamed | undefined =>
  systems
    .filter(({ name }) => lettersOf(name) !== '' && lettersOf(text).includes(lettersOf(name)))
    .toSorted((a, b) => b.name.length - a.name.length)[0];

/** Returns the request for a segment with the type of its system. */
function withSystem(segment: RevitCreateSpec, { kind }: RunKind, system: number | null): RevitCreateSpec {
  if (system === null) return segment;
  const ops = segment.ops.map((op) =>
    op.kind === kind ? { ...op, data: { ...op.data, system_type: { id: system } } } : op,
  );
  return { ...segment, ops };
}

/** Draws ducts, pipes, cable trays and conduits as chains of segments, joined by fittings. */
function createRun(context: RevitToolContext<RunTool>, spec: RevitToolSpec): RevitTool {
  const { tool } = spec;
  const noun = spec.label.toLowerCase();
  const kind = revitMepTable[spec.mep ?? 'Duct'];
  let draft = new LineDraft();
  let run: RunProgress | null = null;
  /** The connector, run or point under the pointer. */
  let aim: RunTarget | null = null;
  let systems: Systems = kind.system ? 'reading' : [];
  /** Functions that send the segments drawn before Revit has listed its systems. */
  let waiting: readonly (() => void)[] = [];
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const set = (changes: PlacementValues<RunTool>) => setPlacementValues(context, changes);
  const isOn = (setting: RunValueName) => values()[setting] !== false;
  const look = () => runLook(kind, { type: context.placement()?.type ?? null, values: values() });

  function endRun(): void {
    const { cursor } = draft;
    draft = new LineDraft();
    draft.cursor = cursor;
    run = null;
  }

  function follow(pointer: ToolPointer): RunTarget {
    const height = (revitCurrentLevel(context)?.z ?? 0) + look().elevation;
    const target = runTargetAt(context, kind, pointer, height);
    draft.cursor = target.point;
    aim = target;
    return target;
  }

  /** Takes over the size and elevation of the element where the run starts. */
  function inherit(start: RunTarget): void {
    const level = revitCurrentLevel(context);
    const z = heightOf(start);
    if (start.kind === 'point' || !level) return;
    const mep = start.kind === 'tap' ? revitToolElement(context, start.element)?.mep : undefined;
    const size = start.kind === 'connector' ? connectorSize(start.connector) : (mep ?? {});
    set({
      ...(isOn('inheritSize') && inheritedSize(kind, size)),
      ...(isOn('inheritElevation') && z !== undefined && { [ELEVATION]: roundLength(z - level.z) }),
    });
  }

  /** Returns the id of the system of the duct, pipe or equipment where a run starts, or null if it has none. */
  function inheritedSystem(start: RunTarget): number | null {
    if (typeof systems === 'string' || start.kind === 'point') return null;
    const text =
      start.kind === 'connector'
        ? start.connector.system
        : revitToolElement(context, start.element)?.mep?.systemType;
    return systemNamed(systems, text ?? '')?.id ?? null;
  }

  function inheritSystem(start: RunTarget): void {
    const inherited = inheritedSystem(start);
    if (kind.system && inherited !== null) set({ [kind.system.key]: inherited });
  }

  /** Returns the system that the user has chosen, or else the usual one. Null if there is none. */
  function systemIn(chosenValues: PlacementValues<RunTool>): number | null {
    const { system: wanted } = kind;
    const chosen = numberOr(wanted && chosenValues[wanted.key], -1);
    if (chosen > 0) return chosen;
    if (!wanted || typeof systems === 'string') return null;
    return (systems.find(({ name }) => wanted.preferred.test(name)) ?? systems[0])?.id ?? null;
  }

  const missingSystem = () => (kind.system && systemIn(values()) === null ? systemProblem() : null);

  /** Returns why there is no system type. */
  function systemProblem(): string {
    if (systems === 'reading') return `Reading the ${noun} system types from Revit…`;
    return systems === 'failed'
      ? `Revit did not list its ${noun} system types: start on a connector, or start the tool again`
      : `No ${noun} system type was found in this document: start on a connector, or add one in Revit`;
  }

  function commit(to: RunTarget): void {
    const level = revitCurrentLevel(context);
    const placement = context.placement();
    const { anchor } = draft;
    if (!run || !anchor || !level || !placement || pointDistance(anchor, to.point) < MIN_LENGTH) return;
    const { start } = run;
    // A segment that starts or ends at a connector takes over its system.
    const isConnected = (run.last === null && start.kind === 'connector') || to.kind === 'connector';
    const isEarly = systems === 'reading';
    const missing = isConnected || isEarly ? null : missingSystem();
    if (missing !== null) {
      toast.message(missing);
      return;
    }
    const joins = isOn('autoConnect');
    const setting = { kind, label: spec.label, placement, level, joins };
    const { next, ...made } = runSegment(setting, run, anchor, to);
    sent++;
    run = next;
    if (next) draft.finish([anchor, to.point], true);
    else endRun();
    const segment = revitModelSpec(context, { ...made, tool });
    // A run can't continue from a segment that was not created.
    const endAfterFailure = () => {
      if (next && run?.last === next.last) endRun();
    };
    const send = (system: number | null) =>
      runRevitPlacement(context, withSystem(segment, kind, system), (isDone) => {
        if (!isDone) endAfterFailure();
      });
    if (!isEarly) {
      send(systemIn(placement.values));
      return;
    }
    const release = holdDrawing(context.store, segment);
    const sendNow = () => {
      release();
      const system = inheritedSystem(start) ?? systemIn(placement.values);
      if (system !== null || isConnected) {
        send(system);
        return;
      }
      toast.message(systemProblem(), { id: 'revit-systems' });
      endAfterFailure();
    };
    waiting = [...waiting, sendNow];
  }

  function readSystems(): void {
    const { system: wanted } = kind;
    if (!wanted) return;
    const finish = (found: Systems) => {
      systems = found;
      const usual = systemIn(values());
      if (usual !== null) set({ [wanted.key]: usual });
      if (run) inheritSystem(run.start);
      for (const send of waiting) send();
      waiting = [];
      context.publish();
    };
    context.edits.lookup('systems', wanted.lookup).then(finish, () => finish('failed'));
  }

  function riser(): number | null {
    const level = revitCurrentLevel(context);
    return run && level ? riserFrom(run, look(), level.z) : null;
  }

  function endHint(): string {
    const { isRound, across, height, elevation, slope } = look();
    const size = isRound
      ? `ø${formatMillimetres(across)}`
      : `${formatMillimetres(across)}×${formatMillimetres(height)}`;
    const at = formatMillimetres(elevation);
    const percent = numberOr(values().slopePct, 1);
    const before = run?.elevationBefore ?? null;
    return [
      `Click to enter the ${noun} end point (${size}, middle elevation ${at}). End on a run for a tee.`,
      before !== null && riser() !== null && `A riser goes from ${formatMillimetres(before)} to ${at} here.`,
      slope !== 0 && `Slope ${slope > 0 ? 'up' : 'down'} ${percent}%.`,
      aim && targetHint(aim),
    ]
      .filter(Boolean)
      .join(' ');
  }

  /**
   * Returns what a click on a connector or another run does, and which elevation to set if the heights
   * differ.
   */
  function targetHint(target: RunTarget): string {
    const level = revitCurrentLevel(context);
    if (target.kind === 'point' || !run || !level || !draft.line) return '';
    const end = endHeight(run, look(), level.z, pointDistance(...draft.line));
    const z = heightOf(target) ?? end;
    const isLevel = Math.abs(end - z) <= SAME_HEIGHT;
    const at = formatMillimetres(z - level.z);
    if (target.kind === 'connector') {
      return isLevel
        ? 'On a connector: the run connects to it.'
        : `On a connector at ${at}: the run slopes to it, unless the middle elevation is set to that.`;
    }
    // Revit can't join runs at different heights with a tee.
    return isLevel
      ? 'On a run: a tee joins it.'
      : `On a run at ${at}: set the middle elevation to that for a tee.`;
  }

  function previewShapes(): readonly PreviewShape[] {
    const { anchor, line, lastDirection } = draft;
    if (!anchor) return [];
    const now = look();
    const isRising = riser() !== null;
    const shapes = isRising ? [...mepRiserSymbol(anchor, now)] : [];
    if (!line) return shapes;
    shapes.push(runOutline(line, now), { kind: 'path', points: line, dash: true });
    const way = lineVector(line);
    const isBent =
      lastDirection !== null && Math.abs(lastDirection.x * way.y - lastDirection.y * way.x) > BENT;
    if (isBent && !isRising) shapes.push(joint(anchor, now));
    if (aim?.kind === 'tap') shapes.push(joint(line[1], now));
    return shapes;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      const refusal = startOnLevel(context, spec);
      if (refusal === undefined) readSystems();
      return refusal;
    },
    down(pointer) {
      const target = follow(pointer);
      if (!revitCurrentLevel(context)) return;
      if (run) {
        commit(target);
        return;
      }
      run = { start: target, last: null, elevationBefore: null, slopedEnd: null };
      draft.anchor = target.point;
      inherit(target);
      inheritSystem(target);
    },
    move: follow,
    escape() {
      if (!run) return 'exit';
      endRun();
      return 'consumed';
    },
    anchor: () => draft.anchor,
    minimum: { noun, length: MIN_LENGTH },
    typedTowards: draft.typedTowards,
    commitTyped(metres) {
      const end = draft.endAfter(metres);
      if (!end) return false;
      commit({ kind: 'point', point: end });
      return true;
    },
    snapFilter: (candidate) => candidate.kind !== 'connector' || isOpenEnd(context, kind, candidate),
    onStoreChange({ placement }, { placement: previous }) {
      if (!run?.last || placement?.tool !== tool || previous?.tool !== tool) return;
      const now = placement.values[ELEVATION];
      const before = previous.values[ELEVATION];
      if (now === before || typeof before !== 'number') return;
      const first = run.elevationBefore ?? before;
      const isAsBefore = typeof now === 'number' && Math.abs(now - first) <= SAME_ELEVATION;
      run = { ...run, elevationBefore: isAsBefore ? null : first };
      context.publish();
      context.redraw();
    },
    overlay(surface) {
      drawPreviewShapes(surface, previewShapes(), 'place');
      draft.drawMeasures(surface, context.typed());
    },
    ui() {
      const isBegun = run !== null;
      const needsSystem = isBegun && !(run?.last === null && run.start.kind === 'connector');
      const warning = needsSystem ? missingSystem() : null;
      return {
        phase: isBegun ? 'end' : 'start',
        hint: isBegun
          ? endHint()
          : `Click to enter the ${noun} start point, on a connector or a ${noun} to continue it.`,
        warning: revitCurrentLevel(context) ? warning : 'This plan has no Revit level',
        chain: sent,
      };
    },
    command(id) {
      const setting = SWITCHES[id];
      const slopeMode = SLOPES[id];
      if (setting) set({ [setting]: !isOn(setting) });
      else if (slopeMode) set({ slopeMode });
      else if (id === 'place.justification') set({ justOpen: values().justOpen !== true });
    },
    pressed(id) {
      const setting = SWITCHES[id];
      if (setting) return isOn(setting);
      if (id === 'place.justification') return values().justOpen === true || look().justification !== null;
      const { slopeMode } = values();
      const present = slopeMode === 'up' || slopeMode === 'down' ? slopeMode : 'off';
      return id in SLOPES ? SLOPES[id] === present : undefined;
    },
    dispose: endRun,
  };
}

const SWITCHES: Readonly<Partial<Record<RevitToolCommand, RunValueName>>> = {
  'place.autoConnect': 'autoConnect',
  'place.inheritElevation': 'inheritElevation',
  'place.inheritSize': 'inheritSize',
};

const SLOPES: Readonly<Partial<Record<RevitToolCommand, string>>> = {
  'place.slopeUp': 'up',
  'place.slopeDown': 'down',
  'place.slopeOff': 'off',
};
