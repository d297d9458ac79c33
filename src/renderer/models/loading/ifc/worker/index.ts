import { IfcAPI, LogLevel } from 'web-ifc';
import readerFile from 'web-ifc/web-ifc.wasm?url';
import { ReadProblem, readAs } from '../../../../app/files/readAs';
import type { IfcNews, IfcShare } from '../records';
import { readIfcModel } from './readIfcModel';

/*
 * Reads one file and is ended by the page. The reader's memory only ever grows, so that of a large model
 * would otherwise stay taken until the page closes.
 */

export interface IfcReading {
  readonly bytes: Uint8Array;
  readonly share: IfcShare;
}

const page = self as unknown as Worker;
const post = (news: IfcNews) => {
  page.postMessage(news, news.kind === 'batch' ? [news.vertices.buffer, news.indices.buffer] : []);
};

const starting = startReader();

async function startReader(): Promise<IfcAPI> {
  const api = new IfcAPI();
  await api.Init(() => readerFile, true);
  // Of some valid files it would write a line for each element, which takes longer than reading it.
  api.SetLogLevel(LogLevel.LOG_LEVEL_OFF);
  return api;
}

function open(api: IfcAPI, bytes: Uint8Array): number {
  try {
    const model = api.OpenModel(bytes, { COORDINATE_TO_ORIGIN: true });
    if (model >= 0) return model;
  } catch {
    // Its own words tell of a missing header line as of a fault in the program.
  }
  throw new ReadProblem("This IFC file can't be read: it is damaged, or no IFC model of a known version.");
}

async function read(bytes: Uint8Array, share: IfcShare): Promise<void> {
  const api = await starting;
  readIfcModel(api, open(api, bytes), post, share);
}

page.addEventListener('message', ({ data: { bytes, share } }: MessageEvent<IfcReading>) => {
  readAs('IFC', bytes, () => read(bytes, share)).catch((error: unknown) => {
    post({ kind: 'failure', message: error instanceof Error ? error.message : String(error) });
  });
});
