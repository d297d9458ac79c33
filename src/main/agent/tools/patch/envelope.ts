const ENVELOPE = /^\*\*\* (?:Begin Patch|End Patch|(?:Add|Update|Delete) File:)/;
const MOVE = '*** Move to:';

/** Parts what a diff says about lines from what it says about files. */
export function splitPatchEnvelope(diff: string): { readonly body: string; readonly moveTo: string | null } {
  const lines = diff.replaceAll('\r\n', '\n').split('\n');
  const destination = lines
    .findLast((line) => line.startsWith(MOVE))
    ?.slice(MOVE.length)
    .trim();
  const body = lines.filter((line) => !ENVELOPE.test(line) && !line.startsWith(MOVE)).join('\n');
  return { body: body.replace(/\n+$/, ''), moveTo: destination || null };
}

/** The text of a new file. Some agents mark each of its lines as added, others send it as it is. */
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

/** Why a patch changed nothing, in words with which the agent can mend it. */
export class PatchFailure extends Error {
  override readonly name = 'PatchFailure';
}
