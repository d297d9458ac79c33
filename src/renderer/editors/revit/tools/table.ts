import type { RevitToolSpec } from '../editorTypes';
import { moveTool } from './move';

/** Each serves the ribbon item that bears its `ribbonId`. */
export const TOOLS: readonly RevitToolSpec[] = [moveTool];

export const revitToolRegistry: ReadonlyMap<string, RevitToolSpec> = new Map(
  TOOLS.map((spec) => [spec.ribbonId, spec]),
);

export const revitToolSpecFor = (ribbonId: string): RevitToolSpec | undefined =>
  revitToolRegistry.get(ribbonId);
