import {
  type DesignOption,
  type DesignOptionCombination,
  type DesignOptionSet,
  designOptionCombinationsIn,
  designOptionSetsIn,
  designOptionsIn,
} from '../../../../shared/cad/archicad/answers/designOptions';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { countedNoun } from '../../../kit/text/text';
import { readArchicad } from '../archicadReads';
import type { ProjectEdit } from '../dialogs/kit/useProjectEdits';
import { uniqueName } from '../dialogs/projectChoices';

type Ids = readonly string[];

type Named = Pick<DesignOption, 'guid' | 'name'>;

export interface DesignOptionsData {
  readonly sets: readonly DesignOptionSet[];
  readonly options: readonly DesignOption[];
  readonly combinations: readonly DesignOptionCombination[];
}

export type DesignOptionItem = DesignOptionSet | DesignOption | DesignOptionCombination;

export interface NameAndCode {
  readonly name: string;
  /** Only options have a code; otherwise empty. */
  readonly code: string;
}

/** Returns null unless Archicad responds to all requests. */
export async function readDesignOptions(src: string): Promise<DesignOptionsData | null> {
  const [sets, options, combinations] = await Promise.all([
    readArchicad(src, 'GetDesignOptionSets'),
    readArchicad(src, 'GetDesignOptions'),
    readArchicad(src, 'GetDesignOptionCombinations'),
  ]);
  if (!sets || !options || !combinations) return null;
  return {
    sets: designOptionSetsIn(sets),
    options: designOptionsIn(options),
    combinations: designOptionCombinationsIn(combinations),
  };
}

export const optionsOf = ({ options }: DesignOptionsData, set: DesignOptionSet): readonly DesignOption[] =>
  options.filter((option) => set.options.includes(option.guid) || option.set === set.name);

/** Returns the item itself if it is a set, or the set that an option belongs to. */
export function setOf(
  data: DesignOptionsData,
  item: DesignOptionItem | undefined,
): DesignOptionSet | undefined {
  if (item?.kind === 'set') return item;
  return item?.kind === 'option' ? data.sets.find((set) => optionsOf(data, set).includes(item)) : undefined;
}

/** Creates an edit that is undone in one step. */
const edit = (label: string, op: ArchicadOp, question?: ProjectEdit['question']): ProjectEdit => ({
  ops: [op],
  label,
  ...(question && { question }),
});

const namesOf = (items: readonly Named[]) => items.map(({ name }) => name);

export function addSet({ sets }: DesignOptionsData): ProjectEdit {
  const name = uniqueName('Option Set', namesOf(sets));
  return edit('Add a design option set', { op: 'ac.option.setCreate', name });
}

export function addOption(data: DesignOptionsData, set: DesignOptionSet): ProjectEdit {
  const name = uniqueName('Option', namesOf(data.options));
  const code = String(optionsOf(data, set).length + 1);
  return edit(`Add an option to ${set.name}`, { op: 'ac.option.create', set: set.name, name, code });
}

/** Adds a combination that shows the first option of each set. */
export function addCombination(data: DesignOptionsData): ProjectEdit {
  const name = uniqueName('Combination', namesOf(data.combinations));
  const active = data.sets.flatMap((set) => optionsOf(data, set)[0]?.guid ?? []);
  return edit('Add a design option combination', { op: 'ac.option.comboCreate', name, active });
}

export function deleteItem({ kind, guid, name }: DesignOptionItem): ProjectEdit {
  const question = (lost: string) => ({
    title: `Delete ${name}?`,
    description: `${lost} Dolva cannot undo this; Archicad's own Undo can.`,
  });
  switch (kind) {
    case 'set':
      return edit(
        `Delete the design option set ${name}`,
        { op: 'ac.option.setDelete', setIds: [guid] },
        question('Its options and the elements in them go too.'),
      );
    case 'option':
      return edit(
        `Delete the design option ${name}`,
        { op: 'ac.option.delete', optionIds: [guid] },
        question('The elements in it go too.'),
      );
    case 'combination':
      return edit(
        `Delete the combination ${name}`,
        { op: 'ac.option.comboDelete', comboIds: [guid] },
        question('Views showing it fall back to the main model.'),
      );
  }
}

export function renameItem(item: DesignOptionItem, { name, code }: NameAndCode): ProjectEdit {
  const { guid, name: before } = item;
  switch (item.kind) {
    case 'set':
      return edit(`Rename the design option set ${before}`, {
        op: 'ac.option.setRename',
        setId: guid,
        name,
        before,
      });
    case 'option':
      return edit(`Rename the design option ${before}`, {
        op: 'ac.option.rename',
        optionId: guid,
        name,
        code,
        before: { name: before, code: item.code },
      });
    case 'combination':
      return edit(`Rename the combination ${before}`, {
        op: 'ac.option.comboRename',
        comboId: guid,
        name,
        before,
      });
  }
}

/** Makes a combination show another option of a set, or none if `option` is empty. */
export function showOption(
  { guid, name, active: before }: DesignOptionCombination,
  ofSet: readonly DesignOption[],
  option: string,
): ProjectEdit {
  const others = before.filter((id) => !ofSet.some((known) => known.guid === id));
  const active = option === '' ? others : [...others, option];
  return edit(`Change the combination ${name}`, {
    op: 'ac.option.comboActive',
    comboId: guid,
    active,
    before,
  });
}

/** Moves elements into an option, or back to the main model if `option` is null. */
export const moveElements = (ids: Ids, option: DesignOption | null): ProjectEdit =>
  edit(`Move ${countedNoun(ids.length, 'element')} ${option ? `into ${option.name}` : 'to the main model'}`, {
    op: 'ac.option.move',
    pairs: ids.map((id) => ({ id, option: option?.guid ?? null })),
  });

export const knownNames = (item: DesignOptionItem): NameAndCode => ({
  name: item.name,
  code: item.kind === 'option' ? item.code : '',
});
