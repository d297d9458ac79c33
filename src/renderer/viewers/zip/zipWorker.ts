import { answerCalls } from '../kit/workerCalls';
import { listZipEntries } from './listZipEntries';

const calls = {
  /** Returns two arrays, because the page takes long to receive many small objects. */
  list(bytes: Uint8Array, language: string) {
    const entries = listZipEntries(bytes, language);
    return { names: entries.map(({ name }) => name), sizes: entries.map(({ size }) => size) };
  },
};

export type ZipCalls = typeof calls;

answerCalls(calls);
