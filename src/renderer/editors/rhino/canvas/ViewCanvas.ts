import {
  BackSide,
  DirectionalLight,
  Group,
  HemisphereLight,
  type LineSegments,
  type Material,
  MeshBasicMaterial,
  Scene,
  type Sphere,
  WebGLRenderer,
} from 'three';
import { disposeObjectTree } from '../../../models/disposeObjectTree';
import { withoutHighlights } from '../../../models/elements/materials';
import type {
  RhinoDisplayMode,
  RhinoDisplaySettings,
  RhinoFrame,
  RhinoView,
  RhinoViewName,
} from '../editorTypes';
import { DisplayLook, modeMaterials } from './DisplayLook';
import { viewGrids, zAxisLine } from './viewGrid';

const MAX_PIXEL_RATIO = 2;

/** Returns the pixel ratio of the current screen, up to a limit. */
const pixelRatio = () => Math.min(window.devicePixelRatio || 1, MAX_PIXEL_RATIO);

/** A view with everything that determines how it is drawn. */
export interface DrawnView extends RhinoView {
  readonly mode: RhinoDisplayMode;
  readonly settings: RhinoDisplaySettings | null;
}

/**
 * The canvas that all views share, and the scene that they show. Each view is drawn into its own rectangle.
 */
export class ViewCanvas {
  readonly models = new Group();
  readonly wires = new Group();
  readonly overlays = new Group();
  showGrid = true;

  // `preserveDrawingBuffer` keeps views that are not drawn again, and is needed to capture images.
  readonly #renderer = new WebGLRenderer({ antialias: true, alpha: true, preserveDrawingBuffer: true });
  readonly #scene = new Scene();
  readonly #materials = modeMaterials();
  readonly #backface = new MeshBasicMaterial({ side: BackSide, transparent: true });
  readonly #look = new DisplayLook();
  #grids: ReadonlyMap<RhinoViewName, Group> = new Map();
  #zAxis: LineSegments | null = null;

  /** Throws if WebGL is not available. `onRestored` is called when the canvas has lost its content. */
  constructor(
    private readonly container: HTMLElement,
    onRestored: () => void,
  ) {
    this.#renderer.setScissorTest(true);
    this.#renderer.setClearColor('#000000', 0);
    const canvas = this.#renderer.domElement;
    canvas.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; pointer-events: none';
    canvas.addEventListener('webglcontextrestored', onRestored);
    container.append(canvas);

    const sun = new DirectionalLight('#ffffff', 1.4);
    sun.position.set(0.6, 1, 0.4);
    this.#scene.add(new HemisphereLight('#ffffff', '#8a8f99', 1.6), sun);
    this.#scene.add(this.models, this.wires, this.overlays);
  }

  /** Whether the resolution no longer fits the screen, for example after zooming the page. */
  get hasOldResolution(): boolean {
    return this.#renderer.getPixelRatio() !== pixelRatio();
  }

  /** Adapts the canvas to the size of its container and to the screen. This removes all views. */
  resize(): void {
    const { clientWidth, clientHeight } = this.container;
    this.#renderer.setPixelRatio(pixelRatio());
    this.#renderer.setSize(clientWidth, clientHeight, false);
  }

  /** Clears the whole canvas, including the gaps between the views. */
  clear(): void {
    const { clientWidth, clientHeight } = this.container;
    this.#renderer.setScissor(0, 0, clientWidth, clientHeight);
    this.#renderer.clear();
  }

  /** Must be called after the model has received new materials. */
  forgetLook(): void {
    this.#look.forget();
  }

  /** Replaces the grids and axes by those for a model of this size. */
  buildGrids(sphere: Sphere, frame: RhinoFrame): void {
    this.#dropGrids();
    this.#grids = viewGrids(sphere, frame);
    this.#zAxis = zAxisLine(sphere.radius, frame);
    this.#scene.add(...this.#planes);
  }

