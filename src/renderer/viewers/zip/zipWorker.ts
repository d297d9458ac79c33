import { answerCalls } from '../kit/workerCalls';
import { listZipEntries } from './listZipEntries';

const calls = {
  /** In two columns: many small records would take the page long to receive. */
  list(bytes: Uint8Array) {
    const entries = listZipEntries(bytes);
    return { names: entries.map(({ name }) => name), sizes: entries.map(({ size }) => size) };
  },
};

export type ZipCalls = typeof calls;

answerCalls(calls);
