import { recordedCalls } from '../../handlers/testing/openPage';
import { memoryAdapter } from '../../modelIndex/testing/MemoryModel';
import { type Archicad, archicadHandlers } from '../archicad';
import { createArchicadPlugin } from '../plugin/plugin';
import { testFacts } from './facts';

/** Creates a link without any Archicad, for tests of other parts of the core. It sends no requests. */
export function noArchicad(): Archicad {
  const failed = (path: string) => ({ status: 'failed', app: 'archicad', path, message: 'No Archicad.' });
  return {
    handlers: archicadHandlers(recordedCalls<Parameters<typeof archicadHandlers>[0]>().part, testFacts()),
    plugin: createArchicadPlugin(testFacts(), { archicadAddonsLoaded: async () => [] }),
    indexAdapter: memoryAdapter([], 'archicad', 'pln'),
    showInArchicad: async () => 'There is no Archicad.',
    cancelArchicadOpen: () => {},
    prepareArchicadModel: async (path) => failed(path),
    prepareArchicadPlan: async (path) => failed(path),
    cancelArchicadPlan: () => {},
    stop: async () => {},
  };
}
