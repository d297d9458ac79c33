import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChangeLog } from './ChangeLog';
import { type CheckReason, Checks } from './Checks';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const CHECK_MS = 100;

function begin(checkMs = CHECK_MS) {
  const log = new ChangeLog('session', '');
  const reasons: CheckReason[] = [];
  const checks = new Checks(
    () => log,
    async (reason) => {
      reasons.push(reason);
      await new Promise((resolve) => setTimeout(resolve, checkMs));
      const found = { added: [reason], modified: [], deleted: [], op: null, label: null };
      return log.append({ ...found, source: 'archicad', checkpoint: true });
    },
  );
  return { checks, reasons };
}

test('callers during a check share the next one, which gets the strongest of their reasons', async () => {
  const { checks, reasons } = begin();
  const first = checks.check('idle');
  const others = (['read', 'write', 'event'] as const).map((reason) => checks.check(reason));
  await vi.advanceTimersByTimeAsync(10 * CHECK_MS);
  expect(reasons).toEqual(['idle', 'write']);
  expect(await first).toMatchObject({ added: ['idle'] });
  // The callers asked while the first check was running, so their results include what it has found.
  for (const found of await Promise.all(others)) expect(found?.added).toEqual(['idle', 'write']);
});

test('checks periodically, and less often if checks take long', async () => {
  const { checks, reasons } = begin();
  await vi.advanceTimersByTimeAsync(35_000);
  expect(reasons).toEqual(['idle', 'idle', 'idle']);
  checks.stop();
  const slow = begin(2000);
  await vi.advanceTimersByTimeAsync(200_000);
  expect(slow.reasons).toEqual(['idle']);
  slow.checks.stop();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(slow.reasons).toEqual(['idle']);
});

test('events and working agents cause more checks, at a limited rate', async () => {
  const { checks, reasons } = begin();
  for (let count = 0; count < 12; count += 1) {
    checks.noteEvent();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(reasons).toEqual(['event', 'event', 'event']);
  checks.setAgentBusy(true);
  await vi.advanceTimersByTimeAsync(25_000);
  checks.setAgentBusy(false);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(reasons.filter((reason) => reason === 'agent')).toHaveLength(4);
  checks.stop();
});
