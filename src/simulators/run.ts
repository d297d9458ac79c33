import { parseArgs } from 'node:util';
import { startArchicadSimulator } from './archicad/startArchicadSimulator';
import type { RunningProgram } from './frame/startProgram';

interface Options {
  readonly port?: number;
  readonly project?: string;
  readonly elements?: number;
}

const programs: Readonly<
  Record<string, (options: Options) => Promise<{ readonly running: RunningProgram; readonly told: string }>>
> = {
  archicad: async (options) => {
    const running = await startArchicadSimulator(options);
    const { name, path, elements } = running.house;
    return { running, told: `“${name}” (${path ?? 'never saved'}) with ${elements.size} elements` };
  },
};

const examples = [
  ['elements', {}],
  ['move', { ids: ['IW-03'], by: [0.5, 0] }],
  ['delete', { ids: ['D-02'] }],
  ['undo', {}],
  ['dialog', { title: 'Save As' }],
  ['dialog', { title: null }],
  ['fail', { command: 'MoveElements', message: 'No', times: 1 }],
] as const;

function numberOption(value: string | undefined, name: string): number | undefined {
  if (value === undefined) return undefined;
  const number = Number(value);
  if (!Number.isInteger(number) || number < 0) throw new Error(`--${name} takes a number`);
  return number;
}

/** What `npm run simulate` does. Answers whether something runs now. */
export async function simulate(args: readonly string[]): Promise<boolean> {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: { project: { type: 'string' }, port: { type: 'string' }, elements: { type: 'string' } },
  });
  const start = programs[positionals[0] ?? ''];
  if (!start) {
    console.error(`npm run simulate <program> [--project path] [--port n] [--elements n]`);
    console.error(`There are: ${Object.keys(programs).join(', ')}`);
    return false;
  }
  const port = numberOption(values.port, 'port');
  const elements = numberOption(values.elements, 'elements');
  const { running, told } = await start({
    ...(values.project !== undefined && { project: values.project }),
    ...(port !== undefined && { port }),
    ...(elements !== undefined && { elements }),
  });
  const address = `http://127.0.0.1:${running.port}`;
  console.log(`${address} has ${told} open. Act as its user, or make it fail:`);
  for (const [action, fields] of examples) {
    console.log(`  curl ${address}/_sim/${action} -d '${JSON.stringify(fields)}'`);
  }
  console.log(
    `  curl ${address}/_sim/log    lists the requests; a word that it doesn't know lists all actions`,
  );
  return true;
}
