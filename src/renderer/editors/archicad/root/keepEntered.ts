import { Owner, type Stop } from '../../../../shared/lifecycle';
import { record, recordOf, text } from '../../../../shared/read';
import { pathKey } from '../../../app/folders/pathKey';
import type { ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';

const REST_MS = 300;
const KEY = 'dialog';

type Kept = Pick<ArchicadEditorState, 'entered'> & { readonly openDialog: string };

const keptDialog = recordOf<Kept>({ openDialog: text, entered: record });

/** A dialog with something entered in it is there again after a crash, or when its tab was closed under it. */
export function keepEntered(store: ArchicadEditorStore): Stop {
  const { src } = store.getState();
  const place = `dialog of ${pathKey(src)}`;
  const owner = new Owner(`entered in dialogs of ${src}`);
  let resting: ReturnType<typeof setTimeout> | undefined;
  function keep(): void {
    clearTimeout(resting);
    resting = undefined;
    const { openDialog, entered } = store.getState();
    dolva.unsent.keep(place, KEY, Object.keys(entered).length > 0 ? { openDialog, entered } : null);
  }
  owner.own(() => resting !== undefined && keep());
  owner.own(
    store.subscribe(({ entered }, before) => {
      if (entered === before.entered) return;
      clearTimeout(resting);
      if (Object.keys(entered).length === 0) keep();
      else resting = setTimeout(keep, REST_MS);
    }),
  );
  dolva.unsent.take(place).then(
    ({ [KEY]: message }) => {
      const kept = keptDialog(message);
      if (kept && !owner.ended && store.getState().openDialog === null) store.setState(kept);
    },
    (error: unknown) => console.error('What was entered in a dialog could not be read', error),
  );
  return owner.end;
}
