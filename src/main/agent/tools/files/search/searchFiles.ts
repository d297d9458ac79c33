import {
  closeSync,
  fstatSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  realpathSync,
  statSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { binaryKindOf } from '../../../../../shared/binaryFiles';
import { decodeIfcLetters } from '../../../../../shared/cad/ifcText';
import { looksBinary } from '../../../../../shared/fileText';
import type { FoundLines } from '../../../../../shared/records/fileTools';
import { shortened } from '../../../../../shared/shortened';
import { isOnlyInCloud, withCloudEntries } from '../../../../files/cloudFiles';
import { extensionOf } from '../../../../files/paths';
import { decodeUserText } from '../../../../files/systemText';
import { byName, isHidden, leftOutFolders, TEXT_EXTENSIONS } from '../../../listing/fileRules';
import { splitTextLines } from '../splitTextLines';
import { globFilter, searchPattern } from './patterns';

export interface FileSearch {
  readonly root: string;
  readonly pattern: string;
  /** A pattern with a slash is compared with the path below the root, any other with the file name. */
  readonly glob: string | null;
  readonly maxResults: number;
  /** Time in ms after which the results found so far are returned. */
  readonly timeMs: number;
}

const MAX_FILE_SIZE = 5 * 1024 * 1024;
const UNFINISHED =
  'Not all files were searched, because that takes too long. Search one of the subfolders, or name the files with “glob”.';
const MAX_LINE_LENGTH = 500;
/** Maximum number of files that a result names in each list. */
const MAX_NAMED = 20;

const SEARCHED_EXTENSIONS = new Set([
  ...TEXT_EXTENSIONS,
  ...'vue svelte prisma graphql gql properties gradle cmake make mk applescript'.split(' '),
]);

/** Extensions of files that may be text, but contain only numbers. */
const SHAPE_EXTENSIONS = new Set(['stl', 'step', 'stp']);

/** Kinds of files that contain no text to search for, so nobody misses them in the result. */
const NO_DOCUMENTS: ReadonlySet<string> = new Set(['pictures', 'films and recordings', 'fonts', 'programs']);

/**
 * Returns the matching lines, sorted by file name. It runs synchronously and blocks its thread, because that
 * reads many small files ten times as fast.
 */
export function searchFiles({ root, pattern, glob, maxResults, timeMs }: FileSearch): FoundLines {
  const latest = performance.now() + timeMs;
  const realRoot = realPathIn(root);
  const wanted = searchPattern(pattern);
  const unreadable: string[] = [];
  const tooLarge: string[] = [];
  const files = glob === null ? null : globFilter(glob);
  const matches: FoundLines['matches'][number][] = [];
  let scanned = 0;
  let leftOut = 0;
  let inCloud = 0;
  const result = (truncated: boolean, note?: string): FoundLines => ({
    matches,
    truncated,
    ...(note !== undefined && { note }),
    files_scanned: scanned,
    files_left_out: leftOut,
    ...(inCloud > 0 && { files_in_cloud: inCloud }),
    ...(unreadable.length > 0 && { folders_unreadable: shortened(unreadable, MAX_NAMED) }),
    ...(tooLarge.length > 0 && { files_too_large: shortened(tooLarge, MAX_NAMED) }),
    ...(wanted.isPlainText && { searched_as_plain_text: true }),
  });
  for (const { path, name } of filesBelow(root, unreadable)) {
    if (performance.now() > latest) return result(true, UNFINISHED);
    if (files && !files(name)) continue;
    const status = statSync(path, { throwIfNoEntry: false });
    if (status && isOnlyInCloud(status, realRoot)) {
      inCloud += 1;
      continue;
    }
    const found = readText(path);
    if (found === 'too large') {
      tooLarge.push(path);
      continue;
    }
    if (found === null) {
      if (!NO_DOCUMENTS.has(binaryKindOf(path) ?? '')) leftOut += 1;
      continue;
    }
    scanned += 1;
    const isIfc = extensionOf(path) === 'ifc';
    for (const [index, written] of splitTextLines(found.text).entries()) {
      // The agent may also search for a code that it has read in the file.
      const line = isIfc && wanted.find(written) < 0 ? decodeIfcLetters(written) : written;
      const position = wanted.find(line);
      if (position < 0) continue;
      matches.push({ path, line: index + 1, text: partAround(line, position) });
      if (matches.length === maxResults) return result(true);
    }
  }
  return result(false);
}

/** Returns the real path of the searched folder, or the path itself on drives where Windows doesn't know it. */
function realPathIn(root: string): string {
  try {
    return realpathSync.native(root);
  } catch {
    return root;
  }
}

/** Returns the beginning of a long line, or the part around the match if it comes later. */
function partAround(line: string, position: number): string {
  if (line.length <= MAX_LINE_LENGTH) return line;
  const start = position < MAX_LINE_LENGTH / 2 ? 0 : position - MAX_LINE_LENGTH / 2;
  const end = start + MAX_LINE_LENGTH;
  return `${start > 0 ? '…' : ''}${line.slice(start, end)}${end < line.length ? '…' : ''}`;
}

interface FoundFile {
  readonly path: string;
  /** Path relative to the root, with "/" as separator. */
  readonly name: string;
}

/** Yields all files below a folder. Folders that can't be read are added to `unreadable`. */
function* filesBelow(root: string, unreadable: string[]): Generator<FoundFile> {
  if (statSync(root).isDirectory()) yield* filesIn(root, '', unreadable);
  else yield { path: root, name: basename(root) };
}

function* filesIn(folder: string, prefix: string, unreadable: string[]): Generator<FoundFile> {
  const children = childrenOf(folder);
  if (!children) {
    unreadable.push(folder);
    return;
  }
  const isLeftOut = leftOutFolders(folder, children);
  for (const child of children) {
    const found = { path: join(folder, child.name), name: prefix + child.name };
    if (isHidden(child.name)) continue;
    if (child.isFile()) yield found;
    else if (child.isDirectory() && !isLeftOut(child.name)) {
      yield* filesIn(found.path, `${found.name}/`, unreadable);
    }
  }
}

/** Returns the sorted contents of a folder, or null if the folder can't be read. */
function childrenOf(folder: string) {
  try {
    return withCloudEntries(folder, readdirSync(folder, { withFileTypes: true })).sort(byName);
  } catch {
    return null;
  }
}

/** Returns the text of a file, or null if the file is binary or unreadable. */
function readText(path: string): { readonly text: string } | 'too large' | null {
  const ext = extensionOf(path);
  if (binaryKindOf(path) !== null || SHAPE_EXTENSIONS.has(ext)) return null;
  try {
    const file = openSync(path, 'r');
    try {
      if (!SEARCHED_EXTENSIONS.has(ext) && looksBinary(beginningOf(file))) return null;
      if (fstatSync(file).size > MAX_FILE_SIZE) return 'too large';
      return decodeUserText(readFileSync(file));
    } finally {
      closeSync(file);
    }
  } catch {
    return null;
  }
}

const beginning = Buffer.alloc(8192);

function beginningOf(file: number): Buffer {
  return beginning.subarray(0, readSync(file, beginning, 0, beginning.length, 0));
}
