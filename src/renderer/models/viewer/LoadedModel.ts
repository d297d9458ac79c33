import type { Box3, Object3D } from 'three';
import type { PrepareResult } from '../../../shared/records/models';
import type { ElementScene } from '../elements/ElementScene';
import type { PreparedModel } from '../preparedModel';

/** A model that can be shown. */
export class LoadedModel {
  /** Around all of it; null when there is nothing to see. */
  readonly box: Box3 | null;
  /** Of the file that it was made of. */
  fileVersion = 0;

  constructor(
    readonly prepared: PrepareResult,
    /** Its descriptions; what it was made of went into the scene. */
    readonly model: PreparedModel,
    readonly scene: ElementScene,
  ) {
    this.box = scene.visibleBox();
  }

  get isEmpty(): boolean {
    return this.model.meshCount === 0;
  }

  get root(): Object3D {
    return this.scene.root;
  }

  get bytes(): number {
    return this.scene.bytes;
  }

  readonly dispose = (): void => {
    this.scene.dispose();
    this.model.dispose();
  };
}
