import { systemReason } from '../node/reasonOf';
import { CHANNEL_LISTS } from '../shared/channels';
import type { ChannelRow } from '../shared/channels/table';
import type { PageReceiver, ShellPage } from '../shell/shell';
import { resolveDocuments } from './cad/documents';
import type { Caller, ServingParts } from './handlers/handler';
import type { MainWindows } from './windows';

type AnyHandler = (caller: Caller, ...args: readonly unknown[]) => unknown;
type AnyPart = { readonly handlers: Readonly<Record<string, AnyHandler>> };

/** Creates the receiver that passes requests from pages to the parts of the core. */
export function createReceiver(windows: Pick<MainWindows, 'mainWindows'>, parts: ServingParts): PageReceiver {
  const handlers = gather(parts);

  // Handlers can run shell commands on the user's machine, so only the app's own main windows may call them.
  const admit = (page: ShellPage): Caller => {
    const window = windows.mainWindows().find((candidate) => candidate.page === page);
    if (!window || window.destroyed || page.destroyed) throw new Error('This page may not use Dolva.');
    return { page, window };
  };

  const handle = (kind: 'request' | 'send', page: ShellPage, channel: string, args: readonly unknown[]) => {
    const caller = admit(page);
    const handler = handlers[kind].get(channel);
    if (!handler) throw new Error(`There is no ${kind} channel named ${channel}.`);
    return handler(caller, ...args);
  };

  return {
    request: async (page, channel, args) => {
      try {
        await resolveDocuments(args);
        return await handle('request', page, channel, args);
      } catch (error) {
        // Pages show the message unchanged, so it must be readable for users.
        const reason = systemReason(error);
        throw reason === null ? error : new Error(reason, { cause: error });
      }
    },
    send: (page, channel, args) => {
      const run = async () => handle('send', page, channel, args);
      run().catch((error: unknown) => console.warn(`[core] ${channel} failed:`, error));
    },
  };
}

function gather(parts: ServingParts) {
  const handlers = { request: new Map<string, AnyHandler>(), send: new Map<string, AnyHandler>() };
  // Each handler has the argument types of its own channel. Here, all are called in the same way.
  const served = new Map(Object.entries(parts as unknown as Readonly<Record<string, AnyPart>>));
  for (const [subject, list] of Object.entries<Readonly<Record<string, ChannelRow>>>(CHANNEL_LISTS)) {
    for (const [key, { kind, channel }] of Object.entries(list)) {
      const handler = served.get(subject)?.handlers[key];
      if (kind !== 'push' && handler) handlers[kind].set(channel, handler);
    }
  }
  return handlers;
}
