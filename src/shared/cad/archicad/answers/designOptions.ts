import { recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

interface Named {
  readonly guid: string;
  readonly name: string;
}

export interface DesignOptionSet extends Named {
  readonly kind: 'set';
  /** GUIDs of the options in this set. Archicad may not list all of them. */
  readonly options: readonly string[];
}

export interface DesignOption extends Named {
  readonly kind: 'option';
  readonly code: string;
  /** Name of the set that contains the option. */
  readonly set: string;
}

/** A selection of one option from each set. */
export interface DesignOptionCombination extends Named {
  readonly kind: 'combination';
  readonly active: readonly string[];
}

const optionIds = (list: unknown): readonly string[] =>
  recordsOf(list).flatMap(({ designOptionId }) => namedGuidOf(designOptionId) ?? []);

/** Reads the sets in a response to "GetDesignOptionSets". */
export const designOptionSetsIn = ({ designOptionSets }: Fields): readonly DesignOptionSet[] =>
  recordsOf(designOptionSets).flatMap((entry): DesignOptionSet | [] => {
    const guid = namedGuidOf(entry.designOptionSetId);
    return guid === null
      ? []
      : { kind: 'set', guid, name: textOr(entry.name, ''), options: optionIds(entry.designOptions) };
  });

/** Reads the options in a response to "GetDesignOptions". */
export const designOptionsIn = ({ designOptions }: Fields): readonly DesignOption[] =>
  recordsOf(designOptions).flatMap((entry) => designOptionIn(entry) ?? []);

/** Reads the option in an entry of a response to "GetDesignOptions" or "GetDesignOptionForElements". */
export function designOptionIn({ designOptionId, name, id, ownerSetName }: Fields): DesignOption | null {
  const guid = namedGuidOf(designOptionId);
  return guid === null
    ? null
    : { kind: 'option', guid, name: textOr(name, ''), code: textOr(id, ''), set: textOr(ownerSetName, '') };
}

/** Reads the combinations in a response to "GetDesignOptionCombinations". */
export const designOptionCombinationsIn = ({
  designOptionCombinations,
}: Fields): readonly DesignOptionCombination[] =>
  recordsOf(designOptionCombinations).flatMap((entry): DesignOptionCombination | [] => {
    const guid = namedGuidOf(entry.designOptionCombinationId);
    return guid === null
      ? []
      : {
          kind: 'combination',
          guid,
          name: textOr(entry.name, ''),
          active: optionIds(entry.activeDesignOptions),
        };
  });
