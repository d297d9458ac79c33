import { isRecord } from '../../../../shared/isRecord';
import { filledText, textOr } from '../../../../shared/read';
import { readArchicad } from '../archicadReads';
import { MAX_DECIMALS, projectNotes } from './projectChoices';

type Fields = Readonly<Record<string, unknown>>;
type Texts = Readonly<Record<string, string>>;

/** Returns null if Archicad does not respond. */
export async function readProjectNotes(path: string): Promise<Texts | null> {
  const answer = await readArchicad(path, 'GetProjectNotes');
  return answer && Object.fromEntries(projectNotes.map(({ value: key }) => [key, textOr(answer[key], '')]));
}

/** Returns the texts that differ from the previous ones, in the order of the dialog. */
export function changedNotes(before: Texts, typed: Texts): Texts {
  const keys = projectNotes.map(({ value }) => value);
  return Object.fromEntries(
    keys.flatMap((key) => {
      const text = typed[key];
      return text === undefined || text === before[key] ? [] : [[key, text]];
    }),
  );
}

/** Units as returned by Archicad, keyed by quantity. */
export type WorkingUnits = Readonly<Record<string, Fields>>;

const QUANTITIES = { length: 'Length', area: 'Area', volume: 'Volume', angle: 'Angle' } as const;
type Quantity = keyof typeof QUANTITIES;

export interface QuantityRow {
  readonly quantity: Quantity;
  readonly label: string;
  readonly unit: string | undefined;
  readonly decimals: number;
}

export async function readWorkingUnits(path: string): Promise<WorkingUnits | null> {
  const answer = await readArchicad(path, 'GetProjectPreferences', { preferenceTypes: ['WorkingUnits'] });
  const units = answer?.workingUnits;
  if (!isRecord(units)) return null;
  return Object.fromEntries(
    Object.entries(units).flatMap(([name, unit]) => (isRecord(unit) ? [[name, unit]] : [])),
  );
}

/** `chosen` contains the user's changes since `units` were read. */
export function quantityRows(units: WorkingUnits, chosen: WorkingUnits): readonly QuantityRow[] {
  return (Object.keys(QUANTITIES) as Quantity[]).flatMap((quantity) => {
    if (!units[quantity]) return [];
    const { unit, decimals } = { ...units[quantity], ...chosen[quantity] };
    return {
      quantity,
      label: QUANTITIES[quantity],
      unit: filledText(unit),
      decimals: typeof decimals === 'number' ? decimals : 0,
    };
  });
}

export function changedUnits(units: WorkingUnits, chosen: WorkingUnits): WorkingUnits {
  return Object.fromEntries(
    Object.keys(QUANTITIES).flatMap((quantity) => {
      const before = units[quantity];
      const changed = Object.entries(chosen[quantity] ?? {}).filter(
        ([field, value]) => value !== before?.[field],
      );
      return changed.length > 0 ? [[quantity, Object.fromEntries(changed)]] : [];
    }),
  );
}

export const decimalsFrom = (typed: number): number => Math.min(MAX_DECIMALS, Math.max(0, Math.round(typed)));
