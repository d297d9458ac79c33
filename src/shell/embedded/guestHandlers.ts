import type { Box, GuestMessage } from '../../shared/guestWire';
import type { Handlers } from '../../shared/handlers';
import type { EmbeddedView } from './EmbeddedView';
import { ignored } from './ignored';
import { PASSWORD_WANTED } from './PageProgress';
import type { GuestWorld } from './PageSessions';

/** Maximum number of characters of a notice whose text comes from the web page. */
const NOTICE_LENGTH = 300;

/** Returns the handlers for messages from the guest script of a web page. */
export function guestHandlers(view: EmbeddedView, world: GuestWorld): Handlers<GuestMessage> {
  const { zoom } = view.input;
  const zoomed = ({ x, y, width, height }: Box): Box => ({
    x: x * zoom,
    y: y * zoom,
    width: width * zoom,
    height: height * zoom,
  });
  return {
    cursor: (cursor, tooltip) => view.post('cursor', cursor, tooltip),
    caret: (box) => view.post('caret', zoomed(box)),
    print: () => view.print(world),
    filled: () => view.post('filled'),
    'drop-refused': () => view.post('notice', 'Nothing here accepts files.'),
    'program-blocked': () => view.tellBlockedProgram(),
    'passkey-refused': () =>
      view.post(
        'notice',
        'This page can’t use passkeys here. Sign in another way, or choose “Open in system browser”.',
      ),
    'password-refused': () => view.post('notice', PASSWORD_WANTED),
    'screen-refused': () =>
      view.post(
        'notice',
        'This page can’t share your screen here. Choose “Open in system browser” and try it there.',
      ),
    invalid: (field, reason) => {
      const text = field === '' ? reason : `${field}: ${reason}`;
      view.post('notice', text.length > NOTICE_LENGTH ? `${text.slice(0, NOTICE_LENGTH)}…` : text);
    },
    titled: () => void view.progress.refresh().catch(ignored),
    window: (address) => view.offerWindow(address, world.sessionId),
    menu: (click) => {
      view.clicked = { click, world };
      view.onContextMenu.emit(click);
    },
    field: (field) => {
      view.fieldWorld = world;
      view.post('field', { ...field, around: zoomed(field.around) });
    },
    'full-screen': (isFull) => view.post('full-screen', isFull),
    'pointer-lock': (isLocked) => view.post('pointer-lock', isLocked),
  };
}
