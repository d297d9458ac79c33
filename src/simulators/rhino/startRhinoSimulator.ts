import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type BridgeOptions, bridgedProgram, tokenIn } from '../frame/bridge';
import { type RunningProgram, startProgram } from '../frame/startProgram';
import { buildingFor } from '../house/placedBuilding';
import type { Document } from './Document';
import { saveDocumentFile } from './documentFile';
import { openDocument } from './openDocument';
import { Rhino } from './Rhino';
import { documentRoutes } from './routes/documents';
import { editRoutes } from './routes/edits';
import { modelRoutes } from './routes/models';
import { seedState } from './seed';
import { idsNamed, userActions } from './userActions';

const PORTS = Array.from({ length: 20 }, (_, index) => 48910 + index);

export interface RhinoSimulator extends RunningProgram {
  readonly rhino: Rhino;
  /** The active document. */
  readonly document: Document;
  /** Returns the id of the first object with this name. */
  idOf(name: string): string;
}

export async function startRhinoSimulator(options: BridgeOptions = {}): Promise<RhinoSimulator> {
  const { port, project, home } = options;
  const rhino = new Rhino();
  if (home !== undefined) rhino.token = tokenIn(localDataIn(home), 'rhino');
  if (project !== undefined) {
    const path = resolve(project);
    if (!existsSync(path)) await saveDocumentFile(path, seedState(buildingFor(options)));
    openDocument(rhino, path);
  }
  const program = bridgedProgram(rhino, {
    name: 'Rhino',
    routes: { ...documentRoutes, ...editRoutes, ...modelRoutes },
    actions: userActions(rhino),
    noRoute: 'unsupported',
  });
  const running = await startProgram(program, PORTS, port);
  return {
    ...running,
    rhino,
    get document() {
      return rhino.document;
    },
    idOf: (name) => idsNamed(rhino.document, name)[0] ?? '',
  };
}

const localDataIn = (home: string): string =>
  process.platform === 'darwin'
    ? join(home, 'Library', 'Application Support')
    : join(home, 'AppData', 'Local');
