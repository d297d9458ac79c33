import { toast } from 'sonner';
import { numberOr } from '../../../../../shared/read';
import { countLabel } from '../../../../kit/text/text';
import { startSnap } from '../../../../plans/snap/snapTypes';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import type {
  RevitSketch,
  RevitTool,
  RevitToolContext,
  RevitToolSpec,
  RevitToolTraits,
  SketchLine,
} from '../../editorTypes';
import { revitCreateOp } from '../../edits/placementOps';
import { revitCurrentLevel, storyViewElements } from '../placement/plan';
import {
  createPlacementRunner,
  revitAnnotationOp,
  revitAnnotationSpec,
  revitModelSpec,
} from '../placement/runRevitPlacement';
import { startRevitPlacement } from '../placement/startRevitPlacement';
import { setPlacementValues } from '../placement/values';
import type { RevitToolCommand } from '../toolCommands';
import { UnfinishedDrawings } from '../UnfinishedDrawings';
import { AutomaticCeiling } from './AutomaticCeiling';
import { drawSketchLines } from './drawSketch';
import { joinWallLines } from './joinWallLines';
import { type RevitSketchKind, revitSketchKinds, type SketchTool } from './kinds';
import { SketchPen } from './SketchPen';
import { DEFAULT_SLOPE, type SketchedCourse, sketchedCourse, sketchedElementData } from './sketchData';
import { validateRevitSketch } from './validateRevitSketch';

/** Largest gap between line ends that is closed automatically, in metres. */
const REACH = 0.5;

const MODES: Readonly<Partial<Record<RevitToolCommand, RevitSketch['mode']>>> = {
  'place.line': 'line',
  'place.rectangle': 'rect',
  'place.polygon': 'polygon',
  'place.pickWalls': 'pickWalls',
  'place.pickLines': 'pickLines',
  'place.select': 'select',
};

const toolFor = (
  ribbonId: string,
  tool: SketchTool,
  label: string,
  more: Partial<RevitToolTraits> = {},
): RevitToolSpec => {
  const kind: RevitSketchKind = revitSketchKinds[tool];
  return {
    ribbonId,
    tool,
    label,
    views: ['plan'],
    creates: true,
    phase: 4,
    categories: kind.types,
    sketch: kind,
    settings: kind.settings,
    create: (context, spec) => createSketchTool(context, spec, kind),
    ...more,
  };
};

const ANNOTATES: Partial<RevitToolTraits> = { views: ['plan', 'ceiling'], phase: 5, annotates: true };

export const sketchTools = {
  floor: toolFor('arch.floor', 'floor', 'Floor'),
  structuralFloor: toolFor('str.floor', 'floor', 'Structural Floor', { structural: true }),
  roof: toolFor('arch.roof', 'roof', 'Roof'),
  ceiling: toolFor('arch.ceiling', 'ceiling', 'Ceiling', { views: ['ceiling'] }),
  railing: toolFor('arch.railing', 'railing', 'Railing'),
  region: toolFor('ann.region', 'region', 'Filled Region', ANNOTATES),
  revisionCloud: toolFor('ann.revisionCloud', 'cloud', 'Revision Cloud', ANNOTATES),
};

const unfinishedSketches = new UnfinishedDrawings<SketchLine>();

const emptySketch = ({ label, open = false, slopes = false, op }: RevitSketchKind): RevitSketch => ({
  label,
  open,
  slopes,
  mode: op === 'RevisionCloud' ? 'rect' : 'line',
  segments: [],
  selected: null,
  problem: null,
});

