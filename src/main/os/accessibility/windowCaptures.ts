import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { numberOr } from '../../../shared/read';
import type { Picture } from '../../../shell/shell';
import { isBlankCapture, readPicture } from '../captures/images';
import { errorOutputOf, type RunProcess } from '../process';
import { ToolError } from '../toolError';
import type { HelperAnswer } from './helperAnswer';
import { type HelperProgram, options } from './helperProgram';

export interface HelperCapture {
  readonly image: Picture;
  readonly pixelWidth: number;
  readonly pixelHeight: number;
}

interface PngSize {
  readonly width: number;
  readonly height: number;
}

export interface WindowCaptures {
  /** Returns the size of an image file. Throws if the image is blank. */
  checkPng(path: string): Promise<PngSize>;
  helperCaptureWindow(windowId: number): Promise<HelperCapture>;
}

/**
 * Whether a developer simulates a failure of Windows. It is simulated while the environment variable names an
 * existing file.
 */
export type DevBlockFile = (
  name: 'DOLVA_DEV_CAPTURE_BLOCK_FILE' | 'DOLVA_DEV_ELEVATION_BLOCK_FILE',
) => boolean;

const SCREENCAPTURE_MS = 20_000;

export function createWindowCaptures({
  platform,
  runProcess,
  program,
  devBlockFile,
}: {
  readonly platform: NodeJS.Platform;
  readonly runProcess: RunProcess;
  readonly program: HelperProgram;
  readonly devBlockFile: DevBlockFile;
}): WindowCaptures {
  const checkPng = async (path: string): Promise<PngSize> => {
    const size = sizeOf(await program.ask('check-png', path));
    if (size.width <= 0 || size.height <= 0) throw blankCapture();
    return size;
  };

  const captureWithHelper = async (windowId: number, file: string): Promise<PngSize> => {
    const block = 'DOLVA_DEV_CAPTURE_BLOCK_FILE';
    if (devBlockFile(block)) throw blankCapture(`: forced by ${block}`);
    return sizeOf(await program.ask('capture', ...options({ window: windowId, out: file })));
  };

  const captureWithMac = async (windowId: number, file: string): Promise<PngSize> => {
    // Captures without the shutter sound and the window's shadow.
    const args = ['-x', '-o', '-l', String(windowId), file];
    const result = await runProcess({
      file: '/usr/sbin/screencapture',
      args,
      timeoutMs: SCREENCAPTURE_MS,
    });
    if (result.exit_code === 0 && existsSync(file)) return checkPng(file);
    const complaint = errorOutputOf(result).slice(0, 300);
    throw new ToolError('exec_failed', complaint || `screencapture failed for window ${windowId}`);
  };

  return {
    checkPng,
    async helperCaptureWindow(windowId) {
      program.requireWindowHelper();
      const folder = await mkdtemp(join(tmpdir(), 'dolva-ax-'));
      try {
        const file = join(folder, 'window.png');
        const capture = platform === 'win32' ? captureWithHelper : captureWithMac;
        const size = await capture(windowId, file);
        const image = await readPicture(file).catch(() => null);
        if (!image || isBlankCapture(image)) throw blankCapture();
        return { image, pixelWidth: size.width || image.width, pixelHeight: size.height || image.height };
      } finally {
        await rm(folder, { recursive: true, force: true }).catch(() => {});
      }
    },
  };
}

function sizeOf({ width, height }: HelperAnswer): PngSize {
  return { width: numberOr(width, 0), height: numberOr(height, 0) };
}

function blankCapture(reason = ''): ToolError {
  return new ToolError('exec_failed', `blank capture${reason}`);
}
