import { useEffect, useRef, useState } from 'react';
import type { PlanPoint } from '../../../shared/cad/plan';
import { Notice } from '../../../shared/lifecycle';
import { GlassButton } from '../../kit/controls/GlassButton';
import { formatMillimetres } from '../../kit/text/typedNumber';
import { PlanCanvas } from '../canvas/PlanCanvas';
import type { PlanCanvasHandle } from '../canvas/planCanvasTypes';
import type { DrawingSurface } from '../draw/screen';
import { wallPolygon } from '../rooms/wallHits';
import { buildPlanScene } from '../scene/buildPlanScene';
import { planStyleMaps } from '../scene/planStyleMaps';
import { SnapSettingsDialog } from '../snap/SnapSettingsDialog';
import { snapIndexFor } from '../snap/snapIndexFor';
import type { SnapPrefs } from '../snap/snapTypes';
import { archicadHouse } from '../testing/archicadHouse';
import { DrawingToolSession } from './DrawingToolSession';
import { drawAngleArc, drawDimensionLine } from './dimensionLines';
import { drawPreviewShapes, type PreviewShape } from './previewShapes';
import type { DrawingTool, ToolContext, ToolPointer, ToolSpec, ToolUiState } from './toolTypes';

const THICKNESS = 0.2;

/** Draws walls from point to point, without storing them. */
class WallTool implements DrawingTool<boolean> {
  #points: readonly PlanPoint[] = [];
  #end: PlanPoint | null = null;

  constructor(
    readonly spec: ToolSpec<boolean>,
    readonly context: ToolContext,
  ) {}

  start(): undefined {}
  dispose() {}
  up() {}
  key = () => false;
  anchor = () => this.#points.at(-1) ?? null;
  ui = () => ({ hint: this.anchor() ? 'Next point, or type a length' : 'First point of the wall' });

  down({ point }: ToolPointer) {
    this.#points = [...this.#points, point];
  }
  move({ point }: ToolPointer) {
    this.#end = point;
  }
  escape() {
    if (this.#points.length === 0) return 'exit' as const;
    this.#points = [];
    return 'consumed' as const;
  }
  commitTyped(metres: number) {
    const from = this.anchor();
    const to = this.#end;
    const length = from && to ? Math.hypot(to.x - from.x, to.y - from.y) : 0;
    if (!from || !to || length === 0) return false;
    const along = (a: number, b: number) => a + ((b - a) / length) * metres;
    this.#points = [...this.#points, { x: along(from.x, to.x), y: along(from.y, to.y) }];
    return true;
  }
  overlay(surface: DrawingSurface) {
    const wall = (a: PlanPoint, b: PlanPoint): PreviewShape => ({
      kind: 'poly',
      rings: [wallPolygon(a, b, THICKNESS)],
    });
    const drawn = this.#points.slice(1).map((point, at) => wall(this.#points[at] ?? point, point));
    drawPreviewShapes(surface, drawn, 'placed');
    const from = this.anchor();
    const to = this.#end;
    if (!from || !to) return;
    drawPreviewShapes(surface, [wall(from, to)], 'place');
    const length = formatMillimetres(Math.hypot(to.x - from.x, to.y - from.y));
    drawDimensionLine(surface, from, to, length, this.context.typed());
    drawAngleArc(surface, from, to);
  }
}

const WALL: ToolSpec<boolean> = {
  tool: 'wall',
  ribbonId: 'draw.wall',
  label: 'Wall',
  create: (context, spec) => new WallTool(spec, context),
};

/** A minimal editor. Its store only contains whether a tool is running. */
class Drawing {
  readonly changed = new Notice<[state: boolean, previous: boolean]>();
  readonly scene = buildPlanScene(archicadHouse, 0, planStyleMaps(archicadHouse));
  isRunning = false;
  ui: ToolUiState | null = null;
  prefs: SnapPrefs = { off: false, kinds: {}, angleStep: 0 };

  readonly session = new DrawingToolSession<boolean>({
    story: () => this.scene.story,
    snaps: ({ index }, onReady, force) => snapIndexFor(archicadHouse, index, onReady, force),
    snapPrefs: () => this.prefs,
    canStart: () => true,
    makeTool: (spec, context) => spec.create(context, spec),
    publishUi: (ui) => this.#change(this.isRunning, () => (this.ui = ui)),
    setTool: (tool) => this.#change(tool !== null, () => (this.ui = tool === null ? null : this.ui)),
    toolRunning: (state) => state,
    setLastPlaced: () => {},
    selectPlaced: () => {},
    subscribe: this.changed.on,
  });

  #change(next: boolean, change: () => void) {
    const previous = this.isRunning;
    this.isRunning = next;
    change();
    this.changed.emit(next, previous);
  }
}

function DrawWalls() {
  const [drawing] = useState(() => new Drawing());
  const [, redraw] = useState(0);
  const [showsSnaps, setShowsSnaps] = useState(false);
  const canvas = useRef<PlanCanvasHandle>(null);
  const { session, ui, scene } = drawing;

  useEffect(() => {
    const stopFollowing = drawing.changed.on(() => redraw((count) => count + 1));
    const unbind = session.bindCanvas({
      view: () => canvas.current?.view() ?? { scale: 20, ox: 0, oy: 0 },
      redraw: () => canvas.current?.redraw(),
      scene: () => scene,
    });
    const onKey = (event: KeyboardEvent) => session.onKey(event) && event.preventDefault();
    window.addEventListener('keydown', onKey);
    session.start(WALL);
    return () => {
      window.removeEventListener('keydown', onKey);
      unbind();
      session.dispose();
      stopFollowing();
    };
  }, [drawing, session, scene]);

  return (
    <>
      <div className="mb-3 flex items-center gap-4">
        <GlassButton size="sm" disabled={ui !== null} onClick={() => session.start(WALL)}>
          Draw walls
        </GlassButton>
        <GlassButton size="sm" onClick={() => setShowsSnaps(true)}>
          Snaps
        </GlassButton>
        <output>{[ui?.hint, ui?.typed, ui?.snapLabel].filter(Boolean).join(' · ')}</output>
      </div>
      <div className="relative h-160 overflow-hidden rounded-lg border">
        <PlanCanvas
          ref={canvas}
          scene={scene}
          pointerMode={ui ? 'tool' : 'default'}
          onToolPointer={session.handlers}
          overlay={(surface) => session.overlay(surface)}
          cursor={ui ? 'crosshair' : null}
        />
        {showsSnaps && (
          <SnapSettingsDialog
            snaps={drawing.prefs}
            setSnaps={(change) => {
              drawing.prefs = { ...drawing.prefs, ...change };
              redraw((count) => count + 1);
            }}
            notYet={['Tangents']}
            tips="Hold Shift to draw straight. Tab goes through what can be snapped to."
            onClose={() => setShowsSnaps(false)}
          />
        )}
      </div>
    </>
  );
}

export default { 'Drawing walls': DrawWalls };
