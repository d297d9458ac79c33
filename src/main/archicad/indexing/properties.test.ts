import { expect, test } from 'vitest';
import { answerAsArchicad, done, refused } from '../testing/answerAsArchicad';
import { ArchicadCommandSession } from './ArchicadCommandSession';
import { propertyValueCell, samplePropertyAvailability } from './properties';

const Z = 'A0000000-0000-4000-8000-000000000001';
const Y = 'A0000000-0000-4000-8000-000000000002';
const element = (guid: string) => ({ elementId: { guid } });
const choice = (displayValue: string) => ({ type: 'displayValue', displayValue });
const constant = (nonLocalizedValue: string) => ({ type: 'nonLocalizedValue', nonLocalizedValue });

test.each([
  ['String', 'string', 'F90', { num: null, text: 'F90' }],
  ['String', 'string', '', null],
  ['Boolean', 'boolean', false, { num: 0, text: 'No' }],
  ['Real', 'length', 2.5, { num: 2.5, text: null }],
  ['Integer', 'singleEnum', choice('12'), { num: 12, text: '12' }],
  ['String', 'singleEnum', choice('12'), { num: null, text: '12' }],
  ['String', 'singleEnum', constant('ext'), { num: null, text: 'Außen' }],
  ['String', 'multiEnum', [choice('A'), constant('ext')], { num: null, text: 'A; Außen' }],
  ['Boolean', 'booleanList', [true, false], { num: null, text: 'Yes; No' }],
  ['Real', 'numberList', [], null],
])('converts a value of type %s that arrives as %s %j', (valueType, type, value, cell) => {
  const definition = { type: valueType, choices: new Map([['ext', 'Außen']]) };
  expect(propertyValueCell({ status: 'normal', type, value }, definition)).toEqual(cell);
});

test('distinguishes a property without a value from one that the element doesn’t have', () => {
  const definition = { type: 'String', choices: null };
  expect(propertyValueCell({ status: 'userUndefined' }, definition)).toBeNull();
  expect(propertyValueCell({ status: 'notAvailable' }, definition)).toBeUndefined();
});

test('determines the properties of a type once, based on thirty of its elements', async () => {
  const asked: unknown[] = [];
  const port = await answerAsArchicad((command, parameters) => {
    if (command.startsWith('API.')) return refused(4010);
    asked.push(parameters);
    const values = [{ isAvailable: true, propertyValue: { value: '' } }, { isAvailable: false }];
    return done({ propertyValuesForElements: [{ error: {} }, { propertyValues: values }] });
  });
  const io = new ArchicadCommandSession(port);
  const definition = {
    name: '',
    group: '',
    description: '',
    type: 'String',
    collection: 'Single',
    measure: '',
    source: 'StaticBuiltIn' as const,
    isEditable: false,
    isExpression: false,
    choices: null,
  };
  const learned = new Map<string, ReadonlySet<string>>();
  const ids = Array.from({ length: 291 }, (_, index) => String(index));
  for (const _time of [1, 2]) {
    const perType = [Y, Z].map((guid) => ({ ...definition, guid }));
    await samplePropertyAvailability(io, new Map([['Wall', ids]]), perType, learned);
  }
  const sampled = Array.from({ length: 30 }, (_, index) => element(String(index * 10)));
  expect(asked).toMatchObject([{ elements: sampled }]);
  expect(learned).toEqual(new Map([['Wall', new Set([Y])]]));
  expect([...io.missing]).toEqual(['API.GetPropertyValuesOfElements']);
});
