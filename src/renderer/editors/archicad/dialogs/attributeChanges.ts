import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { textOf } from '../elementReads/answers';
import { type AttributeTab, attributeDialogTabs } from './elementAttributes';
import { uniqueName } from './projectChoices';

type Fields = Readonly<Record<string, unknown>>;

/** By GUID, as Archicad told them. */
export type AttributeList = ReadonlyMap<string, Fields>;

/** What somebody has done to the attributes of one type, and Archicad does not know yet. */
export interface AttributeChanges {
  /** Of each changed one the fields that were set. */
  readonly set: ReadonlyMap<string, Fields>;
  /** New ones by keys of their own, with all that they have. */
  readonly added: ReadonlyMap<string, Fields>;
  readonly deleted: ReadonlySet<string>;
}

export const NO_CHANGES: AttributeChanges = { set: new Map(), added: new Map(), deleted: new Set() };

/** The list as it will be. */
export function changedAttributes(list: AttributeList, changes: AttributeChanges): AttributeList {
  const kept = [...list].filter(([guid]) => !changes.deleted.has(guid));
  return new Map([
    ...kept.map(([guid, data]) => [guid, { ...data, ...changes.set.get(guid) }] as const),
    ...changes.added,
  ]);
}

export const attributeEdits = {
  set(changes: AttributeChanges, key: string, fields: Fields): AttributeChanges {
    const where = changes.added.has(key) ? 'added' : 'set';
    const merged = { ...changes[where].get(key), ...fields };
    return { ...changes, [where]: new Map(changes[where]).set(key, merged) };
  },
  add(changes: AttributeChanges, key: string, item: Fields, list: AttributeList): AttributeChanges {
    const taken = [...changedAttributes(list, changes).values()].map(({ name }) => textOf(name));
    const name = uniqueName(textOf(item.name), taken);
    return { ...changes, added: new Map(changes.added).set(key, { ...item, name }) };
  },
  delete(changes: AttributeChanges, key: string): AttributeChanges {
    const { added, deleted } = changes;
    if (!added.has(key)) return { ...changes, deleted: new Set([...deleted, key]) };
    return { ...changes, added: new Map([...added].filter(([other]) => other !== key)) };
  },
};

/** Archicad takes the number of an attribute as a text. */
const written = (data: Fields): Fields => ({ ...data, index: String(data.index) });

type AttributeOp = ArchicadOp<'ac.attr.save' | 'ac.attr.delete'>;

function typeOperations(
  attributeType: string,
  list: AttributeList,
  changes: AttributeChanges,
): readonly AttributeOp[] {
  const now = changedAttributes(list, changes);
  const items = [
    ...[...list].flatMap(([guid, before]) => {
      const data = now.get(guid);
      const isSame = !data || JSON.stringify(data) === JSON.stringify(before);
      return isSame ? [] : [{ data: written(data), before: written(before) }];
    }),
    ...[...changes.added.values()].map((data) => ({ data })),
  ];
  const attributes = [...changes.deleted].map((guid) => ({ attributeType, guid }));
  return [
    ...(items.length > 0 ? [{ op: 'ac.attr.save', attributeType, items } as const] : []),
    ...(attributes.length > 0 ? [{ op: 'ac.attr.delete', attributes } as const] : []),
  ];
}

export interface AttributeEdit {
  readonly ops: readonly AttributeOp[];
  readonly deletedNames: readonly string[];
}

/** Of all types, in the order of their tabs. */
export function attributeEdit(
  lists: ReadonlyMap<string, AttributeList>,
  changes: ReadonlyMap<string, AttributeChanges>,
): AttributeEdit {
  const changed = attributeDialogTabs.flatMap(({ type }: AttributeTab) => {
    const [list, ofType] = [lists.get(type), changes.get(type)];
    return list && ofType ? [{ type, list, ofType }] : [];
  });
  return {
    ops: changed.flatMap(({ type, list, ofType }) => typeOperations(type, list, ofType)),
    deletedNames: changed.flatMap(({ list, ofType }) =>
      [...ofType.deleted].map((guid) => textOf(list.get(guid)?.name) || guid),
    ),
  };
}
