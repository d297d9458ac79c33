import type { RevitCreateKind } from '../../../../../shared/cad/revit/operations';
import { SKETCH_GROUPS } from '../../commands/ribbon/toolGroups';
import type { RevitCategoryName, RevitToolSettings, RevitTypeSource } from '../../editorTypes';
import { lineStyleList, revisionList } from '../../options/optionLists';
import type { PlacementValueName } from '../placement/defaults';
import { settingsOf } from '../placement/settingsOf';

export type SketchTool = 'floor' | 'roof' | 'ceiling' | 'railing' | 'region' | 'cloud';

/** An element that is created from a sketch. */
export interface RevitSketchKind {
  /** Name of the element in requests to the Revit bridge. */
  readonly op: RevitCreateKind;
  /** Name of the sketch. */
  readonly label: string;
  /** Whether the sketch is an open path instead of a closed outline. */
  readonly open?: boolean;
  /** Whether lines of the sketch may define slopes. */
  readonly slopes?: boolean;
  readonly category: RevitCategoryName;
  /** Where the tool finds the types it offers. */
  readonly types: readonly RevitTypeSource[];
  /** Name of the placement value that stores the height offset. */
  readonly offsetKey?: PlacementValueName<SketchTool>;
  /** Name of the element in messages, if it differs from `op`. */
  readonly title?: string;
  /** Whether the element is visible in its view only. */
  readonly annotates?: boolean;
  /** Message for sketches with several loops. Present if the element allows only one. */
  readonly oneLoop?: string;
  readonly settings: RevitToolSettings;
}

/** Keyed by tool. */
export const revitSketchKinds = {
  floor: {
    op: 'Floor',
    label: 'Floor Boundary',
    category: 'OST_Floors',
    types: ['OST_Floors'],
    offsetKey: 'FLOOR_HEIGHTABOVELEVEL_PARAM',
    settings: settingsOf('floor', { elements: 'Floors' }),
  },
  roof: {
    op: 'Roof',
    label: 'Roof Footprint',
    slopes: true,
    category: 'OST_Roofs',
    types: ['OST_Roofs'],
    offsetKey: 'ROOF_LEVEL_OFFSET_PARAM',
    oneLoop: 'A roof footprint is one loop: remove the inner lines.',
    settings: settingsOf('roof', {
      elements: 'Roofs',
      sketchGroups: SKETCH_GROUPS.roof,
    }),
  },
  ceiling: {
    op: 'Ceiling',
    label: 'Ceiling Boundary',
    category: 'OST_Ceilings',
    types: ['OST_Ceilings'],
    offsetKey: 'CEILING_HEIGHTABOVELEVEL_PARAM',
    settings: settingsOf('ceiling', { elements: 'Ceilings' }),
  },
  railing: {
    op: 'Railing',
    label: 'Railing Path',
    open: true,
    category: 'OST_StairsRailing',
    types: ['OST_StairsRailing'],
    offsetKey: 'base_offset',
    settings: settingsOf('railing', {
      elements: 'Railings',
      sketchGroups: SKETCH_GROUPS.railing,
    }),
  },
  region: {
    op: 'FilledRegion',
    label: 'Filled Region Boundary',
    title: 'Filled Region',
    category: 'OST_DetailComponents',
    types: ['class:FilledRegionType'],
    annotates: true,
    settings: settingsOf('region', {
      elements: 'Detail Items',
      lists: lineStyleList,
    }),
  },
  cloud: {
    op: 'RevisionCloud',
    label: 'Revision Cloud Sketch',
    title: 'Revision Cloud',
    category: 'OST_RevisionClouds',
    types: [],
    annotates: true,
    oneLoop: 'A revision cloud here is one loop: remove the other lines, or sketch a second cloud.',
    settings: settingsOf('cloud', {
      elements: 'Revision Clouds',
      fixedType: { family: 'Revision Cloud', type: 'Revision Cloud' },
      lists: revisionList,
    }),
  },
} satisfies Readonly<Record<SketchTool, RevitSketchKind>>;
