import { useState } from 'react';
import { type Answer, useAnswer } from '../../../kit/useAnswer';
import { useArchicad } from '../../editorContext';
import type { ArchicadEditor } from '../../editorTypes';

/** For dialogs that send each thing at once, and then show what has become of their list. */

export interface ManagedList<Value> extends Answer<Value> {
  readAgain(): void;
}

/** The old list stays while the same one is read again. */
export function useManagedList<Value>(name: string, read: () => Promise<Value | null>): ManagedList<Value> {
  const [round, setRound] = useState(0);
  const { value: found, isMissing } = useAnswer(`${name} ${round}`, async () => {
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

/** Null where nothing differs. */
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

/** Texts that are typed over those of a list's entries. Going to another entry loses none. */
export function useTyped<Entry extends { readonly guid: string }, Field extends string>(
  entries: readonly Entry[] | null,
  textsOf: (entry: Entry) => Readonly<Record<Field, string>>,
) {
  const [typed, setTyped] = useState<ReadonlyMap<string, Partial<Record<Field, string>>>>(new Map());
  const [known, setKnown] = useState(entries);
  const changeOf = (entry: Entry) => textChange(textsOf(entry), typed.get(entry.guid));
  if (entries && entries !== known) {
    setKnown(entries);
    // What has been applied is no change any more, also when somebody changes it in Archicad later.
    const left = entries.flatMap((entry) => {
      const change = changeOf(entry);
      return change ? [[entry.guid, change.set] as const] : [];
    });
    setTyped(new Map(left));
  }
  return {
    changeOf,
    hasChanges: (entries ?? []).some((entry) => changeOf(entry) !== null),
    textsOf: (entry: Entry): Readonly<Record<Field, string>> => ({
      ...textsOf(entry),
      ...typed.get(entry.guid),
    }),
    type({ guid }: Entry, texts: Readonly<Partial<Record<Field, string>>>): void {
      setTyped(new Map(typed).set(guid, { ...typed.get(guid), ...texts }));
    },
    forget: ({ guid }: Entry) => setTyped(new Map([...typed].filter(([other]) => other !== guid))),
  };
}

/** Something that outlasts its dialog, as long as the tab; `values` has it for all tabs. */
export function useTabMemory<Value>(values: WeakMap<ArchicadEditor, Value>, initial: Value) {
  const editor = useArchicad();
  const [value, setValue] = useState(() => values.get(editor) ?? initial);
  const remember = (next: Value) => {
    values.set(editor, next);
    setValue(next);
  };
  return [value, remember] as const;
}
