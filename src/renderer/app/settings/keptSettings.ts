import type { Stop } from '../../../shared/lifecycle';
import { exclusively } from './exclusively';

/**
 * Key under which the core stores a setting, and a function that validates the stored value. For undefined,
 * the function returns the default.
 */
type KeptSetting<Value> = readonly [key: string, read: (stored: unknown) => Value];

/** Type of the values that a result of `keptSettings` manages. */
export type KeptValues<Settings> = Settings extends KeptSettings<infer Values> ? Readonly<Values> : never;

export interface KeptSettings<Values> {
  defaults(): Values;
  load(): Promise<Values>;
  /** Subscribes to changes made in other windows. */
  follow(listener: (changed: Partial<Values>) => void): Stop;
  /**
   * Saves a value without waiting for the result. Suitable for settings where the latest value wins,
   * whichever window it comes from.
   */
  save<Name extends keyof Values>(name: Name, value: Values[Name]): void;
  /**
   * Changes part of a setting that several windows write. `change` receives the stored value, because this
   * window's copy may lack changes of other windows.
   */
  change<Name extends keyof Values>(
    name: Name,
    change: (current: Values[Name]) => Values[Name],
  ): Promise<Values[Name]>;
}

/** Manages persistent settings that belong together. Each entry maps a name to its key and its validation. */
export function keptSettings<Values extends object>(
  settings: {
    readonly [Name in keyof Values]: KeptSetting<Values[Name]>;
  },
): KeptSettings<Values> {
  // `Object.keys` returns only `string[]`.
  const names = Object.keys(settings) as (keyof Values)[];
  const read = (stored: readonly unknown[]) =>
    Object.fromEntries(names.map((name, at) => [name, settings[name][1](stored[at])])) as Values;
  return {
    defaults: () => read([]),
    load: async () => read(await Promise.all(names.map((name) => dolva.store.get(settings[name][0])))),
    follow: (listener) =>
      dolva.window.onNews((message) => {
        if (message.kind !== 'setting') return;
        const name = names.find((candidate) => settings[candidate][0] === message.key);
        // Cast, because TypeScript doesn't infer the type of a computed key.
        if (name) listener({ [name]: settings[name][1](message.value) } as Partial<Values>);
      }),
    save(name, value) {
      const [key] = settings[name];
      saveSetting(key, value);
      tellOthers(key, value);
    },
    change: (name, change) => {
      const [key, readValue] = settings[name];
      return exclusively(key, async () => {
        const current = readValue(await dolva.store.get(key));
        const next = change(current);
        if (next === current) return next;
        await dolva.store.set(key, next);
        tellOthers(key, next);
        return next;
      });
    },
  };
}

function tellOthers(key: string, value: unknown): void {
  dolva.window.tellOthers({ kind: 'setting', key, value });
}

export function saveSetting(key: string, value: unknown): void {
  dolva.store.set(key, value).catch((error: unknown) => {
    console.error(`The setting ${key} could not be saved`, error);
  });
}
