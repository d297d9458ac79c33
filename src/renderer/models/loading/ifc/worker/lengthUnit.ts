import { IFCPROJECT } from 'web-ifc';
import { type IfcLine, type IfcLines, numberOf, refsOf, textOf } from './IfcLines';

const PREFIXES: Readonly<Record<string, number>> = {
  KILO: 1000,
  HECTO: 100,
  DECA: 10,
  DECI: 0.1,
  CENTI: 0.01,
  MILLI: 0.001,
  MICRO: 1e-6,
};

/** Returns the length of the file's unit in metres, by the same rules as the reader. */
export function lengthUnit(lines: IfcLines): number {
  const metresOf = (unit: IfcLine | undefined): number => {
    const [conversion] = refsOf(unit?.ConversionFactor);
    if (conversion === undefined) return PREFIXES[textOf(unit?.Prefix) ?? ''] ?? 1;
    // Units such as feet are defined by a conversion.
    const measure = lines.read(conversion);
    const [of] = refsOf(measure?.UnitComponent);
    return (numberOf(measure?.ValueComponent) ?? 1) * (of === undefined ? 1 : metresOf(lines.read(of)));
  };
  // A library of types in the same file may have units of its own.
  const assignments = lines.idsOf(IFCPROJECT).flatMap((id) => refsOf(lines.read(id)?.UnitsInContext));
  const units = assignments.flatMap((id) => refsOf(lines.read(id)?.Units));
  const length = units.map((id) => lines.read(id)).find((unit) => textOf(unit?.UnitType) === 'LENGTHUNIT');
  return metresOf(length);
}
