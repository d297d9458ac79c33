import type { ArchicadToolSpec } from '../editorTypes';
import { dragTool } from './drag';

/** Each serves the commands that bear its `ribbonId`. */
export const TOOLS: readonly ArchicadToolSpec[] = [dragTool()];

const nameIn = (command: string) => command.split('.')[1];

/** Whether one is the button of the other, as "std.drag" is of "edit.drag". */
export const isSameCommand = (a: string, b: string): boolean => nameIn(a) === nameIn(b);

export function toolForCommand(command: string): ArchicadToolSpec | undefined {
  const tool = TOOLS.find(({ ribbonId }) => isSameCommand(ribbonId, command));
  return tool && { ...tool, ribbonId: command };
}
