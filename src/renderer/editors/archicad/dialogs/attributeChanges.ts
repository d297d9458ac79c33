import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { textOr } from '../../../../shared/read';
import { type AttributeTab, attributeDialogTabs } from './elementAttributes';
import { uniqueName } from './projectChoices';

type Fields = Readonly<Record<string, unknown>>;

/** Attributes as returned by Archicad, keyed by GUID. */
export type AttributeList = ReadonlyMap<string, Fields>;

/** Changes to the attributes of one type that have not been sent to Archicad yet. */
export interface AttributeChanges {
  /** Changed fields, keyed by the attribute's GUID. */
  readonly set: Readonly<Record<string, Fields>>;
  /** New attributes with all of their fields, under temporary keys. */
  readonly added: Readonly<Record<string, Fields>>;
  readonly deleted: readonly string[];
}

export const NO_CHANGES: AttributeChanges = { set: {}, added: {}, deleted: [] };

/** Returns the list with the changes applied. */
export function changedAttributes(list: AttributeList, changes: AttributeChanges): AttributeList {
  const { set, added, deleted } = changes;
  const kept = [...list].filter(([guid]) => !deleted.includes(guid));
  return new Map([
    ...kept.map(([guid, data]) => [guid, { ...data, ...set[guid] }] as const),
    ...Object.entries(added),
  ]);
}

export const attributeEdits = {
  set(changes: AttributeChanges, key: string, fields: Fields): AttributeChanges {
    const where = key in changes.added ? 'added' : 'set';
    return { ...changes, [where]: { ...changes[where], [key]: { ...changes[where][key], ...fields } } };
  },
  add(changes: AttributeChanges, key: string, item: Fields, list: AttributeList): AttributeChanges {
    const taken = [...changedAttributes(list, changes).values()].map(({ name }) => textOr(name, ''));
    const name = uniqueName(textOr(item.name, ''), taken);
    return { ...changes, added: { ...changes.added, [key]: { ...item, name } } };
  },
  delete(changes: AttributeChanges, key: string): AttributeChanges {
    const { [key]: added, ...others } = changes.added;
    return added ? { ...changes, added: others } : { ...changes, deleted: [...changes.deleted, key] };
  },
};

/**
 * Returns the changes that remain after an edit, according to the new list. Added attributes exist by then,
 * unless Archicad refused their names.
 */
export function changesLeft(
  list: AttributeList,
  { set, added, deleted }: AttributeChanges,
  refused: readonly string[],
): AttributeChanges {
  const names = new Set([...list.values()].map(({ name }) => textOr(name, '')));
  const isLeft = (name: string) => refused.includes(name) || !names.has(name);
  return {
    set,
    added: Object.fromEntries(Object.entries(added).filter(([, { name }]) => isLeft(textOr(name, '')))),
    deleted: deleted.filter((guid) => list.has(guid)),
  };
}

/** Archicad expects the index of an attribute as a string. */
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
    ...Object.values(changes.added).map((data) => ({ data })),
  ];
  const attributes = changes.deleted.map((guid) => ({ attributeType, guid }));
  return [
    ...(items.length > 0 ? [{ op: 'ac.attr.save', attributeType, items } as const] : []),
    ...(attributes.length > 0 ? [{ op: 'ac.attr.delete', attributes } as const] : []),
  ];
}

export interface AttributeEdit {
  readonly ops: readonly AttributeOp[];
  readonly deletedNames: readonly string[];
}

/** Returns the changes of all types as one edit, in the order of the tabs. */
export function attributeEdit(
  lists: ReadonlyMap<string, AttributeList>,
  changes: Readonly<Record<string, AttributeChanges>>,
): AttributeEdit {
  const changed = attributeDialogTabs.flatMap(({ type }: AttributeTab) => {
    const list = lists.get(type);
    const ofType = changes[type];
    return list && ofType ? [{ type, list, ofType }] : [];
  });
  return {
    ops: changed.flatMap(({ type, list, ofType }) => typeOperations(type, list, ofType)),
    deletedNames: changed.flatMap(({ list, ofType }) =>
      ofType.deleted.map((guid) => textOr(list.get(guid)?.name, '') || guid),
    ),
  };
}
