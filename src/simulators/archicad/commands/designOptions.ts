import { REFUSED, Refusal } from '../Archicad';
import { type Project, perProject } from '../Project';
import { type Fields, guidOf, itemsOf, newGuid, recordsOf, textOf } from '../values';
import { type Commands, carryOut, changeable, done, each, elementOf, requiredText } from './command';

interface Named {
  readonly guid: string;
  readonly name: string;
}

interface Option extends Named {
  readonly id: string;
  readonly set: string;
}

interface Combination extends Named {
  readonly active: readonly string[];
}

interface Options {
  readonly sets: readonly Named[];
  readonly options: readonly Option[];
  readonly combinations: readonly Combination[];
}

const kept = perProject((): Options => {
  const set = { guid: newGuid(), name: 'Terrace' };
  const options = ['Deck', 'Winter Garden'].map((name, index) => ({
    guid: newGuid(),
    name,
    id: String(index + 1),
    set: set.guid,
  }));
  const combination = {
    guid: newGuid(),
    name: 'As built',
    active: options.slice(0, 1).map(({ guid }) => guid),
  };
  return { sets: [set], options, combinations: [combination] };
});

function change<Key extends keyof Options>(project: Project, key: Key, entries: Options[Key]): void {
  kept.set(project, { ...kept.of(project), [key]: entries });
}

function found<Entry extends Named>(entries: readonly Entry[], id: unknown): Entry {
  const guid = guidOf(id);
  const entry = entries.find((listed) => listed.guid === guid);
  if (!entry) throw new Refusal(REFUSED, 'There is no such design option');
  return entry;
}

const optionIds = (list: unknown): readonly string[] =>
  recordsOf(list).flatMap(({ designOptionId }) => guidOf(designOptionId) ?? []);

const references = (guids: readonly string[]): readonly Fields[] =>
  guids.map((guid) => ({ designOptionId: { guid } }));

