import { CHANNELS } from '../../shared/channels';
import type { DolvaApi } from '../../shared/dolvaApi';
import { Notice } from '../../shared/lifecycle';

type Namespaces = Omit<DolvaApi, 'platform'>;

/**
 * The functions of the API object that a test or a page without a core needs, with the responses it wants.
 */
export type FakeResponses = { readonly platform?: string } & {
  readonly [Name in keyof Namespaces]?: Partial<Namespaces[Name]>;
};

export interface FakeDolva {
  readonly api: DolvaApi;
  /** Calls that the page made, as `namespace.method` and its arguments. */
  readonly calls: readonly { readonly method: string; readonly args: readonly unknown[] }[];
  /** Calls the listeners of a subscription such as `explorer.onChanged`. */
  push(method: string, ...args: readonly unknown[]): void;
}

/**
 * Creates a `dolva` object without a core. Settings are kept in memory, `push` calls the listeners of
 * subscriptions, and any other request without a given response rejects with its name.
 */
export function fakeDolva(answers: FakeResponses = {}): FakeDolva {
  const calls: { method: string; args: readonly unknown[] }[] = [];
  const pushes = new Map<string, Notice<readonly unknown[]>>();
  const stored = new Map<string, unknown>();
  const api: Record<string, unknown> = { platform: answers.platform ?? 'linux' };

  const store = {
    get: async (key: string) => stored.get(key) ?? null,
    set: async (key: string, value: unknown) => void stored.set(key, value),
    delete: async (key: string) => void stored.delete(key),
  };
  const given: Record<string, Record<string, unknown> | undefined> = {
    ...(answers as Record<string, Record<string, unknown> | undefined>),
    store: { ...store, ...answers.store },
    unsent: {
      take: async () => ({}),
      claim: async () => ({ own: null, left: [] }),
      ...answers.unsent,
    },
  };

  for (const row of Object.values(CHANNELS)) {
    if (row.namespace === null || row.method === null) continue;
    const name = `${row.namespace}.${row.method}`;
    api[row.namespace] ??= {};
    const namespace = api[row.namespace] as Record<string, unknown>;
    const answer = given[row.namespace]?.[row.method] as ((...args: unknown[]) => unknown) | undefined;
    if (row.kind === 'push') {
      const notice = new Notice<readonly unknown[]>();
      pushes.set(name, notice);
      namespace[row.method] = answer ?? notice.on;
      continue;
    }
    namespace[row.method] = (...args: unknown[]) => {
      calls.push({ method: name, args });
      if (answer) return answer(...args);
      if (row.kind === 'send') return undefined;
      return Promise.reject(new Error(`${name} has no response in this test`));
    };
  }
  (api.fs as Record<string, unknown>).pathForFile = answers.fs?.pathForFile ?? (() => '');

  return {
    api: api as unknown as DolvaApi,
    calls,
    push: (method, ...args) => pushes.get(method)?.emit(...args),
  };
}
