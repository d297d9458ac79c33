import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import type {
  CadAnswer,
  CadRequest,
  JournalLine,
  LiveState,
  OpsBatch,
  RhinoPluginStatus,
} from '../../shared/records/cad';
import type { PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import { expandUserPath } from '../agent/paths/expandUserPath';
import { limitOf, textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { PrepareProgressListener } from '../models/prepareRequest';
import { runProcess } from '../os/process';

export type RhinoEditKind = 'undo' | 'redo' | 'save' | 'command';

/** Dolva's plug-in inside Rhino. */
export interface RhinoPlugin {
  status(enabled: boolean): Promise<RhinoPluginStatus>;
  /** A Rhino that can't take the plug-in is told in the answer's `error`; other failures throw. */
  install(): Promise<RhinoPluginStatus>;
  remove(): Promise<RhinoPluginStatus>;
  upgrade(): Promise<void>;
}

/** The link to the running Rhinos and the plug-in inside them. */
export interface Rhino {
  readonly handlers: HandlersOf<'rhino'>;
  readonly plugin: RhinoPlugin;
  watch(path: string, page: ShellPage): Promise<LiveState>;
  unwatch(path: string, page: ShellPage): void;
  prepare3D(path: string, progress: PrepareProgressListener, force: boolean): Promise<PrepareResult>;
  patch3D(path: string): Promise<CadAnswer>;
  readPackage(path: string): Promise<CadAnswer>;
  open(path: string, options: CadRequest): Promise<CadAnswer>;
  read(path: string, route: string, body: CadRequest): Promise<CadAnswer>;
  ui(path: string, route: string, body: CadRequest): Promise<CadAnswer>;
  edit(path: string, route: RhinoEditKind, body: CadRequest, kind: RhinoEditKind): Promise<CadAnswer>;
  ops(path: string, batch: OpsBatch): Promise<CadAnswer>;
  changes(path: string, limit?: number): Promise<readonly JournalLine[]>;
  /** The folder of everything kept about a document. */
  cacheFolderOf(path: string): string;
  /** Ends all watches. */
  stop(): Promise<void>;
}

export interface RhinoFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env?: NodeJS.ProcessEnv;
}

export function rhinoHandlers(
  rhino: Omit<Rhino, 'handlers'>,
  { platform, home, env = process.env }: RhinoFacts,
): HandlersOf<'rhino'> {
  return {
    MODELS_RHINO_WATCH: ({ page }, path) => rhino.watch(path, page),
    MODELS_RHINO_UNWATCH: ({ page }, path) => rhino.unwatch(path, page),
    MODELS_RHINO_PATCH_3D: (_caller, path) => rhino.patch3D(path),

    RHINO_READ: (_caller, path) => rhino.readPackage(path),
    RHINO_OPEN: (_caller, path, options) => rhino.open(path, options ?? {}),
    RHINO_CHANGES: (_caller, path, limit) => rhino.changes(path, limitOf(limit)),

    RHINO_PANEL: (_caller, path, panel) => rhino.read(path, 'panel', { panel }),
    RHINO_DETAILS: (_caller, path, ids) => rhino.read(path, 'details', { ids }),
    RHINO_SNAPS: (_caller, path, ids) => rhino.read(path, 'snaps', { ids }),
    RHINO_CLOSEST: (_caller, path, ids, point) => rhino.read(path, 'closest', { ids, point }),
    RHINO_CAPTURE: async (_caller, path, request) => {
      const folder = join(rhino.cacheFolderOf(expandUserPath(textOf(path), home, env)), 'views');
      // Rhino tells why when it can't write there.
      await mkdir(folder, { recursive: true }).catch(() => {});
      const view = textOf(isRecord(request) ? request.view : '') || 'active';
      const output = join(folder, `${view.replace(/[^A-Za-z0-9_-]+/g, '_')}.png`);
      return rhino.read(path, 'capture', { ...request, output });
    },

    RHINO_OPS: (_caller, path, batch) => rhino.ops(path, batch),
    RHINO_UNDO: (_caller, path) => rhino.edit(path, 'undo', {}, 'undo'),
    RHINO_REDO: (_caller, path) => rhino.edit(path, 'redo', {}, 'redo'),
    RHINO_SAVE: (_caller, path) => rhino.edit(path, 'save', {}, 'save'),
    RHINO_COMMAND: (_caller, path, request) => rhino.edit(path, 'command', request, 'command'),

    RHINO_SELECT: (_caller, path, ids, add) => rhino.ui(path, 'select', { ids, add: add === true }),
    RHINO_VIEW: (_caller, path, request) => rhino.ui(path, 'view', request),
    RHINO_ENTER: (_caller, path) => rhino.ui(path, 'command/enter', {}),
    RHINO_SHOW: async (_caller, path, target) => {
      const answer = await (target?.panel
        ? rhino.ui(path, 'panel/open', { panel: target.panel })
        : rhino.ui(path, 'command', { script: target?.script, label: 'Open in Rhino' }));
      if (answer.status === 'ok' && platform === 'darwin') {
        await runProcess({ file: 'open', args: ['-a', 'Rhino 8'], timeoutMs: 10_000 });
      }
      return answer;
    },
  };
}
