import { existsSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { type BridgeOptions, type BridgeRequest, bridgedProgram, tokenIn } from '../frame/bridge';
import { type RunningProgram, startProgram } from '../frame/startProgram';
import { buildingFor } from '../house/placedBuilding';
import type { Document } from './Document';
import { saveDocumentFile } from './documentFile';
import { Revit } from './Revit';
import { captureRoutes } from './routes/capture';
import { editRoutes } from './routes/edits';
import { elementRoutes } from './routes/elements';
import { indexRoutes } from './routes/modelIndex';
import { modelRoutes } from './routes/models';
import { planRoutes } from './routes/plans';
import { programRoutes } from './routes/program';
import { seedDocument } from './seed';
import { elementNamed, userActions } from './userActions';

const PORTS = Array.from({ length: 11 }, (_, index) => 48884 + index);

/**
 * Maximum length of a plain response in characters. Longer ones are sent as a string inside a small record if
 * the client asks for that.
 */
const MAX_PLAIN_CHARACTERS = 20_000;

export interface RevitSimulator extends RunningProgram {
  readonly revit: Revit;
  /** The active document. */
  readonly document: Document;
  /** Returns the id of an element by the mark or name that users see. */
  idOf(name: string): number;
}

export async function startRevitSimulator(options: BridgeOptions = {}): Promise<RevitSimulator> {
  const { port, project, home } = options;
  const revit = new Revit();
  if (home !== undefined) revit.token = tokenIn(join(home, 'AppData', 'Local'), 'revit');
  if (project !== undefined) {
    const path = resolve(project);
    if (!existsSync(path)) saveDocumentFile(path);
    const title = basename(path).replace(/\.[^.]+$/, '');
    revit.show(seedDocument(path, title, revit.nextSerial(), buildingFor(options)));
  }
  const program = bridgedProgram(revit, {
    name: 'Revit',
    routes: {
      ...programRoutes,
      ...elementRoutes,
      ...planRoutes,
      ...modelRoutes,
      ...editRoutes,
      ...captureRoutes,
      ...indexRoutes,
    },
    actions: userActions(revit),
    noRoute: 'no_route',
    wrap: wrapped,
  });
  const running = await startProgram(program, PORTS, port);
  revit.port = running.port;
  return {
    ...running,
    revit,
    get document() {
      return revit.document;
    },
    idOf: (name) => elementNamed(revit.document, name).id,
  };
}

function wrapped(answer: object, { query }: BridgeRequest): object {
  if (query.wire !== 'text') return answer;
  const json = JSON.stringify(answer);
  return json.length > MAX_PLAIN_CHARACTERS ? { dolva_wire: 1, json } : answer;
}
