import { CHANNELS } from '../../shared/channels';
import type { PageReceiver, ShellPage } from '../../shell/shell';
import type { MainWindows } from '../windows';
import type { Caller, HandlerGroup } from './handler';

type AnyHandler = (caller: Caller, ...args: readonly unknown[]) => unknown;

/** Throws when a channel has no handler, or two. */
export function createReceiver(windows: MainWindows, groups: readonly HandlerGroup[]): PageReceiver {
  const handlers = gather(groups);

  // Behind this door lies a shell on the user's machine, so only the app's own main windows get in.
  const admit = (page: ShellPage): Caller => {
    const window = windows.mainWindows().find((one) => one.page === page);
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
    request: async (page, channel, args) => handle('request', page, channel, args),
    send: (page, channel, args) => {
      const run = async () => handle('send', page, channel, args);
      run().catch((error: unknown) => console.warn(`[core] ${channel} failed:`, error));
    },
  };
}

function gather(groups: readonly HandlerGroup[]) {
  const handlers = { request: new Map<string, AnyHandler>(), send: new Map<string, AnyHandler>() };
  const wrong: string[] = [];
  for (const [key, { kind, channel }] of Object.entries(CHANNELS)) {
    if (kind === 'push') continue;
    // Each handler knows the types of its own channel only; here they are all alike.
    const found = groups.flatMap((group) => (group as Readonly<Record<string, AnyHandler>>)[key] ?? []);
    const [handler] = found;
    if (handler && found.length === 1) handlers[kind].set(channel, handler);
    else wrong.push(`${channel} (${found.length})`);
  }
  if (wrong.length > 0) throw new Error(`Channels without exactly one handler: ${wrong.join(', ')}`);
  return handlers;
}
