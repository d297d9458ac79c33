import https from 'node:https';
import type { Duplex } from 'node:stream';
import type { Connect, Target } from './connect';

type Callback = (error: Error | null, socket: Duplex | null) => void;
/** Timeouts in ms without any data. 0 disables a timeout. The default is five minutes. */
type Patience = Partial<Record<'headersTimeout' | 'bodyTimeout', number>>;
type Dispatcher = new (
  options: Patience & { readonly connect: (target: Target, done: Callback) => void },
) => object;

/**
 * Symbols under which Node stores the global dispatcher that handles `fetch`, the newest version first.
 * Without them, a second copy of the library would be necessary. Newer versions of Node store an incompatible
 * object under the old symbol.
 */
const DISPATCHERS = [2, 1].map((version) => Symbol.for(`undici.globalDispatcher.${version}`));

/** Makes all requests of this process, with `fetch` or `https`, use the given function to connect. */
export async function connectBy(connect: Connect, patience: Patience = {}): Promise<void> {
  const answer = (target: Target, done: Callback) => {
    connect(target).then(
      (socket) => done(null, socket),
      (error: Error) => done(error, null),
    );
  };
  // Node creates the dispatcher when `fetch` is first used.
  await fetch('data:,');
  const globals = globalThis as unknown as Record<symbol, object | undefined>;
  const dispatcher = DISPATCHERS.find((name) => globals[name]);
  const current = dispatcher && globals[dispatcher];
  if (current)
    globals[dispatcher] = new (current.constructor as Dispatcher)({ ...patience, connect: answer });
  else console.warn('[network] this version of Node ignores the proxy and the certificates of the system.');
  // Large files are uploaded with `https` instead of `fetch`.
  Object.assign(https.globalAgent, {
    createConnection: ({ host, port }: { readonly host: string; readonly port: number }, done: Callback) =>
      answer({ protocol: 'https:', hostname: host, port: String(port) }, done),
  });
}
