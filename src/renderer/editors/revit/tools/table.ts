import type { RevitToolSpec } from '../editorTypes';

/** Each serves the ribbon item that bears its `ribbonId`. */
export const TOOLS: readonly RevitToolSpec[] = [];

export const revitToolRegistry: ReadonlyMap<string, RevitToolSpec> = new Map(
  TOOLS.map((spec) => [spec.ribbonId, spec]),
);

export const revitToolSpecFor = (ribbonId: string): RevitToolSpec | undefined =>
  revitToolRegistry.get(ribbonId);
