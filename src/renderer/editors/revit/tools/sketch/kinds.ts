/** What is made of a sketch. */
export interface RevitSketchKind {
  /** As Revit's bridge calls it. */
  readonly op: string;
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
  readonly offsetKey?: string;
  /** Where it differs from `op`. */
  readonly title?: string;
  /** It belongs to a view alone. */
  readonly annotates?: boolean;
  /** Said when there are others beside the outline, for what can't have any. */
  readonly oneLoop?: string;
}

/** By the tool that draws it. */
export const revitSketchKinds: Readonly<Record<string, RevitSketchKind>> = {
  floor: {
    op: 'Floor',
    label: 'Floor Boundary',
    category: 'OST_Floors',
    types: ['OST_Floors'],
    offsetKey: 'FLOOR_HEIGHTABOVELEVEL_PARAM',
  },
  roof: {
    op: 'Roof',
    label: 'Roof Footprint',
    slopes: true,
    category: 'OST_Roofs',
    types: ['OST_Roofs'],
    offsetKey: 'ROOF_LEVEL_OFFSET_PARAM',
    oneLoop: 'A roof footprint is one loop: remove the inner lines.',
  },
  ceiling: {
    op: 'Ceiling',
    label: 'Ceiling Boundary',
    category: 'OST_Ceilings',
    types: ['OST_Ceilings'],
    offsetKey: 'CEILING_HEIGHTABOVELEVEL_PARAM',
  },
  railing: {
    op: 'Railing',
    label: 'Railing Path',
    open: true,
    category: 'OST_StairsRailing',
    types: ['OST_StairsRailing'],
    offsetKey: 'base_offset',
  },
  region: {
    op: 'FilledRegion',
    label: 'Filled Region Boundary',
    title: 'Filled Region',
    category: 'OST_DetailComponents',
    types: ['class:FilledRegionType'],
    annotates: true,
  },
  cloud: {
    op: 'RevisionCloud',
    label: 'Revision Cloud Sketch',
    title: 'Revision Cloud',
    category: 'OST_RevisionClouds',
    types: [],
    annotates: true,
    oneLoop: 'A revision cloud here is one loop: remove the other lines, or sketch a second cloud.',
  },
};
