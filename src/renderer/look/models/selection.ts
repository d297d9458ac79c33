import type { LookShot } from '../../../shared/records/look';
import { shortened } from '../../../shared/shortened';
import type { SceneElement } from '../../models/elements/SceneElement';
import { groundStorey, levelKey } from '../../models/loading/levels';
import type { Storey } from '../../models/preparedModel';
import { matchesType, normaliseTypeName, typeCounts } from '../numbers';
import type { LookModel } from './LookModel';

const NAMED_TYPES = 15;
/** Minimum height difference in metres between two storeys that count as separate floors. */
const MIN_STOREY_HEIGHT = 0.5;

export interface ShotLevel {
  readonly name: string;
  readonly floor: number;
  /** Elevation of the next storey. */
  readonly next: number | undefined;
}

/** The visible elements of a shot and those in focus, as indexes into the elements of the model. */
export interface ShotSelection {
  readonly focus: ReadonlySet<number>;
  readonly focusMissing: readonly string[];
  readonly shown: readonly number[];
  readonly hiddenByFilter: number;
  /** Visible shapes that belong to no element. */
  readonly rest: readonly SceneElement[];
  readonly level: ShotLevel | null;
  /** Whether no element is assigned to the level. */
  readonly levelIsEmpty: boolean;
}

/** Selects the elements of a shot. Problems with the request are added to `notes`. */
export function selectElements(model: LookModel, shot: LookShot, notes: string[]): ShotSelection {
  const focus = new Set<number>();
  const focusMissing: string[] = [];
  for (const entry of shot.focus ?? []) {
    const index = model.indexOf(entry.trim());
    const indexes = index === undefined ? model.indexesNamed(entry) : [index];
    if (indexes.length === 0) focusMissing.push(entry);
    for (const index of indexes) focus.add(index);
  }
  const only = shot.show_only && matchModelElements(model, shot.show_only, 'show_only', notes);
  const hidden = shot.hide && matchModelElements(model, shot.hide, 'hide', notes);
  const level = shot.level === undefined ? null : resolveShotLevel(model, shot.level, notes);
  const onLevel = shot.view === '3d' && level ? elementsOn(model, level.name) : null;
  const levelSet = onLevel?.size ? onLevel : null;

  const shown = [...model.elements.keys()].filter(
    (index) =>
      focus.has(index) ||
      (only?.has(index) !== false && !hidden?.has(index) && levelSet?.has(index) !== false),
  );
  return {
    focus,
    focusMissing,
    shown,
    level,
    hiddenByFilter: model.elements.length - shown.length,
    rest: only || levelSet ? [] : model.rest,
    levelIsEmpty: onLevel?.size === 0,
  };
}

/** Returns the elements that match the entries. Each entry is an id, a type or a name. */
function matchModelElements(
  model: LookModel,
  entries: readonly string[],
  label: string,
  notes: string[],
): ReadonlySet<number> {
  const found = new Set<number>();
  const types = model.elements.map(({ type = '' }) => normaliseTypeName(type));
  const unmatched = entries.filter((entry) => {
    const index = model.indexOf(entry.trim());
    if (index !== undefined) {
      found.add(index);
      return false;
    }
    const wanted = normaliseTypeName(entry);
    const ofType = [...types.keys()].filter((at) => matchesType(wanted, types[at] ?? ''));
    const indexes = ofType.length > 0 ? ofType : model.indexesNamed(entry);
    for (const at of indexes) found.add(at);
    return indexes.length === 0;
  });
  if (unmatched.length > 0) {
    const known = [
      ...typeCounts(model.elements).map(([type]) => type),
      ...Object.keys(model.model.undrawn ?? {}),
    ];
    const types = shortened(known, NAMED_TYPES).join(', ');
    notes.push(`${label}: nothing matched ${unmatched.join(', ')} (types here: ${types})`);
  }
  return found;
}

function resolveShotLevel(
  { model: { storeys } }: Pick<LookModel, 'model'>,
  level: string | number,
  notes: string[],
): ShotLevel | null {
  const at = typeof level === 'number' ? level : indexOfLevel(storeys, levelKey(level));
  const storey = storeys[at];
  if (!storey) {
    const known = storeys.map(({ name }, index) => `${index}: ${name}`).join(', ');
    notes.push(`level ${JSON.stringify(level)} not found (levels: ${known || 'none'})`);
    return null;
  }
  return shotLevel(storey, storeys);
}

function shotLevel({ name, elevation: floor }: Storey, storeys: readonly Storey[]): ShotLevel {
  const later = storeys.find(({ elevation }) => elevation > floor + MIN_STOREY_HEIGHT);
  return { name, floor, next: later?.elevation };
}

/** Returns the level that a plan shows if the agent names none, or null if the model has no storeys. */
export function groundLevel({ model: { storeys } }: LookModel): ShotLevel | null {
  const ground = groundStorey(storeys);
  return ground ? shotLevel(ground, storeys) : null;
}

function indexOfLevel(storeys: readonly { readonly name: string }[], wanted: string): number {
  const names = storeys.map(({ name }) => levelKey(name));
  const same = names.indexOf(wanted);
  if (same >= 0) return same;
  const holding = names.findIndex((name) => name.includes(wanted));
  if (holding >= 0) return holding;
  return /^\d+$/.test(wanted) ? Number(wanted) : -1;
}

function elementsOn({ elements }: LookModel, level: string): ReadonlySet<number> {
  const wanted = levelKey(level);
  const indexes = [...elements.keys()].filter((index) => {
    const storey = elements[index]?.storey;
    return storey !== undefined && levelKey(storey) === wanted;
  });
  return new Set(indexes);
}
