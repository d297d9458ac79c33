import type { PlanPen } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { number } from '../../../../shared/read';

const CHANNELS = ['red', 'green', 'blue'] as const;

function hexOf(parts: readonly number[]): string {
  const digits = parts.map((part) => Math.round(Math.min(1, Math.max(0, part)) * 255).toString(16));
  return `#${digits.map((pair) => pair.padStart(2, '0')).join('')}`;
}

/** Converts a colour from Archicad, whose components are between 0 and 1. */
export function colourHex(colour: unknown): string | undefined {
  const parts = CHANNELS.map((name) => number(isRecord(colour) ? colour[name] : undefined));
  return parts.includes(undefined) ? undefined : hexOf(parts.map((part = 0) => part));
}

export function colourOf(hex: unknown) {
  const digits = typeof hex === 'string' ? /^#([0-9a-f]{6})$/i.exec(hex)?.[1] : undefined;
  if (!digits) return undefined;
  const part = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16) / 255;
  return { red: part(0), green: part(2), blue: part(4) };
}

export function penColour(pens: readonly PlanPen[], index: unknown): string | undefined {
  const pen = pens.find((known) => known.index === index);
  return pen && hexOf(pen.color);
}
