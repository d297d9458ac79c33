import type { Stop } from '../../../shared/lifecycle';
import { exclusively } from './exclusively';

/** Where the core keeps a setting, and what the stored value stands for. Nothing stored gives the default. */
type KeptSetting<Value> = readonly [key: string, read: (stored: unknown) => Value];

/** The values of a list that `keptSettings` made. */
export type KeptValues<Settings> = Settings extends KeptSettings<infer Values> ? Readonly<Values> : never;

export interface KeptSettings<Values> {
  defaults(): Values;
  load(): Promise<Values>;
  /** Tells of changes in other windows. */
  follow(listener: (changed: Partial<Values>) => void): Stop;
  /** For a setting whose latest value counts, whichever window it comes from. Nobody waits for it. */
  save<Name extends keyof Values>(name: Name, value: Values[Name]): void;
  /**
   * Changes part of a setting that several windows write. It starts from what is stored, since this window's
   * own copy may lack what another one added.
   */
  change<Name extends keyof Values>(
    name: Name,
    change: (current: Values[Name]) => Values[Name],
  ): Promise<Values[Name]>;
}

/** The settings of one subject that outlast the page, a line each. */
export function keptSettings<Values extends object>(
  settings: {
    readonly [Name in keyof Values]: KeptSetting<Values[Name]>;
  },
): KeptSettings<Values> {
  // Object.keys tells no more than that they are texts.
  const names = Object.keys(settings) as (keyof Values)[];
  const read = (stored: readonly unknown[]) =>
    Object.fromEntries(names.map((name, at) => [name, settings[name][1](stored[at])])) as Values;
  return {
    defaults: () => read([]),
    load: async () => read(await Promise.all(names.map((name) => dolva.store.get(settings[name][0])))),
    follow: (listener) =>
      dolva.window.onNews((news) => {
        if (news.kind !== 'setting') return;
        const name = names.find((one) => settings[one][0] === news.key);
        // The name was just found among those of the values.
        if (name) listener({ [name]: settings[name][1](news.value) } as Partial<Values>);
      }),
    save(name, value) {
      const [key] = settings[name];
      saveSetting(key, value);
      tellOthers(key, value);
    },
    change: (name, change) => {
      const [key, readOne] = settings[name];
      return exclusively(key, async () => {
        const current = readOne(await dolva.store.get(key));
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
