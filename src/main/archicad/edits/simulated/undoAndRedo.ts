import { expect, test } from 'vitest';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { isRecord } from '../../../../shared/isRecord';
import { keptContentOf, type Project } from '../../../../simulators/archicad/Project';
import { type OpenProject, openForEditing } from './openForEditing';

type Operations = readonly ArchicadOp[];

/**
 * Tests each kind of edit: it changes the project, undo restores the previous content, and redo restores the
 * changed content, repeatedly. Once the elements have been deleted, undo continues with the earlier steps.
 * Each row contains the operations, or a function that creates them in the open project.
 */
export function testUndoAndRedo(
  rows: Readonly<Record<string, Operations | ((project: OpenProject) => Operations | Promise<Operations>)>>,
): void {
  test.each(Object.entries(rows))('%s is undone and redone', async (_name, row) => {
    const project = await openForEditing();
    const operations = typeof row === 'function' ? await row(project) : row;
    const { house } = project.archicad;
    const drawn = new Set(house.elements.keys());
    const known = new Set([...house.elements.keys(), ...(JSON.stringify(operations).match(GUID) ?? [])]);
    // A recreated group has another GUID.
    for (const { group } of house.elements.values()) if (group) known.delete(group);
    const before = contentOf(house, known);
    expect(await project.edit(...operations)).toMatchObject({ status: 'ok', result: { failed: [] } });
    const after = contentOf(house, known);
    expect(after).not.toEqual(before);
    for (let round = 0; round < 2; round += 1) {
      expect(await project.undo(true)).toMatchObject({ status: 'ok', result: { failed: [] } });
      expect(differences(contentOf(house, known), before)).toEqual([]);
      expect(await project.redo()).toMatchObject({ status: 'ok', result: { failed: [] } });
      expect(differences(contentOf(house, known), after)).toEqual([]);
    }

    const isOfEdit = (id: string) => !drawn.has(id) || JSON.stringify(operations).includes(id);
    for (const id of [...house.elements.keys()].filter(isOfEdit)) {
      if (house.elements.has(id)) project.archicad.act('delete', { ids: [id] });
    }
    await project.journal.check('read');
    for (let next = nextUndo(project); next !== null; next = nextUndo(project)) {
      await project.undo(true);
      // Archicad refuses to change deleted elements, and a step leaves the history after the second refusal.
      if (nextUndo(project) === next) await project.undo(true);
      expect(nextUndo(project)).not.toBe(next);
    }
  });
}

const nextUndo = ({ edits, file }: OpenProject) => edits.archicadUndoStateOf(file).undoLabel;

interface Content {
  readonly elements: readonly string[];
  readonly project: readonly string[];
}

/** Returns only the differences, so that a failed test doesn't print the whole project. */
function differences(found: Content, wanted: Content): readonly object[] {
  const times = (text: string, { elements }: Content) => elements.filter((each) => each === text).length;
  const texts = (one: Content, other: Content) => [
    ...one.elements.filter((text) => times(text, one) !== times(text, other)),
    ...one.project.filter((text, at) => text !== other.project[at]),
  ];
  const more = texts(found, wanted);
  const less = texts(wanted, found);
  return Array.from({ length: Math.max(more.length, less.length) }, (_, at) => {
    const foundText = more[at] ?? '';
    const wantedText = less[at] ?? '';
    const start = [...foundText].findIndex((letter, index) => letter !== wantedText[index]);
    const part = (text: string) => text.slice(Math.max(start - 100, 0), start + 200);
    return { found: part(foundText), wanted: part(wantedText) };
  });
}

const GUID = /[0-9A-F]{8}(?:-[0-9A-F]{4}){3}-[0-9A-F]{12}/g;

/**
 * Returns everything that edits can change. Recreated elements have other GUIDs, so the GUIDs of all new
 * elements are treated as equal.
 */
export function contentOf(project: Project, known: ReadonlySet<string>): Content {
  const { elements, stories, attributes, databases, kept } = project;
  const plain = (value: unknown): string =>
    (JSON.stringify(ordered(value)) ?? '').replace(GUID, (guid) => (known.has(guid) ? guid : 'new'));
  return {
    elements: [...elements.values()].map(({ stamp, ...element }) => plain(element)).sort(),
    project: [stories, attributes, databases, kept, ...keptContentOf(project)].map(plain),
  };
}

/** Default values of settings. Undo may write one of them where the element had no value before. */
const DEFAULTS: readonly unknown[] = [undefined, null, false, ''];

/**
 * Returns a value whose JSON is the same for the same content. The order of fields, default values and
 * rounding errors make no difference.
 */
function ordered(value: unknown): unknown {
  if (typeof value === 'number') return roundTo(value, 6);
  if (Array.isArray(value)) return value.map(ordered);
  if (value instanceof Map || value instanceof Set) return ordered([...value]);
  if (!isRecord(value)) return value;
  const fields = Object.entries(value)
    .map(([name, field]) => [name, ordered(field)] as const)
    .filter(([, field]) => !DEFAULTS.includes(field))
    .sort(([one], [other]) => (one < other ? -1 : 1));
  return fields.length > 0 ? Object.fromEntries(fields) : undefined;
}
