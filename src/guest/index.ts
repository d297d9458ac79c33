import type { GuestApi } from '../shared/guestWire';
import { blockPrograms } from './blockPrograms';
import { clicked, followClicks } from './clicks';
import { followCursor } from './cursor';
import { followDrops } from './drops';
import { followFields, isFilled, pick } from './fields';
import { activate, search } from './find';
import { focus } from './focus';
import { hasUnsavedInput } from './hasUnsavedInput';
import { followInvalidFields } from './invalidFields';
import { followStates, printed } from './states';
import { followSuggestions } from './suggestions';

// Runs in every frame of every embedded web page, in an isolated context that the page's scripts can't
// access.
function follow(): void {
  followCursor();
  followClicks();
  followFields();
  followInvalidFields();
  followSuggestions();
  followDrops();
  followStates();
}
follow();
blockPrograms();

let isAlive = false;
const followLife = () =>
  addEventListener('dolva-alive', () => {
    isAlive = true;
  });
followLife();

/** Adds all listeners again if the page has removed them. */
function revive(): void {
  isAlive = false;
  dispatchEvent(new Event('dolva-alive'));
  if (isAlive) return;
  followLife();
  follow();
  dispatchEvent(new Event('dolva-listening'));
}

const guest: GuestApi = {
  revive,
  search,
  activate,
  printed,
  pick,
  isFilled,
  hasUnsavedInput,
  focus,
  clicked,
};
Object.assign(globalThis, { guest });
