import { stat } from 'node:fs/promises';
import { looksBinary } from '../../../../shared/fileText';
import { IMAGE_TYPES } from '../../../../shared/imageTypes';
import { isRecord } from '../../../../shared/isRecord';
import type { TextWindow } from '../../../../shared/records/fileTools';
import { mayBeIncomplete, versionOf } from '../../../files/fileVersion';
import { extensionOf } from '../../../files/paths';
import { readBeginning } from '../../../files/readBeginning';
import { statusAt } from '../../../files/statusAt';
import { decodeUserText } from '../../../files/systemText';
import { ToolError } from '../../../os/toolError';
import { viewImageTool } from '../images/viewImageTool';
import { type FunctionTool, logLine } from '../tool';
import { intArg, pathArg } from '../toolArguments';
import { splitTextLines } from './splitTextLines';

const KIB = 1024;
const MAX_READ_SIZE = 1024 * KIB;
const ANY_LINE = { fallback: 0, min: 0, max: Number.MAX_SAFE_INTEGER };
const LINES = { fallback: 2000, min: 1, max: 20_000 };

export const readFileTool: FunctionTool<'path' | 'offset' | 'limit'> = async (args, call, services) => {
  const path = await pathArg(args, 'path', call, services);
  const offset = intArg(args, 'offset', ANY_LINE);
  const limit = intArg(args, 'limit', LINES);
  logLine(`ƒ read_file ${path}${offset === 0 ? '' : ` from line ${offset}`}`, call, services);
  const found = await statusAt(path);
  if (!found) throw failure(`file does not exist: ${path}`);
  if (found.isDirectory()) throw failure(`path is a directory (use list_dir): ${path}`);
  // Reading from a named pipe, for example, might never end.
  if (!found.isFile()) throw failure(`not a regular file: ${path}`);
  if (IMAGE_TYPES.has(extensionOf(path))) {
    const { output, images } = await viewImageTool({ path }, call, services);
    const note = 'Image file read through read_file. Call view_image for image files.';
    return { output: { ...(isRecord(output) && output), note }, images };
  }

  const bytes = await readBeginning(path, Math.min(found.size, MAX_READ_SIZE));
  if (looksBinary(bytes)) {
    throw failure(`binary file (contains NUL bytes), only text files can be read: ${path}`);
  }
  const isPart = found.size > MAX_READ_SIZE;
  const { text } = decodeUserText(bytes, isPart);
  const lines = splitTextLines(text);
  const isLastCut = isPart && !/[\r\n]$/.test(text);
  if (isLastCut && lines.length > 1) lines.pop();
  const end = offset + limit;
  const notes = [
    isPart &&
      `Only the first ${MAX_READ_SIZE / KIB} KB of this ${Math.round(found.size / KIB)} KB file were read`,
    mayBeIncomplete((await stat(path).catch(() => null)) ?? found) &&
      'Another program has just changed this file, and may still be writing it',
  ].filter((note) => note !== false);
  const output: TextWindow = {
    content: lines.slice(offset, end).join('\n'),
    total_lines: lines.length,
    truncated: isPart || lines.length > end,
    version: versionOf(found),
    ...(notes.length > 0 && { note: notes.join('. ') }),
  };
  services.seenFiles.note(call.context.chat_id, path, output.version);
  return { output };
};

function failure(message: string): ToolError {
  return new ToolError('exec_failed', `read_file: ${message}`);
}
