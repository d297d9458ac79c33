import { ifcGuidToUuid, uuidToIfcGuid } from '../../../shared/cad/ifcGuid';

/** Between the ids of a CAD program and the tags of elements in its exported model. */
export interface IdCodec {
  toModel(id: string): string | null;
  fromModel(tag: string): string | null;
}

/** For programs that call elements by UUIDs, and models that have them as IFC writes them. */
export const ifcGuidCodec: IdCodec = { toModel: uuidToIfcGuid, fromModel: ifcGuidToUuid };

export const identityIdCodec: IdCodec = { toModel: (id) => id, fromModel: (tag) => tag };

/** Leaves out what the model can't have. */
export const tagsOf = ({ toModel }: IdCodec, ids: Iterable<string>): ReadonlySet<string> =>
  new Set(Array.from(ids, toModel).filter((tag) => tag !== null));
