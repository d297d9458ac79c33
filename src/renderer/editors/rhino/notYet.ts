import type { RhinoCommands, RhinoHandles, RhinoRunner, RhinoSnapFinder } from './editorTypes';

const never = () => Promise.reject(new Error('No command can run yet.'));

export const noRunner = (): RhinoRunner => ({
  running: false,
  wantsPoint: false,
  wantsObjects: false,
  plane: { origin: [0, 0, 0], x: [1, 0, 0], y: [0, 1, 0] },
  run: never,
  getPoint: never,
  getNumber: never,
  getObjects: never,
  click() {},
  constrain: (point) => point,
  enter() {},
  submit: () => false,
  cancel() {},
});

export const noCommands = (): RhinoCommands => ({ start: () => false, submit() {} });

export const noSnaps = (): RhinoSnapFinder => ({ forget() {}, find: () => null });

export const noHandles = (): RhinoHandles => ({
  dragging: false,
  place() {},
  scaleFor() {},
  hit: () => null,
  begin() {},
  update: () => null,
  end() {},
  dispose() {},
});
