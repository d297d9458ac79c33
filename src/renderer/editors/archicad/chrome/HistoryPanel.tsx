import { useEffect, useEffectEvent, useState } from 'react';
import type { ArchicadJournalLine } from '../../../../shared/cad/archicad/link';
import { countLabel } from '../../../kit/text/text';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { mergeHistoryLines } from '../edits/historyRows';
import { CloseIcon } from './icons/controls';

const READ_LINES = 100;
const SHOWN_LINES = 60;

/** List of recent changes to the project and who made them. It updates with every change. */
export function HistoryPanel({ onClose }: { onClose(): void }) {
  const { src } = useArchicad();
  const lastEvent = useArchicadSelector((state) => state.lastEvent);
  const [lines, setLines] = useState<readonly ArchicadJournalLine[] | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each event adds a line to the history.
  useEffect(() => {
    let isCurrent = true;
    void dolva.archicad
      .changes(src, READ_LINES)
      .catch(() => [])
      .then((found) => isCurrent && setLines(mergeHistoryLines(found).slice(-SHOWN_LINES).reverse()));
    return () => {
      isCurrent = false;
    };
  }, [src, lastEvent]);

  const close = useEffectEvent(onClose);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      close();
    };
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  return (
    <div
      role="dialog"
      aria-label="History"
      className="absolute right-3 bottom-[calc(100%+4px)] z-40 flex max-h-[364px] w-[386px] max-w-[calc(100%-24px)] flex-col overflow-hidden rounded-[11px] border border-(--ac-edge) bg-(--ac-raised) text-sm shadow-md"
    >
      <div className="flex h-8 shrink-0 items-center justify-between border-(--ac-separator) border-b pr-1.5 pl-3 font-semibold">
        History
        <button
          type="button"
          aria-label="Close"
          className="flex size-5 items-center justify-center rounded-sm text-(--ac-icon) hover:bg-(--ac-hover)"
          onClick={onClose}
        >
          <CloseIcon />
        </button>
      </div>
      <div className="selectable overflow-y-auto px-3 py-1.5">
        {!lines && <p className="text-(--ac-text-3)">Reading the change log…</p>}
        {lines?.length === 0 && <p className="text-(--ac-text-3)">No changes recorded yet.</p>}
        {lines?.map((line) => (
          <HistoryLine key={`${line.t} ${line.ids[0]} ${line.label}`} line={line} />
        ))}
      </div>
    </div>
  );
}

const WRITERS: Readonly<Record<string, string>> = { archicad: 'Archicad', agent: 'Dolva' };

function HistoryLine({ line }: { readonly line: ArchicadJournalLine }) {
  const { t, kind, ids, label, source = '' } = line;
  const time = new Date(t).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  const description =
    { opened: 'Project opened', save: 'Saved' }[kind ?? ''] ?? `${countLabel(ids.length, 'element')} changed`;
  return (
    <p className="flex py-0.5 leading-4">
      <time dateTime={t} className="w-[66px] shrink-0 whitespace-nowrap text-(--ac-text-3) tabular-nums">
        {time}
      </time>
      <span className="min-w-0 break-words">
        {label || description} <span className="text-(--ac-text-3)">· {WRITERS[source] ?? 'Editor'}</span>
      </span>
    </p>
  );
}
