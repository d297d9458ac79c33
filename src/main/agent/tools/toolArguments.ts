import { isAbsolute, join, relative } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { isWithinPath } from '../../files/paths';
import { ToolError } from '../../os/toolError';
import { pathPolicyFor } from '../paths/pathPolicy';
import { existsAt, spelledOnDisk } from '../paths/spelledOnDisk';
import type { ToolServices } from './tool';
import type { ToolCall, ToolPayload } from './toolCall';

/** Thrown for invalid arguments. The name of the function is added to the message. */
export class ArgumentError extends ToolError {
  constructor(message: string) {
    super('exec_failed', message);
  }
}

/** Reads the arguments of a function, which the service sends as an object or as JSON text. */
export function parseToolArguments(value: unknown): ToolPayload {
  let args: unknown = value ?? {};
  if (typeof args === 'string') {
    try {
      args = args.trim() === '' ? {} : JSON.parse(args);
    } catch {
      throw new ArgumentError('the arguments are not valid JSON');
    }
  }
  if (!isRecord(args)) throw new ArgumentError('the arguments must be named values');
  return args;
}

/** Returns a text argument, or undefined if it is missing or blank. A number is converted to text. */
export function optionalStringArg<Name extends string>(
  args: ToolPayload<Name>,
  name: NoInfer<Name>,
): string | undefined {
  const value = args[name];
  const text = typeof value === 'number' ? String(value) : value;
  return typeof text === 'string' && text.trim() !== '' ? text : undefined;
}

export function requiredStringArg<Name extends string>(args: ToolPayload<Name>, name: NoInfer<Name>): string {
  const text = optionalStringArg(args, name);
  if (text === undefined) {
    throw new ArgumentError(`missing required string argument "${name}"`);
  }
  return text;
}

/** Returns a whole number. Values outside the range are set to the nearest limit. */
export function intArg<Name extends string>(
  args: ToolPayload<Name>,
  name: NoInfer<Name>,
  range: { readonly fallback: number; readonly min: number; readonly max: number },
): number {
  const value = args[name];
  if (value === undefined || value === null || value === '') return range.fallback;
  const number = typeof value === 'string' ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isFinite(number)) {
    throw new ArgumentError(`"${name}" must be a number`);
  }
  return Math.min(Math.max(Math.trunc(number), range.min), range.max);
}

export function boolArg<Name extends string>(
  args: ToolPayload<Name>,
  name: NoInfer<Name>,
  fallback: boolean,
): boolean {
  const value = args[name];
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return value !== 0;
  return typeof value === 'string' ? /^\s*(?:true|1|yes|on)\s*$/i.test(value) : fallback;
}

/** Returns the absolute path for a path from the agent. Throws if its chat may not access it. */
export async function toolPath(path: string, { context }: ToolCall, services: ToolServices): Promise<string> {
  const { paths } = services;
  const { roots } = context;
  const resolve = (text: string) =>
    paths.resolveToolPath(withRootSpelling(text, roots), roots, pathPolicyFor(context));
  // The name of a file or project folder may begin or end with a blank.
  const exact = await paths.resolveAgainstRoots(path, roots);
  if (path !== path.trim() && (await paths.isUnderRoots(exact, roots)) && (await existsAt(exact))) {
    return resolve(path);
  }
  const named = await resolve(path.trim());
  const spelled = await spelledOnDisk(named);
  // The name on the disk may be a link that leads out of the allowed folders.
  return spelled === named ? named : resolve(spelled);
}

/** Returns the path with the beginning as it is in a root, if only the encoding of accents differs. */
function withRootSpelling(path: string, roots: readonly string[]): string {
  const plain = path.normalize('NFC');
  const root = roots.find(
    (each) => each !== each.normalize('NFC') && isWithinPath(plain, each.normalize('NFC')),
  );
  if (root === undefined || !isAbsolute(path) || isWithinPath(path, root)) return path;
  return join(root, relative(root.normalize('NFC'), plain));
}

export function pathArg<Name extends string>(
  args: ToolPayload<Name>,
  name: NoInfer<Name>,
  call: ToolCall,
  services: ToolServices,
): Promise<string> {
  return toolPath(requiredStringArg(args, name), call, services);
}
