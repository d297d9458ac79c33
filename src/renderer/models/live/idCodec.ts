import { ifcGuidToUuid, uuidToIfcGuid } from '../../../shared/cad/ifcGuid';

/** Converts between the ids of a CAD program and the tags of elements in its exported model. */
export interface IdCodec {
  toModel(id: string): string | null;
  fromModel(tag: string): string | null;
}

/** For programs that identify elements by UUID while their models contain IFC GlobalIds. */
export const ifcGuidCodec: IdCodec = { toModel: uuidToIfcGuid, fromModel: ifcGuidToUuid };

export const identityIdCodec: IdCodec = { toModel: (id) => id, fromModel: (tag) => tag };

/** Returns the model's tags for some ids. Leaves out ids that the model can't contain. */
export const tagsOf = ({ toModel }: IdCodec, ids: Iterable<string>): ReadonlySet<string> =>
  new Set(Array.from(ids, toModel).filter((tag) => tag !== null));
