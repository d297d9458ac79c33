import {
  type Box3,
  type BufferGeometry,
  type Camera,
  Group,
  type Material,
  type Matrix4,
  Mesh,
  type Raycaster,
} from 'three';
import type { BoxSelectMode, NdcRect, ScreenRect } from '../elements/boxSelection';
import { ElementScene, type VisualStyle } from '../elements/ElementScene';
import { mainBoxOf } from '../elements/mainElements';
import type { PickHit } from '../elements/picking';
import type { SceneElement } from '../elements/SceneElement';
import { elementOfObject, setElementTag } from '../elementTags';
import { isMesh } from '../loading/isMesh';
import type { ElementDescriptor, PreparedModel } from '../preparedModel';

/** One mesh of a patched element with its world transform. */
interface PatchedPiece {
  readonly geometry: BufferGeometry;
  readonly transform: Matrix4;
  readonly material: Material | Material[];
}

export interface PatchedSceneStats {
  readonly deltaElements: number;
  readonly deltaTriangles: number;
  readonly patches: number;
  readonly baseTriangles: number;
}

type Filter = (element: SceneElement) => boolean;

/**
 * Draws a model that keeps changing in its CAD program. The changed elements are in a small scene of their
 * own and hidden in the loaded one. Callers use both like a single scene.
 */
export class PatchedScene {
  readonly root = new Group();
  delta: ElementScene | null = null;
  patches = 0;
  readonly parts = new Map<string, PatchedPiece[]>();
  readonly refs = new Map<string, ElementDescriptor>();
  /** Ids of the elements that are hidden in the base scene. */
  readonly masked = new Set<string>();
  keep: Filter | null = null;
  style: Parameters<ElementScene['setVisualStyle']> | null = null;
  highlight: Parameters<ElementScene['setHighlight']> = [new Set(), null];

  constructor(readonly base: ElementScene) {
    this.root.add(base.root);
  }

  get #scenes(): readonly ElementScene[] {
    return this.delta ? [this.base, this.delta] : [this.base];
  }

  get elements(): readonly SceneElement[] {
    const base = this.base.elements.filter(({ id }) => !this.masked.has(id));
    return [...base, ...(this.delta?.elements ?? [])];
  }

  get bytes(): number {
    return this.#scenes.reduce((sum, { bytes }) => sum + bytes, 0);
  }

  get stats(): PatchedSceneStats {
    return {
      deltaElements: this.parts.size,
      deltaTriangles: this.delta?.triangles ?? 0,
      patches: this.patches,
      baseTriangles: this.base.triangles,
    };
  }

  /**
   * Replaces changed elements and removes deleted ones. Callers apply one patch at a time. Without a model,
   * the changed elements are only removed.
   */
  async applyPatch(
    model: PreparedModel | null,
    changed: readonly string[],
    removed: readonly string[],
    signal?: AbortSignal,
  ): Promise<PatchedSceneStats> {
    for (const id of [...changed, ...removed]) {
      this.masked.add(id);
      this.parts.delete(id);
    }
    if (model) this.#take(model);
    await this.rebuildDelta(signal);
    this.patches += 1;
    return this.stats;
  }

  #take({ root, elements }: PreparedModel): void {
    root.updateWorldMatrix(true, true);
    root.traverse((object) => {
      const id = elementOfObject(object);
      if (id === null || !isMesh(object)) return;
      const { geometry, material, matrixWorld } = object;
      const piece = { geometry, transform: matrixWorld.clone(), material };
      this.parts.set(id, [...(this.parts.get(id) ?? []), piece]);
      this.masked.add(id);
    });
    for (const ref of elements) this.refs.set(ref.id, ref);
  }

  async rebuildDelta(signal?: AbortSignal): Promise<void> {
    const root = new Group();
    for (const [id, pieces] of this.parts) {
      for (const { geometry, transform, material } of pieces) {
        const mesh = new Mesh(geometry, material);
        mesh.matrixAutoUpdate = false;
        mesh.matrix.copy(transform);
        setElementTag(mesh, id);
        root.add(mesh);
      }
    }
    const model: PreparedModel = {
      root,
      elements: Array.from(this.parts.keys(), (id) => this.refs.get(id) ?? { id }),
      objectsByElement: new Map(),
      storeys: [],
      meshCount: root.children.length,
      warnings: [],
      dispose: () => {},
    };
    const delta = model.meshCount > 0 ? await ElementScene.build(model, { signal }) : null;
    if (this.delta) this.root.remove(this.delta.root);
    this.delta?.dispose();
    this.delta = delta;
    if (delta) this.root.add(delta.root);
    this.applyFilter();
    if (this.style) delta?.setVisualStyle(...this.style);
    delta?.setHighlight(...this.highlight);
  }

  applyFilter(): void {
    const { keep, masked } = this;
    this.base.setFilter(
      masked.size === 0 ? keep : (element) => !masked.has(element.id) && (!keep || keep(element)),
    );
    this.delta?.setFilter(keep);
  }

  setFilter(keep: Filter | null): void {
    this.keep = keep;
    this.applyFilter();
  }

  setVisualStyle(style: VisualStyle, edgesOn: boolean, paper?: string): void {
    this.style = [style, edgesOn, paper];
    for (const scene of this.#scenes) scene.setVisualStyle(style, edgesOn, paper);
  }

  setHighlight(...highlight: Parameters<ElementScene['setHighlight']>): void {
    this.highlight = highlight;
    for (const scene of this.#scenes) scene.setHighlight(...highlight);
  }

  /** Takes over the filter, style and highlights of another scene. */
  lookLike({ keep, style, highlight }: PatchedScene): void {
    this.setFilter(keep);
    if (style) this.setVisualStyle(...style);
    this.setHighlight(...highlight);
  }

  visibleBox(): Box3 | null {
    return this.#joined(
      (scene) => scene.visibleBox(),
      (one, other) => one.union(other),
    );
  }

  mainBox(): Box3 | null {
    return mainBoxOf(this.elements);
  }

  pickHit(...pick: Parameters<ElementScene['pickHit']>): PickHit | null {
    return this.#joined(
      (scene) => scene.pickHit(...pick),
      (one, other) => (other.distance < one.distance ? other : one),
    );
  }

  pick(raycaster: Raycaster): string | null {
    return this.pickHit(raycaster)?.id ?? null;
  }

  elementsInRect(camera: Camera, rect: NdcRect, mode: BoxSelectMode): string[] {
    return this.#scenes.flatMap((scene) => scene.elementsInRect(camera, rect, mode));
  }

  screenBounds(camera: Camera, ids: Iterable<string>, width: number, height: number): ScreenRect | null {
    const all = [...ids];
    return this.#joined(
      (scene) => scene.screenBounds(camera, all, width, height),
      (one, other) => ({
        x0: Math.min(one.x0, other.x0),
        y0: Math.min(one.y0, other.y0),
        x1: Math.max(one.x1, other.x1),
        y1: Math.max(one.y1, other.y1),
      }),
    );
  }

  /** Joins the results of both scenes. If only one has a result, returns that. */
  #joined<Answer extends object>(
    ask: (scene: ElementScene) => Answer | null,
    join: (one: Answer, other: Answer) => Answer,
  ): Answer | null {
    const answers = this.#scenes.map(ask).filter((answer) => answer !== null);
    return answers.length > 0 ? answers.reduce(join) : null;
  }

  dispose(): void {
    this.delta?.dispose();
    this.parts.clear();
    this.base.dispose();
  }
}
