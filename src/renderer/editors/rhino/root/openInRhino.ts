import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import type { RhinoOpenAnswer } from '../../../../shared/cad/rhino/link';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import type { ReadonlyStore } from '../../../kit/readonlyStore';

export interface OpenedInRhino {
  /** Null until the core has answered. */
  readonly answer: RhinoOpenAnswer | null;
  readonly isSettingUp: boolean;
  /** Installs what Rhino needs to talk to us, then opens the document there. */
  setUp(): Promise<void>;
  /** For whoever has closed it there since. */
  openAgain(): Promise<void>;
  /** It has been seen there. */
  noteOpen(): void;
}

/** Has a document opened in Rhino, once for each tab. */
export function openInRhino(src: string): ReadonlyStore<OpenedInRhino> {
  const store = createStore<OpenedInRhino>((set) => ({
    answer: null,
    isSettingUp: false,
    async setUp() {
      set({ isSettingUp: true });
      try {
        const { error } = await dolva.plugins.setRhino(true);
        if (error) toast.error(error);
        else await ask({ force: true });
      } catch (error) {
        toast.error(coreErrorMessage(error));
      } finally {
        set({ isSettingUp: false });
      }
    },
    openAgain: () => ask({ force: true }),
    noteOpen: () => set({ answer: { status: 'held' } }),
  }));
  const ask = async (options?: { readonly force: true }): Promise<void> => {
    const answer = await dolva.rhino.open(src, options).catch(
      (error: unknown): RhinoOpenAnswer => ({
        status: 'failed',
        message: coreErrorMessage(error) || 'Could not start Rhino.',
      }),
    );
    store.setState({ answer });
  };
  void ask();
  return store;
}