function createSketchTool(
  context: RevitToolContext<SketchTool>,
  spec: RevitToolSpec,
  kind: RevitSketchKind,
): RevitTool {
  const { tool } = spec;
  const { store } = context;
  const place = createPlacementRunner(context);
  const storedSketch = unfinishedSketches.of(context, spec);
  const pen = new SketchPen(context, kind);
  /** Handles the pointer while there is no sketch. */
  const ceiling = new AutomaticCeiling(context);
  let culprits: ReadonlySet<string> = new Set();
  let isSending = false;
  /** Lines before each change, latest last. Used by Undo. */
  let earlier: readonly (readonly SketchLine[])[] = [];

  const values = () => context.placement()?.values ?? {};
  const sketch = () => store.getState().sketch;
  const updateSketch = store.getState().updateSketch;

  function open(next: RevitSketch | null): void {
    pen.drop();
    culprits = new Set();
    earlier = [];
    store.getState().setSketch(next);
  }

  /** Discards the sketch. The ceiling tool then places ceilings by click again; all others end. */
  function leave(): 'exit' | 'consumed' {
    storedSketch.keep([]);
    if (tool !== 'ceiling') return 'exit';
    open(null);
    return 'consumed';
  }

  function change(segments: readonly SketchLine[]): void {
    earlier = [...earlier, sketch()?.segments ?? []];
    show(segments);
  }

  function show(segments: readonly SketchLine[]): void {
    culprits = new Set();
    updateSketch({ segments, selected: null, problem: null });
  }

  function undo({ segments }: RevitSketch): void {
    const last = segments.at(-1);
    const before = earlier.at(-1) ?? segments.slice(0, -1);
    if (isSending) return;
    if (pen.hasOnlyBegun) pen.drop();
    else if (earlier.length > 0 || last) {
      earlier = earlier.slice(0, -1);
      if (last && before.length < segments.length) pen.goBackTo(last.a);
      show(before);
    }
  }

  function add(lines: readonly SketchLine[]): void {
    if (lines.length === 0) return;
    change(joinWallLines([...(sketch()?.segments ?? []), ...lines], storyViewElements(context)));
  }

  function blame(problem: string, lines: readonly string[]): void {
    culprits = new Set(lines);
    updateSketch({ problem });
    toast.message(problem);
  }

  function send(course: SketchedCourse, onDone?: (isDone: boolean) => void): void {
    const common = sketchedElementData(context, kind);
    const view = context.targetView();
    if (!common) return;
    const { op: name, category, annotates, title = name } = kind;
    const data = { ...common, ...course.data };
    const op = annotates
      ? revitAnnotationOp(name, data, category, 1)
      : revitCreateOp(name, data, { category: { builtin: category } }, 1);
    const label = `Create ${spec.structural ? spec.label : title}`;
    const placement = { label, tool, ops: [op], ghost: [course.ghost] };
    const made =
      annotates && view ? revitAnnotationSpec(context, view, placement) : revitModelSpec(context, placement);
    if (!made) return;
    isSending = true;
    place(made, (isDone) => {
      isSending = false;
      onDone?.(isDone);
    });
  }

  function finish(): void {
    const drawn = sketch()?.segments;
    if (!drawn || isSending) return;
    const check = validateRevitSketch(drawn, { open: kind.open === true, reach: REACH });
    const [, ...others] = check.loops;
    if (check.problem !== null) blame(check.problem, check.culprits);
    else if (kind.oneLoop && others.length > 0) {
      blame(
        kind.oneLoop,
        others.flatMap(({ segments }) => segments),
      );
    } else {
      send(sketchedCourse(kind, check, drawn), (isDone) => {
        if (isDone) context.exit();
        else storedSketch.keep(drawn);
      });
      if (isSending) storedSketch.keep([]);
    }
  }

  function toggleSlope(): void {
    const { selected, segments } = sketch() ?? { selected: null, segments: [] };
    if (selected === null) {
      setPlacementValues(context, { definesSlope: values().definesSlope === false });
      return;
    }
    const usual = numberOr(values().slopeDeg, DEFAULT_SLOPE);
    updateSketch({
      segments: segments.map((line) =>
        line.id === selected ? { ...line, slope: !line.slope, angle: line.angle ?? usual } : line,
      ),
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    get noSnaps() {
      const mode = sketch()?.mode;
      return mode === undefined || mode === 'pickWalls' || mode === 'select';
    },
    start() {
      if (kind.annotates && !context.targetView()) return `${spec.label}: this tab shows no Revit view`;
      if (!kind.annotates && !revitCurrentLevel(context)) {
        return `${spec.label}: this plan has no Revit level to place on`;
      }
      startRevitPlacement(context, spec);
      if (tool === 'floor') setPlacementValues(context, { structural: spec.structural === true });
      store.getState().setSelected([]);
      const segments = storedSketch.lines;
      open(tool === 'ceiling' && segments.length === 0 ? null : { ...emptySketch(kind), segments });
      return undefined;
    },
    down(pointer) {
      if (isSending) return;
      if (sketch()) {
        add(pen.press(pointer));
        return;
      }
      const course = ceiling.press(pointer.raw);
      if (course) send(course);
    },
    move(pointer) {
      if (sketch()) pen.move(pointer);
      else ceiling.move(pointer.raw);
    },
    escape() {
      const drawn = sketch();
      if (pen.anchor) pen.drop();
      else if (!drawn) return 'exit';
      else if (drawn.selected !== null) updateSketch({ selected: null });
      else if (drawn.segments.length === 0) return leave();
      else if (drawn.mode !== 'select') {
        pen.drop();
        updateSketch({ mode: 'select' });
      } else toast.message(`Finish ✔ or Cancel ✘ the ${kind.label.toLowerCase()} to leave sketch mode`);
      return 'consumed';
    },
    tab: () => sketch()?.mode === 'pickWalls' && pen.tab(),
    key({ key }) {
      const drawn = sketch();
      if (key === 'Enter' && drawn && drawn.segments.length > 0 && !pen.anchor) {
        finish();
        return true;
      }
      if ((key !== 'Delete' && key !== 'Backspace') || !drawn?.selected || isSending) return false;
      change(drawn.segments.filter(({ id }) => id !== drawn.selected));
      updateSketch({ selected: null });
      return true;
    },
    anchor: () => pen.anchor,
    typedTowards: pen.typedTowards,
    drawsRectangle: () => sketch()?.mode === 'rect' && pen.anchor !== null,
    commitTyped(metres) {
      const lines = pen.typed(metres);
      add(lines ?? []);
      return lines !== null;
    },
    extraSnaps() {
      const ends = (sketch()?.segments ?? []).flatMap(({ a, b }) => [a, b]);
      const start = pen.chainStart;
      return [
        ...ends.map((point) => ({ ...point, kind: 'endpoint' as const })),
        ...(start ? [startSnap(start, !pen.hasOnlyBegun)] : []),
      ];
    },
    overlay(surface) {
      const drawn = sketch();
      if (!drawn) {
        ceiling.draw(surface);
        return;
      }
      drawSketchLines(surface, drawn.segments, { culprits, chosen: [drawn.selected, pen.hovered] });
      pen.draw(surface);
    },
    ui() {
      const drawn = sketch();
      if (!drawn) return { phase: isSending ? 'sending' : 'auto', hint: ceiling.hint };
      const { mode, selected, segments, problem } = drawn;
      const count = segments.length;
      const sketched = count > 0 ? `${countLabel(count, 'line')} sketched. ` : '';
      const what = kind.open ? 'path' : 'boundary';
      return {
        phase: isSending ? 'sending' : mode,
        hint: `${pen.hint(mode, selected)} ${sketched}Finish ✔ when the ${what} is done.`,
        warning: problem,
        chain: count,
      };
    },
    command(id) {
      const drawn = sketch();
      const mode = MODES[id];
      if (mode && drawn) {
        pen.drop();
        updateSketch(mode === 'select' ? { mode } : { mode, selected: null });
      } else if (id === 'place.undo' && drawn) undo(drawn);
      else if (id === 'place.finish') finish();
      else if (id === 'place.cancel') {
        if (leave() === 'exit') context.exit();
      } else if (id === 'place.sketchCeiling' && !drawn) open(emptySketch(kind));
      else if (id === 'place.autoCeiling' && drawn) {
        if (drawn.segments.length > 0) toast.message('Finish ✔ or Cancel ✘ the sketch first');
        else open(null);
      } else if (id === 'place.definesSlope') toggleSlope();
      else if (id === 'place.chain') {
        setPlacementValues(context, { chain: values().chain === false });
      }
    },
    pressed(id) {
      const mode = sketch()?.mode;
      if (id === 'place.autoCeiling') return mode === undefined;
      if (id === 'place.sketchCeiling') return mode !== undefined;
      if (id === 'place.undo') return mode === undefined ? undefined : false;
      return id in MODES ? MODES[id] === mode : undefined;
    },
    onStoreChange(state, previous) {
      const segments = state.sketch?.segments;
      if (!segments || segments === previous.sketch?.segments) return;
      storedSketch.keep(segments);
      // The Options Bar may have changed a slope.
      context.redraw();
    },
  };
}
