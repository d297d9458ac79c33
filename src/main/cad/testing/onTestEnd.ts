import { afterEach } from 'vitest';

const ends: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end();
});

/** Registers a callback for the end of the test. Callbacks run in reverse order. */
export const onTestEnd = (end: () => Promise<unknown>): void => void ends.push(end);
