import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { startArchicadSimulator } from './archicad/startArchicadSimulator';
import type { RunningProgram } from './frame/startProgram';
import type { BuildingOptions, Placement } from './house/placedBuilding';
import { startRevitSimulator } from './revit/startRevitSimulator';
import { startRhinoSimulator } from './rhino/startRhinoSimulator';

interface RunOptions extends BuildingOptions {
  /** Path of the project, which is created if it doesn't exist. */
  readonly project?: string;
  readonly port?: number;
}

const programs: Readonly<
  Record<
    string,
    (options: RunOptions) => Promise<{
      readonly running: RunningProgram;
      readonly contents: string;
      /** Command in the example of a planned failure. */
      readonly command: string;
    }>
  >
> = {
  archicad: async (options) => {
    const running = await startArchicadSimulator(options);
    const { name, path, elements } = running.house;
    const contents = `“${name}” (${path ?? 'never saved'}) with ${elements.size} elements`;
    return { running, contents, command: 'MoveElements' };
  },
  revit: async (options) => {
    const project = options.project ?? join(tmpdir(), 'House.rvt');
    const running = await startRevitSimulator({ ...options, project, home: homedir() });
    const { title, path, elements } = running.document;
    return { running, contents: `“${title}” (${path}) with ${elements.size} elements`, command: 'ops' };
  },
  rhino: async (options) => {
    const project = options.project ?? join(tmpdir(), 'House.3dm');
    const running = await startRhinoSimulator({ ...options, project, home: homedir() });
    const { title, path, state } = running.document;
    return { running, contents: `“${title}” (${path}) with ${state.objects.size} objects`, command: 'ops' };
  },
};

const examples = [
  ['elements', {}],
  ['move', { ids: ['IW-03'], by: [0.5, 0] }],
  ['delete', { ids: ['D-02'] }],
  ['undo', {}],
  ['dialog', { title: 'Save As' }],
  ['dialog', { title: null }],
] as const;

/** Reads a placement such as "400123,5300457,37": x and y in metres, and the angle in degrees. */
function placementIn(text: string): Placement {
  const [x = NaN, y = NaN, degrees = 0, ...others] = text.split(',').map(Number);
  if (others.length > 0 || ![x, y, degrees].every(Number.isFinite)) {
    throw new Error(`“${text}” is not a position such as 400123,5300457,37.`);
  }
  return { x, y, angle: (degrees * Math.PI) / 180 };
}

/** Starts a program for `npm run simulate`. Returns whether it is running. */
export async function simulate(args: readonly string[]): Promise<boolean> {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: { port: { type: 'string' }, elements: { type: 'string' }, at: { type: 'string' } },
  });
  const [program = '', project, ...others] = positionals;
  const start = programs[program];
  if (!start || others.length > 0) {
    console.error(
      `npm run simulate <${Object.keys(programs).join('|')}> [project file] [-- --elements n --at x,y,degrees]`,
    );
    return false;
  }
  const numberOf = (text?: string) => (text === undefined ? undefined : Number(text));
  const { running, contents, command } = await start({
    project,
    port: numberOf(values.port),
    elements: numberOf(values.elements),
    ...(values.at !== undefined && { placement: placementIn(values.at) }),
  });
  const address = `http://127.0.0.1:${running.port}`;
  console.log(`${address} has ${contents} open. Use these commands to act as its user, or to make it fail:`);
  const failure = ['fail', { command, message: 'No', times: 1 }] as const;
  for (const [action, fields] of [...examples, failure]) {
    console.log(`  curl ${address}/_sim/${action} -d '${JSON.stringify(fields)}'`);
  }
  console.log(`  curl ${address}/_sim/log    lists all requests. An unknown action lists those that exist.`);
  return true;
}
