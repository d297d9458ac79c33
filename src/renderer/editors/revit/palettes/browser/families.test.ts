import { afterEach, expect, test, vi } from 'vitest';
import type { RevitCategory } from '../../editorTypes';
import { readFamilies } from './families';

const category = (name: string, more: Partial<RevitCategory> = {}): RevitCategory => ({
  builtin: `OST_${name}`,
  name,
  type: 'Model',
  count: 1,
  ...more,
});
const type = (id: number, name: string, family: string | null, of: string) => ({
  id,
  name,
  family,
  category: { builtin: `OST_${of}`, name: of },
});

/** Simulates a Revit that returns these types by category and rejects all other requests. */
function answering(types: Readonly<Record<string, readonly object[]>>) {
  const call = vi.fn(async ({ query }: { readonly query: { readonly category?: string } }) => {
    const found = types[query.category ?? 'all'];
    return found ? { ok: true, data: { types: found } } : { ok: false, message: 'Revit is busy' };
  });
  vi.stubGlobal('dolva', { revit: { call } });
  return call;
}
afterEach(() => vi.unstubAllGlobals());

test('families are listed by category, even if Revit returns only some', async () => {
  const call = answering({
    OST_Doors: [type(1, 'Type 10', 'Single', 'Doors'), type(2, 'Type 2', 'Single', 'Doors')],
    OST_Casework: [type(3, 'Shelf', null, 'Casework'), type(2, 'Type 2', 'Single', 'Doors')],
  });
  const categories = [
    category('Doors'),
    category('Walls'),
    category('Casework'),
    category('Roofs', { count: 0 }),
    category('Tags', { type: 'Annotation' }),
  ];
  const families = await readFamilies('/house.rvt', categories);
  expect(call).toHaveBeenCalledTimes(3);
  const labels = families.map(({ label, children }) => [
    label,
    ...(children ?? []).map((family) => `${family.label}: ${family.children?.map((each) => each.label)}`),
  ]);
  expect(labels).toEqual([
    ['Casework', 'Shelf: Shelf'],
    ['Doors', 'Single: Type 2,Type 10'],
  ]);
});

test('reading the families fails if Revit rejects every request', async () => {
  answering({});
  await expect(readFamilies('/house.rvt', [])).rejects.toThrow('Revit is busy');
});
