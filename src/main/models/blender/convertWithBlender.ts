import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { PrepareResult } from '../../../shared/records/models';
import { readPreparedCache, writePreparedMeta } from '../../cad/files/preparedCache';
import { errorOutputOf, type ProcessResult } from '../../os/process';
import { BLENDER_EXPORT_SCRIPT, EXPORTED, TOO_HEAVY_CODE } from './exportScript';
import { type BlenderFacts, findBlender } from './findBlender';

const MIB = 1024 * 1024;
const GIB = 1024 * MIB;
/** Size in bytes of the largest file that the viewers open. */
const MAX_VIEWER_MODEL_BYTES = 512 * MIB;
const BLENDER_TRIANGLE_BUDGET = 20_000_000;
const EXPORT_MS = 600_000;
const KEPT_OUTPUT = 8 * MIB;
const PROGRESS_EVERY_MS = 700;
const MAX_PROGRESS_LENGTH = 120;
const ADVICE = 'Open it in Blender, or hide the heaviest collections and try again.';

export interface BlenderConversion {
  readonly path: string;
  /** Folder for the result. */
  readonly folder: string;
  /** Version of the file when it was requested. */
  readonly version: string;
  /** Aborted when the app ends, which also ends Blender. */
  readonly signal: AbortSignal;
}

export async function convertWithBlender(
  { path, folder, version, signal }: BlenderConversion,
  progress: (message: string) => void,
  facts: BlenderFacts,
): Promise<PrepareResult> {
  const failed = (message: string) => ({ status: 'failed', app: 'blender', message, path });
  const output = join(folder, 'model.glb');
  const cached = await readPreparedCache(folder, 'model.glb', version);
  if (cached && ((await sizeOf(output)) ?? 0) <= MAX_VIEWER_MODEL_BYTES) return cached;
  // Also deletes the unfinished file of an earlier export, which could be mistaken for the new result.
  await rm(folder, { recursive: true, force: true });

  const blender = await findBlender(facts);
  if (!blender) {
    const message =
      'Blender is not installed on this machine, so the .blend file cannot be converted for the viewer.';
    return { ...failed(message), status: 'app_missing' };
  }
  await mkdir(folder, { recursive: true });
  progress('Opening the file in Blender…');
  const tell = exportProgress(progress);
  const run = await facts.runProcess({
    file: blender,
    args: [
      // Scenes can contain scripts, which must not run. The option has to come before the file, because
      // Blender opens that as soon as it reads the argument.
      '--background',
      '--disable-autoexec',
      path,
      // Without this option, Blender reports success even if the export script failed.
      '--python-exit-code',
      '1',
      '--python-expr',
      BLENDER_EXPORT_SCRIPT,
      '--',
      output,
      String(BLENDER_TRIANGLE_BUDGET),
    ],
    timeoutMs: EXPORT_MS,
    maxBuffer: KEPT_OUTPUT,
    onData: (_stream, text) => tell(text),
    signal,
  });

  if (run.timed_out) return failed('Blender did not finish exporting within 10 minutes.');
  if (run.exit_code === TOO_HEAVY_CODE) {
    await rm(folder, { recursive: true, force: true });
    return failed(
      `This scene is too heavy for the viewer: about ${triangleText(run.stdout)} once modifiers and collection instances are written out (the limit is 20 million). ${ADVICE}`,
    );
  }
  const size = await sizeOf(output);
  // Some versions of Blender export successfully but fail when they quit.
  const isWhole = run.exit_code === 0 || run.stdout.includes(EXPORTED);
  if (size === undefined || !isWhole) {
    return failed(`Blender could not export this file: ${reasonOf(run)}`);
  }
  if (size > MAX_VIEWER_MODEL_BYTES) {
    await rm(folder, { recursive: true, force: true });
    return failed(
      `The exported scene is ${formatModelSize(size)}, more than the viewer can open (512 MB). ${ADVICE}`,
    );
  }
  await writePreparedMeta(folder, { source: path, version, app: 'blender' });
  return { status: 'ready', path: output, source: 'converted', app: 'blender' };
}

const sizeOf = (path: string) =>
  stat(path).then(
    ({ size }) => size,
    () => undefined,
  );

function triangleText(output: string): string {
  const [, count] = /\[dolva\] too-heavy (\d+)/.exec(output) ?? [];
  return count ? `${Math.round(Number(count) / 1e6)} million triangles` : 'too many triangles';
}

function reasonOf(run: ProcessResult): string {
  const lines = errorOutputOf(run)
    .split(/\r?\n/)
    .filter((line) => line.trim() !== '');
  return lines.slice(-3).join(' · ') || `exit code ${run.exit_code}`;
}

function formatModelSize(bytes: number): string {
  return bytes >= GIB ? `${(bytes / GIB).toFixed(1)} GB` : `${Math.round(bytes / MIB)} MB`;
}

/**
 * Returns a function that turns Blender's output into progress messages for the user, at most one every 0.7
 * s.
 */
function exportProgress(progress: (message: string) => void): (output: string) => void {
  let meshes = 0;
  let last = 0;
  return (output) => {
    const lines = output.split(/\r?\n/).filter((line) => line !== '');
    meshes += lines.filter((line) => line.includes('Primitives created')).length;
    const latest = lines.at(-1);
    if (latest === undefined || Date.now() - last < PROGRESS_EVERY_MS) return;
    last = Date.now();
    if (meshes > 0) progress(`Exporting the scene… ${meshes.toLocaleString('en-US')} meshes`);
    else
      progress(latest.length > MAX_PROGRESS_LENGTH ? `${latest.slice(0, MAX_PROGRESS_LENGTH - 3)}…` : latest);
  };
}
