import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  type Color,
  Group,
  LineBasicMaterial,
  LineSegments,
  type Matrix4,
  Sphere,
  SRGBColorSpace,
  type Vector3,
} from 'three';
import { showRanges } from '../../../models/elements/showRanges';
import type { RhinoView, RhinoWireHit, RhinoWires } from '../editorTypes';
import { closestPass, liesInRect, type PixelRect, ScreenProjection, vectorAt } from './wirePicking';
import { concatenate, type RhinoWireKind, rhinoWireKinds, type WireRecord } from './wireRecords';

const PICK_PIXELS = 6;
const OTHER_COLORS = 'otherColors';
/** Minimum lightness of lines on a dark background. */
const DARK_FLOOR = 0.62;

type VertexRange = readonly [start: number, count: number];

const NOTHING: VertexRange = [0, 0];

interface Wire extends WireRecord {
  readonly box: Box3;
  readonly sphere: Sphere;
}

/**
 * Draws the lines of a model. They are grouped by kind, so that views can show or hide each kind. Selected
 * lines are drawn again on top. The pointer also finds objects by these lines.
 */
export class RhinoWireOverlay implements RhinoWires {
  readonly root = new Group();
  readonly wires = new Map<string, Wire>();
  readonly #material = new LineBasicMaterial({ vertexColors: true });
  readonly #kinds: Readonly<Record<RhinoWireKind, LineSegments>>;
  readonly #selectedLines = highlight('#f5c400', 2);
  readonly #hoveredLines = highlight('#ff5a1f', 3);
  readonly #queuedLines = highlight('#2f6bff', 1);
  /** Vertex range of each object. */
  readonly #ranges = new Map<string, VertexRange>();
  #colors = new BufferAttribute(new Float32Array(), 3);
  /**
   * Colours for the opposite background. Views with light and dark backgrounds are drawn in turn, so both
   * sets are cached.
   */
  #otherColors: BufferAttribute | null = null;
  #dark = false;
  #isShown: (id: string) => boolean = () => true;
  #selected: ReadonlySet<string> = new Set();
  #hovered: readonly string[] = [];

