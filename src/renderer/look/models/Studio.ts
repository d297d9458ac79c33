import {
  type Camera,
  Color,
  Group,
  type LineSegments,
  type Material,
  type Mesh,
  NearestFilter,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { createLights } from '../../models/scene/lights';
import { type PickImage, pickSize } from '../shot/pickedElements';
import type { CutPlane } from './cuts';
import { codeMaterial, readElementCodes } from './elementCodes';
import type { SectionCaps } from './sectionCaps';

const BACKGROUND = new Color('#f3f4f6');
const BLACK = new Color(0);

/** The contents of a shot, and its camera. */
export interface StudioScene {
  readonly parts: readonly Mesh[];
  readonly lines: LineSegments | null;
  readonly caps: SectionCaps | null;
  readonly planes: readonly CutPlane[];
  readonly camera: Camera;
}

/** Draws models on an offscreen canvas, so it works without a visible window and without animation frames. */
export class Studio {
  readonly #renderer = new WebGLRenderer({
    antialias: true,
    stencil: true,
    preserveDrawingBuffer: true,
    powerPreference: 'high-performance',
  });
  readonly #scene = new Scene();
  readonly #container = new Group();
  readonly #materials = new Map<string, Material>();
  #target: WebGLRenderTarget | null = null;

  constructor() {
    this.#renderer.setPixelRatio(1);
    this.#renderer.localClippingEnabled = true;
    this.#scene.add(this.#container, ...createLights());
  }

  /** Whether the browser has taken back the graphics context, which may happen at any time. */
  get isLost(): boolean {
    return this.#renderer.getContext().isContextLost();
  }

  /** Returns a cached material, because compiling a new one is slow. */
  material(name: string, make: () => Material): Material {
    const material = this.#materials.get(name) ?? make();
    this.#materials.set(name, material);
    return material;
  }

  /** Draws the scene. The returned canvas keeps the image until the next call. */
  draw(scene: StudioScene, width: number, height: number): HTMLCanvasElement {
    const renderer = this.#renderer;
    renderer.setSize(width, height, false);
    this.#scene.background = BACKGROUND;
    this.#render(scene, [...scene.parts, ...(scene.lines ? [scene.lines] : [])], 'colour');
    return renderer.domElement;
  }

  /** Finds out which element each pixel shows. */
  pick(scene: StudioScene, elementCount: number, width: number, height: number): PickImage {
    const size = { width: pickSize(width), height: pickSize(height) };
    const target = this.#targetOf(size);
    const code = this.material('code', () => codeMaterial({ side: 2 }));
    const materials = scene.parts.map(({ material }) => material);
    const pixels = new Uint8Array(size.width * size.height * 4);
    try {
      for (const part of scene.parts) part.material = code;
      this.#scene.background = BLACK;
      this.#renderer.setRenderTarget(target);
      this.#render(scene, scene.parts, 'code');
      this.#renderer.readRenderTargetPixels(target, 0, 0, size.width, size.height, pixels);
    } finally {
      this.#renderer.setRenderTarget(null);
      for (const [index, part] of scene.parts.entries()) part.material = materials[index] ?? part.material;
    }
    return { ...size, elements: readElementCodes(pixels, elementCount), upwards: true };
  }

  #targetOf({ width, height }: { readonly width: number; readonly height: number }): WebGLRenderTarget {
    if (this.#target?.width !== width || this.#target.height !== height) {
      this.#target?.dispose();
      this.#target = new WebGLRenderTarget(width, height, {
        stencilBuffer: true,
        minFilter: NearestFilter,
        magFilter: NearestFilter,
      });
    }
    return this.#target;
  }

  #render(
    { caps, planes, camera }: StudioScene,
    objects: readonly (Mesh | LineSegments)[],
    as: 'colour' | 'code',
  ): void {
    const renderer = this.#renderer;
    try {
      this.#container.add(...objects);
      renderer.clippingPlanes = planes.map(({ plane }) => plane);
      renderer.render(this.#scene, camera);
      if (!caps) return;
      caps.show(as);
      renderer.clippingPlanes = [];
      renderer.autoClear = false;
      renderer.render(caps.scene, camera);
    } finally {
      renderer.autoClear = true;
      renderer.clippingPlanes = [];
      this.#container.clear();
    }
  }

  dispose(): void {
    for (const material of this.#materials.values()) material.dispose();
    this.#target?.dispose();
    this.#renderer.dispose();
    this.#renderer.forceContextLoss();
  }
}

let open: Studio | null = null;

/** Returns the shared studio, creating it on first use. */
export function openStudio(): Studio {
  if (open?.isLost) closeStudio();
  open ??= new Studio();
  return open;
}

export function closeStudio(): void {
  open?.dispose();
  open = null;
}
