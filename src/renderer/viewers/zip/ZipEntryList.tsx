import { useMemo, useState } from 'react';
import { foldedText } from '../../../shared/foldedText';
import { useVisibleRows } from '../../app/layout/useVisibleRows';
import { SearchField } from '../../kit/controls/SearchField';
import { contentLanguage } from '../../kit/text/contentLanguage';
import { countLabel, formatBytes } from '../../kit/text/text';
import { useScrollPlace } from '../kit/useScrollPlace';
import { useTabFocus } from '../kit/useTabFocus';
import type { ZipEntry } from './listZipEntries';

const ROW_HEIGHT = 28;

export interface ZipEntryListProps {
  readonly tabId: string;
  readonly entries: readonly ZipEntry[];
}

export function ZipEntryList({ tabId, entries }: ZipEntryListProps) {
  const [filter, setFilter] = useState('');
  const wanted = foldedText(filter.trim());
  const found = useMemo(
    () => (wanted === '' ? entries : entries.filter(({ name }) => foldedText(name).includes(wanted))),
    [entries, wanted],
  );
  const { ref, first, end } = useVisibleRows(found.length, ROW_HEIGHT);
  useScrollPlace(ref, tabId, wanted);
  useTabFocus(ref);
  return (
    <>
      <div className="shrink-0 border-b p-2">
        <SearchField
          value={filter}
          placeholder={countLabel(entries.length, 'file')}
          label="Filter archive contents"
          onChange={setFilter}
        />
      </div>
      <div ref={ref} className="focus-inset min-h-0 flex-1 overflow-y-auto">
        {found.length === 0 && (
          <p className="p-6 text-center text-ink-3">
            {entries.length === 0 ? 'This archive is empty' : 'No matching files'}
          </p>
        )}
        <ul className="relative" style={{ height: found.length * ROW_HEIGHT }}>
          {found.slice(first, end).map(({ name, size }, at) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: an archive may contain the same name twice.
              key={first + at}
              className="absolute inset-x-0 flex h-row items-center gap-4 px-3 hover:bg-hover"
              style={{ top: (first + at) * ROW_HEIGHT }}
            >
              <span {...contentLanguage} title={name} className="selectable min-w-0 flex-1 truncate">
                {name}
              </span>
              <span className="shrink-0 text-ink-3 text-sm tabular-nums">{formatBytes(size)}</span>
            </li>
          ))}
        </ul>
      </div>
    </>
  );
}
