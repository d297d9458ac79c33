import type { Group, Object3D } from 'three';

/** What a building element is called; `id` is also the tag its objects carry. */
export interface ElementDescriptor {
  readonly id: string;
  readonly name?: string;
  readonly type?: string;
  /** The storey's name. */
  readonly storey?: string;
  /** The storey's IFC GlobalId. */
  readonly storeyId?: string;
}

export interface Storey {
  readonly name: string;
  /** Of its floor, in metres. */
  readonly elevation: number;
  readonly globalId?: string;
}

/** A model as every 3D view shows it: in metres, Y up. Whoever holds it calls `dispose` once. */
export interface PreparedModel {
  /** Its own uniform scale is the factor from the file's unit to metres. */
  readonly root: Group;
  readonly elements: readonly ElementDescriptor[];
  /** The objects that carry a tag themselves; an element's meshes lie at or below them. */
  readonly objectsByElement: ReadonlyMap<string, readonly Object3D[]>;
  readonly storeys: readonly Storey[];
  readonly meshCount: number;
  /** The caller puts the warning of the preparation in front. */
  warnings: string[];
  /** The caller sets it when the preparation told of an approximate conversion. */
  approximate?: boolean;
  /** May be extended by those who add textures to the model. */
  dispose: () => void;
}

export interface LoadOptions {
  readonly path?: string;
  readonly name?: string;
  readonly signal?: AbortSignal;
  /** Whether the file comes from another program, which may have written it in another unit than metres. */
  readonly isForeign?: boolean;
  readonly onProgress?: (done: number, total: number) => void;
  /** Called with each part as soon as it is read, and with the share read so far, 0 to 1. The loader keeps the part. */
  readonly onPart?: ((part: Object3D, share: number) => void) | undefined;
}

export interface ModelLoader {
  /** In lower case, without the dot. */
  readonly exts: readonly string[];
  /** Takes the bytes over: they can't be read afterwards. Rejects with an "AbortError" once aborted. */
  load(bytes: Uint8Array<ArrayBuffer>, options?: LoadOptions): Promise<PreparedModel>;
}
