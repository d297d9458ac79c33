import {
  type Box3,
  Color,
  Group,
  OrthographicCamera,
  PerspectiveCamera,
  Plane,
  type Raycaster,
  Scene,
  Vector3,
  type Vector3Tuple,
  WebGLRenderer,
} from 'three';
import { Notice, Owner, type Stop } from '../../../shared/lifecycle';
import { withoutHighlights } from '../elements/materials';
import { Fitting } from './Fitting';
import { setAspect } from './fitCamera';
import { createLights } from './lights';
import { OptionalParts } from './OptionalParts';
import { rayAt } from './rayAt';
import { Turn } from './Turn';
import type { SideView, ViewMode } from './ViewMode';
import { bindControls, createControls, dampOver, type ViewCamera } from './viewControls';
import { visibleBox } from './visibleBox';
import { Walk } from './Walk';

const MAX_PIXEL_RATIO = 2;
/** Maximum pixel ratio while the view moves, when a high frame rate matters more than resolution. */
const MOVING_PIXEL_RATIO = 1.25;

/** Position of a camera, for restoring it later. */
export interface CameraPlace {
  readonly position: Vector3Tuple;
  readonly target: Vector3Tuple;
  readonly zoom: number;
}

/** The model in a viewport, as far as the viewport needs to know it. */
export interface ViewedModel {
  pickHit(raycaster: Raycaster): { readonly distance: number } | null;
  /** Returns the box around everything visible, or null if nothing is. */
  visibleBox(): Box3 | null;
  /** Returns the same box without elements that lie far from the rest. */
  mainBox(): Box3 | null;
}

/**
 * Draws the contents of its `container` and lets the user navigate in 3D. It knows nothing about elements,
 * and draws only when something has changed.
 */
export class ModelViewport {
  readonly renderer = new WebGLRenderer({
    antialias: true,
    alpha: true,
    powerPreference: 'high-performance',
  });
  readonly canvas = this.renderer.domElement;
  readonly scene = new Scene();
  readonly container = new Group();
  readonly perspective = new PerspectiveCamera(50, 1, 0.1, 1000);
  readonly ortho = new OrthographicCamera(-10, 10, 10, -10, 0.01, 10_000);
  readonly controls = createControls(this.perspective, this.canvas);
  mode: ViewMode = '3d';
  side: SideView = 'south';
  /** Plane above which nothing is drawn, or null. */
  cut: Plane | null = null;
  /** Returns the model that is shown, or null if there is none. */
  viewedModel: () => ViewedModel | null = () => null;

  readonly #owner = new Owner('model viewport');
  readonly #rendered = new Notice();
  readonly #interactions = new Set<string>();
  readonly #turn: Turn;
  readonly #walk: Walk;
  readonly #fitting = new Fitting(this);
  readonly #optional = new OptionalParts(this.container, () => this.requestRender());
  #frame = 0;
  #askedAt = 0;

