import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BridgeError } from './bridgeRequest';
import { sendWithKey, sendWithoutRepeat } from './lostAnswers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const MAX_MS = 600_000;
const failure = (code: string, status = 0) => new BridgeError(code, status, code);

/**
 * Simulates a program. Each item is the outcome of one request, and the last one applies to all further
 * requests.
 */
function program(...answers: readonly (object | Error)[]) {
  const send = vi.fn(async (timeoutMs: number) => {
    const answer = answers[Math.min(send.mock.calls.length, answers.length) - 1];
    if (answer instanceof BridgeError && answer.code === 'timeout') {
      await new Promise((resolve) => setTimeout(resolve, timeoutMs));
    }
    if (answer instanceof Error) throw answer;
    return answer;
  });
  return send;
}

test.each([
  ['a response that never arrives', [failure('timeout'), { replayed: true }], { replayed: true }, 31],
  [
    'a dialog that the change has opened, until the user closes it',
    [failure('timeout'), ...Array(50).fill(failure('dialog', 409)), { applied: true }],
    { applied: true },
    60,
  ],
  [
    'a lost response, until the refusal arrives',
    [failure('lost'), failure('stale', 409)],
    failure('stale'),
    1,
  ],
  ['a program that has ended', [failure('lost'), failure('unreachable')], failure('lost'), 5],
])('a change with a key survives %s', async (_what, answers, expected, seconds) => {
  const began = Date.now();
  const answer = sendWithKey(program(...answers), MAX_MS).catch((error: unknown) => error);
  await vi.runAllTimersAsync();
  const got = await answer;
  if (expected instanceof BridgeError) expect(got).toMatchObject({ code: expected.code });
  else expect(got).toEqual(expected);
  expect(Date.now() - began).toBeLessThanOrEqual(seconds * 1000);
});

test('sends an undo only once, and determines the outcome from the document', async () => {
  const undo = async (answer: Promise<object>, shows: boolean | null) => {
    const send = vi.fn(() => answer);
    const result = sendWithoutRepeat('Rhino', send, async () => shows).catch((error: unknown) => error);
    await vi.advanceTimersByTimeAsync(40_000);
    expect(send).toHaveBeenCalledOnce();
    return result;
  };
  const never = new Promise<object>(() => {});
  const lost = () => Promise.reject(failure('lost'));
  expect(await undo(never, true)).toBeNull();
  expect(await undo(lost(), true)).toBeNull();
  expect(await undo(lost(), null)).toMatchObject({ code: 'lost' });
  expect(await undo(lost(), false)).toMatchObject({ message: 'Rhino did not get the request. Try again.' });
});
