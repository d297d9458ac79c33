import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { keepEntered } from './keepEntered';

test('a dialog and its entered values are restored until it is closed', async () => {
  let kept: unknown = null;
  const unsent = {
    take: async () => ({ dialog: kept }),
    keep: (_place: string, _key: string, message: unknown) => {
      kept = JSON.parse(JSON.stringify(message));
    },
  };
  vi.stubGlobal('dolva', fakeDolva({ unsent }).api);
  const first = createArchicadEditorStore('/house.pln');
  const endFirst = keepEntered(first);
  const dialog = { id: 'command', command: 'file.projectNotes' } as const;
  first.getState().openDialog(dialog);
  first.getState().enter('notes', { city: 'Lindau' });
  endFirst();

  const second = createArchicadEditorStore('/house.pln');
  const endSecond = keepEntered(second);
  await expect.poll(() => second.getState().dialog).toEqual(dialog);
  expect(second.getState().entered).toEqual({ notes: { city: 'Lindau' } });
  second.getState().closeDialog();
  expect(kept).toBeNull();
  endSecond();
});

test('entered values are stored even while the user types without a pause', () => {
  vi.useFakeTimers();
  const keep = vi.fn();
  vi.stubGlobal('dolva', fakeDolva({ unsent: { keep, take: async () => ({}) } }).api);
  const store = createArchicadEditorStore('/house.pln');
  const end = keepEntered(store);
  store.getState().openDialog({ id: 'command', command: 'file.projectNotes' });
  for (const city of ['L', 'Li', 'Lin', 'Lind', 'Linda', 'Lindau']) {
    store.getState().enter('notes', { city });
    vi.advanceTimersByTime(100);
  }
  expect(keep).toHaveBeenCalled();
  end();
  vi.useRealTimers();
});
