import { decodeText } from '../../../shared/fileText';
import { buildSettings } from '../../app/buildSettings';
import { readFileBytes } from '../../app/files/fileBytes';

const KB = 1024;
const MB = KB * 1024;
const GB = MB * 1024;

/** Maximum number of bytes shown of a file. */
export const TEXT_PREVIEW_LIMIT = MB;

export interface TextBeginning {
  readonly text: string;
  /** Size of the whole file in bytes. */
  readonly size: number;
}

export async function readText(source: string, signal: AbortSignal): Promise<TextBeginning> {
  const bytes = await readFileBytes(source, signal);
  const isPart = bytes.length > TEXT_PREVIEW_LIMIT;
  const { text } = decodeText(bytes.subarray(0, TEXT_PREVIEW_LIMIT), {
    isPart,
    language: buildSettings().language,
  });
  // Browsers don't break lines at the line ends of old Mac files.
  return { text: text.replaceAll(/\r(?!\n)/g, '\n'), size: bytes.length };
}

/**
 * Formats a size like `formatBytes`, but with a decimal for kilobytes, since most text files are that small.
 */
export function formatFileSize(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${(bytes / KB).toFixed(1)} KB`;
  if (bytes < GB) return `${(bytes / MB).toFixed(1)} MB`;
  return `${(bytes / GB).toFixed(2)} GB`;
}
