import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import type { ArchicadEditor, ArchicadEditorState } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { projectCommands } from './project';

test('opening another project says which queued edits stay behind', async () => {
  const store = createArchicadEditorStore('/house.pln');
  store.getState().setPending([{}] as unknown as ArchicadEditorState['pending']);
  const project = async () => ({ status: 'ok', path: '/barn.pln' }) as const;
  globalThis.dolva = fakeDolva({ archicad: { project } }).api;
  const toasts = spyOnToasts();
  const open = projectCommands.find(({ id }) => id === 'file.open');
  open?.run?.({ src: '/house.pln', store } as ArchicadEditor);
  const text =
    'barn.pln is open in Archicad and in a new tab. 1 queued edit waits until Archicad has house.pln open again.';
  await vi.waitFor(() => expect(toasts.texts).toEqual([text]));
});
