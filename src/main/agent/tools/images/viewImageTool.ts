import { IMAGE_TYPES } from '../../../../shared/imageTypes';
import { extensionOf } from '../../../files/paths';
import { statusAt } from '../../../files/statusAt';
import { ToolError } from '../../../os/toolError';
import { type FunctionTool, logLine } from '../tool';
import { ArgumentError, intArg, pathArg } from '../toolArguments';
import { type ImageRegion, type RenderedImage, renderViewImage } from './renderViewImage';

const VIEW_IMAGE_EXTENSIONS: readonly string[] = [...IMAGE_TYPES.keys(), 'bmp', 'tif', 'tiff'];
export const MAX_IMAGE_SIZE = 15 * 1024 * 1024;
const LONGEST_SIDE = { fallback: 1568, min: 256, max: 2048 };

export const viewImageTool: FunctionTool<'path' | 'max_width' | 'page' | 'region'> = async (
  args,
  call,
  services,
) => {
  const path = await pathArg(args, 'path', call, services);
  const longestSide = intArg(args, 'max_width', LONGEST_SIDE);
  const page = intArg(args, 'page', { fallback: 1, min: 1, max: Number.MAX_SAFE_INTEGER });
  const region = regionArg(args.region);
  logLine(`ƒ view_image ${path}`, call, services);
  const found = await statusAt(path);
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

  const part = { page, region };
  const { dataUrl, pages, ...image } = await renderViewImage(path, longestSide, services, 'view_image', part);
  const notes = [
    // The pages of other formats are the frames of an animation.
    ...(pages > 1 && /^tiff?$/.test(ext) ? [`This is page ${page} of ${pages}.`] : []),
    sizeNote(image, longestSide),
  ];
  return { output: { path, ...image, bytes: found.size, note: notes.join(' ') }, images: [dataUrl] };
};

/** Explains how a point of the image is converted to the file, and how to see more. */
function sizeNote(
  { shown, scale, region }: Pick<RenderedImage, 'shown' | 'scale' | 'region'>,
  longestSide: number,
): string {
  const { x = 0, y = 0 } = region ?? {};
  const inFile = (corner: number, name: string) =>
    [...(corner > 0 ? [corner] : []), scale < 1 ? `${name}/${scale}` : name].join(' + ');
  const point = `A point read on this image at (px, py) is (${inFile(x, 'px')}, ${inFile(y, 'py')}) in the file.`;
  if (scale === 1) return `Shown at the file's own size.${region ? ` ${point}` : ''}`;
  return `Scaled to ${shown.width}×${shown.height} so the longest side is ${longestSide} px. ${point} Pass a region (x, y, width and height in pixels of the file) to read finer detail.`;
}

function regionArg(value: unknown): ImageRegion | undefined {
  if (value === undefined || value === null) return undefined;
  const sides: readonly unknown[] = Array.isArray(value) ? value : [];
  // Some models fill in every argument, and leave those empty that they don't need.
  if (Array.isArray(value) && !value.some(Boolean)) return undefined;
  const [x, y, width, height] = sides.filter((side) => Number.isFinite(side)) as number[];
  if (sides.length !== 4 || x === undefined || y === undefined || !width || !height) {
    throw new ArgumentError('"region" must be a list of four numbers: x, y, width and height');
  }
  return { x, y, width, height };
}

function failure(message: string): ToolError {
  return new ToolError('exec_failed', `view_image: ${message}`);
}
