import type { Stop } from '../../../../shared/lifecycle';
import { matchesChord } from '../../../kit/commands/command';
import { PAGE_KEYS, RENAME_KEY } from '../../../kit/commands/pageKeys';
import { isPasteKey, keyInputOf } from './inputs';
import type { WebViewClient } from './WebViewClient';

const APP_KEYS = Object.values(PAGE_KEYS);
const FILE_KEYS = [...APP_KEYS, RENAME_KEY] as const;

/**
 * Sends the keys pressed in a field to the web page. The field stays empty except for text that an input
 * method is composing, which is sent as text once it is complete.
 */
export function followKeyboard(client: WebViewClient, field: HTMLTextAreaElement): Stop {
  const listening = new AbortController();
  const how = { signal: listening.signal };
  const isMac = dolva.platform === 'darwin';
  const { post } = client;

  const pass = (event: KeyboardEvent, type: 'keyDown' | 'keyUp') => {
    const isFile = /^file:/i.test(client.state.getState().page.address);
    const appKeys = isFile ? FILE_KEYS : APP_KEYS;
    if (dolvaShell.isMenuKey(event) || appKeys.some((chord) => matchesChord(chord, event))) return;
    event.stopPropagation();
    const input = keyInputOf(event, type, isMac);
    if (!input) return;
    event.preventDefault();
    if (!isPasteKey(event, isMac)) post('key', input);
    else if (type === 'keyDown') void client.paste();
  };
  field.addEventListener('keydown', (event) => pass(event, 'keyDown'), how);
  field.addEventListener('keyup', (event) => pass(event, 'keyUp'), how);

  field.addEventListener('compositionupdate', ({ data }) => post('compose', data), how);
  field.addEventListener(
    'compositionend',
    ({ data }) => {
      field.value = '';
      // An empty text means that the user has cancelled the composition.
      if (data === '') post('compose', '');
      else post('write', data);
    },
    how,
  );
  field.addEventListener(
    'input',
    (event) => {
      if ((event as InputEvent).isComposing) return;
      // The text comes from dictation or an emoji picker, for example.
      post('write', field.value);
      field.value = '';
    },
    how,
  );
  field.addEventListener('focus', () => post('focus', true), how);
  field.addEventListener('blur', () => post('focus', false), how);
  return () => listening.abort();
}
