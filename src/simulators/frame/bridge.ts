import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { BuildingOptions } from '../house/placedBuilding';
import type { Action, Fields, ProgramReply, ProgramRequest, SimulatedProgram } from './program';
import { recordOf } from './values';

/** Error that Dolva's bridge in a program reports to a client. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

/** The parameters of a request to a route. */
export interface BridgeRequest {
  /** Parameters in the URL, whose values are always strings. */
  readonly query: Fields;
  readonly body: Fields;
}

export interface BridgeRoute<Program> {
  readonly method: 'GET' | 'POST';
  /** Whether the route changes something. Such requests must contain the token. */
  readonly isWrite?: boolean;
  /** Whether the route also responds while the program is busy. */
  readonly isAlwaysFree?: boolean;
  readonly answer: (program: Program, request: BridgeRequest) => object | Promise<object>;
}

export interface BridgeOptions extends BuildingOptions {
  /**
   * Port to listen on; 0 lets the system choose. By default, the first free port in the program's range is
   * used.
   */
  readonly port?: number;
  /** Path of the document, which is created if it doesn't exist. Without a path, no document is open. */
  readonly project?: string;
  /**
   * Home folder that contains the token for requests that change something. Without it, no token is needed.
   */
  readonly home?: string;
}

interface BridgedProgram {
  /** Token that requests must contain to change something; null if none is needed. */
  readonly token: string | null;
  /** Throws if the program is waiting for its user. */
  checkFree(): void;
}

interface Bridge<Program> {
  readonly name: string;
  readonly routes: Readonly<Record<string, BridgeRoute<Program>>>;
  readonly actions: Readonly<Record<string, Action>>;
  /** Error code for routes that don't exist. */
  readonly noRoute: string;
  /** Converts the result of a route to the body of the response. */
  wrap?(answer: object, request: BridgeRequest): object;
}

/** Returns a program that serves Dolva's own bridge, in which each command has its own route. */
export function bridgedProgram<Program extends BridgedProgram>(
  program: Program,
  { name, routes, actions, noRoute, wrap = (answer) => answer }: Bridge<Program>,
): SimulatedProgram {
  function answer(request: ProgramRequest): object | Promise<object> {
    const { command, parsed } = parseRequest(request);
    const route = Object.hasOwn(routes, command) ? routes[command] : undefined;
    if (route?.method !== request.method) throw new Refusal(404, noRoute, `There is no route ${command}`);
    const isKnown = request.headers['x-dolva-token'] === program.token;
    if (route.isWrite && program.token !== null && !isKnown) {
      throw new Refusal(401, 'unauthorized', 'The token is missing or wrong');
    }
    if (!route.isAlwaysFree) program.checkFree();
    return route.answer(program, parsed);
  }

  return {
    name,
    describe: (request) => {
      const { command, parsed } = parseRequest(request);
      const { token: _secret, ...parameters } = { ...parsed.query, ...parsed.body };
      return { command, parameters };
    },
    answer: async (request) => {
      try {
        return { body: wrap(await answer(request), parseRequest(request).parsed) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return refusal(error);
      }
    },
    refuse: (code, message) => {
      const status = code >= 400 && code < 600 ? code : 500;
      return refusal(new Refusal(status, codes[status] ?? 'failed', message));
    },
    actions,
    stop: () => {},
  };
}

const codes: Readonly<Record<number, string>> = { 401: 'unauthorized', 501: 'not_implemented', 503: 'busy' };

function parseRequest({ path, body }: ProgramRequest): {
  readonly command: string;
  readonly parsed: BridgeRequest;
} {
  const { pathname, searchParams } = new URL(path, 'http://127.0.0.1');
  return {
    command: pathname.replace(/^\/dolva\//, ''),
    parsed: { query: Object.fromEntries(searchParams), body: recordOf(body) },
  };
}

const refusal = ({ status, code, message, detail = null }: Refusal): ProgramReply => ({
  status,
  body: { error: { code, message, detail } },
});

/**
 * Returns the token in a folder, or creates one. A token of the real program is reused, so that this program
 * continues to work.
 */
export function tokenIn(localData: string, program: string): string {
  const file = join(localData, 'Dolva', program, 'token');
  if (existsSync(file)) return readFileSync(file, 'utf8').trim();
  const token = randomUUID();
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, token, { mode: 0o600 });
  return token;
}
