import { expect, test } from 'vitest';
import { type ArchicadAnswer, answerAsArchicad, answered, refused } from '../testing/answerAsArchicad';
import { bitPatternOf, readPlanAttributes } from './attributes';
import { planCommandClient } from './client';

const id = (guid: string) => ({ attributeId: { guid } });

/** Simulates an Archicad that gives only these responses and refuses all other commands. */
const archicadWith =
  (answers: Readonly<Record<string, object>>): ArchicadAnswer =>
  (command, parameters) => {
    const { attributeType } = (parameters ?? {}) as { attributeType?: string };
    return answers[attributeType ? `${command} ${attributeType}` : command] ?? refused(7, 'not today');
  };

test.each([
  [255, '00000000000000ff'],
  ['AA55AA55AA55AA55', 'aa55aa55aa55aa55'],
  ['AA55', '0000000000000000'],
  [undefined, '0000000000000000'],
])('the pattern %s is written as %s', (pattern, written) => {
  expect(bitPatternOf(pattern)).toBe(written);
});

test.each([
  [['Documentation', 'Model'], 'Model'],
  [['Print', 'Documentation'], 'Documentation'],
  [['Print'], 'Print'],
])('from the pen tables %s, picks %s for the plan', async (names, chosen) => {
  const port = await answerAsArchicad(
    archicadWith({
      'API.GetAttributesByType PenTable': answered({ attributeIds: names.map(id) }),
      'API.GetPenTableAttributes': answered({
        attributes: names.map((name) => ({
          penTableAttribute: { ...id(name), name, pens: [{ pen: { index: 3, weight: 0.5 } }, { pen: {} }] },
        })),
      }),
    }),
  );
  const warnings: string[] = [];
  const attributes = await readPlanAttributes(planCommandClient(port), warnings);
  expect(attributes).toMatchObject({
    penTable: chosen,
    pens: [{ index: 3, color: [0, 0, 0], weight: 0.5 }],
    layers: [],
  });
  expect(warnings).toHaveLength(8);
  expect(warnings[0]).toBe('Fills unavailable: GetAttributesByType: not today');
});

test('reads fills from Archicad itself if the add-on is too old, and composites without their use', async () => {
  const port = await answerAsArchicad(
    archicadWith({
      'API.GetAttributesByType Fill': answered({ attributeIds: [id('F')] }),
      'API.GetFillAttributes': answered({
        attributes: [{ fillAttribute: { ...id('F'), name: 'Brick', subType: 'Vector', pattern: 1 } }],
      }),
      'API.GetAttributesByType Composite': answered({ attributeIds: [id('C')] }),
      'API.GetCompositeAttributes': answered({
        attributes: [{ compositeAttribute: { ...id('C'), name: 'Cavity', compositeSkins: [{}] } }],
      }),
    }),
  );
  const warnings: string[] = [];
  const attributes = await readPlanAttributes(planCommandClient(port), warnings);
  expect(attributes.fills).toEqual([
    { guid: 'F', name: 'Brick', kind: 'Vector', bitPattern: '0000000000000001' },
  ]);
  expect(attributes.composites).toMatchObject([{ name: 'Cavity', skins: [{ material: '', core: false }] }]);
  expect(warnings).toContain('What composites build unavailable: GetComposites: not today');
});

test('stops reading if Archicad no longer accepts requests', async () => {
  const port = await answerAsArchicad(() => refused(4001, 'It has a modal dialog: “Save”'));
  await expect(readPlanAttributes(planCommandClient(port), [])).rejects.toMatchObject({ code: 'user_input' });
});
