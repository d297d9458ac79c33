import type { Box3 } from 'three';
import { extentOf, fitPerspective, fitPlan, fitSide, keepInRange } from './fitCamera';
import type { ModelViewport } from './ModelViewport';
import type { ViewMode } from './ViewMode';
import type { ViewCamera } from './viewControls';
import { visibleBox } from './visibleBox';

/** Share of the distance between camera and target by which rounding may move the camera. */
const ROUNDING = 1e-6;

/** What the view was last fitted to, and the camera that resulted. */
interface FittedView {
  readonly box: Box3;
  /** Whether the box is the main part of the model, and not one that the user or a caller chose. */
  readonly isMain: boolean;
  readonly mode: ViewMode;
  readonly camera: ViewCamera;
}

type FittedViewport = Pick<
  ModelViewport,
  | 'perspective'
  | 'ortho'
  | 'activeCamera'
  | 'mode'
  | 'side'
  | 'container'
  | 'controls'
  | 'reach'
  | 'viewedModel'
  | 'requestRender'
>;

/** Fits the cameras of a viewport to its model, and knows whether the user has moved them since. */
export class Fitting {
  /** Diagonal in metres of the box that was fitted last. */
  diagonal = 1;
  /** Near distance of the perspective camera when it was last fitted. */
  #near = 0.1;
  #last: FittedView | null = null;

  constructor(private readonly viewport: FittedViewport) {}

  /** Shows the main part of the model. Elements far away appear when the user zooms out. */
  showMain(): void {
    const { viewedModel, container } = this.viewport;
    this.#show(viewedModel()?.mainBox() ?? visibleBox(container), true);
  }

  show(box: Box3 | null): void {
    // In most models, everything visible is the main part.
    const isMain = box !== null && this.#last?.isMain === true && isNearlySame(box, this.#last.box);
    this.#show(box, isMain);
  }

  /** Fits the view again after its size has changed, unless the user has moved it. */
  repeat(): void {
    if (this.#last && this.#isUnmoved(this.#last)) this.#show(this.#last.box, this.#last.isMain);
  }

  #show(box: Box3 | null, isMain: boolean): void {
    if (!box || box.isEmpty()) return;
    const { perspective, ortho, activeCamera, mode, side, container, controls } = this.viewport;
    const { centre, diagonal } = extentOf(box);
    this.diagonal = diagonal;
    if (mode === '3d') {
      fitPerspective(perspective, box);
      this.#near = perspective.near;
    } else if (mode === 'plan') fitPlan(ortho, box, perspective.aspect);
    else fitSide(ortho, box, perspective.aspect, side);
    const all = visibleBox(container);
    if (all) keepInRange(activeCamera, all);
    controls.target.copy(centre);
    controls.update();
    this.#last = { box, isMain, mode, camera: activeCamera.clone() };
    this.viewport.requestRender();
  }

  /** Whether the view still shows the main part of the model. */
  get showsMain(): boolean {
    return this.#last?.isMain === true && this.#isUnmoved(this.#last);
  }

  /**
   * Whether the camera is where it was after fitting. The target isn't compared, because it follows the
   * pointer.
   */
  #isUnmoved({ mode, camera }: FittedView): boolean {
    const { activeCamera, mode: currentMode, reach } = this.viewport;
    const { position, quaternion, zoom } = activeCamera;
    return (
      mode === currentMode &&
      zoom === camera.zoom &&
      // The controls calculate the position for each frame, with small differences.
      position.distanceTo(camera.position) <= ROUNDING * reach &&
      quaternion.angleTo(camera.quaternion) <= ROUNDING
    );
  }

  /**
   * Moves the near plane closer if needed. On a large site, the one that suits the whole model would cut open
   * a room that the user looks into.
   */
  bringNear(): void {
    const { perspective, controls, mode } = this.viewport;
    const close = perspective.position.distanceTo(controls.target) / 50;
    const near = Math.min(this.#near, Math.max(0.01, close));
    if (perspective.near === near || mode !== '3d') return;
    perspective.near = near;
    perspective.updateProjectionMatrix();
  }
}

const isNearlySame = (one: Box3, other: Box3): boolean =>
  one.min.distanceTo(other.min) + one.max.distanceTo(other.max) <= extentOf(one).diagonal / 1000;
