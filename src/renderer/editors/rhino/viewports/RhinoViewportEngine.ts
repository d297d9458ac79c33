import {
  BackSide,
  type Box3,
  DirectionalLight,
  Group,
  HemisphereLight,
  type LineSegments,
  type Material,
  MeshBasicMaterial,
  MOUSE,
  OrthographicCamera,
  PerspectiveCamera,
  type Ray,
  Scene,
  Sphere,
  TOUCH,
  Vector3,
  WebGLRenderer,
} from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import { disposeObjectTree } from '../../../models/disposeObjectTree';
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
import { DisplayLook, modeMaterials } from './DisplayLook';
import {
  aimCamera,
  fillRect,
  isDrawn,
  newCamera,
  pixelAt,
  planePoint,
  raycasterAt,
  withOtherProjection,
} from './viewCameras';
import { viewGrids, zAxisLine } from './viewGrid';
import { fovFromLens, lensFromFov } from './viewPresets';

interface EngineView extends RhinoView {
  camera: ViewCamera;
  controls: OrbitControls<ViewCamera>;
  mode: RhinoDisplayMode;
  rect: RhinoView['rect'];
  settings: RhinoDisplaySettings | null;
}

/** How the views were looked at, for the next time that their tab shows. */
export interface ViewPlaces {
  /** Around the model, as the grids suit it. */
  readonly sphere: Sphere;
  readonly cameras: ReadonlyMap<RhinoViewName, ViewPlace>;
  /** The only view shown; null for all four. */
  readonly maximised: RhinoViewName | null;
}

interface ViewPlace {
  readonly camera: ViewCamera;
  readonly target: Vector3;
}

const MAX_PIXEL_RATIO = 2;
const DEFAULT_RADIUS = 10;

/** Of the screen that the window is on. */
const pixelRatio = () => Math.min(window.devicePixelRatio || 1, MAX_PIXEL_RATIO);

/** From the request for a frame to its drawing: more means that the graphics can't keep up. */
const SLOW_MS = 50;
/** So many slow frames in a row are no accident. */
const SLOW_FRAMES = 3;
const REST_MS = 200;

/**
 * Draws all views of a model into one canvas over their cells, each in a rectangle of its own, and only those in
 * which something has changed.
 */
export class RhinoViewportEngine implements RhinoEngine {
  readonly views = new Map<RhinoViewName, EngineView>();
  readonly models = new Group();
  readonly wires = new Group();
  readonly overlays = new Group();
  showGrid = true;
  /** Where the model lies, for its grids. */
  frame = identityFrame;
  /** Called before a view is drawn, for what looks different in each. */
  beforeView: ((view: RhinoView) => void) | null = null;

  // What was drawn stays where a view isn't drawn again, and for pictures of it.
  readonly #renderer = new WebGLRenderer({ antialias: true, alpha: true, preserveDrawingBuffer: true });
  readonly #scene = new Scene();
  readonly #materials = modeMaterials();
  readonly #backface = new MeshBasicMaterial({ side: BackSide });
  readonly #look = new DisplayLook();
  readonly #owner = new Owner('Rhino views');
  readonly #moved = new Notice();
  readonly #dirty = new Set<RhinoViewName>();
  /** The canvas shows the views where they were before. */
  #hasOldPlaces = false;
  #grids: ReadonlyMap<RhinoViewName, Group> = new Map();
  #zAxis: LineSegments | null = null;
  #sphere = new Sphere(new Vector3(), DEFAULT_RADIUS);
  #maximised: RhinoViewName | null = null;
  #frame = 0;
  #slowFrames = 0;
  /** Whether no view has shown the model as it is now. Its first pictures take much longer than all others. */
  #isNewModel = false;
  #hint: ReturnType<typeof setTimeout> | undefined;

