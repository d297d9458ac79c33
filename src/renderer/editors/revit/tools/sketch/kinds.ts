import type { RevitCreateKind } from '../../../../../shared/cad/revit/operations';
import { SKETCH_GROUPS } from '../../commands/ribbon/toolGroups';
import type { RevitToolSettings } from '../../editorTypes';
import { lineStyleList, revisionList } from '../../options/optionLists';
import type { PlacementValueName } from '../placement/defaults';
import { settingsOf } from '../placement/settingsOf';

export type SketchTool = 'floor' | 'roof' | 'ceiling' | 'railing' | 'region' | 'cloud';

/** What is made of a sketch. */
export interface RevitSketchKind {
  /** As Revit's bridge calls it. */
  readonly op: RevitCreateKind;
  /** What is drawn. */
  readonly label: string;
  /** A path, and no outline. */
  readonly open?: boolean;
  /** Its lines may define slopes. */
  readonly slopes?: boolean;
  readonly category: string;
  /** Whose types it offers. */
  readonly types: readonly string[];
  /** The placement value that says how high it lies. */
  readonly offsetKey?: PlacementValueName<SketchTool>;
  /** Where it differs from `op`. */
  readonly title?: string;
  /** It belongs to a view alone. */
  readonly annotates?: boolean;
  /** Said when there are others beside the outline, for what can't have any. */
  readonly oneLoop?: string;
  readonly settings: RevitToolSettings;
}

/** By the tool that draws it. */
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
