import type { IndexDomain } from './schema';

/*
 * Rows for an index, in the format in which the programs' add-ons send them. A field that is null or missing
 * has no value. Rows refer to entities by the program's own id.
 */

type Maybe<Value> = Value | null | undefined;
type NativeId = string;
type Point3 = readonly [x: number, y: number, z: number];
type Fields = Readonly<Record<string, unknown>>;

export interface IndexEntity {
  readonly id: NativeId;
  readonly unique_id?: Maybe<string>;
  readonly ifc_guid?: Maybe<string>;
  readonly kind: string;
  readonly category?: Maybe<string>;
  readonly class?: Maybe<string>;
  readonly name?: Maybe<string>;
  readonly type?: Maybe<NativeId>;
  readonly level?: Maybe<NativeId>;
  readonly parent?: Maybe<NativeId>;
  readonly owner_view?: Maybe<NativeId>;
  readonly group?: Maybe<NativeId>;
  readonly phase_created?: Maybe<NativeId>;
  readonly phase_demolished?: Maybe<NativeId>;
  readonly workset?: Maybe<NativeId>;
  readonly design_option?: Maybe<NativeId>;
  readonly flags?: Maybe<number>;
  readonly extra?: Maybe<Fields>;
  /** Changes whenever the entity changes. A sync reads entities again if their version differs. */
  readonly version?: Maybe<string>;
}

export interface IndexPropKey {
  readonly key: string;
  readonly name?: Maybe<string>;
  readonly group?: Maybe<string>;
  readonly spec?: Maybe<string>;
  /** SI unit of numeric values. */
  readonly unit?: Maybe<string>;
  readonly storage?: Maybe<string>;
  readonly shared?: Maybe<boolean>;
  readonly project?: Maybe<boolean>;
  readonly extra?: Maybe<Fields>;
}

/** A value that refers to an entity has its id in `ref`. `ro` is 1 if the value is read-only. */
export type IndexProp = readonly [
  id: NativeId,
  key: string,
  num: number | null,
  text: string | null,
  ref: NativeId | null,
  ro: number | boolean,
];

export interface IndexGeometry {
  readonly id: NativeId;
  /** Bounding box in metres: the three minimum values, then the three maximum values. */
  readonly bbox?: Maybe<readonly number[]>;
  readonly loc?: Maybe<{
    readonly kind: string;
    readonly rotation?: Maybe<number>;
    readonly [field: string]: unknown;
  }>;
  readonly length?: Maybe<number>;
  readonly area?: Maybe<number>;
  readonly volume?: Maybe<number>;
  readonly elevation?: Maybe<number>;
}

export interface IndexShape {
  readonly id: NativeId;
  readonly role: string;
  readonly loop: number;
  readonly points: readonly (readonly number[])[];
  /** The entity that bounds each segment, or null. */
  readonly edges?: Maybe<readonly (NativeId | null)[]>;
}

export interface IndexPort {
  readonly id: NativeId;
  readonly port: string | number;
  readonly domain?: Maybe<string>;
  readonly shape?: Maybe<string>;
  readonly w?: Maybe<number>;
  readonly h?: Maybe<number>;
  readonly d?: Maybe<number>;
  readonly origin?: Maybe<Point3>;
  readonly dir?: Maybe<Point3>;
  readonly flow?: Maybe<string>;
  readonly system?: Maybe<string>;
  readonly connected?: Maybe<boolean>;
  readonly extra?: Maybe<Fields>;
}

export interface IndexIssue {
  readonly key: string;
  readonly severity?: Maybe<string>;
  readonly text: string;
  readonly ids?: Maybe<readonly NativeId[]>;
  /** Other entities that are involved in the issue. */
  readonly extra_ids?: Maybe<readonly NativeId[]>;
}

/** Rows of one domain. */
export interface IndexBatch {
  readonly domain: IndexDomain;
  /** Entities that the batch describes. Their older rows in the domain's tables are deleted first. */
  readonly subjects?: readonly NativeId[];
  /** Whether the batch has everything about its subjects, so that all their older rows are deleted. */
  readonly full?: boolean;
  /** Whether the subjects are all entities of the domain. A sync deletes the others. */
  readonly isWhole?: boolean;
  /** Classes whose entities are missing in a whole domain, because the program didn't list them. */
  readonly unlisted?: readonly string[];
  readonly deleted?: readonly NativeId[];
  readonly entities?: readonly IndexEntity[];
  readonly prop_keys?: readonly IndexPropKey[];
  readonly props?: readonly IndexProp[];
  readonly geometry?: readonly IndexGeometry[];
  readonly shapes?: readonly IndexShape[];
  readonly ports?: readonly IndexPort[];
  readonly port_links?: readonly (readonly [
    id: NativeId,
    port: string | number,
    other: NativeId,
    otherPort: string | number,
  ])[];
  readonly relations?: readonly (readonly [id: NativeId, rel: string, to: NativeId, data: Fields | null])[];
  readonly materials?: readonly (readonly [
    id: NativeId,
    material: NativeId,
    area: number | null,
    volume: number | null,
  ])[];
  readonly layers?: readonly (readonly [
    type: NativeId,
    index: number,
    function_: string | null,
    material: NativeId | null,
    width: number | null,
  ])[];
  readonly cells?: readonly (readonly [
    schedule: NativeId,
    section: string,
    row: number,
    column: number,
    text: string,
  ])[];
  /** If present, replaces all issues of the domain, even if the list is empty. */
  readonly issues?: readonly IndexIssue[];
  readonly meta?: Fields;
}

/** A line in the index's own journal. */
export interface IndexChange {
  readonly revision: string;
  readonly source: string;
  readonly added: number;
  readonly modified: number;
  readonly deleted: number;
  readonly ids: readonly NativeId[];
}
