import type { ArchicadTool } from '../editorTypes';

type Unneeded = 'start' | 'up' | 'key' | 'anchor' | 'dispose';

/** For tools that need no more than clicks. */
export const PLAIN_TOOL: Pick<ArchicadTool, Unneeded> = {
  start: () => undefined,
  up: () => {},
  key: () => false,
  anchor: () => null,
  dispose: () => {},
};
