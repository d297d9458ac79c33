import {
  type ClassificationSystem,
  classificationSystemsIn,
} from '../../../shared/cad/archicad/answers/classifications';
import { type PropertyDefinition, propertiesIn } from '../../../shared/cad/archicad/answers/properties';
import type { PlanComposite } from '../../../shared/cad/plan';
import { fieldsOf, filledOr } from '../../../shared/read';
import type { IndexPropKey } from '../../modelIndex/batch';
import { elementsOf, floorPlanGuids, withArchicadLock } from '../bridge';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { compositeOf, readAttributeRecords } from '../plan/attributes';
import { type ArchicadCommandSession, byElement, type Fields } from './ArchicadCommandSession';
import { type MepElement, readMepElements } from './mep';
import { propertyKey } from './properties';
import { readModificationStamps } from './versions';

export interface PropertySets {
  readonly all: readonly PropertyDefinition[];
  /** Properties that any element may have. */
  readonly perElement: readonly PropertyDefinition[];
  /** Properties that only some types of elements have. */
  readonly perType: readonly PropertyDefinition[];
  /** Properties whose changes count as changes of the element. */
  readonly digest: readonly PropertyDefinition[];
}

/** Keys of the project's properties, keyed by GUID. */
export type ProjectPropertyKeys = ReadonlyMap<
  string,
  { readonly key: IndexPropKey; readonly isReadOnly: boolean }
>;

/** Composites and complex profiles, keyed by GUID. */
export interface Structures {
  /** All their settings, as Archicad reports them. */
  readonly records: ReadonlyMap<string, Fields>;
  readonly composites: ReadonlyMap<string, PlanComposite>;
}

const LIST_MS = 120_000;
const TYPES_AT_ONCE = 2000;

/**
 * Caches data about a session's project. Lists of elements are valid until the journal's revision changes,
 * and definitions until changed elements are read. Everything is read when it is first needed.
 */
export class ProjectFacts {
  /** GUIDs of the properties that elements have, keyed by element type. */
  readonly learned = new Map<string, ReadonlySet<string>>();
  readonly #lasting = new Map<string, Promise<unknown>>();
  readonly #current = new Map<string, Promise<unknown>>();
  #revision = '';
  #hasStamps: boolean | null = null;

  constructor(
    readonly io: ArchicadCommandSession,
    private readonly journal: Pick<ArchicadJournal, 'revision' | 'status'>,
  ) {}

  /** Whether the right add-on is loaded. Without it, Archicad reports less about its elements. */
  readonly hasPlugin = (): boolean => this.journal.status().addon?.ok === true;

  /** Returns the GUIDs of all elements on the floor plan, in a stable order. */
  readonly guids = (): Promise<readonly string[]> =>
    this.#now('guids', async () => {
      const { port } = this.io;
      const guids = await withArchicadLock(port, () => floorPlanGuids(port, LIST_MS));
      return [...new Set(guids)].sort();
    });

  readonly types = (): Promise<ReadonlyMap<string, string>> =>
    this.#now('types', async () => {
      const guids = await this.guids();
      const types = new Map<string, string>();
      for (let start = 0; start < guids.length; start += TYPES_AT_ONCE) {
        const slice = guids.slice(start, start + TYPES_AT_ONCE);
        const answer = await this.io.tryOfficial('GetTypesOfElements', { elements: elementsOf(slice) });
        const found = byElement(slice, answer, (entry) =>
          filledOr(fieldsOf(entry.typeOfElement ?? entry).elementType, null),
        );
        for (const [guid, type] of found) types.set(guid, type);
      }
      return types;
    });

  /**
   * Clears the definitions of properties and classifications, which users can edit. Called before changed
   * elements are read, because these may have values of new properties.
   */
  forgetDefinitions(): void {
    this.#lasting.clear();
  }

  readonly mep = (): Promise<ReadonlyMap<string, MepElement>> =>
    this.#now(
      'mep',
      async () => new Map((await readMepElements(this.io)).map((element) => [element.guid, element])),
    );

  readonly sets = (): Promise<PropertySets> =>
    this.#once('sets', async () => {
      const all = propertiesIn(await this.io.list('properties', [], this.io.tryTapir('GetAllProperties')));
      return {
        all,
        perElement: all.filter(({ source }) => source !== 'StaticBuiltIn'),
        perType: all.filter(({ source }) => source === 'StaticBuiltIn'),
        digest: all.filter(({ source, isExpression }) => source === 'Custom' && !isExpression),
      };
    });

  readonly propertyKeys = (): Promise<ProjectPropertyKeys> =>
    this.#once('propertyKeys', async () => {
      const { all } = await this.sets();
      return new Map(
        all.map((property) => {
          const isReadOnly = !property.isEditable || property.source !== 'Custom';
          return [property.guid, { key: propertyKey(property), isReadOnly }];
        }),
      );
    });

  readonly structures = (): Promise<Structures> =>
    this.#once('structures', async () => {
      const read = (type: 'Composite' | 'Profile') => {
        const official = (name: string, parameters?: Fields) =>
          this.io.list(`${name} ${type}`, [], this.io.tryOfficial(name, parameters));
        return readAttributeRecords({ official }, type);
      };
      const composites = await read('Composite');
      const profiles = await read('Profile');
      return {
        records: new Map([...composites, ...profiles]),
        composites: new Map([...composites].map(([guid, record]) => [guid, compositeOf(guid, record)])),
      };
    });

  readonly systems = (): Promise<readonly ClassificationSystem[]> =>
    this.#once('systems', async () =>
      classificationSystemsIn(
        await this.io.list(
          'classification systems',
          ['ClassificationSystem', 'ClassificationItem'],
          this.io.tryTapir('GetClassificationSystems'),
        ),
      ),
    );

  /** Returns null if this Archicad provides no modification stamps. */
  readonly stamps = async (ids: readonly string[]): Promise<ReadonlyMap<string, string> | null> => {
    if (this.#hasStamps === false) return null;
    const stamps = await readModificationStamps(this.io, ids);
    if (stamps) this.#hasStamps = true;
    else if (!this.io.has('GetModificationStampsOfElements')) this.#hasStamps = false;
    return stamps;
  };

  #once<Value>(name: string, read: () => Promise<Value>): Promise<Value> {
    return kept(this.#lasting, name, read);
  }

  #now<Value>(name: string, read: () => Promise<Value>): Promise<Value> {
    const { revision } = this.journal.revision();
    if (revision !== this.#revision) this.#current.clear();
    this.#revision = revision;
    return kept(this.#current, name, read);
  }
}

/** Returns the cached result, or starts to read it. Failed reads are not cached. */
function kept<Value>(
  cache: Map<string, Promise<unknown>>,
  name: string,
  read: () => Promise<Value>,
): Promise<Value> {
  // The cast is safe, because each name is only used in one place.
  const known = cache.get(name) as Promise<Value> | undefined;
  if (known) return known;
  const reading = read();
  cache.set(name, reading);
  reading.catch(() => {
    if (cache.get(name) === reading) cache.delete(name);
  });
  return reading;
}
