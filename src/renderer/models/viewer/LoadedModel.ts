import type { Box3, Object3D } from 'three';
import type { PrepareResult } from '../../../shared/records/models';
import type { ElementScene } from '../elements/ElementScene';
import type { PreparedModel } from '../preparedModel';

/** A model that is ready to be shown. */
export class LoadedModel {
  /** Box around the whole model, or null if there is nothing to show. */
  readonly box: Box3 | null;
  /** Version of the file that the model was loaded from. */
  fileVersion = 0;

  constructor(
    readonly prepared: PrepareResult,
    /** Descriptions of the elements. The meshes have moved to the scene. */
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
