import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

interface NewKey {
  /** Key that Rhino is still adding, or null. Its row is shown already, so that the user can type the text. */
  readonly newKey: string | null;
  /** Must be set on the element that contains the rows. */
  readonly rows: RefObject<HTMLDivElement | null>;
  /** Shows the row of a new key, and focuses its field if the user has finished the key with the keyboard. */
  add(key: string, isByKeyboard: boolean, adding: Promise<boolean>): void;
  drop(): void;
}

/** Manages the row of a key until Rhino has added it. `owner` identifies the objects to which the key belongs. */
export function useNewKey(owner: string, keys: readonly string[]): NewKey {
  const [added, setAdded] = useState<{ readonly key: string; readonly owner: string } | null>(null);
  const rows = useRef<HTMLDivElement>(null);
  const focused = useRef<string>(null);
  const drop = () => setAdded(null);
  if (added && (added.owner !== owner || keys.includes(added.key))) drop();

  // Runs before the browser handles the next key, which already belongs to the text.
  useLayoutEffect(() => {
    if (focused.current === null) return;
    const row = `[data-key="${CSS.escape(focused.current)}"]`;
    rows.current?.querySelector<HTMLElement>(`${row} input`)?.focus();
    focused.current = null;
  });
  return {
    newKey: added?.key ?? null,
    rows,
    drop,
    add(key, isByKeyboard, adding) {
      setAdded({ key, owner });
      if (isByKeyboard) focused.current = key;
      void adding.then((isAdded) => isAdded || drop());
    },
  };
}
