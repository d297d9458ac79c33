import { RhinoGumball } from './canvas/RhinoGumball';
import { createCommands } from './commands/createCommands';
import { RhinoCommandRunner } from './commands/RhinoCommandRunner';
import type { RhinoEditorParts } from './editorTypes';
import { SnapFinder } from './snaps/RhinoSnapFinder';

export const parts: RhinoEditorParts = {
  createRunner: (publish, unit) => new RhinoCommandRunner(publish, unit),
  createCommands,
  createSnapFinder: (fetch) => new SnapFinder(fetch),
  createHandles: (engine) => new RhinoGumball(engine),
};
