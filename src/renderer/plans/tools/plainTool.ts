import type { DrawingTool } from './toolTypes';

/** What a tool does of which nothing special is wanted: it waits for clicks, and Escape ends it. */
export const PLAIN_TOOL = {
  start: () => undefined,
  down: () => {},
  move: () => {},
  up: () => {},
  escape: () => 'exit',
  key: () => false,
  anchor: () => null,
  overlay: () => {},
  dispose: () => {},
} satisfies Partial<DrawingTool<unknown>>;
