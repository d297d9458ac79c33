import { Vector3 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import { matchesChord } from '../../../kit/commands/command';
import { boxSelectMode } from '../../../kit/marquee';
import { isDoubleClick, type PointerMoment } from '../../../plans/tools/clicks';
import type { RhinoDocState, RhinoFrame, RhinoSnapHit, RhinoView, RhinoViewName } from '../editorTypes';
import type { RhinoTabEditor } from '../root/editors';
import { rhinoDirToViewer, rhinoToViewer, viewerToRhino } from '../scene/frame';
import { isSelectableInRhino } from '../store/visibility';
import { previewGeometry, previewLines } from './commandPreview';
import { HandleDrag, type TypedValue } from './HandleDrag';
import type { RhinoGumball } from './RhinoGumball';
import type { RhinoViewportEngine } from './RhinoViewportEngine';
import { alongAxis, pixelAt, raycasterAt } from './viewCameras';
import { rhinoViewCPlanes } from './viewPresets';

/** A selection rectangle, from its start to the pointer. */
export interface SelectionBand {
  readonly view: RhinoViewName;
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** Marks that are shown over the views while the pointer is in use. */
export interface PointerMarks {
  readonly band: SelectionBand | null;
  readonly snap: (RhinoSnapHit & { readonly view: RhinoViewName }) | null;
  readonly typed: TypedValue | null;
}

export const noMarks: PointerMarks = { band: null, snap: null, typed: null };

type Press = Pick<MouseEvent, 'clientX' | 'clientY' | 'button' | 'buttons' | 'timeStamp'> &
  Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey'>;

interface Place {
  readonly view: RhinoView;
  readonly x: number;
  readonly y: number;
}

/** Distance in pixels from which a movement counts as a drag instead of a click. */
const DRAG_PIXELS = 4;
/**
 * Tolerance in pixels by which a curve on a face may lie behind the point under the pointer and still count as
 * visible. Needed because faces slope away from the viewer.
 */
const SLOPE = 12;
/** Time in ms that Rhino may take to compute the exact point on a curve before the drawn line is used. */
const EXACT_POINT_MS = 2000;
const VIEW_ALONG_AXIS = 'This view can’t show that distance. Click in another view, or type the distance.';
const INEXACT_POINT = 'Rhino did not return the exact point, so this one may lie slightly off the curve.';

/**
 * Handles the pointer in the views: hovering, selecting, points for commands, dragging the handles, and
 * picking for panels.
 */
export class ViewPointer {
  readonly #preview = previewLines();
  readonly #drag: HandleDrag;
  #press: (SelectionBand & { readonly moved: boolean }) | null = null;
  /** Where the right button was pressed, as long as this may become a click. */
  #rightPress: { readonly x: number; readonly y: number } | null = null;
  /** Last press that has picked a point for a command, unless a key was pressed since. */
  #pick: PointerMoment | null = null;
  /** Finds what is under the pointer, unless it has left the views. */
  #pointAgain = () => {};
  #frame = 0;
  #marks = noMarks;

  constructor(
    private readonly editor: RhinoTabEditor,
    private readonly engine: RhinoViewportEngine,
    handles: RhinoGumball,
    private readonly onMarks: (marks: PointerMarks) => void,
  ) {
    this.#drag = new HandleDrag(editor, engine, handles, (typed) => this.#mark({ typed }));
    engine.overlays.add(this.#preview);
    // Captured first, so that Escape only cancels the drag and keeps the selection.
    window.addEventListener('keydown', this.#onKeyDown, { capture: true });
  }

  dispose(): void {
    window.removeEventListener('keydown', this.#onKeyDown, { capture: true });
    cancelAnimationFrame(this.#frame);
    this.#drag.dispose();
    this.#preview.removeFromParent();
    this.#preview.geometry.dispose();
    this.#preview.material.dispose();
  }

  get #state() {
    return this.editor.store.getState();
  }

  #placeOf(name: RhinoViewName, { clientX, clientY }: Press): Place | null {
    const view = this.engine.views.get(name);
    if (!view) return null;
    const { left, top } = view.element.getBoundingClientRect();
    return { view, x: clientX - left, y: clientY - top };
  }

  #mark(marks: Partial<PointerMarks>): void {
    const next = { ...this.#marks, ...marks };
    const isSame = (key: keyof PointerMarks) => next[key] === this.#marks[key];
    if (isSame('band') && isSame('snap') && isSame('typed')) return;
    this.#marks = next;
    this.onMarks(next);
  }

  /**
   * Returns the object at a position that can be selected. A visible line takes precedence over the face on which
   * it lies.
   */
  #objectAt({ view, x, y }: Place): string | null {
    const drawn = this.editor.drawn();
    if (!drawn) return null;
    const mode = this.#state.modes[view.name];
    const raycaster = raycasterAt(view, x, y);
    const isSelectable = isSelectableInRhino(this.#state);
    const face = mode === 'wireframe' ? null : drawn.layered.pickHit(raycaster, isSelectable);
    const { origin, direction } = raycaster.ray;
    const accepts = (id: string, point: Vector3) => {
      if (!isSelectable(id)) return false;
      if (!face || mode === 'ghosted' || mode === 'xray') return true;
      // With a tolerance, clicks on an outer wall would select the inner walls close behind it.
      const slope = drawn.wires.wires.get(id)?.kind === 'edge' ? 0 : pixelAt(view, point) * SLOPE;
      return point.clone().sub(origin).dot(direction) <= face.distance + slope;
    };
    const line = drawn.wires.pick(view, x, y, undefined, accepts);
    return line?.id ?? face?.id ?? null;
  }

  /**
   * Returns the point at a position: on an object if the pointer snaps to one, otherwise on the construction
   * plane. With Shift, the point stays on an axis through the last one, unless it snaps to a point such as an end or
   * a midpoint. Returns null until the model is loaded, because its unit and its origin aren't known before.
   */
  #pointAt(
    { view, x, y }: Place,
    { shiftKey }: Pick<Press, 'shiftKey'>,
  ): { readonly point: RhinoPoint; readonly snap: RhinoSnapHit | null } | null {
    const drawn = this.editor.drawn();
    if (!drawn) return null;
    const { frame } = drawn;
    const { runner } = this.#state;
    const snap = this.editor.snaps.find(view, x, y, drawn, this.#state);
    if (runner.base && runner.axis) {
      // The pointer sets a height: that of an end or another snap point, or else its own.
      const base = rhinoToViewer(frame, runner.base);
      const axis = rhinoDirToViewer(runner.axis);
      const isAtPoint = snap !== null && snap.kind !== 'near';
      const along = isAtPoint
        ? rhinoToViewer(frame, snap.point).sub(base).dot(axis)
        : alongAxis(this.engine.ray(view, x, y), base, axis);
      if (along === null) return null;
      return {
        point: viewerToRhino(frame, base.addScaledVector(axis, along)),
        snap: isAtPoint ? snap : null,
      };
    }
    if (snap && !(shiftKey && runner.base && snap.kind === 'near')) return { point: snap.point, snap };
    const through = runner.base ? rhinoToViewer(frame, runner.base) : drawingPlaneOrigin(view.name, frame);
    const onPlane = this.engine.planePoint(view, x, y, through);
    if (!onPlane) return null;
    const point = viewerToRhino(frame, onPlane);
    const plane = rhinoViewCPlanes[view.name];
    return { point: shiftKey ? this.editor.runner.straighten(point, plane) : point, snap: null };
  }

  move(name: RhinoViewName, event: Press): void {
    const place = this.#placeOf(name, event);
    if (!place) return;
    const { x, y } = place;
    // A drag with the right button turns or moves the view.
    if (this.#rightPress && isDrag(this.#rightPress, x, y)) this.#rightPress = null;
    if (this.#drag.isActive) this.#drag.move(x, y);
    else if (this.#press) {
      this.#press = draggedTo(this.#press, x, y);
      if (this.#press.moved) this.#mark({ band: this.#press });
    } else {
      // Finding the object under the pointer searches the whole model, so this runs only once per frame.
      cancelAnimationFrame(this.#frame);
      this.#pointAgain = () => this.#point(place, event);
      this.#frame = requestAnimationFrame(this.#pointAgain);
    }
  }

  /** Updates the snap mark of a resting pointer after more snap points have been loaded. */
  showSnap(): void {
    if (!this.#press && !this.#drag.isActive) this.#pointAgain();
  }

  #point(place: Place, event: Press): void {
    const { runner } = this.editor;
    const at = this.#pointAt(place, event);
    this.#state.setPointer(at?.point ?? null);
    if (runner.wantsPoint) {
      this.#mark({ snap: at?.snap ? { ...at.snap, view: place.view.name } : null });
      this.#showPreview(at && runner.constrain(at.point));
      return;
    }
    this.#mark({ snap: null });
    if (event.buttons === 0) this.#state.setHovered(this.#objectAt(place));
  }

  /** Updates the preview after the running command has asked another question or has ended. */
  showCommand(): void {
    const { pointer } = this.#state;
    const { runner } = this.editor;
    if (runner.wantsPoint) this.#showPreview(pointer && runner.constrain(pointer));
    else {
      this.#showPreview(null);
      this.#mark({ snap: null });
    }
  }

  #showPreview(point: RhinoPoint | null): void {
    this.#preview.geometry.dispose();
    this.#preview.geometry = previewGeometry(this.#state.runner, point, this.editor.scene().frame);
    this.engine.requestRender();
  }

  leave(): void {
    cancelAnimationFrame(this.#frame);
    this.#pointAgain = () => {};
    this.#state.setHovered(null);
    this.#state.setPointer(null);
    this.#mark({ snap: null });
  }

  /** Handles a press. Returns whether the view must capture the pointer until it is released. */
  down(name: RhinoViewName, event: Press): boolean {
    const place = this.#placeOf(name, event);
    if (!place) return false;
    if (event.button === 0 && this.#state.placing) {
      this.#pickForPanel(place, event);
      return false;
    }
    this.#state.setActiveView(name);
    const { x, y } = place;
    this.#rightPress = event.button === 2 ? { x, y } : null;
    if (event.button !== 0) return false;
    const { runner } = this.editor;
    if (runner.wantsPoint) {
      const last = this.#pick;
      this.#pick = { screen: { x, y }, time: event.timeStamp };
      // The second press of a double click would pick the same point again.
      if (!last || !isDoubleClick(last, this.#pick)) {
        // The user may move the view while Rhino is still computing an earlier point.
        const view = { ...place.view, camera: place.view.camera.clone() };
        void runner.inOrder(() => this.#clickPoint({ view, x, y }, event));
      }
      return false;
    }
    if (!this.#drag.begin(place.view, x, y)) {
      this.#press = { view: name, x0: x, y0: y, x1: x, y1: y, moved: false };
    }
    return true;
  }

  async #clickPoint(place: Place, event: Press): Promise<void> {
    const { src, runner } = this.editor;
    const at = this.#pointAt(place, event);
    this.#showPreview(null);
    this.#mark({ snap: null });
    const question = this.#state.runner;
    if (!at) {
      if (question.axis) this.#state.log(VIEW_ALONG_AXIS, 'error');
      return;
    }
    const { point, snap } = at;
    if (snap?.kind !== 'near' || snap.id === null || this.#state.tier !== 'live') {
      runner.click(point);
      return;
    }
    // The drawn line only approximates the curve, so Rhino computes the exact point.
    const answer = await Promise.race([
      dolva.rhino.closest(src, [snap.id], point).catch(() => null),
      new Promise<null>((resolve) => setTimeout(resolve, EXACT_POINT_MS, null)),
    ]);
    // The user may have cancelled the command or started another one meanwhile.
    if (this.#state.runner !== question) return;
    if (answer?.status !== 'ok') this.#state.log(INEXACT_POINT, 'error');
    runner.click((answer?.status === 'ok' && answer.result.point) || point);
  }

  up(name: RhinoViewName, event: Press): void {
    if (event.button === 2 && this.#rightPress) {
      this.#rightPress = null;
      if (this.editor.runner.asks) this.editor.pressEnter();
    }
    if (event.button !== 0) return;
    if (this.#drag.isActive) {
      void this.#drag.end(event.altKey);
      return;
    }
    const place = this.#placeOf(name, event);
    const press = place && this.#press && draggedTo(this.#press, place.x, place.y);
    this.cancel();
    if (!press) return;
    const hits = press.moved ? this.#objectsIn(place.view, press) : [this.#objectAt(place) ?? []].flat();
    const found = withGroups(this.#state, hits);
    this.editor.context.select(selectionAfter(this.#state.selected, found, { ...event, moved: press.moved }));
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (!event.repeat) this.#pick = null;
    if (!(this.#press || this.#drag.isActive)) return;
    if (event.key === 'Escape' || matchesChord('Mod+Z', event)) this.cancel();
    else if (!this.#drag.press(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  /** Cancels a drag or a selection rectangle without any change. */
  cancel(): void {
    this.#drag.cancel();
    this.#press = null;
    this.#mark({ band: null });
  }

  #objectsIn(view: RhinoView, band: SelectionBand): readonly string[] {
    const drawn = this.editor.drawn();
    if (!drawn) return [];
    const { camera } = view;
    const { width, height } = view.rect;
    const mode = boxSelectMode(band);
    const x0 = Math.min(band.x0, band.x1);
    const x1 = Math.max(band.x0, band.x1);
    const y0 = Math.min(band.y0, band.y1);
    const y1 = Math.max(band.y0, band.y1);
    const found = new Set(drawn.wires.idsInRect(view, { x0, y0, x1, y1 }, mode));
    if (this.#state.modes[view.name] !== 'wireframe') {
      const across = (x: number) => (x / width) * 2 - 1;
      const up = (y: number) => 1 - (y / height) * 2;
      const rect = { x0: across(x0), y0: up(y0), x1: across(x1), y1: up(y1) };
      const faces = drawn.layered.elementsInRect(camera, rect, mode === 'inside' ? 'inside' : 'touch');
      for (const id of faces) found.add(id);
    }
    return [...found];
  }

  #pickForPanel(place: Place, event: Press): void {
    const { placing, selected, activeView, setPlacing, setFocusPoint } = this.#state;
    setPlacing(null);
    if (placing === 'match' || placing === 'match-material') {
      const source = this.#objectAt(place);
      const ids = [...selected].filter((id) => id !== source);
      if (source === null || ids.length === 0) return;
      const what = placing === 'match' ? 'all' : 'material';
      void this.editor.edits.run('Match properties', [{ op: 'rh.match', source, ids, what }]);
      return;
    }
    const point = this.#pointAt(place, event)?.point;
    if (!point) return;
    if (placing === 'focus') setFocusPoint(point);
    else {
      const to = rhinoToViewer(this.editor.scene().frame, point);
      this.engine.setCamera(activeView, placing === 'camera' ? { position: to } : { target: to });
    }
  }
}

/**
 * Returns a point in the viewer on the plane in which a view draws. Vertical planes pass through the viewer's
 * origin, because the origin of a model with survey coordinates may be thousands of kilometres away.
 */
const drawingPlaneOrigin = (view: RhinoViewName, frame: RhinoFrame): Vector3 =>
  view === 'Front' || view === 'Right' ? new Vector3() : rhinoToViewer(frame, rhinoViewCPlanes[view].origin);

const isDrag = (from: { readonly x: number; readonly y: number }, x: number, y: number) =>
  Math.hypot(x - from.x, y - from.y) >= DRAG_PIXELS;

function draggedTo<Pulled extends SelectionBand & { readonly moved: boolean }>(
  press: Pulled,
  x1: number,
  y1: number,
): Pulled {
  const moved = press.moved || isDrag({ x: press.x0, y: press.y0 }, x1, y1);
  return { ...press, x1, y1, moved };
}

/** Adds the objects that are grouped with those found, so that no edit tears a group apart. */
export function withGroups(state: RhinoDocState, found: readonly string[]): readonly string[] {
  const groups = new Set(found.flatMap((id) => state.objects.get(id)?.groups ?? []));
  if (groups.size === 0) return found;
  const isSelectable = isSelectableInRhino(state);
  const grouped = [...state.objects.values()].filter((object) => object.groups.some((id) => groups.has(id)));
  return [...new Set([...found, ...grouped.map(({ id }) => id).filter(isSelectable)])];
}

type Keys = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/** Returns the new selection after a click or a selection rectangle. */
export function selectionAfter(
  selected: ReadonlySet<string>,
  found: readonly string[],
  { shiftKey, ctrlKey, metaKey, moved }: Keys & { readonly moved: boolean },
): readonly string[] {
  if (ctrlKey || metaKey) {
    const removed = new Set(found);
    return [...selected].filter((id) => !removed.has(id));
  }
  if (shiftKey) return [...new Set([...selected, ...found])];
  // The first click outside the selection only clears it, even if it hits another object.
  const isBeside = !moved && selected.size > 0 && !found.some((id) => selected.has(id));
  return isBeside ? [] : found;
}
