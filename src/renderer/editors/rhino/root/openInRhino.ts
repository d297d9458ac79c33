import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import type { RhinoOpenAnswer } from '../../../../shared/cad/rhino/link';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import type { ReadonlyStore } from '../../../kit/readonlyStore';

export interface OpenedInRhino {
  /** Response of the core, or null while it is pending. */
  readonly answer: RhinoOpenAnswer | null;
  readonly isSettingUp: boolean;
  /** Installs the Rhino add-in, and then opens the document. */
  setUp(): Promise<void>;
  /** Opens the document again after the user has closed it in Rhino. */
  openAgain(): Promise<void>;
  /** Records that the document is open in Rhino. */
  markOpen(): void;
}

/** Opens a document in Rhino when its tab is created. */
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
    markOpen: () => set({ answer: { status: 'held' } }),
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
