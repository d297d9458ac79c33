import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Action, Fields, ProgramReply, ProgramRequest, SimulatedProgram } from './program';
import { recordOf } from './values';

/** Said to a client as Dolva's bridge in a program says it. */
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

export interface Asked {
  /** Of a query all values are texts. */
  readonly query: Fields;
  readonly body: Fields;
}

export interface BridgeRoute<Program> {
  readonly method: 'GET' | 'POST';
  /** Changes something, so it has to show the token. */
  readonly isWrite?: boolean;
  /** Answers while the program is busy, too. */
  readonly isAlwaysFree?: boolean;
  readonly answer: (program: Program, asked: Asked) => object | Promise<object>;
}

export interface BridgeOptions {
  /** The first free one of the program's own unless given; 0 lets the system choose. */
  readonly port?: number;
  /** The document's file, which is made when it is missing. Nothing is open without one. */
  readonly project?: string;
  /** Makes a large regular building of about that many elements instead of the house. */
  readonly elements?: number;
  /** Where the token lies that changes have to show; without a home folder they need none. */
  readonly home?: string;
}

interface BridgedProgram {
  /** What changes have to show; null when they need nothing. */
  readonly token: string | null;
  /** Throws while its user has to finish something first. */
  checkFree(): void;
}

interface Bridge<Program> {
  readonly name: string;
  readonly routes: Readonly<Record<string, BridgeRoute<Program>>>;
  readonly actions: Readonly<Record<string, Action>>;
  /** What it calls a route that it doesn't have. */
  readonly noRoute: string;
  /** What is sent for an answer, where that is something else. */
  wrap?(answer: object, asked: Asked): object;
}

/** A program in which Dolva's own bridge answers, each question at its route. */
export function bridgedProgram<Program extends BridgedProgram>(
  program: Program,
  { name, routes, actions, noRoute, wrap = (answer) => answer }: Bridge<Program>,
): SimulatedProgram {
  function answer(request: ProgramRequest): object | Promise<object> {
    const { command, asked } = askedBy(request);
    const route = Object.hasOwn(routes, command) ? routes[command] : undefined;
    if (route?.method !== request.method) throw new Refusal(404, noRoute, `There is no route ${command}`);
    const isKnown = request.headers['x-dolva-token'] === program.token;
    if (route.isWrite && program.token !== null && !isKnown) {
      throw new Refusal(401, 'unauthorized', 'The token is missing or wrong');
    }
    if (!route.isAlwaysFree) program.checkFree();
    return route.answer(program, asked);
  }

  return {
    name,
    describe: (request) => {
      const { command, asked } = askedBy(request);
      const { token: _secret, ...parameters } = { ...asked.query, ...asked.body };
      return { command, parameters };
    },
    answer: async (request) => {
      try {
        return { body: wrap(await answer(request), askedBy(request).asked) };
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

function askedBy({ path, body }: ProgramRequest): { readonly command: string; readonly asked: Asked } {
  const { pathname, searchParams } = new URL(path, 'http://127.0.0.1');
  return {
    command: pathname.replace(/^\/dolva\//, ''),
    asked: { query: Object.fromEntries(searchParams), body: recordOf(body) },
  };
}

const refusal = ({ status, code, message, detail = null }: Refusal): ProgramReply => ({
  status,
  body: { error: { code, message, detail } },
});

/** A real program may have left one in the folder, which must go on working. */
export function tokenIn(localData: string, program: string): string {
  const file = join(localData, 'Dolva', program, 'token');
  if (existsSync(file)) return readFileSync(file, 'utf8').trim();
  const token = randomUUID();
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, token, { mode: 0o600 });
  return token;
}