  get #planes(): readonly (Group | LineSegments)[] {
    return [...this.#grids.values(), ...(this.#zAxis ? [this.#zAxis] : [])];
  }

  #dropGrids(): void {
    for (const object of this.#planes) {
      object.removeFromParent();
      disposeObjectTree(object);
    }
  }

  #aimAt({ rect: { x, y, width, height } }: DrawnView): void {
    const area = [x, this.container.clientHeight - y - height, width, height] as const;
    this.#renderer.setViewport(...area);
    this.#renderer.setScissor(...area);
  }

  /** Draws only the surfaces of the model with their own materials, whatever the display mode. */
  drawSurfaces(view: DrawnView): void {
    this.#aimAt(view);
    this.#look.apply(this.models, { flat: false, transparency: 0 });
    withoutHighlights(() => this.#pass(view, { faces: 'own' }));
  }

  draw(view: DrawnView): void {
    const { name, mode, settings } = view;
    this.#aimAt(view);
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
        // Lines keep their own colours, which show the selection and the type of each handle.
        this.#pass(view, { faces: this.#materials[mode] });
        this.#pass(view, { lines: true, over: true });
        break;
      case 'shaded':
      case 'rendered':
        this.#pass(view, { faces: 'own', lines: true, wires: mode === 'shaded' });
    }
    if (settings?.colorBackfaces && mode !== 'wireframe') {
      // Back faces are as transparent as the faces, so that the model behind them stays visible.
      const isOwn = mode === 'shaded' || mode === 'rendered';
      const opacity = isOwn ? 1 - settings.transparency / 100 : this.#materials[mode].opacity;
      this.#backface.color.set(settings.backface);
      Object.assign(this.#backface, { opacity, depthWrite: opacity === 1, depthTest: mode !== 'xray' });
      this.#pass(view, { faces: this.#backface, over: true });
    }
  }

  #pass(view: DrawnView, { faces, lines = false, wires = lines, over = false }: Pass): void {
    this.models.visible = faces !== undefined;
    this.wires.visible = wires;
    this.overlays.visible = lines;
    const shown = this.#planes.filter(({ visible }) => visible);
    if (!lines) for (const plane of shown) plane.visible = false;
    this.#scene.overrideMaterial = faces === 'own' ? null : (faces ?? null);
    this.#renderer.autoClear = !over;
    this.#renderer.render(this.#scene, view.camera);
    this.#scene.overrideMaterial = null;
    for (const plane of shown) plane.visible = true;
  }

  /** Returns an image of a view that has just been drawn. */
  async picture({ rect: { x, y, width, height } }: DrawnView): Promise<Blob> {
    const canvas = this.#renderer.domElement;
    const ratio = canvas.width / this.container.clientWidth;
    const picture = new OffscreenCanvas(Math.round(width * ratio), Math.round(height * ratio));
    const drawing = picture.getContext('2d');
    if (!drawing) throw new Error('Could not capture the view');
    drawing.fillStyle = getComputedStyle(this.container).backgroundColor || '#fff';
    drawing.fillRect(0, 0, picture.width, picture.height);
    const area = [x * ratio, y * ratio, width * ratio, height * ratio] as const;
    drawing.drawImage(canvas, ...area, 0, 0, picture.width, picture.height);
    return picture.convertToBlob({ type: 'image/png' });
  }

  /** Releases the renderer. The contents of the groups are disposed of by those who added them. */
  dispose(): void {
    for (const group of [this.models, this.wires, this.overlays]) group.clear();
    this.#dropGrids();
    for (const material of [...Object.values(this.#materials), this.#backface]) material.dispose();
    this.#renderer.domElement.remove();
    this.#renderer.dispose();
    this.#renderer.forceContextLoss();
  }
}

interface Pass {
  /** Draws the model, either with its own materials or with a single one. */
  readonly faces?: Material | 'own';
  /** Draws everything except the model. */
  readonly lines?: boolean;
  readonly wires?: boolean;
  /** Whether to draw over the existing image instead of clearing it. */
  readonly over?: boolean;
}
