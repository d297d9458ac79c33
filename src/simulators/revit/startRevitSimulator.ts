import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { ProgramReply, ProgramRequest, SimulatedProgram } from '../frame/program';
import { type RunningProgram, startProgram } from '../frame/startProgram';
import { recordOf } from '../frame/values';
import { largeBuilding } from '../house/largeBuilding';
import type { Document } from './Document';
import { saveDocumentFile } from './documentFile';
import { Refusal, Revit } from './Revit';
import { captureRoutes } from './routes/capture';
import { editRoutes } from './routes/edits';
import { elementRoutes } from './routes/elements';
import { indexRoutes } from './routes/modelIndex';
import { modelRoutes } from './routes/models';
import { planRoutes } from './routes/plans';
import { programRoutes } from './routes/program';
import type { Route } from './routes/route';
import { seedDocument } from './seed';
import { elementNamed, userActions } from './userActions';

const PORTS = Array.from({ length: 11 }, (_, index) => 48884 + index);

/** Longer answers come as a text inside a small record. */
const LONGEST_PLAIN = 20_000;

export interface RevitOptions {
  /** The first free one of Revit's own unless given; 0 lets the system choose. */
  readonly port?: number;
  /** The project's file, which is made when it is missing. Nothing is open without one. */
  readonly project?: string;
  /** Opens a large regular building of about that many elements instead of the house. */
  readonly elements?: number;
  /** Where the token lies that writes have to show; without a home folder they need none. */
  readonly home?: string;
}

export interface RevitSimulator extends RunningProgram {
  readonly revit: Revit;
  /** What it has in front. */
  readonly document: Document;
  /** The id of an element, by the mark or name that people know it by. */
  idOf(name: string): number;
}

export async function startRevitSimulator(options: RevitOptions = {}): Promise<RevitSimulator> {
  const { port, project, elements, home } = options;
  const revit = new Revit();
  if (home !== undefined) revit.token = tokenIn(home);
  if (project !== undefined) {
    const path = resolve(project);
    if (!existsSync(path)) saveDocumentFile(path);
    const building = elements === undefined ? undefined : largeBuilding(elements);
    const title = basename(path).replace(/\.[^.]+$/, '');
    revit.show(seedDocument(path, title, revit.nextSerial(), building));
  }
  const running = await startProgram(revitProgram(revit), port === undefined ? PORTS : [port]);
  revit.port = running.port;
  const front = (): Document => {
    if (!revit.front) throw new Error('no document is open');
    return revit.front;
  };
  return {
    ...running,
    revit,
    get document() {
      return front();
    },
    idOf: (name) => elementNamed(front(), name).id,
  };
}

/** A real Revit may have left one, which must go on working. */
function tokenIn(home: string): string {
  const folder = process.env.LOCALAPPDATA ?? join(home, 'AppData', 'Local');
  const file = join(folder, 'Dolva', 'revit', 'token');
  if (existsSync(file)) return readFileSync(file, 'utf8').trim();
  const token = randomUUID();
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, token, { mode: 0o600 });
  return token;
}

const routes: Readonly<Record<string, Route>> = {
  ...programRoutes,
  ...elementRoutes,
  ...planRoutes,
  ...modelRoutes,
  ...editRoutes,
  ...captureRoutes,
  ...indexRoutes,
};

function revitProgram(revit: Revit): SimulatedProgram {
  return {
    name: 'Revit',
    describe: (request) => {
      const { route, query, body } = askedBy(request);
      const { token: _secret, ...parameters } = { ...query, ...body };
      return { command: route, parameters };
    },
    answer: async (request) => {
      try {
        return answered(await answer(revit, request), askedBy(request).query.wire === 'text');
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return refusal(error);
      }
    },
    refuse: (code, message) => {
      const status = code >= 400 && code < 600 ? code : 500;
      return refusal(new Refusal(status, codes[status] ?? 'failed', message));
    },
    actions: userActions(revit),
    stop: () => {},
  };
}

const codes: Readonly<Record<number, string>> = { 401: 'unauthorized', 501: 'not_implemented', 503: 'busy' };

function askedBy({ path, body }: ProgramRequest) {
  const { pathname, searchParams } = new URL(path, 'http://127.0.0.1');
  return {
    route: pathname.replace(/^\/dolva\//, ''),
    query: Object.fromEntries(searchParams),
    body: recordOf(body),
  };
}

function answer(revit: Revit, request: ProgramRequest): object | Promise<object> {
  const { route: name, query, body } = askedBy(request);
  const route = Object.hasOwn(routes, name) ? routes[name] : undefined;
  if (route?.method !== request.method) throw new Refusal(404, 'no_route', `There is no route ${name}`);
  const isKnown = request.headers['x-dolva-token'] === revit.token;
  if (route.isWrite && revit.token !== null && !isKnown) {
    throw new Refusal(401, 'unauthorized', 'The token is missing or wrong');
  }
  if (!route.isAlwaysFree) revit.checkFree();
  return route.answer(revit, { query, body });
}

function answered(reply: object, isText: boolean): ProgramReply {
  const json = JSON.stringify(reply);
  const isLong = isText && json.length > LONGEST_PLAIN;
  const text = isLong ? JSON.stringify({ dolva_wire: 1, json }) : json;
  return { headers: { 'Content-Type': 'application/json' }, body: text };
}

const refusal = ({ status, code, message, detail = null }: Refusal): ProgramReply => ({
  status,
  body: { error: { code, message, detail } },
});
