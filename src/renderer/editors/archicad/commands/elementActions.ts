import { toast } from 'sonner';
import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import { recordsOf } from '../../../../shared/read';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { countedNoun } from '../../../kit/text/text';
import { elementRefs, readArchicad } from '../archicadReads';
import type { ArchicadEditor } from '../editorTypes';
import { centreOfElements, selectionCentre } from '../geometry/outlines';
import { roundCoord } from '../geometry/points';
import { activeDatabaseId, activePlan } from '../store/readers';
import { noteCopyIn } from '../tools/modify/lastCopy';
import { storyOfElements } from '../tools/modify/presentClipboard';
import { deleteHole } from '../tools/nodes/areaEdits';
import { shownStory } from '../tools/toolSession';
import { CHANGES } from './kit';

/** The functions in this file are the longer actions of commands on selected elements. */

export function selectedElements({ store }: ArchicadEditor) {
  const state = store.getState();
  const selected = new Set(state.selected);
  return activePlan(state)?.elements.filter(({ guid }) => selected.has(guid)) ?? [];
}

export const runs =
  (op: 'ac.group' | 'ac.lock' | 'ac.unlock') =>
  ({ edits }: ArchicadEditor) =>
    void edits.runEdit({ op });

export const reserves = (op: 'ac.reserve' | 'ac.release') => ({
  ...CHANGES,
  run({ store, edits }: ArchicadEditor) {
    if (store.getState().teamwork) void edits.runEdit({ op });
    else toast.message('This is not a Teamwork project: every element can be edited.');
  },
});

export function copies(cut: boolean) {
  return (editor: ArchicadEditor) => {
    const state = editor.store.getState();
    const elements = selectedElements(editor);
    const base = centreOfElements(elements);
    const story = shownStory(state);
    if (!base || !story) {
      toast.message(`${cut ? 'Cut' : 'Copy'}: select elements on a floor plan or a worksheet first.`);
      return;
    }
    const databaseId = activeDatabaseId(state);
    const ids = elements.map(({ guid }) => guid);
    noteCopyIn(state.src);
    state.setClipboard({
      ids,
      cut,
      story: storyOfElements(elements) ?? story.index,
      base,
      ...(databaseId !== null && { databaseId }),
    });
    const noun = countedNoun(ids.length, 'element');
    toast.message(cut ? `Cut ${noun}: Paste moves them.` : `Copied ${noun}.`);
  };
}

export const turns = (clockwise: boolean) => (editor: ArchicadEditor) => {
  const state = editor.store.getState();
  if (!shownStory(state)) {
    toast.message('Quick Rotate works on a floor plan or a worksheet: open one first.');
    return;
  }
  const plan = activePlan(state);
  const centre = plan && selectionCentre(plan, state.selected);
  if (!centre) {
    toast.message('Quick Rotate: select elements on this view first.');
    return;
  }
  void editor.edits.runEdit({
    op: 'ac.rotate',
    origin: [roundCoord(centre.x), roundCoord(centre.y)],
    angle: clockwise ? -Math.PI / 2 : Math.PI / 2,
    keepSelection: true,
    label: clockwise ? 'Quick Rotate Clockwise' : 'Quick Rotate Counter-Clockwise',
  });
};

/** Changes the display order among the elements of the active view. A worksheet has an order of its own. */
export const stacks = (toFront: boolean) => (editor: ArchicadEditor) => {
  const state = editor.store.getState();
  const story = activeDatabaseId(state) === null ? shownStory(state)?.index : undefined;
  const indexes = (activePlan(state)?.elements ?? [])
    .filter((element) => story === undefined || element.story === story)
    .map(({ drawIndex }) => drawIndex);
  const top = indexes.reduce((highest, index) => Math.max(highest, index), 1);
  void editor.edits.runEdit({ op: 'ac.header', set: { drawIndex: toFront ? top + 1 : 1 } });
};

export async function ungroup({ src, store, edits }: ArchicadEditor): Promise<void> {
  const ids = store.getState().selected;
  const answer = await readArchicad(src, 'GetGroupsOfElements', { elements: elementRefs(ids) });
  const guids = recordsOf(answer?.groupGuids).flatMap((entry) => {
    return namedGuidOf(entry?.groupId) ?? [];
  });
  if (guids.length === 0) toast.message('The selection is not in a group.');
  else await edits.runEdit({ op: 'ac.ungroup', groupIds: [...new Set(guids)] }, ids);
}

export async function toggleSuspendGroups({ src, store }: ArchicadEditor): Promise<void> {
  const suspend = !store.getState().groupsSuspended;
  const answer = await dolva.archicad
    .ui(src, { route: 'suspend_groups', body: { suspend } })
    .catch((error: unknown) => ({ ok: false as const, message: coreErrorMessage(error) }));
  if (!answer.ok) {
    toast.error(answer.message || 'Archicad did not change Suspend Groups.');
    return;
  }
  store.getState().suspendGroups(suspend);
  toast.message(
    suspend
      ? 'Groups suspended: elements of a group select one by one.'
      : 'Groups are back: a click selects the whole group.',
  );
}

export function trimToRoof(editor: ArchicadEditor): void {
  const elements = selectedElements(editor);
  const trimming = elements.filter(({ type }) => type === 'Roof' || type === 'Shell');
  const others = elements.length - trimming.length;
  const [first] = trimming;
  if (!first || others === 0) {
    toast.message('Trim Elements to Roof/Shell: select the roofs or shells and the elements they trim.');
    return;
  }
  const to = trimming.length > 1 ? 'roofs and shells' : `a ${first.type.toLowerCase()}`;
  const ids = elements.map(({ guid }) => guid);
  const label = `Trim ${countedNoun(others, 'element')} to ${to}`;
  void editor.edits.runEdit({ op: 'ac.trim', label }, ids);
}

export function untrim({ store, edits }: ArchicadEditor): void {
  const { selected } = store.getState();
  const label = `Remove the trims of ${countedNoun(selected.length, 'element')}`;
  void edits.runEdit({ op: 'ac.untrim', elements: selected, label }, selected);
}

export function merge({ store, edits }: ArchicadEditor): void {
  const { selected: ids } = store.getState();
  if (ids.length < 2) {
    toast.message('Merge: select the elements to merge.');
    return;
  }
  const label = `Merge ${ids.length} elements`;
  store.getState().ask({
    title: `${label}?`,
    description:
      "Archicad cleans up their junctions. Dolva cannot undo a merge (Archicad's API has no unmerge); Archicad's own Undo can.",
    confirmLabel: 'Merge',
    onConfirm: () => void edits.runEdit({ op: 'ac.merge', label }, ids),
  });
}

export function intersect({ store, edits }: ArchicadEditor): void {
  const [a, b, ...more] = store.getState().selected;
  if (a === undefined || b === undefined || more.length > 0) {
    toast.message('Intersect: select two straight walls, beams or lines.');
    return;
  }
  void edits.runEdit({ op: 'ac.geom', command: 'intersect', pairs: [[a, b]] }, [a, b]);
}

export function deletes(editor: ArchicadEditor): void {
  const { pickedHole } = editor.store.getState();
  if (pickedHole) {
    void deleteHole(editor, pickedHole).then((refusal) => refusal && toast.message(refusal));
  } else editor.edits.deleteSelection();
}

export function fillet({ store }: ArchicadEditor): void {
  const { selected, openDialog } = store.getState();
  if (selected.length === 2) openDialog({ id: 'fillet' });
  else toast.message('Fillet/Chamfer: select two straight walls or two straight lines.');
}
