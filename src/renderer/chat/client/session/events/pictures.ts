import type { ToolExecResult } from '../../../../../shared/records/tools';
import { isOnKnownComputer } from '../../../../app/tabs/fileSearch';
import type { ToolExecFrame } from '../../ChatSocket';
import { pictureSize } from '../../runs/toolEvents';
import { setStepScreenshot, setStepShots, toolStepOfCall } from '../../runs/toolSteps';
import type { AgentRun, PictureSize, ToolStep } from '../../runTypes';
import type { ChatClient } from '../ChatClient';
import { revokePreview } from '../composer/previews';

interface ToolOutput {
  readonly screenshot?: { readonly image_base64_png?: string } & Partial<PictureSize>;
  readonly images?: readonly unknown[];
  readonly output?: {
    readonly shots?: readonly ({ readonly path?: unknown } & Partial<PictureSize>)[];
    readonly shown?: unknown;
    readonly artifacts?: readonly { readonly shown?: unknown }[];
  };
}

/** Shows the images that a tool on this computer has just created in the tool's step. */
export function attachToolResultImages(
  client: ChatClient,
  chatId: string,
  { run_id, call_id, kind, payload }: ToolExecFrame,
  answer: ToolExecResult,
): void {
  const run = client.latest(chatId)?.runs[run_id];
  const step = run && toolStepOfCall(run, call_id);
  if (!step || !answer.ok) return;
  // The fields of a result depend on its tool, so each one is checked where it is read.
  const result = (answer.result ?? {}) as ToolOutput;
  const change = picturesOf(kind === 'function' ? payload.name : kind, call_id, result);
  if (!change) return;
  releasePictures(step);
  client.changeRun(chatId, run_id, change);
}

function picturesOf(
  tool: unknown,
  callId: string,
  { screenshot, images = [], output }: ToolOutput,
): ((run: AgentRun) => AgentRun) | null {
  switch (tool) {
    case 'computer_action': {
      const address = pictureAddress(screenshot?.image_base64_png);
      return address === null
        ? null
        : (run) => setStepScreenshot(run, callId, address, pictureSize(screenshot));
    }
    case 'look_at_model': {
      const sizes = output?.shots?.filter(({ path }) => typeof path === 'string') ?? [];
      const addresses = images.flatMap((image) => pictureAddress(image) ?? []);
      const shots = addresses.map((url, at) => ({
        url,
        width: sizes[at]?.width ?? 0,
        height: sizes[at]?.height ?? 0,
      }));
      return shots.length > 0 ? (run) => setStepShots(run, callId, shots) : null;
    }
    case 'view_image':
    case 'native_test': {
      const address = pictureAddress(images[0]);
      const shown = output?.shown ?? output?.artifacts?.find((artifact) => artifact.shown)?.shown;
      return address === null ? null : (run) => setStepScreenshot(run, callId, address, pictureSize(shown));
    }
    default:
      return null;
  }
}

/**
 * Creates an object URL from a data URL or from the base64 text of a PNG, so that the long text need not be
 * kept.
 */
function pictureAddress(image: unknown): string | null {
  if (typeof image !== 'string' || !image) return null;
  const [, type = 'image/png', base64 = image] = /^data:([^;,]+);base64,(.*)$/s.exec(image) ?? [];
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at);
  return URL.createObjectURL(new Blob([bytes], { type }));
}

/** Returns null for an image that can't be read, or that a member of a shared chat has on another computer. */
async function readPicture(path: string): Promise<string | null> {
  if (!isOnKnownComputer(path)) return null;
  try {
    return pictureAddress(await dolva.fs.readImageDataUrl(path));
  } catch {
    return null;
  }
}

/** Loads the image of a step from its path, unless the step gets another image first. */
export async function loadScreenshot(
  client: ChatClient,
  chatId: string,
  runId: string,
  callId: string,
  path: string,
): Promise<void> {
  const address = await readPicture(path);
  if (!address) return;
  const step = stepNow(client, chatId, runId, callId);
  if (!step || step.screenshot) revokePreview(address);
  else client.changeRun(chatId, runId, (run) => setStepScreenshot(run, callId, address));
}

async function loadShots(
  client: ChatClient,
  chatId: string,
  runId: string,
  callId: string,
  paths: readonly string[],
): Promise<void> {
  const addresses = (await Promise.all(paths.map(readPicture))).filter((address) => address !== null);
  if (addresses.length === 0) return;
  const step = stepNow(client, chatId, runId, callId);
  if (!step || step.shots) addresses.forEach(revokePreview);
  else {
    const shots = addresses.map((url) => ({ url }));
    client.changeRun(chatId, runId, (run) => setStepShots(run, callId, shots));
  }
}

function stepNow(client: ChatClient, chatId: string, runId: string, callId: string): ToolStep | undefined {
  const run = client.session(chatId)?.runs[runId];
  return run && toolStepOfCall(run, callId);
}

/** Loads the images that the history refers to by path, beginning with the latest run. */
export async function loadRunPictures(
  client: ChatClient,
  chatId: string,
  runs: readonly AgentRun[],
): Promise<void> {
  for (const run of runs) {
    for (const step of run.steps) {
      if (step.type !== 'tool') continue;
      if (step.image_paths && !step.shots) {
        await loadShots(client, chatId, run.id, step.id, step.image_paths);
      } else if (step.image_path && !step.screenshot) {
        await loadScreenshot(client, chatId, run.id, step.id, step.image_path);
      }
    }
  }
}

function addressesOf(step: ToolStep): readonly string[] {
  return [step.screenshot, ...(step.shots?.map(({ url }) => url) ?? [])].flatMap((url) => url ?? []);
}

function releasePictures(step: ToolStep): void {
  addressesOf(step).forEach(revokePreview);
}

/** Frees the images of replaced runs that the new ones don't show. */
export function releaseDropped(before: readonly AgentRun[], after: readonly AgentRun[]): void {
  const pictures = (runs: readonly AgentRun[]) =>
    runs.flatMap((run) => run.steps.flatMap((step) => (step.type === 'tool' ? addressesOf(step) : [])));
  const kept = new Set(pictures(after));
  for (const address of pictures(before)) if (!kept.has(address)) revokePreview(address);
}
