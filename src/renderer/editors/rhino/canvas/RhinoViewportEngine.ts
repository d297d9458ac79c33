import {
  type Box3,
  type Group,
  MOUSE,
  OrthographicCamera,
  PerspectiveCamera,
  type Ray,
  Sphere,
  TOUCH,
  Vector3,
} from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import type { ViewCamera } from '../../../models/scene/viewControls';
import type {
  RhinoCamera,
  RhinoDisplayMode,
  RhinoDisplaySettings,
  RhinoEngine,
  RhinoView,
  RhinoViewName,
} from '../editorTypes';
import { identityFrame } from '../scene/frame';
import { type DrawnView, ViewCanvas } from './ViewCanvas';
import {
  aimCamera,
  fillRect,
  hasSize,
  newCamera,
  pixelAt,
  planePoint,
  raycasterAt,
  setNearPlane,
  withOtherProjection,
} from './viewCameras';
import { fovFromLens, lensFromFov } from './viewPresets';

interface EngineView extends DrawnView {
  camera: ViewCamera;
  controls: OrbitControls<ViewCamera>;
  mode: RhinoDisplayMode;
  rect: RhinoView['rect'];
  settings: RhinoDisplaySettings | null;
}

/** State of the views, which is restored when their tab is shown again. */
export interface SavedViews {
  /** Bounding sphere of the model, which determines the size of the grids. */
  readonly sphere: Sphere;
  readonly cameras: ReadonlyMap<RhinoViewName, SavedCamera>;
  /** The maximised view, or null if all four are shown. */
  readonly maximised: RhinoViewName | null;
}

interface SavedCamera {
  readonly camera: ViewCamera;
  readonly target: Vector3;
}

const DEFAULT_RADIUS = 10;

/** Delay in ms between the request and the drawing of a frame above which the frame counts as slow. */
const SLOW_MS = 50;
/** Number of consecutive slow frames after which the graphics are considered slow. */
const SLOW_FRAMES = 3;
const REST_MS = 200;

/**
 * The four views of a model, with their cameras and controls. Only views that have changed are drawn again,
 * and slow graphics draw one view after the other.
 */
export class RhinoViewportEngine implements RhinoEngine {
  readonly views = new Map<RhinoViewName, EngineView>();
  /** Unit and origin of the model, needed to place the grids. */
  frame = identityFrame;
  /** Called before a view is drawn, to apply the settings of that view. */
  beforeView: ((view: RhinoView) => void) | null = null;

  readonly #canvas: ViewCanvas;
  readonly #owner: Owner;
  readonly #moved = new Notice();
  readonly #dirty = new Set<RhinoViewName>();
  /** Whether the canvas still shows the views at their previous positions. */
  #needsClearing = false;
  #sphere = new Sphere(new Vector3(), DEFAULT_RADIUS);
  #maximised: RhinoViewName | null = null;
  #frame = 0;
  #slowFrames = 0;
  /**
   * Whether the current model has not been drawn yet. The first frames of a model take much longer than all
   * others.
   */
  #isNewModel = false;
  #hint: ReturnType<typeof setTimeout> | undefined;

  /** Throws if WebGL is not available. */
  constructor(readonly container: HTMLElement) {
    this.#canvas = new ViewCanvas(container, () => this.requestRender());
    this.#owner = new Owner('Rhino views');
    this.#owner.own(() => this.#canvas.dispose());
    const resized = new ResizeObserver(() => {
      this.layout();
      // Drawn immediately, because resizing clears the canvas.
      this.draw();
    });
    resized.observe(container);
    this.#owner.own(() => resized.disconnect());
    this.#followScreen();
    this.#owner.own(() => cancelAnimationFrame(this.#frame));
    this.#owner.own(() => clearTimeout(this.#hint));
  }

