import { useEffect, useState } from 'react';
import type { FileStat } from '../../../shared/records/files';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** The whole of a local file or of a file on the web. Only a read from the web can be cancelled. */
export async function readFileBytes(source: string, signal?: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
  try {
    return owned(
      isHttpUrl(source) ? await readFromWeb(source, signal) : await dolva.fs.readFileBuffer(source),
    );
  } catch (error) {
    throw new Error(coreErrorMessage(error));
  }
}

/** What the core hands over lies in memory of its own, as most readers want it. */
const owned = (bytes: Uint8Array) => bytes as Uint8Array<ArrayBuffer>;

async function readFromWeb(address: string, signal?: AbortSignal): Promise<Uint8Array> {
  signal?.throwIfAborted();
  const readId = crypto.randomUUID();
  const cancel = () => dolva.fs.cancelUrlRead(readId);
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    return await dolva.fs.readUrlBuffer(address, readId);
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

export interface FileBytes {
  readonly bytes: Uint8Array<ArrayBuffer> | null;
  readonly loading: boolean;
  readonly error: string | null;
}

export function useFileBytes(source: string | null | undefined): FileBytes {
  const { value, ...state } = useRead(source, readFileBytes, 'Failed to read file');
  return source ? { bytes: value, ...state } : { bytes: null, loading: false, error: 'No source provided' };
}

export interface FileStatState {
  /** Of a missing file `exists` is false; that is no failure. */
  readonly stat: FileStat | null;
  readonly loading: boolean;
  readonly error: string | null;
}

const readStat = (path: string) => dolva.fs.stat(path);

export function useFileStat(path: string | null | undefined): FileStatState {
  const { value: stat, ...state } = useRead(path, readStat, 'Failed to read file');
  return { stat, ...state };
}

interface Read<Value> {
  readonly value: Value | null;
  readonly loading: boolean;
  readonly error: string | null;
}

/** Only the read of the present source counts; an earlier one is cancelled. */
function useRead<Value>(
  source: string | null | undefined,
  read: (source: string, signal: AbortSignal) => Promise<Value>,
  failure: string,
): Read<Value> {
  const [result, setResult] = useState<{ source: string; value: Value | null; error: string | null } | null>(
    null,
  );
  useEffect(() => {
    if (!source) return;
    const reading = new AbortController();
    const settle = (value: Value | null, error: string | null) => {
      if (!reading.signal.aborted) setResult({ source, value, error });
    };
    read(source, reading.signal).then(
      (value) => settle(value, null),
      (error: unknown) => settle(null, coreErrorMessage(error) || failure),
    );
    return () => {
      reading.abort();
      setResult(null);
    };
  }, [source, read, failure]);

  if (!source) return { value: null, loading: false, error: null };
  if (result?.source !== source) return { value: null, loading: true, error: null };
  return { value: result.value, loading: false, error: result.error };
}
