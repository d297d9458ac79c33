import { NULL_GUID } from '../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../shared/isRecord';
import { elementRefs, readArchicad, recordsOf } from '../archicadReads';
import type { FieldOption } from '../editorTypes';
import { guidValue } from '../fields/values';
import { batches, textOf } from './answers';

type Fields = Readonly<Record<string, unknown>>;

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

export interface ClassificationItem {
  readonly guid: string;
  /** Archicad calls it "id". */
  readonly code: string;
  readonly name: string;
  readonly description: string;
  /** The item that it lies under; null at the top. */
  readonly parent: string | null;
  readonly depth: number;
}

/** All items of a system, each before those under it; null when Archicad did not answer. */
export async function readClassificationItems(
  src: string,
  system: string,
): Promise<readonly ClassificationItem[] | null> {
  const items: ClassificationItem[] = [];
  function add(nodes: readonly (Fields | undefined)[], parent: string | null, depth: number): void {
    for (const node of nodes) {
      const item = isRecord(node?.classificationItem) ? node.classificationItem : node;
      const guid = guidValue(item?.classificationItemId);
      if (!item || guid === undefined) continue;
      const texts = { code: textOf(item.id), name: textOf(item.name), description: textOf(item.description) };
      items.push({ guid, ...texts, parent, depth });
      add(recordsOf(item, 'children'), guid, depth + 1);
    }
  }
  const classificationSystemId = { guid: system };
  const answer = await readArchicad(src, 'GetAllClassificationsInSystem', { classificationSystemId }, true);
  if (!answer) return null;
  add(recordsOf(answer, 'classificationItems'), null, 0);
  return items;
}

export const UNCLASSIFIED: FieldOption = { value: '', label: 'Unclassified' };

/** The same to choose from, each level indented, after the choice for none. */
export async function readClassificationTree(
  src: string,
  system: string,
): Promise<readonly FieldOption[] | null> {
  const items = await readClassificationItems(src, system);
  const options = items?.map(({ guid, code, name, depth }) => ({
    value: guid,
    label: LEVEL_INDENT.repeat(depth) + joined(code, name),
  }));
  return options ? [UNCLASSIFIED, ...options] : null;
}

/** The item in an entry of "classificationIds"; empty where the element has none. */
export function classificationIn(entry: Fields | undefined): {
  readonly system: string | undefined;
  readonly item: string;
} {
  const id = isRecord(entry?.classificationId) ? entry.classificationId : entry;
  const item = guidValue(id?.classificationItemId) ?? NULL_GUID;
  return { system: guidValue(id?.classificationSystemId), item: item === NULL_GUID ? '' : item };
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
