import { afterEach } from 'vitest';

const ends: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end();
});

/** Called when the test ends; what was begun last ends first. */
export const onTestEnd = (end: () => Promise<unknown>): void => void ends.push(end);
