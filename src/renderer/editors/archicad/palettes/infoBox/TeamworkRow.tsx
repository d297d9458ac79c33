import { useEffect, useState } from 'react';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, recordsOf } from '../../../../../shared/read';
import { cn } from '../../../../kit/cn';
import { elementRefs, readArchicad } from '../../archicadReads';
import { DialogButton } from '../../chrome/dialogKit';
import { useArchicadSelector } from '../../editorContext';
import { InfoCell, InfoGroup } from './kit';
import { type Reservation, reservationText } from './reservations';
import type { SelectionSubject } from './settings';

/** Maximum number of elements in one request. */
const MAX_REQUESTED = 500;

export interface TeamworkRowProps {
  readonly src: string;
  readonly selection: SelectionSubject;
}

/** Shows who can change the selected elements of a Teamwork project. */
export function TeamworkRow({ src, selection: { elements, revision, writeBlock, run } }: TeamworkRowProps) {
  const ids = elements.slice(0, MAX_REQUESTED).map(({ guid }) => guid);
  const rows = useReservations(src, ids, revision);
  const own = rows.filter(({ status }) => status === 'Editable').length;
  const isLocked = rows.some(({ status }) => status === 'Locked');
  const text = reservationText(rows);
  const button = (op: 'ac.reserve' | 'ac.release', label: string) => (
    <DialogButton
      className="min-w-0 px-2"
      disabled={writeBlock !== null}
      title={writeBlock ?? undefined}
      onClick={() => void run({ op })}
    >
      {label}
    </DialogButton>
  );
  return (
    <InfoGroup title="Teamwork">
      <InfoCell row="cells" className="justify-end gap-1">
        <span title={text} className={cn('min-w-0 truncate', isLocked && 'text-(--ac-orange)')}>
          {text}
        </span>
        {own < rows.length && button('ac.reserve', 'Reserve')}
        {own > 0 && button('ac.release', 'Release')}
      </InfoCell>
    </InfoGroup>
  );
}

function useReservations(
  src: string,
  ids: readonly string[],
  revision: string | null,
): readonly Reservation[] {
  const tick = useArchicadSelector(({ reservationTick }) => reservationTick);
  const [rows, setRows] = useState<readonly Reservation[]>([]);
  const key = ids.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `revision` and `tick` only trigger another read.
  useEffect(() => {
    let isCurrent = true;
    const elements = elementRefs(key.split(','));
    void readArchicad(src, 'GetReservationStatusOfElements', { elements }).then((answer) => {
      if (isCurrent) setRows(recordsOf(answer?.reservationStatuses).flatMap(reservationIn));
    });
    return () => {
      isCurrent = false;
    };
  }, [src, key, revision, tick]);
  return rows;
}

function reservationIn(entry: Readonly<Record<string, unknown>> | undefined): readonly Reservation[] {
  const status = filledText(entry?.status);
  if (status === undefined) return [];
  const person = isRecord(entry?.reservedBy) ? entry.reservedBy : entry?.user;
  const { fullName, userName, loginName } = isRecord(person) ? person : {};
  return [{ status, by: filledText(fullName) ?? filledText(userName) ?? filledText(loginName) }];
}