  /** Updates the resolution when the window moves to another screen, which may not change its size. */
  #followScreen(): void {
    const screen = matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`);
    const onChange = () => {
      this.layout();
      this.draw();
      this.#followScreen();
    };
    screen.addEventListener('change', onChange, { once: true });
    this.#owner.own(() => screen.removeEventListener('change', onChange));
  }

  get models(): Group {
    return this.#canvas.models;
  }

  get wires(): Group {
    return this.#canvas.wires;
  }

  get overlays(): Group {
    return this.#canvas.overlays;
  }

  setGridShown(isShown: boolean): void {
    this.#canvas.showGrid = isShown;
    this.requestRender();
  }

  get savedViews(): SavedViews {
    const cameras = Array.from(
      this.views.values(),
      ({ name, camera, controls }) => [name, { camera, target: controls.target }] as const,
    );
    return { sphere: this.#sphere, cameras: new Map(cameras), maximised: this.#maximised };
  }

  addView(name: RhinoViewName, element: HTMLElement, place?: SavedCamera): void {
    const camera = place?.camera ?? newCamera(name);
    const view: EngineView = {
      name,
      element,
      camera,
      controls: this.#controlsFor(name, camera, element),
      mode: name === 'Perspective' ? 'shaded' : 'wireframe',
      settings: null,
      rect: { x: 0, y: 0, width: 1, height: 1 },
    };
    this.views.set(name, view);
    this.#owner.own(() => view.controls.dispose());
    if (place) {
      view.controls.target.copy(place.target);
      view.controls.update();
    } else this.aim(name, new Vector3(), DEFAULT_RADIUS);
    this.layout();
  }

  /**
   * Creates the controls of a view. They read the upward direction of the camera only here, so it must
   * already be set.
   */
  #controlsFor(name: RhinoViewName, camera: ViewCamera, element: HTMLElement): OrbitControls<ViewCamera> {
    const controls = new OrbitControls<ViewCamera>(camera, element);
    const turns = name === 'Perspective' || camera instanceof PerspectiveCamera;
    controls.zoomToCursor = true;
    controls.enableRotate = turns;
    // The primary button and a single finger are reserved for selecting, drawing and dragging.
    controls.mouseButtons = { LEFT: null, MIDDLE: MOUSE.PAN, RIGHT: turns ? MOUSE.ROTATE : MOUSE.PAN };
    controls.touches = { ONE: null, TWO: turns ? TOUCH.DOLLY_ROTATE : TOUCH.DOLLY_PAN };
    controls.addEventListener('change', () => {
      this.touch(name);
      this.#moved.emit();
    });
    return controls;
  }

  aim(name: RhinoViewName, center: Vector3, radius: number): void {
    const view = this.views.get(name);
    if (!view) return;
    const { controls } = view;
    aimCamera(view, center, radius);
    controls.target.copy(center);
    controls.update();
    this.touch(name);
  }

  fit(box: Box3): void {
    if (box.isEmpty()) return;
    const { center, radius } = box.getBoundingSphere(new Sphere());
    for (const name of this.views.keys()) this.aim(name, center, radius);
  }

  /** Fits all views to the model, and adapts the grids to its size. */
  fitAll(box: Box3): void {
    this.fit(box);
    // An empty document gets a grid of default size, so that the user can draw in it.
    this.buildGrids(
      box.isEmpty() ? new Sphere(new Vector3(), DEFAULT_RADIUS) : box.getBoundingSphere(new Sphere()),
    );
  }

  buildGrids(sphere: Sphere): void {
    this.#sphere = sphere;
    this.#canvas.buildGrids(sphere, this.frame);
    this.requestRender();
  }

  /** Updates the positions and sizes of the views from their cells. */
  layout(): void {
    const { clientWidth, clientHeight } = this.container;
    if (clientWidth === 0 || clientHeight === 0 || this.#owner.ended) return;
    this.#canvas.resize();
    const { left, top } = this.container.getBoundingClientRect();
    for (const view of this.views.values()) {
      const cell = view.element.getBoundingClientRect();
      view.rect = { x: cell.left - left, y: cell.top - top, width: cell.width, height: cell.height };
      if (hasSize(view)) fillRect(view);
    }
    this.#needsClearing = true;
    this.requestRender();
    this.#moved.emit();
  }

  /** Draws only one view, or all views for null. Call `layout` once the cells have their new sizes. */
  setMaximised(name: RhinoViewName | null): void {
    this.#maximised = name;
  }

  setMode(name: RhinoViewName, mode: RhinoDisplayMode): void {
    const view = this.views.get(name);
    if (view) view.mode = mode;
    this.touch(name);
  }

  setDisplay(name: RhinoViewName, settings: RhinoDisplaySettings): void {
    const view = this.views.get(name);
    if (view) {
      view.settings = settings;
      view.controls.enabled = !settings.locked;
    }
    this.touch(name);
  }

  cameraOf(name: RhinoViewName): RhinoCamera | null {
    const view = this.views.get(name);
    if (!view) return null;
    const { camera, controls } = view;
    const lens = camera instanceof PerspectiveCamera ? lensFromFov(camera.fov) : null;
    const position = camera.position.clone();
    const target = controls.target.clone();
    return { parallel: lens === null, lens, position, target };
  }

  setCamera(name: RhinoViewName, changes: Parameters<RhinoEngine['setCamera']>[1]): void {
    const view = this.views.get(name);
    if (!view) return;
    const { camera, controls } = view;
    const { position, target, lens } = changes;
    if (position) camera.position.copy(position);
    if (target) controls.target.copy(target);
    if (lens !== undefined && camera instanceof PerspectiveCamera) {
      camera.fov = fovFromLens(lens);
      camera.updateProjectionMatrix();
    }
    controls.update();
    this.touch(name);
    this.#moved.emit();
  }

  setProjection(name: RhinoViewName, parallel: boolean): void {
    const view = this.views.get(name);
    if (!view || view.camera instanceof OrthographicCamera === parallel) return;
    const { controls } = view;
    const target = controls.target.clone();
    const camera = withOtherProjection(view, target);

    const isLocked = !controls.enabled;
    controls.dispose();
    view.camera = camera;
    view.controls = this.#controlsFor(name, camera, view.element);
    view.controls.enabled = !isLocked;
    view.controls.target.copy(target);
    view.controls.update();
    this.touch(name);
    this.#moved.emit();
  }

  subscribe(listener: () => void): Stop {
    return this.#moved.on(listener);
  }

  /** Must be called after the model has changed or has received new materials. */
  invalidateLook(): void {
    this.#canvas.forgetLook();
    this.#isNewModel = true;
    this.requestRender();
  }

  touch(name: RhinoViewName): void {
    this.#dirty.add(name);
    this.#requestFrame();
  }

  #requestFrame(): void {
    if (this.#owner.ended || this.#frame !== 0) return;
    const askedAt = performance.now();
    this.#frame = requestAnimationFrame(() => {
      this.#slowFrames = performance.now() - askedAt > SLOW_MS ? this.#slowFrames + 1 : 0;
      // Slow graphics draw one view per frame, so that the page stays responsive.
      const isSlow = this.#isNewModel || this.#slowFrames >= SLOW_FRAMES;
      this.draw(isSlow ? 1 : this.views.size);
    });
  }

  readonly requestRender = (): void => {
    for (const name of this.views.keys()) this.touch(name);
  };

  /**
   * Requests a frame for a visual aid, such as the highlight under the pointer. Slow graphics draw it only
   * when the pointer rests.
   */
  requestHint(): void {
    clearTimeout(this.#hint);
    if (this.#slowFrames < SLOW_FRAMES) this.requestRender();
    else this.#hint = setTimeout(this.requestRender, REST_MS);
  }

  /** Draws the views that have changed, up to `most` of them. The others follow in the next frames. */
  draw(most = this.views.size): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    if (this.#canvas.hasOldResolution) this.layout();
    let remaining = this.#needsClearing ? this.views.size : most;
    if (this.#needsClearing) {
      this.#canvas.clear();
      this.#needsClearing = false;
    }
    for (const name of this.#dirty) {
      if (remaining === 0) {
        this.#requestFrame();
        return;
      }
      this.#dirty.delete(name);
      const view = this.views.get(name);
      if (!view || !hasSize(view) || (this.#maximised ?? name) !== name) continue;
      this.#drawView(view);
      remaining -= 1;
    }
    this.#isNewModel = false;
  }

  #drawView(view: EngineView): void {
    setNearPlane(view.camera, view.controls.target);
    this.beforeView?.(view);
    this.#canvas.draw(view);
  }

  capturePng(name?: RhinoViewName): Promise<Blob> {
    return this.#capture(name ?? this.#maximised ?? 'Perspective', (view) => this.#drawView(view));
  }

  /** Captures the surfaces in the perspective view, as large as the canvas. */
  captureForRender(): Promise<Blob> {
    return this.#capture('Perspective', (view) => {
      this.#fillCanvas(view);
      setNearPlane(view.camera, view.controls.target);
      this.#canvas.drawSurfaces(view);
    });
  }

  #fillCanvas(view: EngineView): void {
    const { clientWidth, clientHeight } = this.container;
    view.rect = { x: 0, y: 0, width: clientWidth, height: clientHeight };
    fillRect(view);
  }

  async #capture(name: RhinoViewName, draw: (view: EngineView) => void): Promise<Blob> {
    const view = this.views.get(name);
    const { clientWidth, clientHeight } = this.container;
    if (!view || clientWidth === 0 || clientHeight === 0) throw new Error('The view is not ready');
    // A view hidden by a maximised one has no size, so it temporarily uses the whole canvas.
    if (!hasSize(view)) this.#fillCanvas(view);
    draw(view);
    const picture = this.#canvas.picture(view);
    this.layout();
    this.draw();
    return picture;
  }

  ray(view: RhinoView, x: number, y: number): Ray {
    return raycasterAt(view, x, y).ray;
  }

  readonly pixelAt = pixelAt;

  readonly planePoint = planePoint;

  /** Releases the renderer. The contents of the groups are disposed of by those who added them. */
  dispose(): void {
    this.#owner.end();
  }
}