  constructor(private readonly parent: HTMLElement) {
    const { canvas, controls, scene } = this;
    this.#owner.own(() => {
      canvas.remove();
      this.renderer.dispose();
      this.renderer.forceContextLoss();
    });
    this.perspective.position.set(10, 8, 10);
    this.ortho.position.set(0, 100, 0);
    this.ortho.up.set(0, 0, -1);
    this.ortho.lookAt(0, 0, 0);
    scene.add(this.container, ...createLights());
    this.setBackground('#edeef2');
    canvas.tabIndex = -1;
    canvas.style.cssText = 'display: block; width: 100%; height: 100%; touch-action: none; outline: none';
    parent.append(canvas);

    const listening = new AbortController();
    const { signal } = listening;
    this.#owner.own(() => listening.abort());
    // Added before the controls, because they use the target.
    for (const type of ['pointerdown', 'wheel'] as const) {
      canvas.addEventListener(type, this.#aim, { signal, capture: true, passive: true });
    }
    canvas.addEventListener('webglcontextrestored', this.requestRender, { signal });
    // Reports a new pixel ratio, which the size of the element doesn't depend on.
    window.addEventListener('resize', this.requestRender, { signal });
    this.#turn = new Turn(this, signal);
    this.#walk = new Walk(this, signal);

    controls.addEventListener('change', this.requestRender);
    controls.addEventListener('start', () => this.setInteracting('controls', true));
    controls.addEventListener('end', () => this.setInteracting('controls', false));
    this.#owner.own(() => controls.dispose());
    this.#bindControls();

    const resized = new ResizeObserver(this.#resize);
    resized.observe(parent);
    this.#owner.own(() => resized.disconnect());
    this.#owner.own(() => cancelAnimationFrame(this.#frame));
    this.#resize();
  }

  get activeCamera(): ViewCamera {
    return this.mode === '3d' ? this.perspective : this.ortho;
  }

  /** Size in metres of the visible area, which determines the walking speed. */
  get reach(): number {
    if (this.mode !== '3d') return (this.ortho.top - this.ortho.bottom) / this.ortho.zoom;
    return Math.max(
      this.perspective.position.distanceTo(this.controls.target),
      0.05 * this.#fitting.diagonal,
    );
  }

  readonly requestRender = (): void => {
    if (this.#owner.ended || this.#frame !== 0) return;
    this.#askedAt = performance.now();
    this.#frame = requestAnimationFrame(this.#render);
  };

  readonly #render = (): void => {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    // Computed before the updates below, because they may request the next frame.
    const waited = performance.now() - this.#askedAt;
    const walks = this.#walk.advance();
    dampOver(this.controls, waited);
    const glides = this.controls.update();
    this.#optional.choose(this.activeCamera, waited);
    this.#draw();
    this.#rendered.emit();
    if (walks || glides) this.requestRender();
  };

  #draw(): void {
    const ratio = Math.min(window.devicePixelRatio || 1, MAX_PIXEL_RATIO);
    const wanted = this.#interactions.size > 0 ? Math.min(ratio, MOVING_PIXEL_RATIO) : ratio;
    if (this.renderer.getPixelRatio() !== wanted) this.renderer.setPixelRatio(wanted);
    this.#fitting.bringNear();
    this.renderer.render(this.scene, this.activeCamera);
  }

  /** Calls the listener after every frame, for example to move an overlay with the view. */
  onRender(listener: () => void): Stop {
    return this.#rendered.on(listener);
  }

  /** Records whether the user moves the view, separately for each means such as walking or turning. */
  setInteracting(means: string, active: boolean): void {
    if (active) this.#interactions.add(means);
    // Draws once more in full resolution. After a mere click, no other frame would follow.
    else if (this.#interactions.delete(means)) this.requestRender();
  }

  readonly #resize = (): void => {
    const width = Math.max(1, this.parent.clientWidth);
    const height = Math.max(1, this.parent.clientHeight);
    this.renderer.setSize(width, height, false);
    this.perspective.aspect = width / height;
    this.perspective.updateProjectionMatrix();
    setAspect(this.ortho, width / height);
    this.#fitting.repeat();
    // Drawn immediately, because resizing clears the canvas.
    this.#render();
  };

  /**
   * Moves the target of the controls to the depth of the point under the pointer. The image doesn't change.
   */
  readonly #aim = ({ clientX, clientY }: MouseEvent): void => {
    const point = this.mode === '3d' && this.pointAt(clientX, clientY);
    if (!point) return;
    const { position } = this.perspective;
    const forwards = this.perspective.getWorldDirection(new Vector3());
    const depth = point.sub(position).dot(forwards);
    if (depth > 0) this.controls.target.copy(position).addScaledVector(forwards, depth);
  };

  /** Returns the point of the model below a position in the window, or null if there is none. */
  pointAt(clientX: number, clientY: number): Vector3 | null {
    const raycaster = rayAt(this, clientX, clientY);
    const hit = this.viewedModel()?.pickHit(raycaster);
    return hit ? raycaster.ray.at(hit.distance, new Vector3()) : null;
  }

  setMode(mode: ViewMode): void {
    if (mode === this.mode) return;
    this.mode = mode;
    this.#bindControls();
    if (mode !== 'plan') this.setCut(null);
    this.fitMain();
  }

  /** Shows the model from one side, or in perspective for null. */
  setSide(side: SideView | null): void {
    if (side === null) {
      if (this.mode === 'side') this.setMode('3d');
      return;
    }
    this.side = side;
    if (this.mode === 'side') this.fitMain();
    else this.setMode('side');
  }

  /** Hides everything above a height in metres, or nothing for null. */
  setCut(height: number | null): void {
    this.cut = height === null ? null : new Plane(new Vector3(0, -1, 0), height);
    this.renderer.clippingPlanes = this.cut ? [this.cut] : [];
    this.requestRender();
  }

  /** Sets the background to a CSS colour. */
  setBackground(colour: string): void {
    this.scene.background = new Color(colour);
    this.requestRender();
  }

  /** Fits the view to the main part of the model. Elements far away appear when the user zooms out. */
  fitMain(): void {
    this.#fitting.showMain();
  }

  /** Fits the view to a box in world space, or to everything visible. */
  fit(box = this.viewedModel()?.visibleBox() ?? visibleBox(this.container)): void {
    this.#fitting.show(box);
  }

  /**
   * Called when the user asks to fit the view. Shows the main part of the model, and everything the next
   * time, so that users find elements far away and can return from them.
   */
  fitOnRequest(): void {
    if (this.showsMain) this.fit();
    else this.fitMain();
  }

  /** Whether the view still shows the main part of the model, as `fitMain` left it. */
  get showsMain(): boolean {
    return this.#fitting.showsMain;
  }

  get place(): CameraPlace {
    const { position, zoom } = this.activeCamera;
    return { position: position.toArray(), target: this.controls.target.toArray(), zoom };
  }

  set place({ position, target, zoom }: CameraPlace) {
    this.activeCamera.position.fromArray(position);
    this.activeCamera.zoom = zoom;
    this.activeCamera.updateProjectionMatrix();
    this.controls.target.fromArray(target);
    this.controls.update();
    this.requestRender();
  }

  /**
   * Sets whether dragging with the primary button turns or moves the view. Otherwise the caller handles it.
   */
  setLookEnabled(enabled: boolean): void {
    this.#turn.enabled = enabled;
    this.#bindControls();
  }

  #bindControls(): void {
    bindControls(this.controls, this.activeCamera, this.mode, this.#turn.enabled);
  }

  /** Returns the current view as a PNG image, with highlighted elements. */
  capturePng(): Promise<Blob> {
    return this.#capture();
  }

  /** Returns the current view as a PNG image without highlights, which a renderer would take for colours. */
  captureForRender(): Promise<Blob> {
    const picture = withoutHighlights(() => this.#capture());
    // Shows the highlights again before the browser updates the screen.
    this.#draw();
    return picture;
  }

  async #capture(): Promise<Blob> {
    this.controls.update();
    this.#optional.bringBack();
    this.#draw();
    // Encoded in the same task as the drawing, because the browser then clears the canvas.
    const picture = await new Promise<Blob | null>((resolve) => this.canvas.toBlob(resolve, 'image/png'));
    if (!picture) throw new Error('Could not capture the view');
    return picture;
  }

  /** Frees the viewport but not the contents of its container, which belong to the caller. */
  dispose(): void {
    this.#optional.bringBack();
    this.container.clear();
    this.#owner.end();
  }
}

/** Creates a viewport in an element. Throws if WebGL is not available. */
export function createModelViewport(parent: HTMLElement): ModelViewport {
  return new ModelViewport(parent);
}