  /** Throws where there is no WebGL. */
  constructor(readonly container: HTMLElement) {
    const canvas = this.#renderer.domElement;
    this.#owner.own(() => {
      canvas.remove();
      this.#renderer.dispose();
      this.#renderer.forceContextLoss();
    });
    this.#renderer.setScissorTest(true);
    this.#renderer.setClearColor('#000000', 0);
    canvas.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; pointer-events: none';
    canvas.addEventListener('webglcontextrestored', this.requestRender);
    container.append(canvas);

    const sun = new DirectionalLight('#ffffff', 1.4);
    sun.position.set(0.6, 1, 0.4);
    this.#scene.add(new HemisphereLight('#ffffff', '#8a8f99', 1.6), sun);
    this.#scene.add(this.models, this.wires, this.overlays);
    this.#owner.own(() => this.#dropGrids());
    this.#owner.own(() => {
      for (const material of [...Object.values(this.#materials), this.#backface]) material.dispose();
    });

    const resized = new ResizeObserver(() => {
      this.layout();
      // At once, as a canvas of another size is empty.
      this.draw();
    });
    resized.observe(container);
    this.#owner.own(() => resized.disconnect());
    this.#followScreen();
    this.#owner.own(() => cancelAnimationFrame(this.#frame));
    this.#owner.own(() => clearTimeout(this.#hint));
  }

  /** A window may come to a sharper screen and keep its size. */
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

  get places(): ViewPlaces {
    const cameras = Array.from(
      this.views.values(),
      ({ name, camera, controls }) => [name, { camera, target: controls.target }] as const,
    );
    return { sphere: this.#sphere, cameras: new Map(cameras), maximised: this.#maximised };
  }

  addView(name: RhinoViewName, element: HTMLElement, place?: ViewPlace): void {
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

  /** They turn about the camera's upward direction, which has to be known by now. */
  #controlsFor(name: RhinoViewName, camera: ViewCamera, element: HTMLElement): OrbitControls<ViewCamera> {
    const controls = new OrbitControls<ViewCamera>(camera, element);
    const turns = name === 'Perspective' || camera instanceof PerspectiveCamera;
    controls.zoomToCursor = true;
    controls.enableRotate = turns;
    // The primary button and a single finger select, draw and drag.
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

  /** The grids suit the whole model, whatever of it is looked at. */
  fitAll(box: Box3): void {
    this.fit(box);
    // An empty document is for drawing in.
    this.buildGrids(
      box.isEmpty() ? new Sphere(new Vector3(), DEFAULT_RADIUS) : box.getBoundingSphere(new Sphere()),
    );
  }

  buildGrids(sphere: Sphere): void {
    this.#sphere = sphere;
    this.#dropGrids();
    this.#grids = viewGrids(sphere, this.frame);
    this.#zAxis = zAxisLine(sphere.radius, this.frame);
    this.#scene.add(...this.#grids.values(), this.#zAxis);
    this.requestRender();
  }

  #dropGrids(): void {
    for (const object of [...this.#grids.values(), ...(this.#zAxis ? [this.#zAxis] : [])]) {
      object.removeFromParent();
      disposeObjectTree(object);
    }
  }

  /** Takes over where the cells of the views lie now. */
  layout(): void {
    const { clientWidth, clientHeight } = this.container;
    if (clientWidth === 0 || clientHeight === 0 || this.#owner.ended) return;
    this.#renderer.setPixelRatio(pixelRatio());
    this.#renderer.setSize(clientWidth, clientHeight, false);
    const { left, top } = this.container.getBoundingClientRect();
    for (const view of this.views.values()) {
      const cell = view.element.getBoundingClientRect();
      view.rect = { x: cell.left - left, y: cell.top - top, width: cell.width, height: cell.height };
      if (isDrawn(view)) fillRect(view);
    }
    this.#hasOldPlaces = true;
    this.requestRender();
    this.#moved.emit();
  }

  /** Only that view is drawn. Its cell may get its new size only after this. */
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

  /** Materials have come to the model. */
  invalidateLook(): void {
    this.#look.forget();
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
      // All views at once would stop the page for as long as they take together.
      const isSlow = this.#isNewModel || this.#slowFrames >= SLOW_FRAMES;
      this.draw(isSlow ? 1 : this.views.size);
    });
  }

  readonly requestRender = (): void => {
    for (const name of this.views.keys()) this.touch(name);
  };

  /** For what only helps the eye, such as what lies under the pointer: slow graphics draw it once that rests. */
  requestHint(): void {
    clearTimeout(this.#hint);
    if (this.#slowFrames < SLOW_FRAMES) this.requestRender();
    else this.#hint = setTimeout(this.requestRender, REST_MS);
  }

  /** Draws the views that have changed: all at once, or a number of them in each frame. */
  draw(most = this.views.size): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    if (this.#renderer.getPixelRatio() !== pixelRatio()) this.layout();
    let left = this.#hasOldPlaces ? this.views.size : most;
    if (this.#hasOldPlaces) {
      // Between the views nothing else draws over what was there.
      this.#renderer.setScissor(0, 0, this.container.clientWidth, this.container.clientHeight);
      this.#renderer.clear();
      this.#hasOldPlaces = false;
    }
    for (const name of this.#dirty) {
      if (left === 0) {
        this.#requestFrame();
        return;
      }
      this.#dirty.delete(name);
      const view = this.views.get(name);
      if (!view || !isDrawn(view) || (this.#maximised ?? name) !== name) continue;
      this.#drawView(view);
      left -= 1;
    }
    this.#isNewModel = false;
  }

  #drawView(view: EngineView): void {
    const { name, mode, settings } = view;
    const { x, y, width, height } = view.rect;
    const area = [x, this.container.clientHeight - y - height, width, height] as const;
    this.#renderer.setViewport(...area);
    this.#renderer.setScissor(...area);
    this.beforeView?.(view);
    this.#look.apply(this.models, settings ?? { flat: false, transparency: 0 });
    for (const [of, grid] of this.#grids) grid.visible = this.showGrid && of === name;
    if (this.#zAxis) this.#zAxis.visible = settings?.zAxis === true;

    switch (mode) {
      case 'wireframe':
        this.#pass(view, { lines: true });
        break;
      case 'ghosted':
      case 'xray':
      case 'arctic':
        // Lines keep their colours: they tell what is selected and what the handles do.
        this.#pass(view, { faces: this.#materials[mode] });
        this.#pass(view, { lines: true, over: true });
        break;
      case 'shaded':
      case 'rendered':
        this.#pass(view, { faces: 'own', lines: true, wires: mode === 'shaded' });
    }
    if (settings?.colorBackfaces && mode !== 'wireframe') {
      this.#backface.color.set(settings.backface);
      this.#pass(view, { faces: this.#backface, over: true });
    }
  }

  #pass(view: EngineView, { faces, lines = false, wires = lines, over = false }: Pass): void {
    this.models.visible = faces !== undefined;
    this.wires.visible = wires;
    this.overlays.visible = lines;
    const planes = [...this.#grids.values(), ...(this.#zAxis ? [this.#zAxis] : [])];
    const shown = planes.filter(({ visible }) => visible);
    if (!lines) for (const plane of shown) plane.visible = false;
    this.#scene.overrideMaterial = faces === 'own' ? null : (faces ?? null);
    this.#renderer.autoClear = !over;
    this.#renderer.render(this.#scene, view.camera);
    this.#scene.overrideMaterial = null;
    for (const plane of shown) plane.visible = true;
  }

  async capturePng(name?: RhinoViewName): Promise<Blob> {
    const view = this.views.get(name ?? this.#maximised ?? 'Perspective');
    const { clientWidth, clientHeight } = this.container;
    if (!view || clientWidth === 0 || clientHeight === 0) throw new Error('The view is not ready');
    if (!isDrawn(view)) {
      // It is hidden behind another one, whose place it takes for the moment.
      view.rect = { x: 0, y: 0, width: clientWidth, height: clientHeight };
      fillRect(view);
    }
    this.#drawView(view);
    const canvas = this.#renderer.domElement;
    const ratio = canvas.width / clientWidth;
    const { x, y, width, height } = view.rect;
    const picture = new OffscreenCanvas(Math.round(width * ratio), Math.round(height * ratio));
    const drawing = picture.getContext('2d');
    if (!drawing) throw new Error('Could not capture the view');
    drawing.fillStyle = getComputedStyle(this.container).backgroundColor || '#fff';
    drawing.fillRect(0, 0, picture.width, picture.height);
    const area = [x * ratio, y * ratio, width * ratio, height * ratio] as const;
    drawing.drawImage(canvas, ...area, 0, 0, picture.width, picture.height);
    this.layout();
    this.draw();
    return picture.convertToBlob({ type: 'image/png' });
  }

  ray(view: RhinoView, x: number, y: number): Ray {
    return raycasterAt(view, x, y).ray;
  }

  readonly pixelAt = pixelAt;

  readonly planePoint = planePoint;

  /** What the groups hold belongs to others. */
  dispose(): void {
    for (const group of [this.models, this.wires, this.overlays]) group.clear();
    this.#owner.end();
  }
}

interface Pass {
  /** The model, as it is or all of one material. */
  readonly faces?: Material | 'own';
  /** Everything else. */
  readonly lines?: boolean;
  readonly wires?: boolean;
  /** Over what is drawn already. */
  readonly over?: boolean;
}
