import type { Stop } from '../../../../shared/lifecycle';
import { matchesChord } from '../../../kit/commands/command';
import { isPasteKey, keyInputOf } from './inputs';
import type { WebViewClient } from './WebViewClient';

/** Closing a tab and opening the settings: the app keeps these keys for itself, as every browser does. */
const APP_KEYS = ['Mod+W', 'Mod+,'] as const;

/**
 * The field holds the keyboard for the web page. It stays empty but for what an input method composes in it,
 * which then goes to the page as a text.
 */
export function followKeyboard(client: WebViewClient, field: HTMLTextAreaElement): Stop {
  const listening = new AbortController();
  const how = { signal: listening.signal };
  const isMac = dolva.platform === 'darwin';
  const { post } = client;

  const pass = (event: KeyboardEvent, type: 'keyDown' | 'keyUp') => {
    if (dolvaShell.isMenuKey(event) || APP_KEYS.some((chord) => matchesChord(chord, event))) return;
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
      // Without a text the user gave it up.
      if (data === '') post('compose', '');
      else post('write', data);
    },
    how,
  );
  field.addEventListener(
    'input',
    (event) => {
      if ((event as InputEvent).isComposing) return;
      // From a list of symbols, say, or dictated.
      post('write', field.value);
      field.value = '';
    },
    how,
  );
  field.addEventListener('focus', () => post('focus', true), how);
  field.addEventListener('blur', () => post('focus', false), how);
  return () => listening.abort();
}
