import type { RhinoExpectation } from '../../../shared/cad/rhino/operations';
import { DocumentMap } from '../../cad/DocumentMap';
import type { RhinoDocument } from '../answers/document';

/** Consecutive edits of the pages, without changes by others in between. */
interface EditRun {
  readonly session: string | null;
  /** Value of the document's counter before the first and after the last edit. */
  readonly from: number;
  readonly to: number;
}

/**
 * Remembers the latest edits that the pages made to each document. Users can make the next edit before their
 * page has heard of the last one. Rhino would refuse it, as if somebody else had changed the objects.
 */
export class OwnEdits {
  readonly #runs = new DocumentMap<EditRun>();

  /**
   * Records an edit. `before` is the document as it was before the edit, and `counter` the value after it.
   * The edit itself raises the counter by 1. After a larger difference, others may have changed objects too.
   */
  note(file: string, { session, counter: before }: RhinoDocument, counter: number): void {
    if (counter !== before + 1) return;
    const last = this.#runs.get(file);
    const isNext = last?.session === session && last.to === before;
    this.#runs.set(file, { session, from: isNext ? last.from : before, to: counter });
  }

  /** Returns what a page expects, with the edits that it may not have heard of. */
  addTo(file: string, expected: RhinoExpectation): RhinoExpectation {
    const run = this.#runs.get(file);
    const isBehind =
      run?.session === expected.session && run.from <= expected.counter && expected.counter < run.to;
    return isBehind ? { ...expected, counter: run.to } : expected;
  }
}
