import { appendFileSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JournalLine } from '../../../shared/cad/live';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { JournalFile } from './JournalFile';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }));
afterEach(() => void vi.useRealTimers());

const open = () => {
  const folder = temporaryFolder();
  return new JournalFile(join(folder, 'kept/changes.jsonl'), join(folder, 'house.pln'));
};

test('returns lines in order, without incomplete ones and those of other documents', async () => {
  const journal = open();
  expect(await journal.tail(5)).toEqual([]);
  await Promise.all([journal.append({ ids: ['A'] }), journal.append({ t: '2000', kind: 'opened' })]);
  appendFileSync(journal.path, '{"t":"1999"}\r\n{"t":"2999","document_path":"/barn.pln"}\n[1]\n{"t":"29');
  const times = (lines: readonly JournalLine[]) => lines.map(({ t }) => t.slice(0, 2));
  expect(times(await journal.tail(5))).toEqual(['19', '20', '20']);
  expect(await journal.tail(0)).toMatchObject([{ ids: ['A'] }]);
});

test('reads past lines that name thousands of elements', async () => {
  const journal = open();
  const ids = Array.from({ length: 60_000 }, (_, index) => `ÄÄ0F113C0F-5767-4D55-A8EC-${index}`);
  for (let index = 0; index < 50; index += 1) {
    await journal.append({ t: String(index + 10), ...(index % 17 === 0 && { ids }) });
  }
  expect((await journal.tail(200)).map(({ t }) => Number(t))).toEqual(
    ids.slice(0, 50).map((_, at) => at + 10),
  );
  expect(await journal.tail(2)).toMatchObject([{ t: '58' }, { t: '59' }]);
});

test('reports lines of other processes once, even after the file was truncated or a character was incomplete', async () => {
  const journal = open();
  await journal.append({ kind: 'before' });
  const reported: unknown[] = [];
  const stop = journal.follow((lines) => reported.push(...lines.map(({ kind }) => kind)));
  const expectReported = async (count: number) => {
    await vi.advanceTimersByTimeAsync(1500);
    await vi.waitFor(() => expect(reported.length).toBe(count));
  };
  const add = (text: string) => appendFileSync(journal.path, text);
  await new Promise((resolve) => setTimeout(resolve, 50));
  add('{"t":"1","kind":"Küche"}\n{"t":"2",');
  await expectReported(1);
  add('"kind":"rest"}\n');
  await expectReported(2);
  // This is more than one check reads. Only the complete lines at the end are reported, each of them once.
  add(`${'ü'.repeat(2_100_000)}\n${'ü'.repeat(2_000_000)}\n{"t":"3","kind":"end"}\n`);
  await expectReported(3);
  add('{"t":"4","kind":"next"}\n');
  await expectReported(4);
  truncateSync(journal.path);
  await expectReported(4);
  add('{"t":"5","kind":"anew"}\n');
  await expectReported(5);
  stop();
  expect(reported).toEqual(['Küche', 'rest', 'end', 'next', 'anew']);
});
