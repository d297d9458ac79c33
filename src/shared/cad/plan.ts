/**
 * Plans of a CAD project, written by the core and drawn by the pages. Lengths are in metres, with x to the
 * east and y to the north, and angles in radians, counter-clockwise. Sizes on paper are marked as such.
 * Optional fields are left out of the file and never null, unless their type includes null.
 */
export interface PlanDocument extends PlanAttributes {
  readonly version: 1;
  /** Path of the project file. */
  readonly source: string;
  readonly projectName: string;
  /** Time at which the plan was read or last patched, in ISO format. */
  readonly createdAt: string;
  readonly app: 'archicad' | 'revit';
  readonly units?: 'm';
  /** Stories in ascending order of their index. */
  readonly stories: readonly PlanStory[];
  readonly activeStory: number;
  readonly elements: readonly PlanElement[];
  /** Number of elements that the plan leaves out, keyed by type. */
  readonly undrawnTypes: Readonly<Record<string, number>>;
  readonly warnings: readonly string[];
  /** Other views of the project; missing if the program can't list them. */
  readonly databases?: readonly ViewDatabase[];
  readonly revision?: string | null;
}

export interface PlanStory {
  readonly index: number;
  readonly name: string;
  readonly level: number;
  readonly height: number;
  readonly ifcId?: string;
  /** Denominator of the scale: 100 for 1:100. */
  readonly viewScale?: number;
  /** Height of the cut plane above the level, in metres. */
  readonly cutHeight?: number | null;
  readonly revitId?: number;
  /** Id of the view through which the plan was read; null if Revit reported none. */
  readonly revitViewId?: number | null;
  readonly viewSheet?: { readonly number: string; readonly name: string | null } | null;
}

export type Rgb = readonly [red: number, green: number, blue: number];

export interface PlanAttributes {
  readonly penTable: string;
  readonly pens: readonly PlanPen[];
  readonly fills: readonly PlanFill[];
  readonly materials: readonly PlanMaterial[];
  readonly composites: readonly PlanComposite[];
  readonly lineTypes: readonly PlanLineType[];
  readonly profiles: readonly PlanAttribute[];
  readonly surfaces: readonly PlanAttribute[];
  readonly zoneCategories: readonly PlanZoneCategory[];
  readonly layers: readonly PlanLayer[];
}

export interface PlanAttribute {
  readonly guid: string;
  readonly index: number;
  readonly name: string;
}

export interface PlanPen {
  readonly index: number;
  readonly color: Rgb;
  /** Line weight in millimetres on paper. */
  readonly weight: number;
}

export const FILL_KINDS = [
  'Solid',
  'Empty',
  'Vector',
  'Symbol',
  'Image',
  'LinearGradient',
  'RadialGradient',
] as const;

export interface PlanFill {
  readonly guid: string;
  readonly name: string;
  readonly kind: (typeof FILL_KINDS)[number] | 'Unknown';
  /** 16 hexadecimal digits: eight rows from the top, one byte each, whose highest bit is the leftmost dot. */
  readonly bitPattern: string;
  readonly percent?: number;
  readonly forDraft?: boolean;
  readonly forCut?: boolean;
  readonly forCover?: boolean;
}

export interface PlanMaterial {
  readonly guid: string;
  readonly name: string;
  readonly id?: string;
  readonly cutFill: string | null;
  readonly cutFillPen: number;
}

export interface PlanComposite {
  readonly guid: string;
  readonly name: string;
  readonly totalThickness: number;
  readonly skins: readonly {
    readonly material: string;
    readonly thickness: number;
    readonly core: boolean;
  }[];
  /** Types of elements that can use this composite. */
  readonly useWith?: readonly string[];
}

export interface PlanLineType extends PlanAttribute {
  readonly kind: 'Solid' | 'Dashed' | 'Symbol';
  /** Lengths of dashes and gaps, alternating and starting with a dash. */
  readonly dash: readonly number[];
  readonly scaleWithPlan: boolean;
}

