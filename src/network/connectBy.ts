import https from 'node:https';
import type { Duplex } from 'node:stream';
import type { Connect, Target } from './connect';

type Callback = (error: Error | null, socket: Duplex | null) => void;
/** Milliseconds of silence, 0 for any; five minutes unless told. */
type Patience = Partial<Record<'headersTimeout' | 'bodyTimeout', number>>;
type Dispatcher = new (
  options: Patience & { readonly connect: (target: Target, done: Callback) => void },
) => object;

/**
 * Where Node keeps what carries out each `fetch`, the newest first; there is no other way to it without a second
 * copy of it. Newer Nodes have something else at the old place.
 */
const DISPATCHERS = [2, 1].map((version) => Symbol.for(`undici.globalDispatcher.${version}`));

/** Has every request of this process, by `fetch` or by `https`, connect in this way. */
export async function connectBy(connect: Connect, patience: Patience = {}): Promise<void> {
  const answer = (target: Target, done: Callback) => {
    connect(target).then(
      (socket) => done(null, socket),
      (error: Error) => done(error, null),
    );
  };
  // Its first use makes it.
  await fetch('data:,');
  const place = globalThis as unknown as Record<symbol, object | undefined>;
  const dispatcher = DISPATCHERS.find((name) => place[name]);
  const made = dispatcher && place[dispatcher];
  if (made) place[dispatcher] = new (made.constructor as Dispatcher)({ ...patience, connect: answer });
  else console.warn('[network] requests can’t take the way of the browser with this version of Node.');
  // Large files are uploaded without `fetch`.
  Object.assign(https.globalAgent, {
    createConnection: ({ host, port }: { readonly host: string; readonly port: number }, done: Callback) =>
      answer({ protocol: 'https:', hostname: host, port: String(port) }, done),
  });
}
