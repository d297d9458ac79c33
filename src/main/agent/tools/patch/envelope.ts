const ENVELOPE = /^\*\*\* (?:Begin Patch|End Patch|(?:Add|Update|Delete) File:)/;
const MOVE = '*** Move to:';

/** Separates the changes of lines in a diff from the lines about files. */
export function splitPatchEnvelope(diff: string): { readonly body: string; readonly moveTo: string | null } {
  const lines = diff.replaceAll('\r\n', '\n').split('\n');
  const destination = lines
    .findLast((line) => line.startsWith(MOVE))
    ?.slice(MOVE.length)
    .trim();
  const body = lines.filter((line) => !ENVELOPE.test(line) && !line.startsWith(MOVE)).join('\n');
  return { body: body.replace(/\n+$/, ''), moveTo: destination || null };
}

/** Returns the content of a new file. Some agents mark each line as added, others send the plain text. */
export function addFileContent(diff: string): string {
  const { body } = splitPatchEnvelope(diff);
  if (body === '') return '';
  const lines = body.split('\n');
  if (lines.every((line) => line.startsWith('+'))) return lines.map((line) => `${line.slice(1)}\n`).join('');
  return diff
    .replaceAll('\r\n', '\n')
    .split('\n')
    .filter((line) => !line.startsWith('*** '))
    .join('\n');
}

/** Thrown when a patch can't be applied. The message tells the agent how to correct it. */
export class PatchFailure extends Error {
  override readonly name = 'PatchFailure';
}
