import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { pathKey } from '../../../app/folders/pathKey';
import type { RevitDocStore, TextEditState } from '../editorTypes';
import { reopenNote } from '../tools/annotations/textNotes';

const REST_MS = 300;
const KEY = 'note';

/** Stores the text note that the user is typing, so that it survives a closed tab or a crash. */
export function keepNote(store: RevitDocStore): Stop {
  const { src } = store.getState();
  const place = `text note on ${pathKey(src)}`;
  const owner = new Owner(`typed note of ${src}`);
  let timer: ReturnType<typeof setTimeout> | undefined;
  function keep(): void {
    clearTimeout(timer);
    timer = undefined;
    dolva.unsent.keep(place, KEY, store.getState().textEdit);
  }
  owner.own(() => {
    clearTimeout(timer);
    if (!store.getState().textEdit) return;
    keep();
    // The note is stored on disk now. The text tool, which ends next, must not send it as well.
    store.getState().setTextEdit(null);
  });
  owner.own(
    store.subscribe(({ textEdit }, before) => {
      if (textEdit === before.textEdit) return;
      if (!textEdit) keep();
      // The timer isn't restarted, because otherwise nothing would be stored while the user types without a
      // pause.
      else timer ??= setTimeout(keep, REST_MS);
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

/** Only this module stores values under this key, so checking a few fields is enough. */
const isNote = (kept: unknown): kept is TextEditState =>
  isRecord(kept) &&
  typeof kept.value === 'string' &&
  kept.value !== '' &&
  isRecord(kept.at) &&
  isRecord(kept.view);
