import { expect } from 'vitest';
import type { ArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import type { Person } from './Person';

/** Selects only these elements in Archicad, and waits until the editor has the same selection. */
export async function selectInArchicad(
  person: Person,
  archicad: ArchicadSimulator,
  ids: readonly string[],
): Promise<void> {
  // The editor sends an empty selection to Archicad with a delay. It must not replace the new one.
  const isEmpty = async () => {
    if (archicad.house.selection.size > 0) await person.key('Escape');
    return archicad.house.selection.size === 0;
  };
  await expect.poll(isEmpty, { interval: 300 }).toBe(true);
  // The editor ignores the selection for a moment if it may be an echo of its own.
  const isSelected = async () => {
    archicad.act('select', { ids });
    return (await person.shown()).includes(`Selected: ${ids.length}`);
  };
  await expect.poll(isSelected, { interval: 300 }).toBe(true);
}
