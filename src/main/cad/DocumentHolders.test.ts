import { expect, test } from 'vitest';
import { DocumentHolders, type HeldThere } from './DocumentHolders';
import { PortLocks } from './PortLocks';

type There = HeldThere<{ readonly port: number }> | null | Promise<never>;

/** Simulates programs that respond as given for their port, and records which ports were asked. */
function programs(answers: Record<number, There>) {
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

test('one that hangs holds up nobody who works in another', async () => {
  const { holders, asked } = programs({ 1: never, 2: openAt(2) });
  expect(await holders.find('/a')).toEqual(openAt(2));
  asked.length = 0;
  expect(await holders.whileOpen('/a', async ({ port }) => port)).toEqual({ status: 'open', result: 2 });
  expect(asked).toEqual([2]);
});

test('nothing is done in a program whose user opened another document while the lock was waited for', async () => {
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

test('what was read while another document was opened there is not kept', async () => {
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

test('a document is followed to the program that has it now', async () => {
  const { holders, answers } = programs({ 1: openAt(1), 2: { status: 'closed' } });
  await holders.find('/a');
  const told: string[] = [];
  holders.changed.on((path) => told.push(path));
  await holders.find('/a');
  Object.assign(answers, { 1: null, 2: openAt(2) });
  expect(await holders.whileOpen('/a', async ({ port }) => port)).toEqual({ status: 'open', result: 2 });
  expect(told).toEqual(['/a']);
});

test.each([
  [
    'a dialog',
    { 1: { status: 'waiting', message: 'Answer it' } },
    { status: 'waiting', message: 'Answer it' },
  ],
  ['no such program', { 1: null }, { status: 'closed', isProgramRunning: false }],
  [
    'another document, and a program that can’t say what it has open',
    { 1: { status: 'closed' }, 2: { status: 'unreachable', message: 'No answer' } },
    { status: 'unreachable', message: 'No answer' },
  ],
] as const)('%s is told as such', async (_, answers, held) => {
  const { holders } = programs(answers);
  expect(await holders.find('/a')).toEqual(held);
  expect(await holders.whileOpen('/a', async () => 'done')).toEqual(held);
});
