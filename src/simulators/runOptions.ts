import { parseArgs } from 'node:util';

export interface RunOptions {
  readonly program: string | undefined;
  readonly project?: string;
  readonly port?: number;
  readonly elements?: number;
}

/**
 * Reads the options after `npm run simulate`. Without "--" before them, npm treats them as its own: it sets
 * an environment variable to `true` and passes on only the value.
 */
export function runOptions(args: readonly string[], env: NodeJS.ProcessEnv = process.env): RunOptions {
  const text = { type: 'string' } as const;
  const options = { project: text, port: text, elements: text };
  const { values, positionals } = parseArgs({ args: [...args], allowPositionals: true, options });
  const [program, ...bare] = positionals;
  const given: Record<string, string | undefined> = { ...values };
  const taken = Object.keys(options).filter((name) => env[`npm_config_${name}`] !== undefined);
  for (const name of taken) {
    const value = env[`npm_config_${name}`];
    if (value !== 'true') given[name] ??= value;
  }
  const isNumber = (value: string) => /^\d+$/.test(value);
  const left = taken.filter((name) => given[name] === undefined);
  const numbers = left.filter((name) => name !== 'project');
  for (const value of bare) {
    const [name, ...others] = isNumber(value) ? numbers : left.filter((other) => other === 'project');
    if (name === undefined || others.length > 0 || given[name] !== undefined) {
      throw new Error('npm keeps options for itself: write "--" before them');
    }
    given[name] = value;
  }
  const { project, port, elements } = given;
  return {
    program,
    ...(project !== undefined && { project }),
    ...(port !== undefined && { port: numberOf('port', port) }),
    ...(elements !== undefined && { elements: numberOf('elements', elements) }),
  };
}

function numberOf(name: string, value: string): number {
  if (!/^\d+$/.test(value)) throw new Error(`--${name} takes a number`);
  return Number(value);
}
