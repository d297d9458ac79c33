import type { ArchicadJournalLine } from '../../../../shared/cad/archicad/link';

/**
 * Time in ms within which changes of the same elements from the same source are merged. Changes with
 * different labels stay separate.
 */
const MERGE_WINDOW_MS = 15_000;

const timeOf = ({ t }: ArchicadJournalLine) => Date.parse(t);

/** Prepares the journal for display: merges repeated changes and removes entries that were recorded twice. */
export function mergeHistoryLines(lines: readonly ArchicadJournalLine[]): readonly ArchicadJournalLine[] {
  const shown = lines.filter(({ kind, ids }) => kind !== 'change' || ids.length > 0);
  const ownOfAgent = shown.filter(({ writer, source }) => writer === 'desktop' && source === 'agent');
  const isKnownToUs = (line: ArchicadJournalLine) =>
    line.writer !== 'desktop' &&
    line.source === 'agent' &&
    line.result !== 'failed' &&
    ownOfAgent.some(
      (own) =>
        Math.abs(timeOf(own) - timeOf(line)) < MERGE_WINDOW_MS && own.ids.some((id) => line.ids.includes(id)),
    );

  const merged: ArchicadJournalLine[] = [];
  for (const line of shown) {
    if (isKnownToUs(line)) continue;
    const last = merged.at(-1);
    if (!last || !goesOnFrom(last, line)) merged.push(line);
  }
  return merged;
}

function goesOnFrom(last: ArchicadJournalLine, line: ArchicadJournalLine): boolean {
  return (
    [last, line].every(({ writer, kind }) => writer === 'desktop' && kind === 'change') &&
    line.source === last.source &&
    (!line.label || line.label === last.label) &&
    timeOf(line) - timeOf(last) < MERGE_WINDOW_MS &&
    line.ids.every((id) => last.ids.includes(id))
  );
}
