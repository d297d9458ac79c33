import type { Ref } from 'react';
import type { ModelPatch } from '../../../shared/cad/live';
import type { BoxTake } from '../../kit/marquee';
import type { ScreenRect } from '../elements/boxSelection';
import type { VisualStyle } from '../elements/ElementScene';
import type { SideView } from '../scene/ViewMode';
import type { IdCodec } from './idCodec';
import type { PatchedSceneStats } from './PatchedScene';

export interface StoryFilter {
  /** GlobalId of the story in the model. Without it, the name decides. */
  readonly ifcId?: string;
  readonly name: string;
}

/**
 * Whether there is a model, even an empty one. "failed" means that the program has not exported one, because it
 * was busy or for another reason.
 */
export type HostModelLoad = 'loading' | 'loaded' | 'failed';

/** Elements are identified by the ids of the CAD program that has the document open. */
export interface HostModelView3DProps {
  readonly ref?: Ref<HostModelView3DHandle>;
  /** Path or web address of the document. */
  readonly src: string;
  readonly app?: 'archicad' | 'revit' | 'rhino';
  readonly idCodec?: IdCodec;
  /** Whether the model is loaded. It is disposed of when this becomes false. */
  readonly enabled: boolean;
  /** Whether the view can be seen. False while another view covers it. */
  readonly visible: boolean;
  readonly storyFilter?: StoryFilter | null;
  readonly selected?: Iterable<string>;
  /** Called when the user clicks an element, or with null for a click beside all elements. */
  onPick?(id: string | null, additive: boolean): void;
  onHover?(id: string | null): void;
  /** Called with whether there are elements to show. */
  onReadyChange?(ready: boolean): void;
  onLoadChange?(load: HostModelLoad): void;
  /** Called with the revision of each export that is shown, or null if it is unknown. */
  onShown?(revision: string | null): void;
  /** Each new value exports the model again while the last one stays visible. */
  readonly refreshToken?: number;
  /** Whether dragging draws a selection box. */
  readonly areaSelect?: boolean;
  onPickMany?(ids: readonly string[], additive: boolean): void;
  /**
   * Returns whether a box selects what it touches or only what is inside. If given, boxes are drawn as in
   * Archicad.
   */
  boxMode?(box: ScreenRect): BoxTake;
  /** Called after every frame. */
  onViewChange?(): void;
  readonly hidden?: ReadonlySet<string>;
  /** Ids of the only elements that are shown, if not null. */
  readonly isolated?: ReadonlySet<string> | null;
  readonly visualStyle?: VisualStyle;
  readonly detailLevel?: 'Coarse' | 'Medium' | 'Fine';
  readonly zoomSensitivity?: number;
}

/** A point in metres with z up, as in plans. */
export interface HostPoint {
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** Element at this point. */
  readonly id: string | null;
}

export interface HostModelView3DHandle {
  fit(): void;
  /** Shows the model from one side, or in perspective for null. */
  setSideView(side: SideView | null): void;
  /**
   * Returns the point of the model below a position in the window. Beside all elements, its distance is that
   * of the model's centre.
   */
  pickPoint(clientX: number, clientY: number): HostPoint | null;
  /** Returns the vertical position on the canvas of a height in metres, or null if this isn't a side view. */
  screenYOf(height: number): number | null;
  /** Returns all elements of the model with their categories, or none while there is no model. */
  categories(): readonly { readonly id: string; readonly category: string | undefined }[];
  capturePng(): Promise<Blob>;
  /** Captures the view without highlighted elements. */
  captureForRender(): Promise<Blob>;
  /** Returns the rectangle on the canvas around these elements, or null if none is in view. */
  screenBoundsOf(ids: readonly string[]): ScreenRect | null;
  /** Makes the program export the model again and loads it from scratch, unless it is loading already. */
  reload(): void;
  /** Tries again to load a model that the program has not exported, and shows the reason until then. */
  tryAgain(): Promise<void>;
  /** Makes the program export the model again, and shows the last one until the new one is loaded. */
  refresh(): Promise<void>;
  /** Applies a change of the document. Returns null if the model then lacks the change. */
  applyPatch(patch: ModelPatch): Promise<PatchedSceneStats | null>;
}
