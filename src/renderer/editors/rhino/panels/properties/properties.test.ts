import { expect, test } from 'vitest';
import type { RhinoObject, RhinoObjectDetails } from '../../../../../shared/cad/rhino/document';
import { rhinoCatalog } from '../../testing/records';
import {
  linetypeChanges,
  linetypeOptions,
  printWidthChanges,
  printWidthOf,
  printWidthOptions,
} from './objectChoices';
import { rhinoPropertiesPagesFor } from './pages';
import { userTextRows } from './userText';

test.each([
  ['', 'viewport safeframe focalblur'],
  ['Curve Curve', 'object piping usertext'],
  ['Brep Curve', 'object usertext'],
  ['Brep Mesh', 'object material texture decals displacement shutlining thickening softening usertext'],
])('returns the pages for "%s"', (types, expected) => {
  const objects = types.split(' ').flatMap((type) => (type ? [{ type }] : []));
  expect(rhinoPropertiesPagesFor(objects).map(({ id }) => id)).toEqual(expected.split(' '));
});

test('a standard linetype that is missing in the document can be chosen by its name', () => {
  const options = linetypeOptions(rhinoCatalog({ linetypes: [{ index: 2, name: 'Dashed' }] }));
  expect(options.map(({ value }) => value).join(' ')).toBe(
    'layer parent -1 2 Border Center DashDot Dots Hidden',
  );
  expect(['layer', '-1', '2', 'Hidden'].map(linetypeChanges)).toEqual([
    { linetype_source: 'layer' },
    { linetype: -1 },
    { linetype: 2 },
    { linetype_name: 'Hidden' },
  ]);
});

test('a custom print width is offered together with the standard ones', () => {
  // The tested functions read only these fields.
  const attributes = [{ plot_weight_source: 'object', plot_weight: 0.6 }] as unknown as [
    RhinoObjectDetails['attributes'],
  ];
  const shown = printWidthOf(attributes);
  expect(printWidthOptions(shown).at(-1)).toEqual({ value: shown, label: '0.6 mm' });
  expect(printWidthOptions('0.5')).toHaveLength(printWidthOptions('layer').length);
  expect(printWidthChanges('-1')).toEqual({ plot_weight: -1 });
});

test('a text that only some objects have is shown as varying', () => {
  const objects: Pick<RhinoObject, 'user_text'>[] = [
    { user_text: { b: 'Fire', A: 'one' } },
    { user_text: { A: 'one' } },
  ];
  const varying = { key: 'b', value: null };
  expect(userTextRows(objects, '')).toEqual([{ key: 'A', value: 'one' }, varying]);
  expect(userTextRows(objects, ' FIRE')).toEqual([]);
  expect(userTextRows(objects, 'ONE')).toHaveLength(1);
  expect(userTextRows(objects, 'one', 'B')).toEqual([
    { key: 'A', value: 'one' },
    { key: 'B', value: '' },
  ]);
});
