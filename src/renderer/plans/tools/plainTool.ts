import type { DrawingTool } from './toolTypes';

/** Default behaviour for simple tools: they wait for clicks, and Escape ends them. */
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
