import type { ArchicadOp, OpStory } from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';
import { ArchicadBridgeError, elementGuids, recordsOf } from '../bridge';
import { numberOr, textOr } from '../values';
import type { EditedArchicad, OperationKinds, OpResult } from './kinds';
import { readDetails, refusalMessage } from './replies';

type Fields = Readonly<Record<string, unknown>>;

const CHANGE_MS = 30_000;

/** What the project has as a whole. */
export const project: OperationKinds<'ac.stories' | 'ac.prefs' | 'ac.projectNotes'> = {
  'ac.stories': {
    run: setStories,
    async inverse({ allowDelete }, archicad) {
      // What was on a deleted story is gone with it.
      if (allowDelete === true) return null;
      const before = (await readStories(archicad)).stories;
      return { undo: ({ failed }) => (failed.length > 0 ? [] : [{ op: 'ac.stories', stories: before }]) };
    },
  },
  'ac.prefs': {
    run: (archicad, { set }) => setWhole(archicad, 'SetProjectPreferences', set, 'preferences'),
    async inverse({ set }, archicad) {
      const preferenceTypes = Object.keys(set).map((name) => name.charAt(0).toUpperCase() + name.slice(1));
      const before = cutTo(set, await archicad.tapir('GetProjectPreferences', { preferenceTypes }));
      return { undo: ({ failed }) => (failed.length > 0 ? [] : [{ op: 'ac.prefs', set: before }]) };
    },
  },
  'ac.projectNotes': {
    run: (archicad, { set }) => setWhole(archicad, 'SetProjectNotes', set, 'projectNotes'),
    async inverse({ set }, archicad) {
      const notes = await archicad.tapir('GetProjectNotes');
      const before = Object.fromEntries(Object.keys(set).map((name) => [name, textOr(notes[name], '')]));
      return { undo: ({ failed }) => (failed.length > 0 ? [] : [{ op: 'ac.projectNotes', set: before }]) };
    },
  },
};

async function setWhole(
  archicad: EditedArchicad,
  command: string,
  set: Fields,
  id: string,
): Promise<Partial<OpResult>> {
  const message = refusalMessage(await archicad.tapir(command, set));
  return message === null ? {} : { failed: [{ id, message }] };
}

/** The current values of what an edit sets, however deep; what isn't known is left out. */
function cutTo(set: Fields, current: Fields): Fields {
  return Object.fromEntries(
    Object.entries(set).flatMap(([name, value]) => {
      const old = current[name];
      if (old === undefined) return [];
      return [[name, isRecord(value) && isRecord(old) ? cutTo(value, old) : old]];
    }),
  );
}

async function readStories(
  archicad: EditedArchicad,
): Promise<{ readonly stories: readonly OpStory[]; readonly active: number }> {
  const reply = await archicad.tapir('GetStories');
  return {
    active: numberOr(reply.actStory, 0),
    stories: recordsOf(reply.stories).map(({ index, name, level, dispOnSections }) => ({
      index: numberOr(index, 0),
      name: textOr(name, ''),
      level: numberOr(level, 0),
      dispOnSections: dispOnSections !== false,
    })),
  };
}

async function setStories(
  archicad: EditedArchicad,
  { stories: wanted, allowDelete }: ArchicadOp<'ac.stories'>,
): Promise<Partial<OpResult>> {
  const failedWith = (message: string) => ({ failed: [{ id: 'stories', message }] });
  const { stories: current, active } = await readStories(archicad);
  const gone = current.filter(({ index }) => !wanted.some((story) => story.index === index));
  for (const { index } of allowDelete === true ? [] : gone) {
    const count = await storyElementCount(archicad, index, active);
    if (count === null) return failedWith(`Archicad could not say whether story ${index} is empty.`);
    const elements = count === 1 ? 'an element' : `${count} elements`;
    if (count > 0) {
      return failedWith(`Story ${index} has ${elements} on it now, so Dolva does not delete it.`);
    }
  }
  const refusal = refusalMessage(await archicad.tapir('SetStories', { stories: wanted }));
  return refusal === null ? {} : failedWith(refusal);
}

/** Null unless Archicad tells of every element there where it belongs. */
export async function storyElementCount(
  archicad: EditedArchicad,
  story: number,
  active: number,
): Promise<number | null> {
  const show = async (storyIndex: number) => {
    const parameters = { windowType: 'FloorPlan', storyIndex };
    const refusal = refusalMessage(await archicad.tapir('ChangeWindow', parameters, CHANGE_MS));
    if (refusal !== null) throw new ArchicadBridgeError('command_failed', 'ChangeWindow', refusal);
  };
  try {
    await show(story);
    const { elements } = await archicad.tapir('GetAllElements', { filters: ['OnActualFloor'] });
    const ids = elementGuids(elements);
    const floors = await readDetails(archicad, ids, ['floorIndex']);
    const known = ids.map((id) => numberOr(floors.get(id)?.floorIndex, null));
    return known.includes(null) ? null : known.filter((index) => index === story).length;
  } catch {
    return null;
  } finally {
    await show(active).catch(() => {});
  }
}
