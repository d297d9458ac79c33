import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';
import { noteSlowEdit, sentFromQueue } from './noteSlowEdit';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const labels = () => [...UnfinishedWorkStore.getState().work.values()].map(({ label }) => label);

it('an edit counts as unfinished from one second until its response, unless a queue keeps it', async () => {
  let respond = () => {};
  const response = new Promise<void>((resolve) => {
    respond = resolve;
  });
  sentFromQueue.add('kept');
  const sent = ['new', 'kept'].map((id) =>
    noteSlowEdit({ src: '/House.rvt', id, label: `Move ${id}`, program: 'Revit' }, response),
  );
  await vi.advanceTimersByTimeAsync(999);
  expect(labels()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(labels()).toEqual(['“Move new” isn’t in Revit yet']);
  respond();
  await Promise.all(sent);
  expect(labels()).toEqual([]);
  sentFromQueue.clear();
});
