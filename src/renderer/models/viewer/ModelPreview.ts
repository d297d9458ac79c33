import { Group, type Mesh, type Object3D } from 'three';
import { mainBoxOf } from '../elements/mainElements';
import { mergeMeshes } from '../elements/mergeMeshes';
import type { SceneElement } from '../elements/SceneElement';
import type { ModelViewport } from '../scene/ModelViewport';
import { visibleBox } from '../scene/visibleBox';

/** Time in ms after the first part until the preview appears. Smaller models are complete by then. */
const FIRST_AFTER_MS = 600;

/**
 * Share of the model after which the preview stays as it is, because the finished model will soon replace it.
 */
const LAST_SHARE = 0.6;

/** Share of the loading time that drawing the preview may take. */
const MAX_SHARE = 0.1;

/** Time in ms between checks of whether a frame has been drawn. */
const CHECK_MS = 5;

/** Shows the parts of a model that have been read while the rest is being read. */
export class ModelPreview {
  readonly #root = new Group();
  /** Parts that have been read since the last update. */
  #parts: Object3D[] = [];
  readonly #elements: SceneElement[] = [];
  readonly #viewedModel = () => ({
    pickHit: () => null,
    visibleBox: () => visibleBox(this.#root),
    mainBox: () => mainBoxOf(this.#elements),
  });
  /** Time of the first part, in ms. */
  #startedAt: number | null = null;
  /** Time in ms from which on the next update may start. */
  #nextAt = 0;
  readonly #ended = new AbortController();

  constructor(private readonly viewport: ModelViewport) {}

  get isShown(): boolean {
    return this.#root.children.length > 0;
  }

  readonly add = (part: Object3D, share: number): void => {
    if (this.#ended.signal.aborted || share > LAST_SHARE) return;
    this.#parts.push(part);
    const now = performance.now();
    if (this.#startedAt === null) {
      this.#startedAt = now;
      this.#nextAt = now + FIRST_AFTER_MS;
    }
    if (now < this.#nextAt) return;
    this.#nextAt = Infinity;
    // Without enough memory for a preview, the model still loads.
    this.#update().catch(() => this.dispose());
  };

  async #update(): Promise<void> {
    const { viewport } = this;
    const { signal } = this.#ended;
    const root = new Group();
    // Not added to the group, because that would remove the parts from the model.
    root.children = this.#parts;
    this.#parts = [];
    const { buckets, elements } = await mergeMeshes({ root, elements: [] }, { signal });

    const isFirst = !this.isShown;
    this.#root.add(...buckets.map(({ mesh }) => mesh));
    for (const element of elements) this.#elements.push(element);
    viewport.container.add(this.#root);
    if (isFirst) viewport.viewedModel = this.#viewedModel;
    if (isFirst || viewport.showsMain) viewport.fitMain();
    const drawing = await this.#draw();
    const now = performance.now();
    // The first frame also compiles the shaders, so the next one takes less time.
    const pause = isFirst ? 0 : drawing / MAX_SHARE;
    // Each update adds a mesh for each material, so intervals double to keep their number small.
    this.#nextAt = now + Math.max(pause, now - (this.#startedAt ?? now));
  }

  /** Draws a frame and returns the time in ms that it took, which is long without a graphics card. */
  async #draw(): Promise<number> {
    const { viewport } = this;
    const gl = viewport.renderer.getContext() as WebGL2RenderingContext;
    await new Promise<void>((resolve) => {
      const stop = viewport.onRender(() => {
        stop();
        resolve();
      });
      viewport.requestRender();
    });
    const start = performance.now();
    const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
    gl.flush();
    while (fence && gl.clientWaitSync(fence, 0, 0) === gl.TIMEOUT_EXPIRED) {
      await new Promise((resolve) => setTimeout(resolve, CHECK_MS));
    }
    gl.deleteSync(fence);
    return performance.now() - start;
  }

  /** Removes the preview and frees its geometries. Its materials belong to the model. */
  readonly dispose = (): void => {
    this.#ended.abort();
    this.#parts = [];
    this.#root.removeFromParent();
    for (const mesh of this.#root.children) (mesh as Partial<Mesh>).geometry?.dispose();
    this.#root.clear();
    this.viewport.requestRender();
  };
}
