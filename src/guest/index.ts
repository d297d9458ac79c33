import type { GuestApi } from '../shared/guestWire';
import { blockProgramLinks } from './blockProgramLinks';
import { clicked, followClicks } from './clicks';
import { followCursor } from './cursor';
import { followDrops } from './drops';
import { followFields, pick } from './fields';
import { activate, search } from './find';
import { focus } from './focus';
import { followStates } from './states';

// Runs in every frame of every embedded web page, in an isolated context that the page's scripts can't
// access.
followCursor();
followClicks();
followFields();
followDrops();
followStates();
blockProgramLinks();

const guest: GuestApi = { search, activate, pick, focus, clicked };
Object.assign(globalThis, { guest });
