import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { ArchicadEditor } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { ungroup } from './elementActions';

test('Ungroup sends each group of the selection once and ignores elements without a group', async () => {
  const groups = ['G', 'G', '00000000-0000-0000-0000-000000000000'];
  const call = async () => ({
    ok: true as const,
    result: { groupGuids: groups.map((guid) => ({ groupId: { guid } })) },
  });
  globalThis.dolva = fakeDolva({ archicad: { call } }).api;
  const showMessage = vi.spyOn(toast, 'message').mockReturnValue('');
  const runEdit = vi.fn();
  const store = createArchicadEditorStore('/house.pln');
  const editor = { src: '/house.pln', store, edits: { runEdit } } as unknown as ArchicadEditor;
  await ungroup(editor);
  expect(runEdit.mock.calls).toEqual([[{ op: 'ac.ungroup', groupIds: ['G'] }, []]]);
  groups.splice(0, 2);
  await ungroup(editor);
  expect(runEdit).toHaveBeenCalledOnce();
  expect(showMessage).toHaveBeenCalledWith('The selection is not in a group.');
});
