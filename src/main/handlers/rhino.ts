import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import { expandUserPath } from '../agent/paths/expandUserPath';
import type { Core } from '../core';
import { runProcess } from '../os/process';
import { limitOf, textOf } from './arguments';
import type { HandlerGroup } from './handler';

export function rhinoHandlers(core: Core) {
  return {
    MODELS_RHINO_WATCH: ({ page }, path) => core.services.watchRhinoDocument(path, page),
    MODELS_RHINO_UNWATCH: ({ page }, path) => core.services.unwatchRhinoDocument(path, page),
    MODELS_RHINO_PATCH_3D: (_caller, path) => core.services.patchRhino3D(path),

    RHINO_READ: (_caller, path) => core.services.readRhinoPackage(path),
    RHINO_OPEN: (_caller, path, options) => core.services.openInRhino(path, options ?? {}),
    RHINO_CHANGES: (_caller, path, limit) => core.services.readRhinoJournal(path, limitOf(limit)),

    RHINO_PANEL: (_caller, path, panel) => core.services.rhinoReadCall(path, 'panel', { panel }),
    RHINO_DETAILS: (_caller, path, ids) => core.services.rhinoReadCall(path, 'details', { ids }),
    RHINO_SNAPS: (_caller, path, ids) => core.services.rhinoReadCall(path, 'snaps', { ids }),
    RHINO_CLOSEST: (_caller, path, ids, point) =>
      core.services.rhinoReadCall(path, 'closest', { ids, point }),
    RHINO_CAPTURE: async (_caller, path, request) => {
      const folder = join(
        core.services.rhinoCacheDirFor(expandUserPath(textOf(path), core.home, process.env)),
        'views',
      );
      // Rhino tells why when it can't write there.
      await mkdir(folder, { recursive: true }).catch(() => {});
      const view = textOf(isRecord(request) ? request.view : '') || 'active';
      const output = join(folder, `${view.replace(/[^A-Za-z0-9_-]+/g, '_')}.png`);
      return core.services.rhinoReadCall(path, 'capture', { ...request, output });
    },

    RHINO_OPS: (_caller, path, batch) => core.services.rhinoOpsCall(path, batch),
    RHINO_UNDO: (_caller, path) => core.services.rhinoEditCall(path, 'undo', {}, 'undo'),
    RHINO_REDO: (_caller, path) => core.services.rhinoEditCall(path, 'redo', {}, 'redo'),
    RHINO_SAVE: (_caller, path) => core.services.rhinoEditCall(path, 'save', {}, 'save'),
    RHINO_COMMAND: (_caller, path, request) =>
      core.services.rhinoEditCall(path, 'command', request, 'command'),

    RHINO_SELECT: (_caller, path, ids, add) =>
      core.services.rhinoUiCall(path, 'select', { ids, add: add === true }),
    RHINO_VIEW: (_caller, path, request) => core.services.rhinoUiCall(path, 'view', request),
    RHINO_ENTER: (_caller, path) => core.services.rhinoUiCall(path, 'command/enter', {}),
    RHINO_SHOW: async (_caller, path, target) => {
      const answer = await (target?.panel
        ? core.services.rhinoUiCall(path, 'panel/open', { panel: target.panel })
        : core.services.rhinoUiCall(path, 'command', { script: target?.script, label: 'Open in Rhino' }));
      if (answer.status === 'ok' && core.platform === 'darwin') {
        await runProcess({ file: 'open', args: ['-a', 'Rhino 8'], timeoutMs: 10_000 });
      }
      return answer;
    },
  } satisfies HandlerGroup;
}
