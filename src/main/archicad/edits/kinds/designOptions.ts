import { NULL_GUID, namedGuidOf } from '../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../shared/isRecord';
import { itemsOf, recordsOf, textOr } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { writeUnlessChanged } from '../heldBack';
import { elementId, madeGuid, perIdOutcome, refusalMessage, sendToEach } from '../replies';
import { deleteMade, restoreBefore } from '../undo/inverses';
import { creationFailed, madeAttribute } from './definitions';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

const SETS = ['designOptionSets', 'designOptionSetId'] as const;
const OPTIONS = ['designOptions', 'designOptionId'] as const;
const COMBINATIONS = ['designOptionCombinations', 'designOptionCombinationId'] as const;

const references = (options: Ids): readonly Fields[] => options.map((guid) => ({ designOptionId: { guid } }));

/** Operations on design options, which are variants of parts of the project. */
export const designOptions = {
  'ac.option.move': {
    touches: ({ pairs }) => pairs.map(({ id }) => id),
    async run(archicad, { pairs }) {
      const elementDesignOptionPairs = pairs.map(({ id, option }) => ({
        ...elementId(id),
        designOptionId: { guid: option ?? NULL_GUID },
      }));
      const reply = await archicad.tapir('MoveElementsToDesignOptions', { elementDesignOptionPairs });
      return perIdOutcome(
        reply,
        pairs.map(({ id }) => id),
      );
    },
    async inverse({ pairs }, archicad) {
      const ids = pairs.map(({ id }) => id);
      const before = await readOptions(archicad, ids);
      return {
        undo({ ok }) {
          if (ok.some((id) => !before.has(id))) return null;
          const changed = ok.map((id) => ({ id, option: before.get(id) ?? null }));
          return changed.length > 0 ? [{ op: 'ac.option.move', pairs: changed }] : [];
        },
      };
    },
  },

  'ac.option.setCreate': {
    run: (archicad, { name }) => createNamed(archicad, 'DesignOptionSet', SETS, name, name),
    inverse: deleteMade((setIds) => ({ op: 'ac.option.setDelete', setIds })),
  },
  'ac.option.setRename': {
    run: (archicad, { setId, name, before }) =>
      change(
        archicad,
        ['GetDesignOptionSets', ...SETS],
        setId,
        { name },
        { name: before ?? undefined },
        (set) => sendToEach(archicad, ['RenameDesignOptionSets', ...SETS], [setId], set),
      ),
    inverse: restoreBefore(({ setId, name, before }) => ({
      op: 'ac.option.setRename',
      setId,
      name: before ?? '',
      before: name,
    })),
  },
  'ac.option.setDelete': {
    run: (archicad, { setIds }) => sendToEach(archicad, ['DeleteDesignOptionSets', ...SETS], setIds),
    inverse: null,
  },

  'ac.option.create': {
    async run(archicad, { name, code, set }) {
      const parameters = { designOptions: [{ name, id: code, ownerSetName: set }] };
      const [entry] = itemsOf(
        (await archicad.tapir('CreateDesignOptions', parameters)).designOptionIdsOrErrors,
      );
      return (
        madeAttribute('DesignOption', madeGuid(entry, 'designOptionId')) ??
        creationFailed(name, entry, 'Archicad did not create the option')
      );
    },
    inverse: deleteMade((optionIds) => ({ op: 'ac.option.delete', optionIds })),
  },
  'ac.option.rename': {
    run: (archicad, { optionId, name, code, before }) => {
      const old = { name: before?.name, id: before?.code };
      return change(archicad, ['GetDesignOptions', ...OPTIONS], optionId, { name, id: code }, old, (set) =>
        sendToEach(archicad, ['RenameDesignOptions', ...OPTIONS], [optionId], set),
      );
    },
    inverse: restoreBefore(({ optionId, name, code, before }) => ({
      op: 'ac.option.rename',
      optionId,
      ...before,
      before: { name, code },
    })),
  },
  'ac.option.delete': {
    run: (archicad, { optionIds }) => sendToEach(archicad, ['DeleteDesignOptions', ...OPTIONS], optionIds),
    inverse: null,
  },

  'ac.option.comboCreate': {
    run(archicad, { name, active }) {
      const made = { name, activeDesignOptions: references(active) };
      return createNamed(archicad, 'DesignOptionCombination', COMBINATIONS, name, made);
    },
    inverse: deleteMade((comboIds) => ({ op: 'ac.option.comboDelete', comboIds })),
  },
  'ac.option.comboRename': {
    run: (archicad, { comboId, name, before }) => {
      const list = ['GetDesignOptionCombinations', ...COMBINATIONS] as const;
      return change(archicad, list, comboId, { name }, { name: before ?? undefined }, (set) =>
        sendToEach(archicad, ['RenameDesignOptionCombinations', ...COMBINATIONS], [comboId], set),
      );
    },
    inverse: restoreBefore(({ comboId, name, before }) => ({
      op: 'ac.option.comboRename',
      comboId,
      name: before ?? '',
      before: name,
    })),
  },
  'ac.option.comboActive': {
    run(archicad, { comboId, active, before }) {
      const [, idField] = COMBINATIONS;
      const list = 'activeDesignOptionsInCombinations';
      const fields = { activeDesignOptions: references(active) };
      const old = { activeDesignOptions: before };
      const combinations = ['GetDesignOptionCombinations', ...COMBINATIONS] as const;
      return change(archicad, combinations, comboId, { activeDesignOptions: active }, old, () =>
        sendToEach(archicad, ['SetActiveDesignOptionsInCombinations', list, idField], [comboId], fields),
      );
    },
    inverse: restoreBefore(({ comboId, active, before }) => ({
      op: 'ac.option.comboActive',
      comboId,
      active: before,
      before: active,
    })),
  },
  'ac.option.comboDelete': {
    run: (archicad, { comboIds }) =>
      sendToEach(archicad, ['DeleteDesignOptionCombinations', ...COMBINATIONS], comboIds),
    inverse: null,
  },
} satisfies Partial<OperationKinds>;

