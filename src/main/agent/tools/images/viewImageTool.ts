import { stat } from 'node:fs/promises';
import { IMAGE_TYPES } from '../../../../shared/imageTypes';
import { extensionOf } from '../../../files/paths';
import { ToolError } from '../../../os/toolError';
import { type FunctionTool, logLine } from '../tool';
import { intArg, pathArg } from '../toolArguments';
import { renderViewImage } from './renderViewImage';

const VIEW_IMAGE_EXTENSIONS: readonly string[] = [...IMAGE_TYPES.keys(), 'bmp', 'tif', 'tiff'];
export const MAX_IMAGE_SIZE = 15 * 1024 * 1024;
const LONGEST_SIDE = { fallback: 1568, min: 256, max: 2048 };

export const viewImageTool: FunctionTool<'path' | 'max_width'> = async (args, call, services) => {
  const path = await pathArg(args, 'path', call, services);
  const longestSide = intArg(args, 'max_width', LONGEST_SIDE);
  logLine(`ƒ view_image ${path}`, call, services);
  const found = await stat(path).catch(() => null);
  if (!found) throw failure(`file does not exist: ${path}`);
  if (found.isDirectory()) throw failure(`path is a directory: ${path}`);
  // Reading from a named pipe, for example, might never end.
  if (!found.isFile()) throw failure(`not a regular file: ${path}`);
  const ext = extensionOf(path);
  if (!VIEW_IMAGE_EXTENSIONS.includes(ext)) {
    const supported = VIEW_IMAGE_EXTENSIONS.join(', ');
    throw failure(`not an image file (${ext || 'no extension'}); supported: ${supported}: ${path}`);
  }
  if (found.size > MAX_IMAGE_SIZE) throw failure(`image larger than 15 MB: ${path}`);

  const { dataUrl, ...image } = await renderViewImage(path, longestSide, services);
  const { shown, scale } = image;
  const note =
    scale < 1
      ? `Scaled to ${shown.width}×${shown.height} so the longest side is ${longestSide} px. A point read on this image at (px, py) is (px/${scale}, py/${scale}) in the file. Pass a larger max_width (up to ${LONGEST_SIDE.max}) to read finer detail.`
      : "Shown at the file's own size.";
  return { output: { path, ...image, bytes: found.size, note }, images: [dataUrl] };
};

function failure(message: string): ToolError {
  return new ToolError('exec_failed', `view_image: ${message}`);
}
