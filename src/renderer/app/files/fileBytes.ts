import { useEffect, useState } from 'react';
import type { FileStat } from '../../../shared/records/files';
import { withLoadingToast } from '../../kit/notices/loadingToast';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { isHttpUrl } from '../tabs/tabKinds';

/** Returns the content of a local file or of a file on the web. Only a read from the web can be cancelled. */
export async function readFileBytes(source: string, signal?: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
  try {
    return owned(
      isHttpUrl(source)
        ? await readFromWeb(source, signal)
        : await withDownloadNotice(source, dolva.fs.readFileBuffer(source)),
    );
  } catch (error) {
    throw new Error(coreErrorMessage(error));
  }
}

/** The core returns bytes in a buffer of their own, which most readers require. */
const owned = (bytes: Uint8Array) => bytes as Uint8Array<ArrayBuffer>;

/** Shows a notice for as long as a read takes, if the system has to download the file for it. */
export function withDownloadNotice<Result>(path: string, reading: Promise<Result>): Promise<Result> {
  return withLoadingToast(async () => {
    const stat = await dolva.fs.stat(path);
    return stat.exists && stat.isOnlyInCloud ? `Downloading ${stat.name}…` : null;
  }, reading);
}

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
  const { value: bytes, ...state } = useSource(source, readFileBytes, 'Failed to read file');
  return { bytes, ...state };
}

export interface FileStatState {
  /** For a missing file, `exists` is false and `error` stays null. */
  readonly stat: FileStat | null;
  readonly loading: boolean;
  readonly error: string | null;
}

const readStat = (path: string) => dolva.fs.stat(path);

export function useFileStat(path: string | null | undefined, version?: number): FileStatState {
  const { value: stat, ...state } = useSource(path, readStat, 'Failed to read file', version);
  return path ? { stat, ...state } : { stat, loading: false, error: null };
}

export interface SourceState<Value> {
  readonly value: Value | null;
  readonly loading: boolean;
  readonly error: string | null;
}

/**
 * Reads a source with `read`, and ignores results of earlier sources. The signal is aborted when the source
 * changes, even after a successful read, so that opened resources can be closed.
 *
 * With each new `version`, the source is read again. The old value is returned meanwhile, so that a document
 * doesn't flicker. This is only for values that don't depend on an open resource.
 */
export function useSource<Value>(
  source: string | null | undefined,
  read: (source: string, signal: AbortSignal) => Promise<Value>,
  failure: string,
  version = 0,
): SourceState<Value> {
  const [result, setResult] = useState<{ source: string; value: Value | null; error: string | null } | null>(
    null,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each version is read again.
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
    return () => reading.abort();
  }, [source, read, failure, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the value of another source is closed.
  useEffect(() => () => setResult(null), [source, read, failure]);

  if (!source) return { value: null, loading: false, error: 'No source provided' };
  if (result?.source !== source) return { value: null, loading: true, error: null };
  return { value: result.value, loading: false, error: result.error };
}
