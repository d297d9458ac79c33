import type { RevitToolSpec } from '../editorTypes';
import { moveTool } from './move';
import { structuralWallTool, wallTool } from './wall';

/** Each serves the ribbon item that bears its `ribbonId`. */
export const TOOLS: readonly RevitToolSpec[] = [moveTool, wallTool, structuralWallTool];

export const revitToolRegistry: ReadonlyMap<string, RevitToolSpec> = new Map(
  TOOLS.map((spec) => [spec.ribbonId, spec]),
);

export const revitToolSpecFor = (ribbonId: string): RevitToolSpec | undefined =>
  revitToolRegistry.get(ribbonId);
