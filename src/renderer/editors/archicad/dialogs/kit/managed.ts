import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type Answer, useResponse } from '../../../kit/useResponse';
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

export interface Typed<Entry, Field extends string> {
  /** GUID of the first entry with a change. */
  readonly first: string | null;
  /** Whether any other entry has a change. */
  hasChangesBeside(guids: readonly string[]): boolean;
  changeOf(entry: Entry): TextChange<Field> | null;
  textsOf(entry: Entry): Readonly<Record<Field, string>>;
  type(entry: Entry, field: Field, text: string): void;
  forget(entries: readonly Entry[]): void;
}

/**
 * Manages text that the user types for the entries of a list. It is kept when another entry or list is
 * selected.
 */
export function useTyped<Entry extends { readonly guid: string }, Field extends string>(
  entries: readonly Entry[] | null,
  textsOf: (entry: Entry) => Readonly<Record<Field, string>>,
): Typed<Entry, Field> {
  type Texts = Readonly<Partial<Record<Field, string>>>;
  const [typed, setTyped] = useEntered<Readonly<Record<string, Texts>>>('typed', {});
  const changeOf = (entry: Entry) => textChange(textsOf(entry), typed[entry.guid]);
  const forget = (guids: readonly string[]) =>
    setTyped(Object.fromEntries(Object.entries(typed).filter(([guid]) => !guids.includes(guid))));
  // Typed text that has been applied is removed, so that it doesn't reappear as a change if the entry changes
  // in Archicad later.
  const last = useRef(entries);
  const forgetApplied = useEffectEvent(() => {
    const applied = entries?.filter((entry) => typed[entry.guid] && !changeOf(entry)) ?? [];
    // Between two lists, there are no entries, so texts for the entries of another list are kept.
    const deleted = entries
      ? (last.current ?? []).filter(
          (entry) => typed[entry.guid] && !entries.some(({ guid }) => guid === entry.guid),
        )
      : [];
    last.current = entries;
    if (applied.length + deleted.length > 0) forget([...applied, ...deleted].map(({ guid }) => guid));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a newly read list shows what has been applied.
  useEffect(() => forgetApplied(), [entries]);
  return {
    changeOf,
    hasChangesBeside: (guids) => Object.keys(typed).some((guid) => !guids.includes(guid)),
    first: Object.keys(typed)[0] ?? null,
    textsOf: (entry) => ({ ...textsOf(entry), ...typed[entry.guid] }),
    type(entry, field, text) {
      const { [entry.guid]: old, ...others } = typed;
      const change = textChange(textsOf(entry), { ...old, [field]: text } as Texts);
      setTyped(change ? { ...others, [entry.guid]: change.set } : others);
    },
    forget: (gone) => forget(gone.map(({ guid }) => guid)),
  };
}

/** Sends changes and deletions of entries, and then reads the list again. */
export function useEntryEdits<Entry extends { readonly guid: string }>(
  { forget, hasChangesBeside }: Pick<Typed<Entry, string>, 'forget' | 'hasChangesBeside'>,
  readAgain: () => void,
) {
  const edits = useProjectEdits();
  const { sent } = edits;
  return {
    ...edits,
    /**
     * Whether there is typed text that Archicad doesn't have and that isn't being sent. An edit that has been
     * sent can't be cancelled.
     */
    hasUnsent(isNewEntryTyped: boolean): boolean {
      const isNewEntrySent = sent !== null && !sent.entries;
      return hasChangesBeside(sent?.entries ?? []) || (isNewEntryTyped && !isNewEntrySent);
    },
    change: (entry: Entry, edit: ProjectEdit) =>
      edits.send({ ...edit, entries: [entry.guid] }, ({ status }) => {
        if (status === 'waiting') forget([entry]);
        // This also applies after a refusal, because the entry may have changed in Archicad.
        else readAgain();
      }),
    /** `entries` contains the deleted entry and all that are deleted with it. */
    remove: (entries: readonly Entry[], edit: ProjectEdit) =>
      edits.send({ ...edit, entries: entries.map(({ guid }) => guid) }, ({ status }) => {
        if (status !== 'refused') forget(entries);
        readAgain();
      }),
  };
}
