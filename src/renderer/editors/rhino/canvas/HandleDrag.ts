import type { Matrix4 } from 'three';
import type { RhinoExpectation } from '../../../../shared/cad/rhino/operations';
import { typesCharacter } from '../../../kit/commands/keys';
import type { RhinoView, RhinoViewName } from '../editorTypes';
import type { RhinoTabEditor } from '../root/editors';
import { rhinoMatrixToViewer, toRhinoMatrix } from '../scene/frame';
import { handlesAnchor } from './handlesAnchor';
import type { RhinoGumball } from './RhinoGumball';
import type { RhinoViewportEngine } from './RhinoViewportEngine';

/**
 * Distance in pixels that the pointer must once have been away before a handle moves anything. A click that
 * slips must not change the model. For a smaller movement, the user drags further and comes back.
 */
const HANDLE_PIXELS = 8;
/** Maximum time in ms for which dragged lines keep their position until the new shape arrives. */
const DRAGGED_MS = 2000;

/** Value that the user types while dragging a handle. */
export interface TypedValue {
  readonly view: RhinoViewName;
  readonly text: string;
}

/** A handle that the user is dragging. */
interface Grab {
  readonly view: RhinoViewName;
  /** Where the handle was pressed. */
  readonly from: { readonly x: number; readonly y: number };
  readonly x: number;
  readonly y: number;
  /** Whether the pointer has been far enough away to move anything. */
  readonly isMoved: boolean;
  /** Typed value, which takes precedence over the pointer. */
  readonly text: string;
  /** Transform of the selection, or null if nothing moves. */
  readonly matrix: Matrix4 | null;
  /** State of the document when the drag began. */
  readonly since: RhinoExpectation | null;
  /** The selection when the drag began. */
  readonly selected: ReadonlySet<string>;
}

/** Moves, scales or rotates the selection while the user drags a handle or types a value. */
export class HandleDrag {
  #grab: Grab | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly editor: RhinoTabEditor,
    private readonly engine: RhinoViewportEngine,
    private readonly handles: RhinoGumball,
    private readonly onTyped: (value: TypedValue | null) => void,
  ) {}

  dispose(): void {
    clearTimeout(this.#timer);
  }

  get isActive(): boolean {
    return this.#grab !== null;
  }

  /** Grabs the handle at a position. Returns false if there is none. */
  begin(view: RhinoView, x: number, y: number): boolean {
    const handle = this.handles.hit(view, x, y);
    if (!handle) return false;
    this.handles.begin(view, handle, x, y);
    const since = this.editor.edits.now();
    const { selected } = this.editor.store.getState();
    const place = { view: view.name, from: { x, y }, x, y };
    this.#grab = { ...place, isMoved: false, text: '', matrix: null, since, selected };
    return true;
  }

  move(x: number, y: number): void {
    if (!this.#grab) return;
    const { from, isMoved } = this.#grab;
    const isFar = Math.hypot(x - from.x, y - from.y) > HANDLE_PIXELS;
    this.#show({ ...this.#grab, x, y, isMoved: isMoved || isFar });
  }

  /** Handles a key that is pressed during the drag. Returns whether it belongs to a typed value. */
  press(event: KeyboardEvent): boolean {
    if (!this.#grab) return false;
    const { text } = this.#grab;
    if (event.key === 'Enter') {
      if (text !== '') void this.end(event.altKey);
    } else if (event.key === 'Backspace') this.#show({ ...this.#grab, text: text.slice(0, -1) });
    else if (typesCharacter(event)) this.#show({ ...this.#grab, text: text + event.key });
    else return false;
    return true;
  }

  /** Draws the selection as the drag would leave it. */
  #show(grab: Grab): void {
    const { view, x, y, isMoved, text } = grab;
    // The handles are also updated while a typed value counts, because it takes its sign from the pointer.
    const byPointer = isMoved ? this.handles.update(x, y) : null;
    const unit = this.editor.store.getState().catalog?.unit_scale_m;
    const matrix = text === '' ? byPointer : this.handles.typed(text, unit);
    this.#grab = { ...grab, matrix };
    this.onTyped(text === '' ? null : { view, text });
    const { wires, frame } = this.editor.scene();
    wires?.setSelectionMatrix(matrix && rhinoMatrixToViewer(frame, matrix));
    this.engine.requestRender();
  }

  /** Sends the transform to Rhino. With `copy`, the selected objects also stay where they are. */
  async end(copy: boolean): Promise<void> {
    if (!this.#grab) return;
    const { matrix, text, since, selected: before } = this.#grab;
    const { selected, log } = this.editor.store.getState();
    const ids = [...selected];
    // Otherwise, objects that the user has not dragged would move.
    const isSame = ids.length === before.size && ids.every((id) => before.has(id));
    if (text !== '' && !matrix) log(`Unknown input: ${text}`, 'error');
    if (matrix && !isSame) log('Transform: the selection has changed in Rhino. Try again.', 'error');
    this.#release();
    clearTimeout(this.#timer);
    if (matrix === null || ids.length === 0 || !isSame) {
      this.#resetLines();
      return;
    }
    const transform = { op: 'rh.transform', ids, matrix: toRhinoMatrix(matrix), copy } as const;
    const edit = this.editor.edits.run('Transform', [transform], since);
    // Hidden until the objects have moved, because another drag would begin at their old position.
    this.handles.place(null, this.editor.scene().frame);
    const { status } = await edit;
    // The dragged lines keep their position until the new shape arrives.
    if (status === 'done' && !copy) this.#timer = setTimeout(() => this.#resetLines(), DRAGGED_MS);
    else this.#resetLines();
  }

  /** Ends the drag without any change. */
  cancel(): void {
    if (!this.#grab) return;
    this.#release();
    this.#resetLines();
  }

  #release(): void {
    this.#grab = null;
    this.handles.end();
    this.onTyped(null);
  }

  #resetLines(): void {
    // The user may already be dragging again.
    if (this.#grab) return;
    const { wires, frame } = this.editor.scene();
    wires?.setSelectionMatrix(null);
    this.handles.place(handlesAnchor(this.editor.store.getState()), frame);
  }
}
