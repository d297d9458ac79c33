import { Owner, type Stop } from '../../../../shared/lifecycle';
import { record, recordOf, text } from '../../../../shared/read';
import { pathKey } from '../../../app/folders/pathKey';
import type { ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';

const REST_MS = 300;
const KEY = 'dialog';

interface Kept extends Pick<ArchicadEditorState, 'entered'> {
  /** Id of the command that opens the dialog. */
  readonly openDialog: string;
}

const keptDialog = recordOf<Kept>({ openDialog: text, entered: record });

/**
 * Stores the input of an open dialog, and opens the dialog again after a crash or after its tab was closed.
 */
export function keepEntered(store: ArchicadEditorStore): Stop {
  const { src } = store.getState();
  const place = `dialog of ${pathKey(src)}`;
  const owner = new Owner(`entered in dialogs of ${src}`);
  let timer: ReturnType<typeof setTimeout> | undefined;
  function keep(): void {
    clearTimeout(timer);
    timer = undefined;
    const { dialog, entered } = store.getState();
    const isEmpty = dialog?.id !== 'command' || Object.keys(entered).length === 0;
    dolva.unsent.keep(place, KEY, isEmpty ? null : { openDialog: dialog.command, entered });
  }
  owner.own(() => timer !== undefined && keep());
  owner.own(
    store.subscribe(({ entered }, before) => {
      if (entered === before.entered) return;
      if (Object.keys(entered).length === 0) keep();
      // The timer isn't restarted, because otherwise nothing would be stored while the user types without a
      // pause.
      else timer ??= setTimeout(keep, REST_MS);
    }),
  );
  dolva.unsent.take(place).then(
    ({ [KEY]: message }) => {
      const kept = keptDialog(message);
      const { dialog, openDialog } = store.getState();
      if (!kept || owner.ended || dialog !== null) return;
      openDialog({ id: 'command', command: kept.openDialog }, kept.entered);
    },
    (error: unknown) => console.error('The input of a dialog could not be restored', error),
  );
  return owner.end;
}