export interface PlanZoneCategory {
  readonly guid: string;
  readonly name: string;
  readonly code: string;
  readonly color: Rgb;
}

export interface PlanLayer extends PlanAttribute {
  readonly hidden: boolean;
  readonly intersectionGroup?: number;
}

/** A view other than a floor plan, such as a section, a worksheet or a layout. */
export interface ViewDatabase {
  readonly databaseId: string;
  readonly kind: string;
  readonly name: string;
  readonly referenceId: string | null;
  readonly navigatorItemId?: string;
}

export interface PlanPoint {
  readonly x: number;
  readonly y: number;
}

export type PlanRing = readonly PlanPoint[];

export interface PlanRectangle {
  readonly xMin: number;
  readonly yMin: number;
  readonly xMax: number;
  readonly yMax: number;
}

export interface PlanBox extends PlanRectangle {
  readonly zMin: number;
  readonly zMax: number;
}

/** An edge of an outline that is an arc with the given angle. It runs from point `b` to point `e`. */
export interface OutlineArc {
  readonly b: number;
  readonly e: number;
  readonly angle: number;
}

/**
 * An area with holes. `holeArcs` has one entry for each hole, which is null if all edges of the hole are
 * straight.
 */
export interface PlanOutline {
  readonly outline: PlanRing;
  readonly holes: readonly PlanRing[];
  readonly arcs?: readonly OutlineArc[];
  readonly holeArcs?: readonly (readonly OutlineArc[] | null)[];
}

export interface CoverFill {
  readonly fill: string;
  readonly foreground: number;
  readonly background: number;
}

export type ElementStructure = 'Basic' | 'Composite' | 'Profile';

/** An element of a plan. The details of its type are in a record of their own. */
export interface PlanElement {
  /**
   * Id of the element. An element of Revit that appears on several stories has one entry for each, all with
   * the same GUID.
   */
  readonly guid: string;
  readonly type: string;
  /** Id that users give to the element, such as "W-12". */
  readonly id: string;
  readonly story: number;
  readonly layer: number;
  readonly drawIndex: number;
  readonly category?: string;
  readonly uniqueId?: string;
  readonly family?: string;
  readonly typeName?: string;
  readonly typeId?: number;
  /** Outlines of the section through the element. */
  readonly cut?: readonly PlanRing[];
  readonly material?: string;
  readonly composite?: string;
  readonly profile?: string;
  readonly pens?: {
    readonly contour?: number;
    readonly cutFill?: number;
    readonly cutFillBackground?: number;
  };
  readonly visibility?: {
    readonly auto: boolean;
    readonly showOnHome: boolean;
    readonly showAllAbove: boolean;
    readonly showAllBelow: boolean;
    readonly showRelAbove: number;
    readonly showRelBelow: number;
  };
  readonly parent?: string;
  /** Whether the element has no shape because its library part is missing. */
  readonly missingPart?: true;
  readonly box?: PlanBox;
  /** 2D drawing of the element by the CAD program itself. */
  readonly primitives?: readonly PlanPrimitive[];

