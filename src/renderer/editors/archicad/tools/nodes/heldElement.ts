import type { PlanElement } from '../../../../../shared/cad/plan';
import type { ArchicadTool, ArchicadToolContext } from '../../editorTypes';
import { activePlan } from '../../store/readers';
import { holdSelection } from '../modify/heldSelection';
import { type ElementGeometry, readElementGeometry } from './elementOutline';

export interface HeldElement {
  /** Returns the element from the current plan, or undefined if it no longer exists. */
  current(): PlanElement | undefined;
  /** Returns the project's revision for the geometry that was read last. An edit based on it must name it. */
  revision(): string | null | undefined;
  /** Members of a tool that reads the element when it starts and ends when the selection changes. */
  readonly hand: Pick<ArchicadTool, 'start' | 'onStoreChange' | 'dispose'>;
}

/**
 * Holds the element whose geometry a tool changes. `onRead` is called with the geometry from Archicad, or
 * with the reason why it can't be read. It is called again when the element changes: edits replace the whole
 * geometry, and would otherwise revert what others have changed since the tool started.
 */
export function holdElement(
  context: ArchicadToolContext,
  id: string,
  onRead: (found: ElementGeometry | string) => void,
): HeldElement {
  const { store } = context;
  const { onStoreChange } = holdSelection(context, true);
  let hasEnded = false;
  let revision: string | null | undefined;
  const current = () => activePlan(store.getState())?.elements.find(({ guid }) => guid === id);
  let latest = current();

  async function read(): Promise<void> {
    const { src, live } = store.getState();
    const element = current();
    latest = element;
    const found = await readElementGeometry(src, id);
    if (hasEnded || latest !== element) return;
    revision = live?.revision;
    const type = current()?.type.toLowerCase() ?? 'element';
    onRead(found ?? `The geometry of this ${type} could not be read from Archicad.`);
    context.publish();
    context.redraw();
  }

  return {
    current,
    revision: () => revision,
    hand: {
      start() {
        void read();
        return undefined;
      },
      onStoreChange(state, previous) {
        onStoreChange(state, previous);
        const isSamePlan = activePlan(state) === activePlan(previous);
        if (!hasEnded && !isSamePlan && current() !== latest) void read();
      },
      dispose() {
        hasEnded = true;
      },
    },
  };
}
