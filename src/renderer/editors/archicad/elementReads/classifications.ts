import { isRecord } from '../../../../shared/isRecord';
import { elementRefs, readArchicad, recordsOf } from '../archicadReads';
import type { FieldOption } from '../editorTypes';
import { guidValue } from '../fields/values';
import { batches, textOf } from './answers';

type Fields = Readonly<Record<string, unknown>>;

/** Stands for no item. */
const NOT_CLASSIFIED = '00000000-0000-0000-0000-000000000000';
/** As wide as a letter, which lists don't fold. */
const LEVEL_INDENT = '\u2003';

export interface ClassificationSystem {
  readonly guid: string;
  /** With its version. */
  readonly name: string;
}

const joined = (...parts: readonly unknown[]) => parts.map(textOf).filter(Boolean).join(' ');

/** In an answer of "GetClassificationSystems". */
export function classificationSystemsIn(answer: Fields | null): readonly ClassificationSystem[] {
  return recordsOf(answer, 'classificationSystems').flatMap((entry) => {
    const guid = guidValue(entry?.classificationSystemId);
    return guid === undefined ? [] : [{ guid, name: joined(entry?.name, entry?.version) }];
  });
}

export const UNCLASSIFIED: FieldOption = { value: '', label: 'Unclassified' };

/** All items of a system, each level indented, after the choice for none; null when Archicad did not answer. */
export async function readClassificationTree(
  src: string,
  guid: string,
): Promise<readonly FieldOption[] | null> {
  const options = [UNCLASSIFIED];
  function add(nodes: readonly (Fields | undefined)[], level: number): void {
    for (const node of nodes) {
      const item = isRecord(node?.classificationItem) ? node.classificationItem : node;
      const value = guidValue(item?.classificationItemId);
      if (!item || value === undefined) continue;
      options.push({ value, label: LEVEL_INDENT.repeat(level) + joined(item.id, item.name) });
      add(recordsOf(item, 'children'), level + 1);
    }
  }
  const classificationSystemId = { guid };
  const answer = await readArchicad(src, 'GetAllClassificationsInSystem', { classificationSystemId }, true);
  add(recordsOf(answer, 'classificationItems'), 0);
  return answer && options;
}

/** The item in an entry of "classificationIds"; empty where the element has none. */
export function classificationIn(entry: Fields | undefined): {
  readonly system: string | undefined;
  readonly item: string;
} {
  const id = isRecord(entry?.classificationId) ? entry.classificationId : entry;
  const item = guidValue(id?.classificationItemId) ?? NOT_CLASSIFIED;
  return { system: guidValue(id?.classificationSystemId), item: item === NOT_CLASSIFIED ? '' : item };
}

export const readClassifications = (src: string, ids: readonly string[], systems: readonly string[]) =>
  readArchicad(src, 'GetClassificationsOfElements', {
    elements: elementRefs(ids),
    classificationSystemIds: systems.map((guid) => ({ classificationSystemId: { guid } })),
  });

/** Of many elements their items in one system, by their GUIDs; null when Archicad did not tell all of them. */
export async function readElementClassifications(
  src: string,
  ids: readonly string[],
  system: string,
  stop?: AbortSignal,
): Promise<ReadonlyMap<string, string> | null> {
  const items = new Map<string, string>();
  for (const batch of batches(ids)) {
    const answer = await readClassifications(src, batch, [system]);
    if (!answer || stop?.aborted) return null;
    const entries = recordsOf(answer, 'elementClassifications');
    for (const [at, id] of batch.entries()) {
      const entry = entries[at];
      if (entry && !entry.error)
        items.set(id, classificationIn(recordsOf(entry, 'classificationIds')[0]).item);
    }
  }
  return items;
}