  readonly wall?: WallBlock;
  readonly wallPolygon?: { readonly outline: PlanRing; readonly arcs?: readonly OutlineArc[] };
  readonly slab?: PlanOutline & {
    readonly level: number;
    readonly thickness: number;
    readonly floorFill?: CoverFill;
    readonly referencePlane?: string;
    readonly offsetFromTop?: number;
    readonly structure?: ElementStructure;
  };
  readonly roof?: PlanOutline & { readonly level: number; readonly thickness: number };
  readonly mesh?: PlanOutline & { readonly level: number };
  readonly zone?: PlanOutline & {
    readonly name: string;
    readonly number: string;
    readonly category: string | null;
    readonly stamp: PlanPoint;
    readonly stampAngle: number;
  };
  readonly opening?: OpeningBlock;
  readonly column?: {
    readonly origin: PlanPoint;
    readonly width: number;
    readonly depth: number;
    readonly angle: number;
    readonly circle: boolean;
    readonly height: number;
    readonly z: number;
  };
  readonly beam?: {
    readonly begin: PlanPoint;
    readonly end: PlanPoint;
    readonly width: number;
    readonly height: number;
    readonly z: number;
  };
  readonly object?: {
    readonly origin: PlanPoint;
    readonly dimensions: { readonly x: number; readonly y: number; readonly z: number };
    readonly angle: number;
    readonly reflected: boolean;
    readonly libPart?: string;
    readonly pen?: number;
  };
  readonly stair?: { readonly baseLine: PlanRing; readonly flightWidth: number; readonly level: number };
  readonly railing?: { readonly path: PlanRing; readonly closed?: boolean };
  readonly morph?: {
    /** Faces that point upwards. */
    readonly top: readonly PlanRing[];
    readonly fill?: CoverFill;
    readonly cutPen?: number;
    readonly uncutPen?: number;
    readonly overheadPen?: number;
  };
  readonly line?: LineStyle & { readonly begin: PlanPoint; readonly end: PlanPoint };
  readonly arc?: LineStyle & {
    readonly origin: PlanPoint;
    readonly radius: number;
    /** First radius divided by the second; 1 for a circle. */
    readonly ratio: number;
    readonly angle: number;
    readonly begAngle: number;
    readonly endAngle: number;
    readonly reflected: boolean;
    readonly whole?: true;
  };
  readonly spline?: LineStyle & { readonly points: PlanRing; readonly closed: boolean };
  readonly polyline?: LineStyle & { readonly points: PlanRing; readonly arcs?: readonly OutlineArc[] };
  readonly hatch?: PlanOutline & {
    readonly fill: string | null;
    readonly foreground: number;
    readonly background: number;
    readonly contour: number;
  };
  readonly worksheetMarker?: {
    readonly name: string;
    readonly referenceId: string;
    readonly base: PlanPoint;
    readonly viewItem: string | null;
  };
  readonly text?: {
    readonly position: PlanPoint;
    readonly angle: number;
    readonly height: number;
    readonly text: string;
    readonly pen: number;
    readonly style?: TextStyle;
    readonly paragraphs?: number;
    readonly runs?: number;
  };
  readonly label?: {
    readonly text: string;
    readonly position: PlanPoint;
    readonly pen?: number;
    readonly leader?: readonly [begin: PlanPoint, middle: PlanPoint, end: PlanPoint];
    readonly hasLeader?: boolean;
    readonly leaderShape?: 'Segmented' | 'Splinear' | 'SquareRoot';
    readonly labelClass?: 'Text' | 'Symbol';
    readonly style?: TextStyle;
    readonly paragraphs?: number;
    readonly runs?: number;
  };
  readonly levelDimension?: {
    readonly position: PlanPoint;
    readonly level: number;
    readonly owner?: string;
    readonly ownerType?: string;
    readonly staticLevel: boolean;
    readonly dimForm: string;
    readonly needPlus: boolean;
    readonly pen: number;
    readonly textHeight: number;
    readonly textPen: number;
    readonly markerSize: number;
    readonly angle: number;
    readonly origin: string;
  };
  readonly hotspot?: { readonly position: PlanPoint };
  readonly dimension?: DimensionBlock;

  /** How Revit shows the element in its own view. */
  readonly planRep?: 'cut' | 'below' | 'overhead';
  readonly symbol?: readonly PlanPath[];
  readonly fillColor?: Rgb;
  readonly hiddenInView?: boolean;
  readonly mep?: MepBlock;
  readonly connectors?: readonly PlanConnector[];
  readonly revitStair?: {
    readonly runs: readonly {
      readonly path: PlanRing;
      readonly up: boolean;
      readonly width: number;
      readonly risers?: number | null;
      /** Position at which the cut plane crosses the run, from 0 to 1. */
      readonly cutT?: number | null;
    }[];
    readonly cutZ: number | null;
    readonly risers?: number | null;
  };
  readonly annotation?: PlanAnnotation;
}

