import { GUEST_BINDING, type GuestMessage } from '../shared/guestWire';

declare global {
  /** Sends a message to the shell. Only available in the isolated context of this script. */
  var dolvaGuest: ((message: string) => void) | undefined;
}

export function sendToHost(...message: GuestMessage): void {
  globalThis[GUEST_BINDING]?.(JSON.stringify(message));
}
