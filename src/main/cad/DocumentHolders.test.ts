import { expect, test } from 'vitest';
import { DocumentHolders, type PortReport } from './DocumentHolders';
import { PortLocks } from './requests/PortLocks';

type Answer = PortReport<{ readonly port: number }> | null;
type Report = Answer | Promise<Answer>;

/** Simulates programs that respond as given for their port, and records which ports were asked. */
function programs(answers: Record<number, Report>) {
  const asked: number[] = [];
  const locks = new PortLocks();
  const holders = new DocumentHolders({
    ports: Object.keys(answers).map(Number),
    ask: async (port) => {
      asked.push(port);
      return answers[port] ?? null;
    },
    withLock: (port, task, priority) => locks.withLock(port, task, priority),
  });
  return { holders, locks, asked, answers };
}

const openAt = (port: number) => ({ status: 'open', holder: { port } }) as const;
const never = new Promise<never>(() => {});

test('a program that hangs doesn’t block requests to other programs', async () => {
  const { holders, asked } = programs({ 1: never, 2: openAt(2) });
  expect(await holders.find('/a')).toEqual(openAt(2));
  asked.length = 0;
  expect(await holders.whileOpen('/a', async ({ port }) => port)).toEqual({ status: 'open', result: 2 });
  expect(asked).toEqual([2]);
});

test('a document that is open in two programs belongs to the one on the lower port', async () => {
  const late = new Promise<Answer>((resolve) => setTimeout(() => resolve(openAt(1)), 20));
  const { holders } = programs({ 1: late, 2: openAt(2) });
  expect(await holders.find('/a')).toEqual(openAt(1));
});

test('doesn’t run a task if the user has opened another document while it waited for the lock', async () => {
  const { holders, locks, answers } = programs({ 1: openAt(1) });
  await holders.find('/a');
  const other = locks.withLock(1, async () => {
    answers[1] = { status: 'closed' };
  });
  const done: number[] = [];
  const asked = holders.whileOpen('/a', async ({ port }) => done.push(port));
  await other;
  expect(await asked).toEqual({ status: 'closed', isProgramRunning: true });
  expect(done).toEqual([]);
});

test('discards what was read if another document was opened in the meantime', async () => {
  const { holders, answers } = programs({ 1: openAt(1) });
  const kept: number[] = [];
  const asked = holders.whileOpen('/a', async ({ port }) => {
    answers[1] = { status: 'closed' };
    await holders.confirm('/a', port);
    kept.push(port);
  });
  expect(await asked).toEqual({ status: 'closed', isProgramRunning: true });
  expect(kept).toEqual([]);
});

test('finds a document in the program that has it open now', async () => {
  const { holders, answers } = programs({ 1: openAt(1), 2: { status: 'closed' } });
  await holders.find('/a');
  const changed: string[] = [];
  holders.changed.on((path) => changed.push(path));
  await holders.find('/a');
  Object.assign(answers, { 1: null, 2: openAt(2) });
  expect(await holders.whileOpen('/a', async ({ port }) => port)).toEqual({ status: 'open', result: 2 });
  expect(changed).toEqual(['/a']);
});

test.each([
  [
    'a dialog',
    { 1: { status: 'waiting', message: 'Answer it' } },
    { status: 'waiting', message: 'Answer it' },
  ],
  ['that no program is running', { 1: null }, { status: 'closed', isProgramRunning: false }],
  [
    'a program that can’t report its documents',
    { 1: { status: 'closed' }, 2: { status: 'unreachable', message: 'No answer' } },
    { status: 'unreachable', message: 'No answer' },
  ],
] as const)('reports %s', async (_, answers, held) => {
  const { holders } = programs(answers);
  expect(await holders.find('/a')).toEqual(held);
  expect(await holders.whileOpen('/a', async () => 'done')).toEqual(held);
});
