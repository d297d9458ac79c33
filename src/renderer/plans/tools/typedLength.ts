import { lengthIn } from '../../kit/typedNumber';

/** For a length that is drawn, which has no sign and is typed to its end: "5." is none yet. */
export function parseTypedLength(typed: string): number | null {
  const metres = /(?<!\d)[.,]|[.,](?!\d)/.test(typed) ? null : lengthIn(typed);
  return metres !== null && metres > 0 ? metres : null;
}

/** Whether a key belongs to a length. Letters do only once it has begun: before, they are the tool's. */
export function isLengthKey(key: string, isTyping: boolean): boolean {
  return /^[\d.,'"-]$/.test(key) || (isTyping && /^[mcftin ]$/i.test(key));
}

/** Whole millimetres, without their unit. */
export function formatMillimetres(metres: number): string {
  return String(Math.round(metres * 1000));
}
