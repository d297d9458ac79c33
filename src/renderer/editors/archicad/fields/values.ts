import type { PlanPoint } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';

/** Archicad's details, and what people have set, hold whatever they were given: each value is asked for by its kind. */

export function numberValue(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

export function textValue(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined;
}

export function boolValue(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}

export function pointValue(value: unknown): PlanPoint | undefined {
  const { x, y } = isRecord(value) ? value : {};
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}

/** Of a reference to an attribute. */
export function guidValue(value: unknown): string | undefined {
  return textValue(isRecord(value) ? value.guid : undefined);
}