/** Changes an entry of one of the three lists. Its fields have the same names for reading and writing. */
const change = (
  archicad: EditedArchicad,
  [command, list, idField]: readonly [command: string, list: string, idField: string],
  guid: string,
  set: Fields,
  before: Fields,
  write: (set: Fields) => Promise<Partial<OpResult>>,
) =>
  writeUnlessChanged(archicad, {
    set,
    before,
    async readNow() {
      const entry = recordsOf((await archicad.tapir(command))[list]).find(
        (listed) => namedGuidOf(listed[idField]) === guid,
      );
      const active = recordsOf(entry?.activeDesignOptions).map((option) =>
        namedGuidOf(option.designOptionId),
      );
      return entry && { ...entry, activeDesignOptions: active };
    },
    nameOf: ({ name }) => textOr(name, ''),
    write,
  });

/**
 * Creates an entry and looks up its id by name, because Archicad doesn't return it. The last match is the
 * newest.
 */
async function createNamed(
  archicad: EditedArchicad,
  type: 'DesignOptionSet' | 'DesignOptionCombination',
  [list, idField]: typeof SETS | typeof COMBINATIONS,
  name: string,
  sent: unknown,
): Promise<Partial<OpResult>> {
  const reply = await archicad.tapir(`Create${type}s`, { [list]: [sent] });
  const message = refusalMessage(itemsOf(reply.executionResults)[0]);
  if (message !== null) return { failed: [{ id: name, message }] };
  const all = recordsOf((await archicad.tapir(`Get${type}s`))[list]);
  return (
    madeAttribute(
      type,
      madeGuid(
        all.findLast((entry) => entry.name === name),
        idField,
      ),
    ) ?? {}
  );
}

/**
 * Returns the design option of each element, or null for the main model. Elements are missing if Archicad
 * can't report their option.
 */
export async function readOptions(
  archicad: EditedArchicad,
  ids: Ids,
): Promise<ReadonlyMap<string, string | null>> {
  const reply = await archicad.tapir('GetDesignOptionForElements', { elements: elementsOf(ids) });
  const entries = itemsOf(reply.designOptionsOfElements);
  return new Map(
    ids.flatMap((id, index) => {
      const entry = entries[index];
      if (!isRecord(entry) || entry.error) return [];
      return [[id, namedGuidOf(entry.designOptionId)]];
    }),
  );
}
