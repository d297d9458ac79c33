import type { RhinoBlock, RhinoColor, RhinoPoint, RhinoRenderMaterial } from './document';

/** Data of a running Rhino for each panel, keyed by the name of the panel. */
export interface RhinoPanels {
  readonly named_views: readonly {
    readonly index: number;
    readonly name: string;
    readonly parallel: boolean;
    readonly lens_mm: number;
    readonly camera: RhinoPoint;
    readonly target: RhinoPoint;
  }[];
  readonly named_cplanes: readonly {
    readonly index: number;
    readonly name: string;
    readonly origin: RhinoPoint;
  }[];
  readonly named_positions: readonly {
    readonly id: string;
    readonly name: string;
    /** Number of objects. */
    readonly objects: number;
  }[];
  readonly layer_states: readonly string[];
  readonly linetypes: readonly {
    readonly index: number;
    readonly name: string;
    readonly pattern: string;
    readonly current: boolean;
  }[];
  readonly materials: readonly (RhinoRenderMaterial & { readonly type: string })[];
  readonly blocks: readonly Pick<RhinoBlock, 'id' | 'name' | 'instances'>[];
  readonly layouts: readonly {
    readonly id: string;
    readonly name: string;
    readonly width: number;
    readonly height: number;
  }[];
  readonly notes: { readonly text: string; readonly locked: boolean };
  readonly document_text: readonly { readonly key: string; readonly value: string }[];
  /** All commands that were run, with their output. */
  readonly history: string;
  readonly lights: readonly {
    readonly id: string;
    readonly name: string;
    readonly style: string;
    readonly enabled: boolean;
    readonly intensity: number;
    readonly color: RhinoColor;
  }[];
  /** Angles are in degrees. */
  readonly sun: {
    readonly enabled: boolean;
    /** Whether the position is set by azimuth and altitude instead of location and time. */
    readonly manual: boolean;
    readonly intensity: number;
    readonly azimuth: number;
    readonly altitude: number;
    readonly latitude: number;
    readonly longitude: number;
    readonly north: number;
  };
  readonly ground_plane: {
    readonly enabled: boolean;
    readonly auto_altitude: boolean;
    readonly altitude: number;
    readonly shadow_only: boolean;
    readonly show_underside: boolean;
  };
  /** Sizes are fractions of the frame, from 0 to 1. */
  readonly safe_frame: {
    readonly enabled: boolean;
    readonly perspective_only: boolean;
    readonly live: boolean;
    readonly action: boolean;
    readonly action_x: number;
    readonly action_y: number;
    readonly action_linked: boolean;
    readonly title: boolean;
    readonly title_x: number;
    readonly title_y: number;
    readonly title_linked: boolean;
    readonly fields: boolean;
  };
  readonly focal_blur: {
    readonly view: string;
    readonly on: boolean;
    readonly distance: number;
    readonly aperture: number;
    readonly samples: number;
    readonly jitter: number;
  };
}

export type RhinoPanelName = keyof RhinoPanels;

export type RhinoPanelData = RhinoPanels[RhinoPanelName];
