import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import type { ProgramReply, ProgramRequest, SimulatedProgram } from '../frame/program';
import { type RunningProgram, startProgram } from '../frame/startProgram';
import { recordOf } from '../frame/values';
import { largeBuilding } from '../house/largeBuilding';
import type { Document } from './Document';
import { saveDocumentFile } from './documentFile';
import { openDocument } from './openDocument';
import { Refusal, Rhino } from './Rhino';
import { documentRoutes } from './routes/documents';
import { editRoutes } from './routes/edits';
import { modelRoutes } from './routes/models';
import type { Route } from './routes/route';
import { seedState } from './seed';
import { idsNamed, userActions } from './userActions';

const PORTS = Array.from({ length: 20 }, (_, index) => 48910 + index);

export interface RhinoOptions {
  /** The first free one of Rhino's own unless given; 0 lets the system choose. */
  readonly port?: number;
  /** The document's file, which is made when it is missing. Nothing is open without one. */
  readonly project?: string;
  /** A new file gets a large regular building of about that many elements instead of the house. */
  readonly elements?: number;
  /** Where the token lies that changes have to show; without a home folder they need none. */
  readonly home?: string;
}

export interface RhinoSimulator extends RunningProgram {
  readonly rhino: Rhino;
  /** What it has in front. */
  readonly document: Document;
  /** The first object of a name. */
  idOf(name: string): string;
}

export async function startRhinoSimulator(options: RhinoOptions = {}): Promise<RhinoSimulator> {
  const { port, project, elements, home } = options;
  const rhino = new Rhino();
  if (home !== undefined) rhino.token = tokenIn(home);
  if (project !== undefined) {
    const path = resolve(project);
    const building = elements === undefined ? undefined : largeBuilding(elements);
    if (!existsSync(path)) await saveDocumentFile(path, seedState(building));
    openDocument(rhino, path);
  }
  const running = await startProgram(rhinoProgram(rhino), port === undefined ? PORTS : [port]);
  const front = (): Document => {
    if (!rhino.front) throw new Error('no document is open');
    return rhino.front;
  };
  return {
    ...running,
    rhino,
    get document() {
      return front();
    },
    idOf: (name) => idsNamed(front(), name)[0] ?? '',
  };
}

/** A real Rhino may have left one, which must go on working. */
function tokenIn(home: string): string {
  const folder =
    process.platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : (process.env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'));
  const file = join(folder, 'Dolva', 'rhino', 'token');
  if (existsSync(file)) return readFileSync(file, 'utf8').trim();
  const token = randomUUID();
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, token, { mode: 0o600 });
  return token;
}

const routes: Readonly<Record<string, Route>> = { ...documentRoutes, ...editRoutes, ...modelRoutes };

function rhinoProgram(rhino: Rhino): SimulatedProgram {
  return {
    name: 'Rhino',
    describe: (request) => {
      const { route, query, body } = askedBy(request);
      return { command: route, parameters: { ...query, ...body } };
    },
    answer: async (request) => {
      try {
        return { body: await answer(rhino, request) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return refusal(error);
      }
    },
    refuse: (code, message) => {
      const status = code >= 400 && code < 600 ? code : 500;
      return refusal(new Refusal(status, status === 503 ? 'busy' : 'failed', message));
    },
    actions: userActions(rhino),
    stop: () => {},
  };
}

function askedBy({ path, body }: ProgramRequest) {
  const { pathname, searchParams } = new URL(path, 'http://127.0.0.1');
  return {
    route: pathname.replace(/^\/dolva\//, ''),
    query: Object.fromEntries(searchParams),
    body: recordOf(body),
  };
}

function answer(rhino: Rhino, request: ProgramRequest): object | Promise<object> {
  const { route: name, query, body } = askedBy(request);
  const route = Object.hasOwn(routes, name) ? routes[name] : undefined;
  if (route?.method !== request.method) throw new Refusal(404, 'unsupported', `There is no route ${name}`);
  const isKnown = request.headers['x-dolva-token'] === rhino.token;
  if (route.isWrite && rhino.token !== null && !isKnown) {
    throw new Refusal(401, 'unauthorized', 'The token is missing or wrong');
  }
  if (!route.isAlwaysFree) rhino.checkFree();
  return route.answer(rhino, { query, body });
}

const refusal = ({ status, code, message, detail = null }: Refusal): ProgramReply => ({
  status,
  body: { error: { code, message, detail } },
});
