import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import type { ModelPatch } from '../../../shared/cad/live';
import type { Rhino3DPatchResult } from '../../../shared/cad/rhino/link';
import { fieldsOf, numberOr, textOr, textsOf } from '../../../shared/read';
import type { PrepareResult } from '../../../shared/records/models';
import type { ShellPage } from '../../../shell/shell';
import type { ModelChanges } from '../../cad/live/ModelChanges';
import type { PrepareRequest } from '../../cad/prepareRequest';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { TaskQueue } from '../../taskQueue';
import { rhinoPointOf } from '../answers/document';
import { type RhinoBridge, type RhinoHolder, rhinoRequest } from '../bridge';
import { readRhinoChanges, rhinoRevision } from '../changes';
import { betterOrigin } from './betterOrigin';
import type { RhinoModelFiles } from './RhinoModelFiles';
import { type AskRhino, waitUntilFree } from './waitUntilFree';

const STEP_MS = 60_000;
const MAX_PATCHES = 40;
const MAX_IDS = 3000;

type Fields = Readonly<Record<string, unknown>>;

/** The 3D model of a document that is open in Rhino. */
export interface LiveModel {
  /** Path of the document. */
  readonly path: string;
  readonly files: RhinoModelFiles;
  readonly changes: ModelChanges<string>;
  /** Queue for all tasks that read or write the files. */
  readonly queue: TaskQueue;
  readonly inRhino: RhinoBridge['inRhino'];
}

/**
 * Returns the last export if patches can bring it up to date, or else a new one. Throws if Rhino can't
 * export.
 */
export async function prepareLiveModel(
  model: LiveModel,
  holder: RhinoHolder,
  request: PrepareRequest,
): Promise<PrepareResult> {
  const { files } = model;
  const revision = rhinoRevision(holder.document);
  const ready = { status: 'ready', path: files.glb, app: 'rhino', revision } as const;
  const free = waitUntilFree(request);
  if (!request.force && (await isUpToDate(model, holder, free))) {
    return { ...ready, source: 'cache', patches: (await files.read())?.patches ?? [] };
  }
  await exportModel(model, holder, request, free);
  return { ...ready, source: 'converted', patches: [] };
}

/**
 * Patches the last export with all changes up to now, including those that no page followed. Returns whether
 * that was possible.
 */
async function isUpToDate(model: LiveModel, holder: RhinoHolder, free: AskRhino): Promise<boolean> {
  const last = await model.files.read();
  const { session, counter } = holder.document;
  if (!last || last.session !== session || last.isFaded) return false;
  if (counter <= last.counter) return true;
  const { status } = await patchLiveModel(model, holder, null, free);
  return status === 'ready' || status === 'none';
}

async function exportModel(
  model: LiveModel,
  { document }: RhinoHolder,
  { progress, signal }: PrepareRequest,
  free: AskRhino,
): Promise<void> {
  const { files, changes } = model;
  const { version } = changes;
  const last = await files.read();
  await files.beginExport();
  progress('Reading the model from Rhino…');
  const output = { dir: files.folder, prefix: 'model' };
  const ask: AskRhino = (step) => {
    signal.throwIfAborted();
    return free(step);
  };
  const write = async (request: Fields) => {
    const before = await files.glbState();
    const reply = await snapshotRhino3D(model, { ...request, output }, ask, (done, total) =>
      progress(`Reading the model from Rhino… ${done} / ${total} objects`),
    );
    const after = await files.glbState();
    if (after === null || after === before) throw new Error('Rhino finished the export but wrote no model.');
    return { reply, after };
  };
  // Pages keep their cameras only for a model with the same origin.
  const first = await write(last ? { origin: last.origin } : {}).catch((error) => {
    const isRefused = last && error instanceof BridgeError && error.status === 400;
    if (!isRefused) throw error;
    return write({});
  });
  const origin = await betterOrigin(files.glb).catch(() => null);
  const { reply } = origin
    ? await write({ origin }).catch(async (error) => {
        signal.throwIfAborted();
        // A Rhino that refuses an origin leaves the first model as it is, which is coarse but complete.
        if ((await files.glbState()) !== first.after) throw error;
        return first;
      })
    : first;
  await files.write({
    session: document.session,
    // The counter from before the export: later changes may be missing in the model.
    counter: document.counter,
    revision: textOr(reply.revision, ''),
    origin: rhinoPointOf(reply.origin),
    patches: [],
    // The other objects or Rhino keep the origin where it is, so another export wouldn't help.
    ...(last?.isSpread && reply === first.reply && { isSpread: true }),
  });
  changes.noteExport(version);
}

