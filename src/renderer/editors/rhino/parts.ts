import type { RhinoEditorParts } from './editorTypes';
import { noCommands, noHandles, noRunner, noSnaps } from './notYet';

export const parts: RhinoEditorParts = {
  createRunner: noRunner,
  createCommands: noCommands,
  createSnapFinder: noSnaps,
  createHandles: noHandles,
};
