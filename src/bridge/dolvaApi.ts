import { CHANNELS } from '../shared/channels';
import type { ChannelRow } from '../shared/channels/table';
import type { DolvaApi } from '../shared/dolvaApi';
import { isByteTicket } from '../shared/pageWire';
import { type Connection, fetchBytes, uploadBytes } from './Connection';

type Method = (...args: readonly unknown[]) => unknown;

/** Creates the `dolva` object with a method for each row of the channel table. */
export function makeDolvaApi(
  connection: Pick<Connection, 'post' | 'request' | 'follow'>,
  platform: string,
  pathForFile: DolvaApi['fs']['pathForFile'],
): DolvaApi {
  const namespaces: Record<string, Record<string, Method>> = {};
  for (const row of Object.values(CHANNELS) as readonly ChannelRow[]) {
    if (row.namespace === null || row.method === null) continue;
    namespaces[row.namespace] ??= {};
    // Cast, because the namespace was created in the previous line.
    (namespaces[row.namespace] as Record<string, Method>)[row.method] = methodOf(row, connection);
  }
  const fs = { ...namespaces.fs, pathForFile };
  const api = { platform, ...namespaces, fs };
  for (const part of Object.values(api)) Object.freeze(part);
  // Cast, because the methods were created from the same table as their types.
  return Object.freeze(api) as unknown as DolvaApi;
}

function methodOf(row: ChannelRow, connection: Pick<Connection, 'post' | 'request' | 'follow'>): Method {
  const { channel } = row;
  const shaped = (args: readonly unknown[]) => withoutMissing(row.pass?.(...args) ?? args);
  switch (row.kind) {
    case 'push':
      return (listener) => connection.follow(channel).on(listener as (...args: readonly unknown[]) => void);
    case 'send':
      return (...args) => connection.post(['send', channel, shaped(args)]);
    case 'request':
      return async (...args) => {
        const passed = row.bytes === 'arguments' ? await uploadBytes(shaped(args)) : shaped(args);
        try {
          const answer = await connection.request((id) => [
            'request',
            id,
            channel,
            passed as readonly unknown[],
          ]);
          return row.bytes === 'answer' && isByteTicket(answer) ? await fetchBytes(answer) : answer;
        } catch (error) {
          throw new Error(`Error invoking remote method '${channel}': ${error}`);
        }
      };
    default:
      return row.kind satisfies never;
  }
}

/** Removes undefined arguments at the end, because JSON would turn them into null. */
function withoutMissing(args: readonly unknown[]): readonly unknown[] {
  return args.slice(0, args.findLastIndex((argument) => argument !== undefined) + 1);
}
