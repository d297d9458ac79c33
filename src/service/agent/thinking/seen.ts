import { holdsSecrets } from '../../../shared/holdsSecrets';
import { listOf, number, record, text } from '../../../shared/read';
import type { Outcome, PictureFiles } from '../outcomes';
import { indexAnswer } from './indexAnswer';
import type { ReadLines } from './SeenLines';

/** Result of a tool that only looks. */
export interface Seen {
  readonly output: unknown;
  /** Images as data URLs. */
  readonly pictures: readonly string[];
  /** Reason why the model index can't answer completely yet. */
  readonly indexing?: 'off' | 'under way';
  /** Lines of a text file that the output contains. */
  readonly lines?: ReadLines;
}

export function seenOutcome(result: unknown): Outcome<Seen> {
  const { output, images } = record(result) ?? {};
  const fields = record(output) ?? {};
  const ofIndex = indexAnswer(fields);
  if (ofIndex) return { answer: { ...ofIndex, pictures: [] }, summary: '' };
  // Many tools return an error as their output.
  if (typeof fields.error === 'string') return { failure: fields.error };
  const pictures = (listOf(text)(images) ?? []).map((image) =>
    image.startsWith('data:') ? image : `data:image/png;base64,${image}`,
  );
  const answer = { output: withoutSecrets(fields) ?? withoutPages(fields) ?? output, pictures };
  return { answer, summary: '', pictures: pictures.length > 0 ? pictureFiles(fields) : undefined };
}

function pictureFiles({ path, shown, shots }: Readonly<Record<string, unknown>>): PictureFiles {
  const images = listOf(record)(shots)?.flatMap((shot) => ({ path: text(shot.path) }));
  if (images) return { images };
  const { width, height } = record(shown) ?? {};
  return { image: { path: text(path), width: number(width), height: number(height) } };
}

/** Replaces the list of a PDF's pages by their number and their labels. Null if there is no such list. */
function withoutPages(seen: Readonly<Record<string, unknown>>): object | null {
  const pages = number(record(seen.drawings)?.page_count);
  if (pages === undefined) return null;
  const labels = listOf(record)(record(seen.drawings)?.drawings)?.flatMap(({ ref, name }) =>
    ref ? `${ref} = ${name}` : [],
  );
  const count = pages === 1 ? '1 page' : `${pages} pages, named 1 to ${pages}`;
  return { ...seen, drawings: labels?.length ? `${count}. Labels: ${labels.join(', ')}` : count };
}

/** Removes matches in files with secrets, which the user has to allow one by one. Null if there are none. */
function withoutSecrets(found: Readonly<Record<string, unknown>>): object | null {
  const matches = listOf(record)(found.matches);
  const open = matches?.filter(({ path }) => !holdsSecrets(String(path)));
  if (!matches || open?.length === matches.length) return null;
  return {
    ...found,
    matches: open,
    note: [
      ...(typeof found.note === 'string' ? [found.note] : []),
      'Files that may contain secrets were left out. read_file asks the user for permission to read them.',
    ].join(' '),
  };
}

/**
 * Returns an output as the model reads it: texts as they are, everything else as JSON. Lists come last, because
 * a long result is cut off, and the model must still learn that there is more.
 */
export function formatForModel(seen: unknown): string {
  const fields = record(seen);
  if (!fields) return typeof seen === 'string' ? seen : JSON.stringify(seen);
  const { content, ...rest } = fields;
  if (typeof content === 'string') return `${JSON.stringify(rest)}\n${content}`;
  const size = (value: unknown) => (Array.isArray(value) ? value.length : 0);
  const sorted = Object.entries(fields).sort(([, one], [, other]) => size(one) - size(other));
  return JSON.stringify(Object.fromEntries(sorted));
}