  constructor(records: ReadonlyMap<string, WireRecord>) {
    const kindObject = () => {
      const lines = new LineSegments(new BufferGeometry(), this.#material);
      lines.frustumCulled = false;
      return lines;
    };
    this.#kinds = { edge: kindObject(), curve: kindObject(), point: kindObject(), text: kindObject() };
    this.root.add(
      ...rhinoWireKinds.map((kind) => this.#kinds[kind]),
      this.#selectedLines,
      this.#hoveredLines,
      this.#queuedLines,
    );
    this.#take(records);
    this.#rebuild();
  }

  /** Replaces the lines of changed objects and removes those of deleted ones. */
  applyPatch(records: ReadonlyMap<string, WireRecord>, replaced: readonly string[]): void {
    for (const id of replaced) this.wires.delete(id);
    // The new lines are already at the position to which the objects were dragged.
    if (replaced.some((id) => this.#selected.has(id))) this.setSelectionMatrix(null);
    this.#take(records);
    this.#rebuild();
  }

  #take(records: ReadonlyMap<string, WireRecord>): void {
    for (const [id, record] of records) {
      const box = new Box3().setFromArray(record.positions);
      this.wires.set(id, { ...record, box, sphere: box.getBoundingSphere(new Sphere()) });
    }
  }

  #rebuild(): void {
    this.#ranges.clear();
    let start = 0;
    for (const [id, { positions }] of this.wires) {
      const count = positions.length / 3;
      this.#ranges.set(id, [start, count]);
      start += count;
    }
    const all = concatenate(Array.from(this.wires.values(), ({ positions }) => positions));
    const positions = new BufferAttribute(all, 3);
    this.#colors = new BufferAttribute(new Float32Array(all.length), 3);
    this.#otherColors = null;
    const counts = { edge: 0, curve: 0, point: 0, text: 0 };
    for (const wire of this.wires.values()) counts[wire.kind] += wire.positions.length / 3;
    for (const kind of rhinoWireKinds) {
      const { geometry } = this.#kinds[kind];
      // Releases the GPU buffers of the previous arrays.
      geometry.dispose();
      geometry.setAttribute('position', positions);
      geometry.setAttribute('color', this.#colors);
      geometry.deleteAttribute(OTHER_COLORS);
      geometry.setIndex(new BufferAttribute(new Uint32Array(counts[kind]), 1));
    }
    this.#paint();
    this.#filter();
  }

  #paint(): void {
    for (const [id, { color }] of this.wires) {
      const { r, g, b } = this.#dark ? lightened(color) : color;
      const [start, count] = this.#ranges.get(id) ?? NOTHING;
      for (let vertex = start; vertex < start + count; vertex += 1) this.#colors.setXYZ(vertex, r, g, b);
    }
    this.#colors.needsUpdate = true;
  }

  #filter(): void {
    for (const kind of rhinoWireKinds) {
      const shown = [...this.wires].filter(([id, wire]) => wire.kind === kind && this.#isShown(id));
      showRanges(
        this.#kinds[kind].geometry,
        shown.map(([id]) => this.#ranges.get(id) ?? NOTHING),
      );
    }
    this.#highlight(this.#selectedLines, this.#selected);
    this.#highlight(this.#hoveredLines, this.#hovered);
  }

  #highlight(lines: LineSegments, ids: Iterable<string>): void {
    const parts: Float32Array[] = [];
    for (const id of ids) {
      const wire = this.#isShown(id) && this.wires.get(id);
      if (wire) parts.push(wire.positions);
    }
    lines.geometry.dispose();
    lines.geometry = new BufferGeometry().setAttribute(
      'position',
      new BufferAttribute(concatenate(parts), 3),
    );
  }

  setDark(dark: boolean): void {
    if (dark === this.#dark) return;
    this.#dark = dark;
    const last = this.#colors;
    this.#colors = this.#otherColors ?? new BufferAttribute(new Float32Array(last.array.length), 3);
    if (!this.#otherColors) this.#paint();
    this.#otherColors = last;
    for (const { geometry } of Object.values(this.#kinds)) {
      geometry.setAttribute('color', this.#colors);
      // Disposing of a geometry releases only its own attributes, so the cached colours are attached to it.
      geometry.setAttribute(OTHER_COLORS, last);
    }
  }

  showKinds(shown: Readonly<Record<RhinoWireKind, boolean>>): void {
    for (const kind of rhinoWireKinds) this.#kinds[kind].visible = shown[kind];
  }

  setFilter(keep: (id: string) => boolean): void {
    this.#isShown = keep;
    this.#filter();
  }

  setHighlight(selected: ReadonlySet<string>, hovered: string | null): void {
    // The selected lines are rebuilt only after a change. They may be many, and the hovered object changes
    // often.
    if (selected !== this.#selected) {
      this.#selected = selected;
      this.#highlight(this.#selectedLines, selected);
    }
    this.#hovered = hovered === null ? [] : [hovered];
    this.#highlight(this.#hoveredLines, this.#hovered);
  }

  setSelectionMatrix(matrix: Matrix4 | null): void {
    if (matrix) this.#selectedLines.matrix.copy(matrix);
    else this.#selectedLines.matrix.identity();
    this.#selectedLines.matrixWorldNeedsUpdate = true;
  }

  /** Shows lines that preview queued edits. */
  setQueuedLines(positions: Float32Array): void {
    const lines = this.#queuedLines;
    lines.geometry.dispose();
    lines.geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3));
  }

  /** Returns the bounding box of the visible lines, either of all objects or of the given ones. */
  box(ids: Iterable<string> = this.wires.keys()): Box3 {
    const box = new Box3();
    for (const id of ids) {
      const wire = this.#isShown(id) && this.wires.get(id);
      if (wire) box.union(wire.box);
    }
    return box;
  }

  /** Returns the lines of all visible objects. */
  get shown(): readonly Wire[] {
    return [...this.wires].flatMap(([id, wire]) => (this.#isShown(id) ? [wire] : []));
  }

  pick(
    view: RhinoView,
    x: number,
    y: number,
    tolerance = PICK_PIXELS,
    accepts: (id: string, point: Vector3) => boolean = () => true,
  ): RhinoWireHit | null {
    const projection = new ScreenProjection(view);
    let best = tolerance;
    let hit: RhinoWireHit | null = null;
    for (const [id, { positions, sphere }] of this.wires) {
      if (!this.#isShown(id) || !projection.mayReach(sphere, x, y, tolerance)) continue;
      for (let at = 0; at < positions.length; at += 6) {
        const pass = closestPass(projection, positions, at, x, y);
        if (!pass || pass.distance >= best) continue;
        const segment = [vectorAt(positions, at), vectorAt(positions, at + 3)] as const;
        const point = segment[0].clone().lerp(segment[1], pass.t);
        if (!accepts(id, point)) continue;
        best = pass.distance;
        hit = { id, point, segment };
      }
    }
    return hit;
  }

  /** Returns the objects in a rectangle, given from its top left to its bottom right corner. */
  idsInRect(view: RhinoView, rect: PixelRect, mode: 'inside' | 'touching'): string[] {
    const projection = new ScreenProjection(view);
    return [...this.wires]
      .filter(([id, { positions }]) => this.#isShown(id) && liesInRect(projection, positions, rect, mode))
      .map(([id]) => id);
  }

  dispose(): void {
    for (const { geometry } of Object.values(this.#kinds)) geometry.dispose();
    this.#material.dispose();
    for (const lines of [this.#selectedLines, this.#hoveredLines, this.#queuedLines]) {
      lines.geometry.dispose();
      lines.material.dispose();
    }
  }
}

/** Returns highlight lines, which are visible through everything else. */
function highlight(color: string, order: number): LineSegments<BufferGeometry, LineBasicMaterial> {
  const material = new LineBasicMaterial({ color, depthTest: false, transparent: true });
  const lines = new LineSegments(new BufferGeometry(), material);
  lines.renderOrder = order;
  lines.frustumCulled = false;
  lines.matrixAutoUpdate = false;
  return lines;
}

function lightened(color: Color): Color {
  const { h, s, l } = color.getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace);
  return l >= DARK_FLOOR ? color : color.clone().setHSL(h, s, DARK_FLOOR, SRGBColorSpace);
}
