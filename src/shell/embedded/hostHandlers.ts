import type { Handlers } from '../../shared/handlers';
import { Question } from '../../shared/lifecycle';
import type { HostMessage } from '../../shared/webViewWire';
import type { EmbeddedView } from './EmbeddedView';
import { ignored } from './ignored';
import { keyPressOf } from './keys';

const LEAVING = {
  'full-screen': 'document.exitFullscreen()',
  'pointer-lock': 'document.exitPointerLock()',
} as const;

/** Returns the handlers for messages from the app's page that shows the web page. */
export function hostHandlers(view: EmbeddedView): Handlers<HostMessage> {
  const { sessions, input, screencast, keeper } = view;
  return {
    load: (url) => {
      view.usedAt = Date.now();
      sessions.send('Page.navigate', { url }).catch(() => view.post('notice', 'This isn’t a valid address.'));
    },
    'check-unsaved': () => void view.hasUnsavedInput().then((hasInput) => view.post('unsaved', hasInput)),
    go: (where) => {
      if (where === 'back') view.goBack();
      else if (where === 'forward') view.goForward();
      else if (where === 'reload') view.reload();
      else if (where === 'resend') view.progress.reload().catch(ignored);
      else view.stop();
    },
    'file-changed': () => view.showNewVersion(),
    find: (text, way) => {
      view.search
        .find(text, way)
        .then((found) => view.post('found', found))
        .catch(ignored);
    },

    surface: (surface) => {
      view.surface = surface;
      keeper.fitView(view).catch(ignored);
    },
    shown: (isShown) => {
      view.isShown = isShown;
      // Pictures of a page that isn't in front of its window yet would stay white.
      keeper
        .updateVisibility(view)
        .catch(ignored)
        .then(() => screencast.show(view.isShown));
    },
    drawn: () => screencast.drawn(),
    focus: (hasFocus) => {
      view.hasFocus = hasFocus;
      view.tellFocus();
    },

    pointer: (pointer) => {
      if (pointer.type === 'mousePressed') view.press();
      input.pointer(pointer);
    },
    wheel: (wheel) => input.wheel(wheel),
    key: (key) => {
      const question = new Question();
      if (key.type === 'keyDown') view.onKeyDown.emit(keyPressOf(key), question);
      if (question.refused) return;
      if (key.type === 'keyDown') view.press();
      input.key(key);
    },
    drop: (drop) => input.drop(drop),
    compose: (text) => input.compose(text),
    write: (text) => input.write(text),
    paste: (content) => {
      keeper
        .fillClipboard(content)
        .then(() => input.edit('paste'))
        .catch(ignored);
    },

    chosen: (line) => {
      const entry = view.menu[line];
      if (entry?.kind === 'item') entry.run();
      if (entry?.kind !== 'edit') return;
      // Only the app's page can read the system clipboard.
      if (entry.role === 'paste') view.post('paste-wanted');
      else input.edit(entry.role);
    },
    picked: (value) => void sessions.guest('pick', [value], view.fieldWorld).catch(ignored),
    'dialog-answer': (accept, promptText) =>
      sessions.tell('Page.handleJavaScriptDialog', { accept, promptText }),
    leave: (what) => sessions.askEverywhere(LEAVING[what]),
  };
}
