/** What the dialogs before a tool were last confirmed with; all editor tabs of the page share it. */

export interface MultiplySettings {
  readonly count: number;
  readonly mode: 'drag' | 'rotate';
  /** The copies share the whole way, instead of lying one way apart. */
  readonly distribute: boolean;
}

export interface ResizeSettings {
  readonly ratio: number;
  readonly copy: boolean;
}

/** Lengths in metres. */
export interface FilletChamferSettings {
  readonly mode: 'fillet' | 'chamfer';
  /** Of a chamfer, the distance along the first element. */
  readonly radius: number;
  /** Null for the same as along the first. */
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
