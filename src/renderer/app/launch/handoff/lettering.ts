/**
 * Outlines of the logo's lettering. Overlapping parts are drawn with the even-odd rule, which cuts out the
 * inner shapes.
 */
export const WORDMARK = [
  'M19 14H91a93 93 0 0 1 0 186H19ZM49 44V170H91a63 63 0 0 0 0-126Z',
  'M220 132.571a70 70 0 1 1 140 0a70 70 0 1 1-140 0ZM250 132.571a40 40 0 1 1 80 0a40 40 0 1 1-80 0Z',
  'M397 14h30V200h-30Z',
  'M453 65h33L521 160L556 65h33L538 200h-34Z',
  'M726.5 65h30V200h-30V187.807A70 70 0 1 1 726.5 77.335ZM643.5 132.571a40 40 0 1 1 80 0a40 40 0 1 1-80 0Z',
] as const;

/** Offset and scale that place the lettering in the logo. */
export const WORDMARK_PLACE = { x: 579.25, y: 286.8, scale: 0.9 } as const;
