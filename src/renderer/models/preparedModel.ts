import type { Group, Object3D } from 'three';
import type { Point3 } from '../../shared/records/look';

/** Describes a building element. Its `id` is also the tag of its objects. */
export interface ElementDescriptor {
  readonly id: string;
  readonly name?: string;
  readonly type?: string;
  /** Name of the storey. */
  readonly storey?: string;
  /** IFC GlobalId of the storey. */
  readonly storeyId?: string;
}

export interface Storey {
  readonly name: string;
  /** Height of the floor in metres. */
  readonly elevation: number;
  readonly globalId?: string;
  /** Whether the height was guessed from the parts of the model, because the file doesn't state it. */
  readonly isGuessed?: true;
}

/** A model that all 3D views can show, in metres with Y up. Its owner calls `dispose` once. */
export interface PreparedModel {
  /** Root of all objects. Its uniform scale converts the file's unit to metres. */
  readonly root: Group;
  readonly elements: readonly ElementDescriptor[];
  /**
   * Objects that carry each element's tag. The meshes of an element are these objects or their descendants.
   */
  readonly objectsByElement: ReadonlyMap<string, readonly Object3D[]>;
  readonly storeys: readonly Storey[];
  readonly meshCount: number;
  /**
   * Coordinates in the project of the model's zero point: metres, with x to the east, y to the north and z up.
   * Undefined if the file doesn't tell them. Heights in IFC files count from the zero level of the building.
   */
  readonly frameOrigin?: Point3 | undefined;
  /** Angle in degrees at which north lies, clockwise from the model's y axis. Undefined if it is unknown. */
  readonly north?: number | undefined;
  /** Names of the storeys in an IFC file on which nothing is drawn. They aren't among the storeys. */
  readonly emptyStoreys?: readonly string[];
  /**
   * Numbers of the rooms and elements in an IFC file that aren't drawn and therefore aren't among the elements,
   * keyed by their type and the reason, such as "IfcStair (no shape of its own)".
   */
  readonly undrawn?: Readonly<Record<string, number>>;
  /** Warnings to show to the user. The caller inserts the warning from the file's preparation first. */
  warnings: string[];
  /** Whether the conversion was approximate. Set by the caller after preparing the file. */
  approximate?: boolean;
  /** Frees the model. Code that adds textures to the model may extend this. */
  dispose: () => void;
}

export interface LoadOptions {
  readonly path?: string;
  readonly name?: string;
  readonly signal?: AbortSignal;
  /** Whether another program wrote the file, so that its unit may not be metres. */
  readonly isForeign?: boolean;
  readonly onProgress?: (done: number, total: number) => void;
  /**
   * Called with each part as soon as it is read, and with the share read so far, 0 to 1. The loader keeps the
   * part.
   */
  readonly onPart?: ((part: Object3D, share: number) => void) | undefined;
}

export interface ModelLoader {
  /** File extensions in lower case, without the dot. */
  readonly exts: readonly string[];
  /**
   * Loads a model. The bytes are transferred and can't be read afterwards. Rejects with an "AbortError" when
   * aborted.
   */
  load(bytes: Uint8Array<ArrayBuffer>, options?: LoadOptions): Promise<PreparedModel>;
}
