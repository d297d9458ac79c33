import { IfcAPI, LogLevel } from 'web-ifc';
import readerFile from 'web-ifc/web-ifc.wasm?url';
import { ReadProblem, readAs } from '../../../../app/files/readAs';
import type { IfcMessage, IfcShare } from '../records';
import { inUtf8 } from './inUtf8';
import { correctMissingValues } from './missingValues';
import { readIfcModel } from './readIfcModel';
import { warmUp } from './warmUp';

/*
 * Reads one file in a worker, which the page then ends. The memory of the reader never shrinks, so a large
 * model would otherwise occupy it until the page closes.
 */

export interface IfcReading {
  readonly bytes: Uint8Array;
  /** Language of the system, which tells the encoding of names without Unicode. */
  readonly language: string;
  readonly share: IfcShare;
}

const page = self as unknown as Worker;
const post = (message: IfcMessage) => {
  page.postMessage(
    message,
    message.kind === 'batch' ? [message.vertices.buffer, message.indices.buffer] : [],
  );
};

const starting = startReader();

async function startReader(): Promise<IfcAPI> {
  const api = new IfcAPI();
  await api.Init(() => readerFile, true);
  // For some valid files the reader would log a line per element, which takes longer than reading them.
  api.SetLogLevel(LogLevel.LOG_LEVEL_OFF);
  warmUp(api);
  return api;
}

function open(api: IfcAPI, bytes: Uint8Array, language: string): number {
  try {
    const model = api.OpenModel(correctMissingValues(inUtf8(bytes, language)));
    if (model >= 0) return model;
  } catch {
    // The reader's own message describes a missing header line like a fault in the program, so it is
    // replaced.
  }
  throw new ReadProblem('This IFC file can’t be read: it is damaged, or no IFC model of a known version.');
}

async function read({ bytes, language, share }: IfcReading): Promise<void> {
  const api = await starting;
  readIfcModel(api, open(api, bytes, language), post, share);
}

page.addEventListener('message', ({ data }: MessageEvent<IfcReading>) => {
  readAs('IFC', data.bytes, () => read(data)).catch((error: unknown) => {
    post({ kind: 'failure', message: error instanceof Error ? error.message : String(error) });
  });
});
