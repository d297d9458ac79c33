import { expect, test, vi } from 'vitest';
import type { ArchicadProjectRequest } from '../../../../shared/cad/archicad/link';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { ArchicadEditor, ArchicadEditorState } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { projectCommands } from './project';

test('edits that are queued while the user chooses another project are mentioned before it opens', async () => {
  const store = createArchicadEditorStore('/house.pln');
  const sent: ArchicadProjectRequest[] = [];
  const { api } = fakeDolva({
    archicad: {
      async project(_path, request) {
        sent.push(request);
        if (request.file !== 'choose') return { status: 'canceled' };
        store.getState().setPending([{}] as unknown as ArchicadEditorState['pending']);
        return { status: 'chosen' };
      },
    },
  });
  globalThis.dolva = api;
  const open = projectCommands.find(({ id }) => id === 'file.open');
  open?.run?.({ src: '/house.pln', store } as ArchicadEditor);
  await vi.waitFor(() => expect(store.getState().confirm?.title).toBe('Leave 1 queued edit behind?'));
  expect(sent).toEqual([{ action: 'open', file: 'choose' }]);
  store.getState().confirm?.onConfirm();
  await vi.waitFor(() => expect(sent.at(-1)).toEqual({ action: 'open', file: 'take' }));
});
