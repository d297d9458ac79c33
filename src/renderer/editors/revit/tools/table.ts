import type { RevitToolSpec } from '../editorTypes';
import { detailLineTool } from './annotations/detailLine';
import { dimensionTools } from './annotations/dimension';
import { keynoteTool } from './annotations/keynote';
import { spotElevationTool } from './annotations/spotElevation';
import { tagTools } from './annotations/tag';
import { tagAllTool } from './annotations/tagAll';
import { textTool } from './annotations/text';
import { beamTool } from './beam';
import { componentTools } from './component';
import { doorTool, windowTool } from './doorWindow';
import { gridTools } from './grid';
import { levelTools } from './level';
import { fittingTools } from './mep/fitting';
import { runTools } from './mep/run';
import { moveTool } from './move';
import { roomTools } from './room';
import { sketchTools } from './sketch/sketchTool';
import { stairTool } from './stair/stairTool';
import { structuralWallTool, wallTool } from './wall';

/** Each serves the ribbon item that bears its `ribbonId`. */
export const TOOLS: readonly RevitToolSpec[] = [
  moveTool,
  wallTool,
  structuralWallTool,
  doorTool,
  windowTool,
  ...componentTools,
  ...gridTools,
  ...levelTools,
  beamTool,
  ...sketchTools,
  ...runTools,
  ...fittingTools,
  stairTool,
  ...roomTools,
  detailLineTool,
  textTool,
  ...tagTools,
  tagAllTool,
  keynoteTool,
  spotElevationTool,
  ...dimensionTools,
];

export const revitToolRegistry: ReadonlyMap<string, RevitToolSpec> = new Map(
  TOOLS.map((spec) => [spec.ribbonId, spec]),
);

export const revitToolSpecFor = (ribbonId: string): RevitToolSpec | undefined =>
  revitToolRegistry.get(ribbonId);
