import { exclusively } from './exclusively';

/**
 * Changes part of a setting that several windows write. It starts from what is stored, since this window's
 * own copy may lack what another one added.
 */
export function changeStored<Value>(
  key: string,
  read: (stored: unknown) => Value,
  change: (current: Value) => Value,
): Promise<Value> {
  return exclusively(key, async () => {
    const current = read(await dolva.store.get(key));
    const next = change(current);
    if (next !== current) await dolva.store.set(key, next);
    return next;
  });
}

/** For a setting whose latest value counts, whichever window it comes from. Nobody waits for it. */
export function saveSetting(key: string, value: unknown): void {
  dolva.store.set(key, value).catch((error: unknown) => {
    console.error(`The setting ${key} could not be saved`, error);
  });
}
