import type { EditorIcon } from '../chrome/icons/drawIcon';
import { DrawingToolIcon, ElevationToolIcon, SectionToolIcon } from '../chrome/icons/tools';
import type { ArchicadToolSpec, DrawToolKind } from '../editorTypes';
import { angleDimensionTool } from './dimensions/angle';
import { levelDimensionTool } from './dimensions/level';
import { dimensionTool } from './dimensions/linear';
import { radialDimensionTool } from './dimensions/radial';
import { arcTool } from './drafting/arc';
import { gridElementTool } from './drafting/gridElement';
import { guideTool } from './drafting/guide';
import { labelTool } from './drafting/label';
import { measureTool } from './drafting/measure';
import { splineTool } from './drafting/spline';
import { textTool } from './drafting/text';
import { dragTool } from './drag';
import { mirrorTool } from './modify/mirror';
import { pasteTool } from './modify/paste';
import { rotateTool } from './modify/rotate';
import { doorTool, windowTool } from './openings/doorWindow';
import { openingTool, skylightTool } from './openings/hosted';
import { fillTool } from './outlines/fill';
import { meshTool } from './outlines/mesh';
import { morphTool } from './outlines/morph';
import { curtainWallTool, railingTool, stairTool } from './outlines/paths';
import { polylineTool } from './outlines/polyline';
import { roofTool } from './outlines/roof';
import { slabTool } from './outlines/slab';
import { worksheetTool } from './outlines/worksheet';
import { zoneTool } from './outlines/zone';
import { columnTool } from './points/column';
import { hotspotTool } from './points/hotspot';
import { lampTool, objectTool } from './points/object';
import { adjustTool } from './reshape/adjust';
import { offsetTool } from './reshape/offset';
import { splitTool } from './reshape/split';
import { stretchTool } from './reshape/stretch';
import { trimTool } from './reshape/trim';
import { beamTool } from './segments/beam';
import { lineTool } from './segments/line';
import { shellTool } from './segments/shell';
import { wallTool } from './segments/wall';

/** A tool that is shown in the Toolbox, but is not available yet. */
type LaterTool = Pick<ArchicadToolSpec, 'tool' | 'label' | 'ribbonId'> & {
  readonly draws: Pick<DrawToolKind, 'icon' | 'keys'>;
};

const later = (tool: string, label: string, icon: EditorIcon): LaterTool => ({
  tool,
  label,
  ribbonId: `tool.${tool}`,
  draws: { icon },
});

const sectionTool = later('section', 'Section', SectionToolIcon);
const elevationTool = later('elevation', 'Elevation', ElevationToolIcon);
export const drawingTool = later('drawing', 'Drawing', DrawingToolIcon);

export interface ToolboxGroup {
  readonly id: 'general' | 'architectural' | 'viewpoint' | 'document';
  readonly label: string;
  readonly tools: readonly (ArchicadToolSpec | LaterTool)[];
}

/** The drawing tools, grouped as in Archicad. */
export const TOOLBOX: readonly ToolboxGroup[] = [
  {
    id: 'general',
    label: 'General',
    tools: [meshTool, zoneTool, morphTool, openingTool],
  },
  {
    id: 'architectural',
    label: 'Architectural',
    tools: [
      wallTool,
      slabTool,
      columnTool,
      beamTool,
      roofTool,
      objectTool,
      doorTool,
      windowTool,
      curtainWallTool,
      skylightTool,
      stairTool,
      railingTool,
      shellTool,
      lampTool,
    ],
  },
  {
    id: 'viewpoint',
    label: 'Viewpoint',
    tools: [sectionTool, elevationTool, worksheetTool],
  },
  {
    id: 'document',
    label: 'Document',
    tools: [
      dimensionTool,
      levelDimensionTool,
      radialDimensionTool,
      angleDimensionTool,
      textTool,
      labelTool,
      gridElementTool,
      drawingTool,
      lineTool,
      arcTool,
      polylineTool,
      splineTool,
      fillTool,
      hotspotTool,
    ],
  },
];

/** All available tools. Each one is started by the command whose id is its `ribbonId`. */
export const TOOLS: readonly ArchicadToolSpec[] = [
  dragTool(),
  dragTool(undefined, 'copy'),
  dragTool(undefined, 'multiple'),
  rotateTool(),
  rotateTool('copy'),
  rotateTool('multiple'),
  mirrorTool(),
  mirrorTool('copy'),
  pasteTool,
  splitTool,
  trimTool,
  adjustTool,
  offsetTool(),
  stretchTool,
  ...TOOLBOX.flatMap(({ tools }) => tools.filter((tool) => 'create' in tool)),
  measureTool,
  guideTool,
];

/** Keyed by `ribbonId`. A map is used because every change of the store looks up all commands. */
const toolsByCommand = new Map<string, ArchicadToolSpec>(TOOLS.map((tool) => [tool.ribbonId, tool]));

export const toolForCommand = (command: string): ArchicadToolSpec | undefined => toolsByCommand.get(command);

/** Returns the tool with a name that is used in the store. */
export const toolOf = (name: string | null): ArchicadToolSpec | undefined =>
  TOOLS.find(({ tool }) => tool === name);
