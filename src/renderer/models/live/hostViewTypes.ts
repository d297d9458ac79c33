import type { Ref } from 'react';
import type { ModelPatch } from '../../../shared/cad/live';
import type { BoxTake } from '../../kit/marquee';
import type { ScreenRect } from '../elements/boxSelection';
import type { VisualStyle } from '../elements/ElementScene';
import type { SideView } from '../scene/ViewMode';
import type { IdCodec } from './idCodec';
import type { PatchedSceneStats } from './PatchedScene';

export interface StoryFilter {
  /** The story's GlobalId in the model; its name decides only without one. */
  readonly ifcId?: string;
  readonly name: string;
}

/** Elements go by the ids of the CAD program that has the document open. */
export interface HostModelView3DProps {
  readonly ref?: Ref<HostModelView3DHandle>;
  /** The document's path, or a web address. */
  readonly src: string;
  readonly app?: 'archicad' | 'revit' | 'rhino';
  readonly idCodec?: IdCodec;
  /** Nothing is loaded before it is true, and nothing kept once it is false again. */
  readonly enabled: boolean;
  /** False while another view lies over this one. */
  readonly visible: boolean;
  readonly storyFilter?: StoryFilter | null;
  readonly selected?: Iterable<string>;
  /** A click; null beside all elements. */
  onPick?(id: string | null, additive: boolean): void;
  onHover?(id: string | null): void;
  /** Whether there are elements to see. */
  onReadyChange?(ready: boolean): void;
  /** Called with the revision of each export that is shown; null where none is known. */
  onShown?(revision: string | null): void;
  /** Each new value exports the model anew, behind the one that is shown. */
  readonly refreshToken?: number;
  /** Dragging draws a box that selects. */
  readonly areaSelect?: boolean;
  onPickMany?(ids: readonly string[], additive: boolean): void;
  /** What a box takes; with it, boxes are drawn as Archicad draws them. */
  boxMode?(box: ScreenRect): BoxTake;
  /** After every frame. */
  onViewChange?(): void;
  readonly hidden?: ReadonlySet<string>;
  /** With it, nothing else is shown. */
  readonly isolated?: ReadonlySet<string> | null;
  readonly visualStyle?: VisualStyle;
  readonly detailLevel?: 'Coarse' | 'Medium' | 'Fine';
  readonly zoomSensitivity?: number;
}

/** In metres with z up, as plans have it. */
export interface HostPoint {
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** The element there. */
  readonly id: string | null;
}

export interface HostModelView3DHandle {
  fit(): void;
  /** Null goes back to the perspective. */
  setSideView(side: SideView | null): void;
  /** What lies under a point of the window; beside all elements, as far away as the model's centre. */
  pickPoint(clientX: number, clientY: number): HostPoint | null;
  /** Where a height in metres lies on the canvas, in a side view. */
  screenYOf(height: number): number | null;
  capturePng(): Promise<Blob>;
  /** Where these elements can be seen; null when they can't. */
  screenBoundsOf(ids: readonly string[]): ScreenRect | null;
  /** Has the program export the model anew, and starts over, unless it is loading. */
  reload(): void;
  /** Exports the model anew, behind the one that is shown. */
  refresh(): Promise<void>;
  /** Null while there is no model that could be patched. */
  applyPatch(patch: ModelPatch): Promise<PatchedSceneStats | null>;
}
