import { storiesIn, writtenStory } from '../../../../shared/cad/archicad/answers/stories';
import type { ArchicadOp, OpStory } from '../../../../shared/cad/archicad/operations';
import { numberOr } from '../../../../shared/read';
import { ArchicadBridgeError, elementGuids } from '../../bridge';
import { readDetails, refusalMessage } from '../replies';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

const CHANGE_MS = 30_000;

const CHANGED_MEANWHILE =
  'The stories were changed in Archicad in the meantime. Open Story Settings again to see the current ones';

export const stories = {
  'ac.stories': {
    run: setStories,
    async inverse(op, archicad) {
      // The elements on a deleted story can't be restored.
      if (op.allowDelete && op.allowDelete.length > 0) return null;
      const before = (await readStories(archicad)).stories;
      const written = storiesToWrite(op, before);
      if (!written) return { undo: () => [] };
      // Stories that are added later don't belong to this step, so the undo keeps them.
      return {
        undo: ({ failed }) =>
          failed.length > 0 ? [] : [{ op: 'ac.stories', stories: before, before: written }],
      };
    },
  },
} satisfies Partial<OperationKinds>;

async function readStories(
  archicad: EditedArchicad,
): Promise<{ readonly stories: readonly OpStory[]; readonly active: number }> {
  const reply = await archicad.tapir('GetStories');
  return { active: numberOr(reply.actStory, 0), stories: storiesIn(reply).map(writtenStory) };
}

const byIndex = (list: readonly OpStory[]) => new Map(list.map((story) => [story.index, story]));

const isSame = (one: OpStory, other: OpStory): boolean =>
  one.name === other.name && one.level === other.level && one.dispOnSections === other.dispOnSections;

/**
 * Returns the complete list of stories for Archicad, which deletes all stories that are missing from it.
 * Whatever the edit doesn't change keeps its current value. Returns null if the edit and someone else have
 * changed the same story.
 */
function storiesToWrite(
  { stories: wanted, before = [] }: ArchicadOp<'ac.stories'>,
  current: readonly OpStory[],
): readonly OpStory[] | null {
  if (before.length === 0) return wanted;
  const known = byIndex(before);
  const requested = byIndex(wanted);
  const present = byIndex(current);
  const written: OpStory[] = [];
  for (const index of [...new Set([...requested.keys(), ...present.keys()])].sort((a, b) => a - b)) {
    const old = known.get(index);
    const story = requested.get(index);
    const now = present.get(index);
    if (!old) {
      if (story && now) return null;
      written.push(...[story ?? now].filter((each) => each !== undefined));
    } else if (story && now) {
      // A story with another name may be a different story.
      if (!isSame(old, story) && old.name !== now.name) return null;
      written.push({
        index,
        name: story.name === old.name ? now.name : story.name,
        level: story.level === old.level ? now.level : story.level,
        dispOnSections:
          story.dispOnSections === old.dispOnSections ? now.dispOnSections : story.dispOnSections,
      });
    } else if (story && !isSame(old, story)) return null;
  }
  return written;
}

/**
 * Returns an error message if a story would be higher than the one above it, otherwise null. Archicad accepts
 * such levels, and the stories would overlap.
 */
function levelRefusal(written: readonly OpStory[]): string | null {
  const ordered = written.toSorted((a, b) => a.index - b.index);
  const lowerIndex = ordered.findIndex(({ level }, at) => level > (ordered[at + 1]?.level ?? level));
  const [story, above] = ordered.slice(lowerIndex);
  return lowerIndex < 0
    ? null
    : `“${story?.name}” would be higher than “${above?.name}” above it. Give it a lower elevation.`;
}

async function setStories(
  archicad: EditedArchicad,
  op: ArchicadOp<'ac.stories'>,
): Promise<Partial<OpResult>> {
  const failedWith = (message: string) => ({ failed: [{ id: 'stories', message }] });
  const { stories: current, active } = await readStories(archicad);
  const written = storiesToWrite(op, current);
  if (!written) return { failed: [{ id: 'stories', message: CHANGED_MEANWHILE, isHeldBack: true }] };
  const wrongLevel = levelRefusal(written);
  if (wrongLevel !== null) return failedWith(wrongLevel);
  const deleted = current.filter(({ index }) => !written.some((story) => story.index === index));
  for (const { index } of deleted.filter((story) => !op.allowDelete?.includes(story.index))) {
    const count = await storyElementCount(archicad, index, active);
    if (count === null) return failedWith(`Archicad could not say whether story ${index} is empty.`);
    const elements = count === 1 ? 'an element' : `${count} elements`;
    if (count > 0) {
      return failedWith(`Story ${index} has ${elements} on it now, so Dolva does not delete it.`);
    }
  }
  const refusal = refusalMessage(await archicad.tapir('SetStories', { stories: written }));
  return refusal === null ? {} : failedWith(refusal);
}

/**
 * Returns the number of elements on a story, or null if Archicad doesn't report the story of each element.
 */
async function storyElementCount(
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
