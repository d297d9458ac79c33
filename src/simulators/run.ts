import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { startArchicadSimulator } from './archicad/startArchicadSimulator';
import type { RunningProgram } from './frame/startProgram';
import { startRevitSimulator } from './revit/startRevitSimulator';
import { startRhinoSimulator } from './rhino/startRhinoSimulator';

interface RunOptions {
  /** Path of the project, which is created if it doesn't exist. */
  readonly project?: string;
  readonly port?: number;
  readonly elements?: number;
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

/** Starts a program for `npm run simulate`. Returns whether it is running. */
export async function simulate(args: readonly string[]): Promise<boolean> {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: { port: { type: 'string' }, elements: { type: 'string' } },
  });
  const [program = '', project, ...others] = positionals;
  const start = programs[program];
  if (!start || others.length > 0) {
    console.error(`npm run simulate <${Object.keys(programs).join('|')}> [project file] [-- --elements n]`);
    return false;
  }
  const numberOf = (text?: string) => (text === undefined ? undefined : Number(text));
  const { running, contents, command } = await start({
    project,
    port: numberOf(values.port),
    elements: numberOf(values.elements),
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
