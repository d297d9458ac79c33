import { mkdir, readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { errorCodeOf } from '../../../../node/errorCodeOf';
import { isRecord } from '../../../../shared/isRecord';
import { parsedJson } from '../../../../shared/parsedJson';
import { writtenText } from '../../../../shared/read';
import { kindAt } from '../../../../shell/kindAt';
import { writeNewFile } from '../../../files/writeNewFile';
import { ToolError } from '../../../os/toolError';
import { optionalStringArg } from '../toolArguments';
import type { ToolPayload } from '../toolCall';

/** A job for a CAD program. Only its key is used here. */
export type NativeRequest = Readonly<Record<string, unknown>>;

/** Resolves a path from the agent. Throws if its chat may not access the path. */
export type PathResolver = (path: string) => Promise<string>;

const MAX_NAMES = 5;

export function nativeTestError(message: string): ToolError {
  return new ToolError('exec_failed', `native_test: ${message}`);
}

/** Reads a request, which the service sends as an object or as JSON text. */
function parseNativeRequest(value: unknown): NativeRequest | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const request = typeof value === 'string' ? parsedJson(value) : value;
  if (request === undefined) {
    throw nativeTestError('"request" is not valid JSON; pass the request object or a request_path');
  }
  if (!isRecord(request)) {
    throw nativeTestError('"request" must be a JSON object with key, operations, …');
  }
  return request;
}

export interface RequestFile {
  readonly path: string;
  /** Name that identifies the job. */
  readonly key: string;
  readonly receiptDir: string;
}

/**
 * Returns the request file that the agent names, or writes a new one if the agent sends the request itself.
 */
export async function requestFileOf(
  args: ToolPayload,
  stateDir: string,
  resolve: PathResolver,
): Promise<RequestFile> {
  const given = optionalStringArg(args, 'request_path');
  const inline = parseNativeRequest(args.request);
  const receiptDir = optionalStringArg(args, 'receipt_dir');
  if (given !== undefined) {
    const path = await resolve(given);
    if ((await kindAt(path)) !== 'file') throw nativeTestError(`request file does not exist: ${path}`);
    const request = parsedJson(await readFile(path, 'utf8'));
    return {
      path,
      key: keyOf(request, path),
      receiptDir: await ensureReceiptDir(receiptDir ?? dirname(path), resolve),
    };
  }
  if (!inline) {
    throw nativeTestError('provide request_path (a request JSON file) or request (the request object)');
  }
  const folder = await ensureReceiptDir(receiptDir ?? stateDir, resolve);
  const path = await writeNativeRequest(folder, inline);
  return { path, key: keyOf(inline, path), receiptDir: folder };
}

function keyOf(request: unknown, path: string): string {
  const key = isRecord(request) ? writtenText(request.key) : undefined;
  return key ?? basename(path).replace(/\.json$/i, '');
}

async function ensureReceiptDir(folder: string, resolve: PathResolver): Promise<string> {
  const path = await resolve(folder);
  const kind = await kindAt(path);
  if (kind !== null && kind !== 'folder') throw nativeTestError(`receipt_dir is not a folder: ${path}`);
  await mkdir(path, { recursive: true }).catch((error: Error) => {
    throw nativeTestError(`could not create receipt_dir ${path}: ${error.message}`);
  });
  return path;
}

/** Writes a request to a new file and returns its path. */
async function writeNativeRequest(folder: string, request: NativeRequest): Promise<string> {
  const key = String(request.key ?? 'request').replace(/[^\w.-]+/g, '-');
  const name = key.replace(/^-+|-+$/g, '').slice(0, 60) || 'request';
  const time = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  const content = Buffer.from(`${JSON.stringify(request, null, 2)}\n`);
  for (let count = 0; count < MAX_NAMES; count++) {
    const path = join(folder, `native-request-${name}-${time}${count === 0 ? '' : `-${count}`}.json`);
    try {
      await writeNewFile(path, content);
      return path;
    } catch (error) {
      if (errorCodeOf(error) === 'EEXIST') continue;
      throw nativeTestError(`could not write the request into ${folder}: ${(error as Error).message}`);
    }
  }
  throw nativeTestError(`could not pick a free request file name in ${folder}`);
}
