import {
  Box3,
  BufferGeometry,
  type Camera,
  DoubleSide,
  Group,
  type LineSegments,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type Raycaster,
} from 'three';
import { disposeObjectTree } from '../disposeObjectTree';
import { emptyObject } from '../emptyObject';
import type { PreparedModel } from '../preparedModel';
import { setOptional } from '../scene/OptionalParts';
import {
  type BoxSelectMode,
  elementsInRect,
  type NdcRect,
  type ScreenRect,
  screenBounds,
} from './boxSelection';
import { drawEdgeLines } from './EdgeLines';
import type { MeshBucket } from './MeshBucket';
import { mainBoxOf } from './mainElements';
import { BEHIND_LINES, hoverMaterials, selectionMaterials } from './materials';
import { type MergedMeshes, mergeMeshes } from './mergeMeshes';
import { type PickHit, pickElement } from './picking';
import type { SceneElement } from './SceneElement';
import { showRanges } from './showRanges';
import { sliceElements } from './sliceElements';

export type VisualStyle = 'shaded' | 'wireframe' | 'hidden_line';

export type BuildStage = 'merging' | 'outlining';

export interface BuildOptions {
  readonly signal?: AbortSignal;
  readonly onProgress?: (done: number, total: number, stage: BuildStage) => void;
  /** Whether edge lines are computed, which takes long. Defaults to true. */
  readonly hasEdges?: boolean;
}

/**
 * Draws a model with any number of elements as a few merged meshes, one for each material. Elements can still
 * be hidden, highlighted and picked one by one, because the scene knows the triangles of each.
 */
export class ElementScene {
  readonly root = new Group();
  readonly elements: readonly SceneElement[];
  readonly byId: ReadonlyMap<string, SceneElement>;
  readonly buckets: readonly MeshBucket[];
  readonly overlays = new Group();
  readonly selectedOverlay = newOverlay(selectionMaterials);
  readonly hoverOverlay = newOverlay(hoverMaterials);
  shownSelected: ReadonlySet<string> = new Set();
  shownHover: ReadonlySet<string> = new Set();
  style: VisualStyle = 'shaded';
  edgesOn = true;
  #paper: MeshBasicMaterial | null = null;

  private constructor(
    { buckets, elements }: MergedMeshes,
    readonly lines: LineSegments | null,
  ) {
    this.buckets = buckets;
    this.elements = elements;
    this.byId = new Map(elements.map((element) => [element.id, element]));
    this.overlays.add(this.selectedOverlay, this.hoverOverlay);
    if (lines) setOptional(lines, true);
    this.root.add(...buckets.map(({ mesh }) => mesh), ...(lines ? [lines] : []), this.overlays);
  }

  /**
   * Builds the scene from the contents of a model and empties the model's root. The caller still disposes of
   * the model.
   */
  static async build(
    model: PreparedModel,
    { signal, onProgress, hasEdges = true }: BuildOptions = {},
  ): Promise<ElementScene> {
    const during = (stage: BuildStage) => ({
      signal,
      onProgress: (done: number, total: number) => onProgress?.(done, total, stage),
    });
    const merged = await mergeMeshes(model, during('merging'));
    const lines = hasEdges ? await drawEdgeLines(merged.buckets, merged.elements, during('outlining')) : null;
    model.root.traverse((object) => (object as Partial<Mesh>).geometry?.dispose());
    emptyObject(model.root);
    return new ElementScene(merged, lines);
  }

  get triangles(): number {
    return this.buckets.reduce((sum, { fullIndex }) => sum + fullIndex.length / 3, 0);
  }

  /** Approximate memory use in bytes. */
  get bytes(): number {
    const geometries = [...this.buckets, ...(this.lines ? [this.lines] : [])].map(({ geometry }) => geometry);
    const arrays = geometries.flatMap(({ index, attributes }) => [index, ...Object.values(attributes)]);
    const whole = this.buckets.reduce((sum, { fullIndex }) => sum + fullIndex.byteLength, 0);
    return arrays.reduce((sum, values) => sum + (values?.array.byteLength ?? 0), whole);
  }

  get linesWanted(): boolean {
    return this.edgesOn || this.style === 'hidden_line';
  }