export interface LineStyle {
  readonly pen: number;
  readonly lineType?: string;
  readonly roomSeparator?: true;
}

export interface WallBlock {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly z: number;
  readonly width: number;
  /** Distance of the left and right faces from the reference line, looking from `a` to `b`. */
  readonly left: number;
  readonly right: number;
  readonly flipped: boolean;
  readonly arc?: boolean;
  readonly arcAngle?: number;
  readonly refLine?: string;
  /** Revit's number for the type of line that `a` and `b` lie on. */
  readonly locationLine?: number | null;
  /** Direction towards the exterior. */
  readonly orientation?: PlanPoint;
  readonly height?: number;
  readonly bottomOffset?: number;
  readonly topOffset?: number;
  readonly topLink?: number;
  readonly structure?: ElementStructure;
  readonly displayOption?: string;
  readonly viewDepth?: string;
  readonly curtain?: { readonly mullions?: readonly PlanRing[]; readonly gridT?: readonly number[] };
}

export interface OpeningBlock {
  readonly kind: 'door' | 'window' | 'skylight';
  readonly owner: string | null;
  readonly width: number;
  readonly height: number;
  readonly sillHeight: number;
  readonly centerOffset: number;
  readonly reflected: boolean;
  readonly oSide: boolean;
  readonly refSide: boolean;
  readonly libPart?: string;
  readonly reveal?: boolean;
  readonly revealDepth?: number;
}

export interface TextStyle {
  readonly font?: string;
  /** Text height in millimetres on paper. */
  readonly height?: number;
  readonly angle?: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strikeout?: boolean;
  readonly justification?: string;
  readonly anchor?: string;
  readonly pen?: number;
  readonly contour?: boolean;
  readonly contourPen?: number;
  readonly boxWidth?: number;
  readonly boxHeight?: number;
}

export interface DimensionBlock {
  /** Unit vector. */
  readonly direction: PlanPoint;
  readonly linePos: PlanPoint;
  readonly witnesses: readonly DimensionWitness[];
  readonly settings: {
    readonly appearance: string;
    readonly linePen: number;
    readonly markerType: string;
    readonly markerPen: number;
    readonly markerSize: number;
    readonly witnessForm: string;
    readonly witnessVal: number;
    readonly textPosition: string;
    readonly textHeight: number;
    readonly textPen: number;
    readonly textFont: string;
    readonly textFrame: boolean;
  };
}

/** Reference to a point of an element in Archicad's terms. */
export interface WitnessReference {
  readonly line: boolean;
  readonly inIndex: number;
  readonly special: number;
  readonly nodeType: number;
  readonly nodeStatus: number;
  readonly nodeId: number;
}

export interface DimensionWitness {
  readonly at: PlanPoint;
  readonly onLine: PlanPoint;
  readonly value: number;
  /** Element that is measured. `ref` tells which of its points. */
  readonly base?: string;
  readonly ref?: WitnessReference;
}

export interface PlanPath {
  readonly points: PlanRing;
  readonly closed?: boolean;
}

/** A straight piece of a duct, pipe, cable tray or conduit. */
export interface MepBlock {
  readonly a: PlanPoint & { readonly z?: number };
  readonly b: PlanPoint & { readonly z?: number };
  readonly shape?: 'round' | 'oval' | 'rect';
  /** Diameter of a round piece. Other shapes have a width and a height. */
  readonly diameter?: number;
  readonly width?: number;
  readonly height?: number;
  readonly domain?: string;
  readonly systemType?: string | null;
  readonly vertical?: boolean;
}

export interface PlanConnector extends PlanPoint {
  readonly z?: number;
  readonly index?: number;
  readonly id?: number;
  readonly dir?: readonly number[];
  readonly connected?: boolean;
  readonly domain?: string;
  readonly system?: string | null;
  readonly shape?: string | null;
  readonly radius?: number;
  readonly width?: number;
  readonly height?: number;
}

