import { CHANNELS } from '../shared/channels';
import type { DolvaOverlayApi } from '../shared/dolvaApi';
import { Connection } from './Connection';

// Runs as a plain script before any module of the overlay page. This page can only receive events.
const connection = new Connection(document.documentElement.dataset.proof ?? '');
connection.connect();
addEventListener('load', () => connection.post(['window', 'ready']));

const overlay: DolvaOverlayApi = Object.freeze({
  // Cast, because the core sends only these events on this channel.
  onEvent: (listener) =>
    connection.follow(CHANNELS.OVERLAY_EVENT.channel).on(listener as (...args: readonly unknown[]) => void),
} satisfies DolvaOverlayApi);
Object.defineProperty(globalThis, 'dolvaOverlay', { value: overlay, enumerable: true });