  /** Shows only the elements that pass the filter, or all of them for null. */
  setFilter(isShown: ((element: SceneElement) => boolean) | null): void {
    for (const element of this.elements) element.visible = !isShown || isShown(element);
    const shown = this.elements.filter(({ visible }) => visible);
    const ranges = this.buckets.map((): [number, number][] => []);
    for (const { parts } of shown) {
      for (const { bucket, indexStart, indexCount } of parts) ranges[bucket]?.push([indexStart, indexCount]);
    }
    for (const [place, { mesh, fullIndex }] of this.buckets.entries()) {
      mesh.visible = showRanges(mesh.geometry, ranges[place] ?? [], fullIndex);
    }
    if (this.lines) {
      showRanges(
        this.lines.geometry,
        shown.map(({ edgeStart, edgeCount }) => [edgeStart, edgeCount]),
      );
    }
    this.#showLines();
    this.fillOverlay(this.selectedOverlay, this.shownSelected);
    this.fillOverlay(this.hoverOverlay, this.shownHover);
  }

  /**
   * Sets how faces and edges are drawn. `paper` is the CSS colour of the faces in the "hidden_line" style.
   */
  setVisualStyle(style: VisualStyle, edgesOn: boolean, paper?: string): void {
    this.style = style;
    this.edgesOn = edgesOn;
    if (style === 'hidden_line') {
      this.#paper ??= new MeshBasicMaterial({ ...BEHIND_LINES, side: DoubleSide });
      if (paper) this.#paper.color.set(paper);
    }
    for (const { mesh, material } of this.buckets) {
      if ('wireframe' in material) material.wireframe = style === 'wireframe';
      mesh.material = (style === 'hidden_line' && this.#paper) || material;
    }
    this.#showLines();
  }

  /** Sets whether solids are cut open, so that their insides are visible. */
  showInsides(areShown: boolean): void {
    for (const bucket of this.buckets) bucket.showInsides(areShown);
  }

  #showLines(): void {
    if (!this.lines) return;
    // In the "hidden_line" style the lines must not be left out to save time: nothing else is visible.
    setOptional(this.lines, this.style !== 'hidden_line');
    this.lines.visible = this.linesWanted && this.lines.geometry.drawRange.count > 0;
  }

  setHighlight(selected: ReadonlySet<string>, hovered: string | Iterable<string> | null): void {
    const under = new Set(typeof hovered === 'string' ? [hovered] : hovered);
    for (const id of selected) under.delete(id);
    if (!hasSameMembers(selected, this.shownSelected)) {
      this.shownSelected = new Set(selected);
      this.fillOverlay(this.selectedOverlay, selected);
    }
    if (!hasSameMembers(under, this.shownHover)) {
      this.shownHover = under;
      this.fillOverlay(this.hoverOverlay, under);
    }
  }

  fillOverlay(overlay: Mesh, ids: ReadonlySet<string>): void {
    const elements = this.#known(ids).filter(({ visible }) => visible);
    overlay.geometry.dispose();
    overlay.geometry = sliceElements(this.buckets, elements);
    // Draws all faces with both materials, one for each side.
    overlay.geometry.addGroup(0, Number.POSITIVE_INFINITY, 0);
    overlay.geometry.addGroup(0, Number.POSITIVE_INFINITY, 1);
    overlay.visible = elements.length > 0;
  }

  #known(ids: Iterable<string>): SceneElement[] {
    return Array.from(ids, (id) => this.byId.get(id) ?? []).flat();
  }

  /** Returns the nearest visible element, or the nearest one that `accepts` allows. */
  pickHit(raycaster: Raycaster, accepts?: (id: string) => boolean): PickHit | null {
    return pickElement(this.buckets, this.elements, raycaster, accepts);
  }

  pick(raycaster: Raycaster): string | null {
    return this.pickHit(raycaster)?.id ?? null;
  }

  elementsInRect(camera: Camera, rect: NdcRect, mode: BoxSelectMode): string[] {
    return elementsInRect(this.buckets, this.elements, camera, rect, mode);
  }

  screenBounds(camera: Camera, ids: Iterable<string>, width: number, height: number): ScreenRect | null {
    return screenBounds(this.#known(ids), camera, width, height);
  }

  /** Returns the box around the visible elements, or null if there are none. */
  visibleBox(): Box3 | null {
    const box = new Box3();
    for (const element of this.elements) if (element.visible) box.union(element.box);
    return box.isEmpty() ? null : box;
  }

  mainBox(): Box3 | null {
    return mainBoxOf(this.elements);
  }

  dispose(): void {
    this.#paper?.dispose();
    for (const { material } of this.buckets) material.dispose();
    disposeObjectTree(this.root);
  }
}

function newOverlay(materials: Material[]): Mesh {
  const overlay = new Mesh(new BufferGeometry(), materials);
  overlay.matrixAutoUpdate = false;
  overlay.renderOrder = 1;
  overlay.visible = false;
  return overlay;
}

function hasSameMembers(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  return one.size === other.size && [...one].every((id) => other.has(id));
}
