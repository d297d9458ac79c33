import { existsSync } from 'node:fs';
import { reasonOf } from '../../../node/reasonOf';
import type { ModelPatch } from '../../../shared/cad/live';
import type { Revit3DPatchResult } from '../../../shared/cad/revit/link';
import { numbersOf } from '../../../shared/read';
import type { ShellPage } from '../../../shell/shell';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { NOT_OPEN_IN_REVIT, type RevitBridge } from '../bridge';
import { exportPages } from './exportPages';
import type { Model } from './models';

const MAX_IDS = 3000;
const MAX_PATCHES = 40;
const MAX_OF_MODEL = 0.3;

/**
 * Exports everything that has changed since the page last received a patch or the model. `page` is null for a
 * caller that then loads the export with all its patches.
 */
export async function patchModel(
  model: Model,
  page: ShellPage | null,
  bridge: RevitBridge,
): Promise<Revit3DPatchResult> {
  const { path, files, changes } = model;
  const { changed, deleted } = changes.missingFrom(page);
  if (changed.length + deleted.length === 0) return { status: 'none' };
  const last = await files.readExport();
  if (!last) return { status: 'rebuild', reason: 'no 3D export yet' };
  const known = page && changes.reusePatch(page);
  if (known) return { status: 'ready', ...known };

  const rebuild = (reason: string): Revit3DPatchResult => {
    model.needsExport = true;
    if (page) changes.noteReload(page);
    return { status: 'rebuild', reason };
  };
  const { patches } = last;
  if (changed.length + deleted.length > MAX_IDS) return rebuild('too many changed elements');
  if (patches.length >= MAX_PATCHES) return rebuild('too many patches');
  if ((await files.sizeOf(patches)) > last.size * MAX_OF_MODEL) {
    return rebuild('patches grew past 30 % of the model');
  }

  const held = await bridge.documents.find(path);
  if (held.status === 'closed') return { status: 'offline', message: NOT_OPEN_IN_REVIT };
  if (held.status !== 'open') return { status: 'failed', message: held.message };
  const { version } = changes;
  const seq = (patches.at(-1)?.seq ?? 0) + 1;
  try {
    const name = await files.beginPatch(seq);
    const shapes = await readShapes(model, bridge, changed, name);
    const file = files.patchFile(shapes.file, name);
    if (shapes.drawn.length > 0 && !existsSync(file)) {
      return { status: 'failed', message: 'Revit finished the 3D patch but wrote no file' };
    }
    const elsewhere = new Set([...shapes.drawn, ...shapes.missing]);
    const patch: ModelPatch = {
      path: file,
      ids: shapes.drawn.map(String),
      empty: changed.filter((id) => !elsewhere.has(id)).map(String),
      removed: [...new Set([...deleted, ...shapes.missing])].map(String),
      revision: shapes.revision ?? held.holder.document.revision,
      seq,
    };
    await files.writePatches(last.revision, [...patches, patch]);
    changes.notePatch(page, version, patch);
    return { status: 'ready', ...patch };
  } catch (error) {
    const message = reasonOf(error);
    return error instanceof BridgeError && error.status === 400
      ? rebuild(`the bridge cannot patch the 3D model (${message})`)
      : { status: 'failed', message };
  }
}

interface Shapes {
  /** Path of the patch file as reported by Revit. */
  readonly file: unknown;
  readonly drawn: readonly number[];
  readonly missing: readonly number[];
  readonly revision: string | null;
}

/** Asks Revit to write the geometry of elements, page by page. */
async function readShapes(
  { path, files }: Model,
  bridge: Pick<RevitBridge, 'inRevit'>,
  ids: readonly number[],
  name: string,
): Promise<Shapes> {
  let shapes: Shapes = { file: null, drawn: [], missing: [], revision: null };
  if (ids.length === 0) return shapes;
  const output = { dir: files.patchFolder, prefix: name };
  for await (const reply of exportPages(bridge, { path, output, wanted: { element_ids: ids } })) {
    const { file } = Object(reply.glb) as { readonly file?: unknown };
    shapes = {
      file: file ?? shapes.file,
      drawn: [...shapes.drawn, ...numbersOf(reply.ids_with_nodes)],
      missing: [...shapes.missing, ...numbersOf(reply.ids_missing)],
      revision: typeof reply.revision === 'string' ? reply.revision : shapes.revision,
    };
  }
  return shapes;
}