const TOO_MANY = 'Too many changes for a patch.';

/**
 * Returns a patch with everything that the page lacks, including changes that no page followed. `page` is
 * null for a caller that then loads the export with all its patches.
 */
export async function patchLiveModel(
  model: LiveModel,
  { document }: RhinoHolder,
  page: ShellPage | null,
  ask: AskRhino = (step) => step(),
): Promise<Rhino3DPatchResult> {
  const { path, files, changes, inRhino } = model;
  const reload = (reason: string) => {
    if (page) changes.noteReload(page);
    return { status: 'rebuild', reason } as const;
  };
  const last = await files.read();
  if (!last || last.session !== document.session) {
    return reload('The document was reopened.');
  }
  const known = page && changes.reusePatch(page);
  if (known) return { status: 'ready', ...known };

  try {
    const since = await ask(() => inRhino(path, (now) => readRhinoChanges(now, last.counter)));
    if (!since || since.session !== last.session) return reload(TOO_MANY);
    changes.note(since.changed, since.deleted);
    const isFaded = last.isFaded || since.tables;
    if (isFaded && !page) return reload('Layers or materials have changed.');
    const { changed, deleted } = changes.missingFrom(page);
    const ids = [...changed, ...deleted];
    if (ids.length === 0) return { status: 'none' };
    if (ids.length > MAX_IDS || last.patches.length >= MAX_PATCHES) return reload(TOO_MANY);

    const { version } = changes;
    const seq = last.patches.length + 1;
    const output = { dir: files.patchFolder, prefix: `patch-${seq}` };
    await mkdir(files.patchFolder, { recursive: true });
    const reply = await snapshotRhino3D(model, { ids, origin: last.origin, output }, ask);
    const patch: ModelPatch = {
      path: textOr(reply.path, '') || join(files.patchFolder, `${output.prefix}.glb`),
      ids: textsOf(reply.ids),
      empty: textsOf(reply.empty),
      removed: textsOf(reply.removed),
      revision: textOr(reply.revision, null),
      seq,
    };
    if (patch.ids.length > 0 && !existsSync(patch.path)) {
      return { status: 'failed', message: 'Rhino finished the 3D patch but wrote no file.' };
    }
    const isFar = !last.isSpread && (await betterOrigin(patch.path).catch(() => null)) !== null;
    if (isFar) {
      await files.write({ ...last, isFaded: true, isSpread: true });
      return reload('Objects are too far from the origin of the model.');
    }
    await files.write({
      ...last,
      counter: since.counter,
      revision: patch.revision ?? last.revision,
      patches: [...last.patches, patch],
      ...(isFaded && { isFaded }),
    });
    changes.notePatch(page, version, patch);
    return { status: 'ready', ...patch };
  } catch (error) {
    return { status: 'failed', message: reasonOf(error) };
  }
}

/**
 * Asks Rhino to write geometry in steps, so that other requests can run in between. Returns the last
 * response.
 */
async function snapshotRhino3D(
  { path: document, inRhino }: LiveModel,
  request: Fields,
  ask: AskRhino,
  onStep: (done: string, total: string) => void = () => {},
): Promise<Fields> {
  const step = async (asked: Fields) => {
    const options = { body: { ...asked, document }, timeoutMs: STEP_MS };
    const write = ({ port }: RhinoHolder) => rhinoRequest(port, 'POST', 'snapshot/3d', options);
    return fieldsOf(await ask(() => inRhino(document, write, 'normal', 'exporting the 3D model')));
  };
  let reply = await step(request);
  while (reply.done !== true) {
    const { job, processed, total } = reply;
    if (job === undefined) throw new Error('Rhino stopped before the 3D model was complete.');
    if (typeof total === 'number') onStep(numberOr(processed, 0).toLocaleString(), total.toLocaleString());
    reply = await step({ job });
  }
  return reply;
}