/** Annotation in a view of Revit. Sizes in millimetres are measured on paper. */
export interface PlanAnnotation {
  readonly kind: 'text' | 'tag' | 'spot' | 'dimension' | 'region' | 'cloud' | 'line';
  /** Id of the view that contains the annotation. */
  readonly ownerView?: number | null;
  readonly point?: PlanPoint;
  readonly text?: string;
  readonly sizeMm?: number;
  readonly align?: 'left' | 'center' | 'right';
  readonly angle?: number;
  readonly widthMm?: number;
  readonly leader?: PlanRing;
  /** Curves as the view draws them, to be used instead of the shapes that the other fields describe. */
  readonly curves?: readonly PlanPath[];
  readonly tagged?: readonly string[];
  readonly keynote?: boolean;
  readonly segments?: readonly {
    readonly a?: PlanPoint;
    readonly b?: PlanPoint;
    readonly point?: PlanPoint;
    readonly text?: string;
  }[];
  readonly dimLine?: PlanRing | null;
  readonly loops?: readonly PlanRing[];
  readonly solid?: boolean;
  readonly pattern?: string | null;
  readonly revision?: string | null;
  readonly fillColor?: Rgb;
  readonly lineStyle?: string | null;
}

interface StrokePrimitive {
  readonly pen: number;
  readonly lt?: string;
  /** Number of the part of the element that the stroke belongs to. */
  readonly det?: number;
}

export interface PrimitiveFill {
  readonly fill: string | null;
  readonly pen: number;
  readonly background: number;
  readonly rgb?: Rgb;
  readonly backgroundRgb?: Rgb;
  readonly category?: number;
  readonly opacity?: number;
}

/** One piece of the CAD program's own 2D drawing of an element. */
export type PlanPrimitive =
  | (StrokePrimitive & { readonly k: 'line'; readonly a: PlanPoint; readonly b: PlanPoint })
  | (StrokePrimitive & {
      readonly k: 'arc';
      readonly o: PlanPoint;
      readonly r: number;
      readonly b0: number;
      readonly b1: number;
      readonly ratio: number;
      readonly angle: number;
      readonly whole: boolean;
    })
  | (StrokePrimitive & {
      readonly k: 'pline';
      readonly pts: PlanRing;
      readonly arcs?: readonly OutlineArc[];
    })
  | {
      readonly k: 'poly';
      readonly rings: readonly PlanRing[];
      readonly pen: number;
      readonly contour: boolean;
      readonly arcs?: readonly (readonly OutlineArc[] | null)[];
      readonly fill?: PrimitiveFill;
      readonly solid?: { readonly pen: number; readonly rgb?: Rgb };
      readonly lt?: string;
    }
  | {
      readonly k: 'text';
      readonly at: PlanPoint;
      readonly text: string;
      /** Height of the letters in millimetres on paper. */
      readonly mm: number;
      readonly angle: number;
      readonly anchor: string;
      readonly pen: number;
    }
  | {
      readonly k: 'pict';
      readonly box: PlanRectangle;
      readonly angle: number;
      readonly mirrored: boolean;
      readonly data?: string;
      readonly mime?: string;
    }
  | { readonly k: 'point'; readonly at: PlanPoint; readonly pen: number };

/** The drawing of a view other than a floor plan. */
export interface ViewDrawing {
  readonly databaseId: string;
  readonly kind: string;
  readonly name: string;
  readonly scale: number;
  readonly elements: readonly PlanElement[];
  readonly bounds: PlanRectangle | null;
  readonly windowOpened: boolean;
  readonly readAt: string;
  /** Whether the view can be edited, which only worksheets can. */
  readonly editable?: boolean;
}

/** Story index of elements that belong to a worksheet instead of a floor. */
export const WORKSHEET_STORY = -1000;
