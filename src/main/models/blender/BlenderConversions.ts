import type { Owner } from '../../../shared/lifecycle';
import type { PrepareResult } from '../../../shared/records/models';
import { fileVersion, preparedModelDir } from '../../cad/files/preparedCache';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { convertWithBlender } from './convertWithBlender';
import type { BlenderFacts } from './findBlender';

interface Conversion {
  readonly version: string;
  readonly result: Promise<PrepareResult>;
  /** Listener of the latest request. */
  progress: PrepareProgressListener;
}

/**
 * Converts Blender files. A conversion can't be cancelled, because it takes long and is often needed again
 * soon. Requests for the same version of a file share one conversion. Requests for a newer version wait for
 * it to end, so that two Blenders never write to the same folder.
 */
export class BlenderConversions {
  readonly #running = new Map<string, Conversion>();
  readonly #quit = new AbortController();

  constructor(private readonly facts: BlenderFacts & { readonly home: string; readonly owner: Owner }) {
    facts.owner.own(() => this.#quit.abort());
  }

  async convert(path: string, progress: PrepareProgressListener): Promise<PrepareResult> {
    const folder = preparedModelDir(path, this.facts.home);
    const version = await fileVersion(path);
    const running = this.#running.get(folder);
    if (running?.version === version) {
      running.progress = progress;
      return running.result;
    }
    const tell = (message: string) => conversion.progress(message);
    const source = { path, folder, version, signal: this.#quit.signal };
    const result = Promise.allSettled([running?.result]).then(() =>
      convertWithBlender(source, tell, this.facts),
    );
    const conversion: Conversion = { version, progress, result };
    this.#running.set(folder, conversion);
    return result.finally(() => {
      if (this.#running.get(folder) === conversion) this.#running.delete(folder);
    });
  }
}
