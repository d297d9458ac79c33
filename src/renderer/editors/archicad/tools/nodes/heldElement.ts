import type { PlanElement } from '../../../../../shared/cad/plan';
import type { ArchicadTool, ArchicadToolContext } from '../../editorTypes';
import { activePlan } from '../../store/readers';
import { holdSelection } from '../modify/heldSelection';
import { type ElementGeometry, readElementGeometry } from './elementOutline';

export interface HeldElement {
  /** Returns the element from the current plan, or undefined if it no longer exists. */
  current(): PlanElement | undefined;
  /** Members of a tool that reads the element when it starts and ends when the selection changes. */
  readonly hand: Pick<ArchicadTool, 'start' | 'onStoreChange' | 'dispose'>;
}

/**
 * Holds the element whose geometry a tool changes. `onRead` is called with the geometry from Archicad, or
 * with the reason why it can't be read.
 */
export function holdElement(
  context: ArchicadToolContext,
  id: string,
  onRead: (found: ElementGeometry | string) => void,
): HeldElement {
  const { store } = context;
  const { onStoreChange } = holdSelection(context, true);
  let hasEnded = false;
  const current = () => activePlan(store.getState())?.elements.find(({ guid }) => guid === id);

  async function read(): Promise<void> {
    const found = await readElementGeometry(store.getState().src, id);
    if (hasEnded) return;
    const type = current()?.type.toLowerCase() ?? 'element';
    onRead(found ?? `The geometry of this ${type} could not be read from Archicad.`);
    context.publish();
    context.redraw();
  }

  return {
    current,
    hand: {
      start() {
        void read();
        return undefined;
      },
      onStoreChange,
      dispose() {
        hasEnded = true;
      },
    },
  };
}
