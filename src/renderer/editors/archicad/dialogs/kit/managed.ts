import { useState } from 'react';
import { replyOf } from '../../../kit/edits/outcome';
import { type Answer, useResponse } from '../../../kit/useResponse';
import type { ArchicadOutcome } from '../../editorTypes';
import { useEntered } from './useEntered';
import { type ProjectEdit, useProjectEdits } from './useProjectEdits';

/** A list in a dialog that sends every change immediately and then reads the list again. */
export interface ManagedList<Value> extends Answer<Value> {
  readAgain(): void;
}

/** Reads a list. The previous content stays while the same list is read again. */
export function useManagedList<Value>(name: string, read: () => Promise<Value | null>): ManagedList<Value> {
  const [round, setRound] = useState(0);
  const { value: found, isMissing } = useResponse(`${name} ${round}`, async () => {
    const value = await read();
    return value === null ? null : { name, value };
  });
  const [last, setLast] = useState(found);
  if (found && found !== last) setLast(found);
  return {
    value: last?.name === name ? last.value : null,
    isMissing,
    readAgain: () => setRound((before) => before + 1),
  };
}

export interface TextChange<Field extends string> {
  readonly set: Readonly<Partial<Record<Field, string>>>;
  readonly before: Readonly<Partial<Record<Field, string>>>;
}

/** Returns null if nothing has changed. */
export function textChange<Field extends string>(
  before: Readonly<Record<Field, string>>,
  typed: Readonly<Partial<Record<Field, string>>> | undefined,
): TextChange<Field> | null {
  const fields = (Object.keys(typed ?? {}) as Field[]).filter((field) => typed?.[field] !== before[field]);
  if (!typed || fields.length === 0) return null;
  const ofFields = (texts: Readonly<Partial<Record<Field, string>>>) =>
    Object.fromEntries(fields.map((field) => [field, texts[field]])) as Partial<Record<Field, string>>;
  return { set: ofFields(typed), before: ofFields(before) };
}

type Texts<Field extends string> = Readonly<Record<Field, string>>;

interface Copy<Field extends string> {
  readonly guid: string;
  /** What the user has typed, with the texts that the entry had before. */
  readonly typed?: { readonly before: Texts<Field>; readonly texts: Texts<Field> };
}

/** The selected entry of a list, with its texts as the user has changed them. */
export interface WorkingCopy<Entry, Field extends string> {
  readonly entry: Entry | null;
  readonly texts: Texts<Field> | null;
  readonly change: TextChange<Field> | null;
  /** Selects an entry, or none, and discards what was typed. */
  select(guid: string | null): void;
  type(field: Field, text: string): void;
}

export function useWorkingCopy<Entry extends { readonly guid: string }, Field extends string>(
  entries: readonly Entry[] | null,
  textsOf: (entry: Entry) => Texts<Field>,
): WorkingCopy<Entry, Field> {
  const [copy, setCopy] = useEntered<Copy<Field> | null>('copy', null);
  const entry = entries?.find(({ guid }) => guid === copy?.guid) ?? null;
  const now = entry && textsOf(entry);
  const typed = copy?.typed;
  // Typed text is outdated once the entry has other texts: it was applied, or others have changed the entry.
  const texts = now && typed && !textChange(now, typed.before) ? typed.texts : now;
  return {
    entry,
    texts,
    change: now && texts && textChange(now, texts),
    select: (guid) => setCopy(guid === null ? null : { guid }),
    type(field, text) {
      if (entry && now && texts) {
        setCopy({ guid: entry.guid, typed: { before: now, texts: { ...texts, [field]: text } } });
      }
    },
  };
}

/** Sends the edits of a dialog, and reads its list again after each. */
export function useListEdits<Value>({ value, readAgain }: ManagedList<Value>) {
  const { isSending, send } = useProjectEdits();
  /** List that the last edit was based on. */
  const [spent, setSpent] = useState<Value | null>(null);
  return {
    isSending,
    /** Whether the list may still lack the last edit. */
    isBusy: isSending || (spent !== null && spent === value),
    send(edit: ProjectEdit, onEnd: (outcome: ArchicadOutcome) => void = () => {}): void {
      send(edit, (outcome) => {
        if (replyOf(outcome)) setSpent(value);
        onEnd(outcome);
        // This also applies after a refusal, because an entry may have changed in Archicad.
        readAgain();
      });
    },
  };
}
