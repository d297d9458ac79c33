import { listOf, number, record, text } from '../../../shared/read';
import type { Outcome, PictureFiles } from '../outcomes';
import { indexAnswer } from './indexAnswer';
import { holdsSecrets } from './secrets';

/** What a function has found. */
export interface Seen {
  readonly output: unknown;
  /** Data addresses. */
  readonly pictures: readonly string[];
  /** Why an index of a model has no complete answer yet. */
  readonly indexing?: 'off' | 'under way';
}

export function seenOutcome(result: unknown): Outcome<Seen> {
  const { output, images } = record(result) ?? {};
  const fields = record(output) ?? {};
  const ofIndex = indexAnswer(fields);
  if (ofIndex) return { answer: { ...ofIndex, pictures: [] }, summary: '' };
  // Many functions tell an error as their answer.
  if (typeof fields.error === 'string') return { failure: fields.error };
  const pictures = (listOf(text)(images) ?? []).map((image) =>
    image.startsWith('data:') ? image : `data:image/png;base64,${image}`,
  );
  const answer = { output: withoutSecrets(fields) ?? output, pictures };
  return { answer, summary: '', pictures: pictures.length > 0 ? pictureFiles(fields) : undefined };
}

function pictureFiles({ path, shown, shots }: Readonly<Record<string, unknown>>): PictureFiles {
  const images = listOf(record)(shots)?.flatMap((shot) => ({ path: text(shot.path) }));
  if (images) return { images };
  const { width, height } = record(shown) ?? {};
  return { image: { path: text(path), width: number(width), height: number(height) } };
}

/** A search goes through all files; those with secrets have to be asked for one by one. */
function withoutSecrets(found: Readonly<Record<string, unknown>>): object | null {
  const matches = listOf(record)(found.matches);
  const open = matches?.filter(({ path }) => !holdsSecrets(String(path)));
  if (!matches || open?.length === matches.length) return null;
  return {
    ...found,
    matches: open,
    note: 'Files that may hold secrets were left out. read_file asks for them.',
  };
}

/** As the model reads it: a text as it is, all else as JSON. */
export function tellSeen(seen: unknown): string {
  if (typeof seen === 'string') return seen;
  const { content, ...rest } = record(seen) ?? {};
  return typeof content === 'string' ? `${JSON.stringify(rest)}\n${content}` : JSON.stringify(seen);
}
