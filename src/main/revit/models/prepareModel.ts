import { mkdir } from 'node:fs/promises';
import { reasonOf } from '../../../node/reasonOf';
import { parseRevision } from '../../../shared/cad/revision';
import type { PrepareResult } from '../../../shared/records/models';
import { cancelledResult, type PrepareProgressListener } from '../../cad/prepareRequest';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { isSameFile } from '../../files/fileVersion';
import { type RevitBridge, revitBusyMessage } from '../bridge';
import { readRevitChanges } from '../changes';
import type { RevitOpener } from '../opening/opener';
import type { RevitPlans } from '../plan/plans';
import { exportPages } from './exportPages';
import type { Model } from './models';
import { patchModel } from './patchModel';
import { loadablePatches } from './RevitModelFiles';

/** Time in ms for which an export counts as current while Revit can't report the document's revision. */
const REVIT_EXPORT_TTL_MS = 120_000;

const NO_FILE = 'Revit finished the export but wrote no model file.';
const LOGS = 'Retry, or check the bridge log under %LOCALAPPDATA%\\Dolva\\revit\\logs.';

interface Request {
  readonly progress: PrepareProgressListener;
  readonly signal: AbortSignal;
  readonly force: boolean;
  readonly ofAgent: boolean;
}

interface Parts {
  readonly bridge: RevitBridge;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly plans: Pick<RevitPlans, 'currentRevitRevision'>;
}

/**
 * Returns the last export if it is current, or else a new one. If Revit can't export, the last one is
 * returned with a warning.
 */
export async function prepareModel(
  model: Model,
  { progress, signal, force, ofAgent }: Request,
  { bridge, opener, plans }: Parts,
): Promise<PrepareResult> {
  const { path, files } = model;
  const ready = (source: 'cache' | 'converted') =>
    ({ status: 'ready', path: files.glb, source, app: 'revit' }) as const;
  if (!force) await patchUpToNow(model, bridge);
  const last = await files.readExport();
  const patches = loadablePatches(last?.patches ?? []);
  const cached = last && { ...ready('cache'), ...(patches.length > 0 && { patches }) };
  const failed = (status: 'failed' | 'busy', message: string) => ({ status, app: 'revit', message, path });

  const isCurrent = async () => {
    if (!last || force || model.needsExport) return false;
    const shown = last.patches.at(-1)?.revision ?? last.revision;
    const revision = await plans.currentRevitRevision(path);
    if (revision !== null && revision === shown) return true;
    // Changes that were noted since the export still arrive as patches. The agent gets no patches, so it
    // needs a new export.
    if (ofAgent) return false;
    const isYoung = Date.now() - last.mtimeMs < REVIT_EXPORT_TTL_MS;
    return isYoung && (revision === null || model.changes.hasUnpatched);
  };
  if (cached && (await isCurrent())) return cached;

  progress('Waiting for Revit…');
  const opened = await opener.openRevitDocument(path, progress, signal);
  if (!opened.ok) {
    const warning = `Showing the last 3D export from Revit. ${opened.result.message ?? ''}`.trimEnd();
    return cached ? { ...cached, warning } : opened.result;
  }
  if (signal.aborted) return cancelledResult(path, 'revit');
  if (!ofAgent && (await bridge.revitAgentBusy(path))) {
    const message = 'Dolva is working in this Revit document right now. Try again when the run has finished.';
    return cached ?? failed('busy', message);
  }
  try {
    const isWritten = await exportModel(model, bridge, progress, signal);
    if (signal.aborted) return cancelledResult(path, 'revit');
    if (isWritten) return ready('converted');
    const warning = `Showing the last 3D export from Revit; exporting again failed: ${NO_FILE}`;
    return cached ? { ...cached, warning } : failed('failed', `${NO_FILE} ${LOGS}`);
  } catch (error) {
    if (signal.aborted) return cancelledResult(path, 'revit');
    if (error instanceof BridgeError && error.code === 'busy') {
      return cached ?? failed('busy', `${revitBusyMessage(error)}. Deal with it in Revit, then retry.`);
    }
    const reason = reasonOf(error);
    const warning = `Showing the last 3D export from Revit; exporting again failed: ${reason}`;
    return cached
      ? { ...cached, warning }
      : failed('failed', `Could not export the 3D model from Revit: ${reason}`);
  }
}

/**
 * Patches the export with all changes up to now, including those that no page followed. If that isn't
 * possible, a new export follows.
 */
async function patchUpToNow(model: Model, bridge: RevitBridge): Promise<void> {
  const { path, files, changes, queue } = model;
  const last = await files.readExport();
  const shown = last?.patches.at(-1)?.revision ?? last?.revision;
  const since = parseRevision(shown);
  const held = await bridge.documents.find(path);
  if (!since || model.needsExport || held.status !== 'open') return;
  try {
    if (held.holder.document.revision !== shown) {
      const history = await bridge.inRevit(path, (holder) => readRevitChanges(holder, since));
      if (!history) return;
      changes.note(history.changed, history.deleted);
    }
    if (!changes.hasUnpatched) return;
    await queue(() => patchModel(model, null, bridge));
  } catch (error) {
    console.warn('[revit] 3D model not brought up to date', error);
  }
}

/** Exports the whole model. Returns false if Revit reports success but wrote no new file. */
async function exportModel(
  model: Model,
  bridge: Pick<RevitBridge, 'inRevit'>,
  progress: PrepareProgressListener,
  signal: AbortSignal,
): Promise<boolean> {
  const { path, files, changes } = model;
  await mkdir(files.folder, { recursive: true });
  const before = await files.stat();
  const { version } = changes;
  let revision: string | null = null;
  progress('Exporting the 3D model from Revit…');
  const output = { dir: files.folder, prefix: 'model' };
  const doing = 'exporting the 3D model';
  for await (const reply of exportPages(bridge, { path, output, wanted: { mode: 'auto' }, signal, doing })) {
    if (typeof reply.revision === 'string') revision = reply.revision;
    const counted = countOf(reply.progress) ?? countOf(await files.readProgress());
    if (counted) {
      progress(
        reply.done === true ? 'Writing the 3D model…' : `Exporting the 3D model from Revit… ${counted}`,
      );
    }
  }

  return model.queue(async () => {
    const after = await files.stat();
    if (!after || isSameFile(before, after)) return false;
    await files.noteExport(revision);
    changes.noteExport(version);
    model.needsExport = false;
    return true;
  });
}

function countOf(progress: unknown): string | null {
  const { done, total } = Object(progress) as { readonly done?: unknown; readonly total?: unknown };
  if (typeof done !== 'number' || typeof total !== 'number') return null;
  return `${done.toLocaleString('en-US')} / ${total.toLocaleString('en-US')}`;
}
