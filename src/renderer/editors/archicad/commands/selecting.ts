import { FindSelectIcon, InjectIcon, PickUpIcon } from '../chrome/icons/editing';
import type { ArchicadEditor } from '../editorTypes';
import { FindSelectDialog } from '../findSelect/FindSelectDialog';
import { inject, pickUp } from '../picking/pickUp';
import { commandList, opens, WRITES } from './kit';

/** Distance in metres beyond the extent of any project. */
const FAR = 1e7;
const EVERYWHERE = [
  { x: -FAR, y: -FAR },
  { x: FAR, y: -FAR },
  { x: FAR, y: FAR },
  { x: -FAR, y: FAR },
];

/** Selects all visible elements. Hidden ones are excluded, because the user would change them unseen. */
function selectAll({ store, canvas, areas }: ArchicadEditor): void {
  // A click on an empty place has started an area. The next click would select that area instead.
  areas.cancel();
  canvas()?.cancelBox();
  store.getState().setSelected(canvas()?.areaElements(EVERYWHERE, 'rtl') ?? []);
}

/** Commands for selecting elements and for their settings. */
export const selectingCommands = commandList([
  { id: 'edit.selectAll', label: 'Select All', keys: ['Mod+A'], run: selectAll },
  {
    id: 'edit.findSelect',
    label: 'Find & Select…',
    icon: FindSelectIcon,
    keys: ['Mod+F'],
    idleOnly: true,
    Dialog: FindSelectDialog,
  },
  {
    id: 'edit.elementSettings',
    label: 'Selection Settings…',
    keys: ['Mod+T'],
    needsSelection: true,
    run: opens({ id: 'selectionSettings' }),
  },
  {
    id: 'std.pickUp',
    label: 'Pick Up Parameters',
    icon: PickUpIcon,
    idleOnly: true,
    run: (editor) => void pickUp(editor),
  },
  { id: 'std.inject', label: 'Inject Parameters', icon: InjectIcon, ...WRITES, run: inject },
]);