/** Commands for design options, which are alternatives for parts of the project. */
export const designOptionCommands: Commands = {
  GetDesignOptionSets: ({ project }) => ({
    designOptionSets: kept.of(project).sets.map(({ guid, name }) => ({
      designOptionSetId: { guid },
      name,
      designOptions: references(
        kept
          .of(project)
          .options.filter(({ set }) => set === guid)
          .map((option) => option.guid),
      ),
    })),
  }),
  CreateDesignOptionSets: ({ project }, { designOptionSets }) => ({
    executionResults: itemsOf(designOptionSets).map((name) => {
      const made = { guid: newGuid(), name: requiredText(name, 'name') };
      change(project, 'sets', [...kept.of(project).sets, made]);
      return { success: true };
    }),
  }),
  RenameDesignOptionSets: ({ project }, { designOptionSets }) =>
    carryOut(designOptionSets, ({ designOptionSetId, name }) => {
      const old = found(kept.of(project).sets, designOptionSetId);
      const renamed = { ...old, name: requiredText(name, 'name') };
      change(
        project,
        'sets',
        kept.of(project).sets.map((set) => (set === old ? renamed : set)),
      );
    }),
  DeleteDesignOptionSets: (archicad, { designOptionSets }) =>
    carryOut(designOptionSets, ({ designOptionSetId }) => {
      const { project } = archicad;
      const { sets, options } = kept.of(project);
      const old = found(sets, designOptionSetId);
      for (const { guid } of options.filter(({ set }) => set === old.guid)) removeOption(project, guid);
      change(
        project,
        'sets',
        sets.filter((set) => set !== old),
      );
    }),

  GetDesignOptions: ({ project }) => ({
    designOptions: kept.of(project).options.map(({ guid, name, id, set }) => ({
      designOptionId: { guid },
      name,
      id,
      ownerSetName: kept.of(project).sets.find((listed) => listed.guid === set)?.name,
    })),
  }),
  CreateDesignOptions: ({ project }, { designOptions }) => ({
    designOptionIdsOrErrors: each(designOptions, ({ name, id, ownerSetName }) => {
      const set = kept.of(project).sets.find((listed) => listed.name === ownerSetName);
      if (!set) throw new Refusal(REFUSED, `There is no design option set “${textOf(ownerSetName)}”`);
      const made = { guid: newGuid(), name: requiredText(name, 'name'), id: textOf(id), set: set.guid };
      change(project, 'options', [...kept.of(project).options, made]);
      return { designOptionId: { guid: made.guid } };
    }),
  }),
  RenameDesignOptions: ({ project }, { designOptions }) =>
    carryOut(designOptions, ({ designOptionId, name, id }) => {
      const old = found(kept.of(project).options, designOptionId);
      const renamed = { ...old, name: textOf(name, old.name), id: textOf(id, old.id) };
      change(
        project,
        'options',
        kept.of(project).options.map((option) => (option === old ? renamed : option)),
      );
    }),
  DeleteDesignOptions: ({ project }, { designOptions }) =>
    carryOut(designOptions, ({ designOptionId }) =>
      removeOption(project, found(kept.of(project).options, designOptionId).guid),
    ),

  GetDesignOptionCombinations: ({ project }) => ({
    designOptionCombinations: kept.of(project).combinations.map(({ guid, name, active }) => ({
      designOptionCombinationId: { guid },
      name,
      activeDesignOptions: references(active),
    })),
  }),
  CreateDesignOptionCombinations: ({ project }, { designOptionCombinations }) =>
    carryOut(designOptionCombinations, ({ name, activeDesignOptions }) => {
      const made = {
        guid: newGuid(),
        name: requiredText(name, 'name'),
        active: optionIds(activeDesignOptions),
      };
      change(project, 'combinations', [...kept.of(project).combinations, made]);
    }),
  RenameDesignOptionCombinations: ({ project }, { designOptionCombinations }) =>
    carryOut(designOptionCombinations, ({ designOptionCombinationId, name }) =>
      changeCombination(project, designOptionCombinationId, { name: requiredText(name, 'name') }),
    ),
  SetActiveDesignOptionsInCombinations: ({ project }, { activeDesignOptionsInCombinations }) =>
    carryOut(activeDesignOptionsInCombinations, ({ designOptionCombinationId, activeDesignOptions }) =>
      changeCombination(project, designOptionCombinationId, { active: optionIds(activeDesignOptions) }),
    ),
  DeleteDesignOptionCombinations: ({ project }, { designOptionCombinations }) =>
    carryOut(designOptionCombinations, ({ designOptionCombinationId }) => {
      const { combinations } = kept.of(project);
      const old = found(combinations, designOptionCombinationId);
      change(
        project,
        'combinations',
        combinations.filter((combination) => combination !== old),
      );
    }),

  GetDesignOptionForElements: (archicad, { elements }) => ({
    designOptionsOfElements: each(elements, (entry) => {
      const { option } = elementOf(archicad, entry);
      const linked = kept.of(archicad.project).options.find(({ guid }) => guid === option);
      if (!linked) return { status: 'MainModel' };
      const set = kept.of(archicad.project).sets.find(({ guid }) => guid === linked.set);
      return {
        status: 'LinkedToDesignOption',
        designOptionId: { guid: linked.guid },
        name: linked.name,
        id: linked.id,
        ownerSetName: set?.name,
      };
    }),
  }),
  MoveElementsToDesignOptions: (archicad, { elementDesignOptionPairs }) =>
    carryOut(elementDesignOptionPairs, ({ elementId, designOptionId }) => {
      const { option, ...element } = changeable(archicad, { elementId });
      // Without a GUID, the element moves to the main model.
      const to = guidOf(designOptionId) && found(kept.of(archicad.project).options, designOptionId).guid;
      archicad.project.put({ ...element, ...(to && { option: to }) });
    }),

  GetDesignOptionCombinationOfWindow: ({ project }) => {
    const guid = project.kept.get('designOptionCombination');
    return guid ? { designOptionCombinationId: { guid } } : { status: 'MainModelOnly' };
  },
  SetDesignOptionCombinationOfWindow: ({ project }, { mainModelOnly, designOptionCombinationId }) => {
    const chosen =
      mainModelOnly === true ? null : found(kept.of(project).combinations, designOptionCombinationId).guid;
    project.kept.set('designOptionCombination', chosen);
    return done;
  },
};

/** Deletes a design option together with its elements. */
function removeOption(project: Project, guid: string): void {
  for (const element of project.elements.values()) if (element.option === guid) project.remove(element.guid);
  change(
    project,
    'options',
    kept.of(project).options.filter((option) => option.guid !== guid),
  );
}

function changeCombination(project: Project, id: unknown, changed: Partial<Combination>): void {
  const { combinations } = kept.of(project);
  const old = found(combinations, id);
  change(
    project,
    'combinations',
    combinations.map((combination) => (combination === old ? { ...old, ...changed } : combination)),
  );
}
