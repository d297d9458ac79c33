import { GUEST_BINDING, type GuestMessage } from '../shared/guestWire';

declare global {
  /** The shell's ear; only this script's world has it. */
  var dolvaGuest: ((message: string) => void) | undefined;
}

export function sendToHost(...message: GuestMessage): void {
  globalThis[GUEST_BINDING]?.(JSON.stringify(message));
}
