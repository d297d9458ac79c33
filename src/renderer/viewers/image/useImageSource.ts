import { IMAGE_TYPES } from '../../../shared/imageTypes';
import { readFileBytes, useSource } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { isHeavySvg } from '../../kit/pictures/isHeavySvg';

const TYPES: ReadonlyMap<string, string> = new Map([
  ...IMAGE_TYPES,
  ['svg', 'image/svg+xml'],
  ['bmp', 'image/bmp'],
]);

/** Returns an address for the bytes of the image, which stay in memory until the signal is aborted. */
async function readImage(source: string, signal: AbortSignal): Promise<string> {
  const bytes = await readFileBytes(source, signal);
  const type = TYPES.get(pathExtension(source));
  if (type === 'image/svg+xml' && isHeavySvg(bytes)) {
    throw new Error('This image repeats its parts so often that it would freeze the window.');
  }
  return addressOf(await blobOf(bytes, type), signal);
}

/** Reads a smaller version of an image that is too large for the browser, such as the scan of an A0 sheet. */
async function readReducedImage(source: string, signal: AbortSignal): Promise<string> {
  const bytes = await dolva.fs.readReducedImage(source);
  return addressOf(await blobOf(bytes as Uint8Array<ArrayBuffer>, 'image/jpeg'), signal);
}

function addressOf(blob: Blob, signal: AbortSignal): string {
  const url = URL.createObjectURL(blob);
  const release = () => URL.revokeObjectURL(url);
  if (signal.aborted) release();
  else signal.addEventListener('abort', release);
  return url;
}

const PIECE_BYTES = 4 * 1024 * 1024;

/**
 * Creates a blob in several pieces, because the page is blocked while the browser copies the bytes of each
 * one.
 */
async function blobOf(bytes: Uint8Array<ArrayBuffer>, type: string | undefined): Promise<Blob> {
  const pieces: Blob[] = [];
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    pieces.push(new Blob([bytes.subarray(at, at + PIECE_BYTES)]));
    await new Promise((done) => setTimeout(done));
  }
  return new Blob(pieces, { type });
}

/** Matches addresses that the page may load itself. Images from the web are loaded by the core. */
const DISPLAYABLE = /^(?:data|blob):/i;

export interface ImageSource {
  readonly url: string | null;
  readonly loading: boolean;
  readonly error: string | null;
}

/** Returns an address for an image element, either of the image itself or of a smaller version. */
export function useImageSource(src: string | undefined, isReduced: boolean): ImageSource {
  const direct = src && DISPLAYABLE.test(src) ? src : null;
  const { value: url, ...state } = useSource(
    direct ? null : src,
    isReduced ? readReducedImage : readImage,
    'Failed to read image',
  );
  return direct ? { url: direct, loading: false, error: null } : { url, ...state };
}
