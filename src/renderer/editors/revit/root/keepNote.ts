import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { pathKey } from '../../../app/folders/pathKey';
import type { RevitDocStore, TextEditState } from '../editorTypes';
import { reopenNote } from '../tools/annotations/textNotes';

const REST_MS = 300;
const KEY = 'note';

/** Has the core keep the note that somebody types, so that neither a closed tab nor a crash takes it away. */
export function keepNote(store: RevitDocStore): Stop {
  const { src } = store.getState();
  const place = `text note on ${pathKey(src)}`;
  const owner = new Owner(`typed note of ${src}`);
  const keep = () => dolva.unsent.keep(place, KEY, store.getState().textEdit);
  let resting: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => {
    clearTimeout(resting);
    if (!store.getState().textEdit) return;
    keep();
    // It waits on the disk now: the tool, which ends next, must not write it as well.
    store.getState().setTextEdit(null);
  });
  owner.own(
    store.subscribe(({ textEdit }, before) => {
      if (textEdit === before.textEdit) return;
      clearTimeout(resting);
      if (textEdit) resting = setTimeout(keep, REST_MS);
      else keep();
    }),
  );
  dolva.unsent.take(place).then(
    ({ [KEY]: note }) => {
      if (!owner.ended && isNote(note)) reopenNote(store, note);
    },
    (error: unknown) => console.error('The text that was typed could not be read', error),
  );
  return owner.end;
}

/** What lies in its place was put there from here. */
const isNote = (kept: unknown): kept is TextEditState =>
  isRecord(kept) &&
  typeof kept.value === 'string' &&
  kept.value !== '' &&
  isRecord(kept.at) &&
  isRecord(kept.view);
