/** Last confirmed values of the dialogs that open before a tool. All editor tabs share them. */

export interface MultiplySettings {
  readonly count: number;
  readonly mode: 'drag' | 'rotate';
  /**
   * Whether all copies together cover the given distance, instead of each being that distance from the
   * previous one.
   */
  readonly distribute: boolean;
}

export interface ResizeSettings {
  readonly ratio: number;
  readonly copy: boolean;
}

/** Lengths are in metres. */
export interface FilletChamferSettings {
  readonly mode: 'fillet' | 'chamfer';
  /** For a chamfer, the distance along the first element. */
  readonly radius: number;
  /** Distance along the second element, or null if it equals the first. */
  readonly distance2: number | null;
}

interface ModifySettings {
  multiply: MultiplySettings;
  resize: ResizeSettings;
  fillet: FilletChamferSettings;
}

export const modifySettings: ModifySettings = {
  multiply: { count: 2, mode: 'drag', distribute: false },
  resize: { ratio: 2, copy: false },
  fillet: { mode: 'fillet', radius: 1, distance2: null },
};
