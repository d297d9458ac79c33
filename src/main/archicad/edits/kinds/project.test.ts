import { expect, test } from 'vitest';
import type { ArchicadOp, OpStory } from '../../../../shared/cad/archicad/operations';
import { attributeGuid } from '../../../../simulators/archicad/attributes';
import { type Fields, guidFor, guidOf, recordOf, recordsOf } from '../../../../simulators/archicad/values';
import { officialCall, tapirCall } from '../../bridge';
import { type OpenProject, openForEditing, wall } from '../simulated/openForEditing';
import { contentOf, testUndoAndRedo } from '../simulated/undoAndRedo';

const ask = ({ archicad }: OpenProject, command: string) => tapirCall(archicad.port, command);

const storiesOf = ({ archicad }: OpenProject): readonly OpStory[] =>
  archicad.house.stories.map(({ index, name, level, dispOnSections }) => ({
    index,
    name,
    level,
    dispOnSections,
  }));

/** Returns the id of the first design option set, option or combination in the project. */
async function first(project: OpenProject, what: 'Set' | 'Combination' | ''): Promise<string> {
  const reply = await ask(project, `GetDesignOption${what}s`);
  return guidOf(recordsOf(reply[`designOption${what}s`])[0]?.[`designOption${what}Id`]) ?? '';
}

const attic: OpStory = { index: 3, name: 'Attic', level: 8.25, dispOnSections: false };
const propertyId = guidFor('property Remark');
const system = guidFor('classification system');
const structure = guidFor('classification Structure');
const column = guidFor('classification Column');
const larch = { name: 'Larch', materialType: 'Matte' };

testUndoAndRedo({
  'a new story': (project) => [{ op: 'ac.stories', stories: [...storiesOf(project), attic] }],
  'the name of a story': (project) => [
    { op: 'ac.stories', stories: storiesOf(project).map((story) => ({ ...story, name: `${story.name} 2` })) },
  ],
  preferences: [{ op: 'ac.prefs', set: { workingUnits: { length: { decimals: 3 } } } }],
  'project notes': [{ op: 'ac.projectNotes', set: { client: 'Family Tal', company: 'Tal' } }],

  'new and changed attributes': ({ archicad }) => {
    const [old] = archicad.house.attributes.get('Surface') ?? [];
    const data = { index: old?.index, name: 'Clay', transparency: 12 };
    const before = { name: old?.name, transparency: old?.fields.transparency };
    return [{ op: 'ac.attr.save', attributeType: 'Surface', items: [{ data: larch }, { data, before }] }];
  },
  'a property group with a property': [
    { op: 'ac.prop.groupCreate', name: 'Costs' },
    { op: 'ac.prop.create', name: 'Price', type: 'number', group: 'Costs' },
  ],
  'the name of a property': [
    { op: 'ac.prop.update', propertyId, set: { name: 'Note' }, before: { name: 'Remark' } },
  ],
  'a classification': [{ op: 'ac.class.create', system, parent: structure, id: '1', name: 'Foundation' }],
  'the name of a classification': [
    { op: 'ac.class.update', itemId: column, set: { name: 'Post' }, before: { name: 'Column' } },
  ],

  'the design option of elements': async (project) => [
    { op: 'ac.option.move', pairs: [{ id: wall('IW-02'), option: await first(project, '') }] },
  ],
  'a set of design options with one': [
    { op: 'ac.option.setCreate', name: 'Carport' },
    { op: 'ac.option.create', set: 'Carport', name: 'Wood', code: 'W' },
  ],
  'a combination of design options': async (project) => [
    { op: 'ac.option.comboCreate', name: 'Sketch', active: [await first(project, '')] },
  ],
  'names and contents of design options': async (project) => {
    const setId = await first(project, 'Set');
    const optionId = await first(project, '');
    const comboId = await first(project, 'Combination');
    return [
      { op: 'ac.option.setRename', setId, name: 'Garden', before: 'Terrace' },
      { op: 'ac.option.rename', optionId, code: 'D', before: { name: 'Deck', code: '1' } },
      { op: 'ac.option.comboRename', comboId, name: 'Built', before: 'As built' },
      { op: 'ac.option.comboActive', comboId, active: [], before: [optionId] },
    ];
  },
});

test('deletes a story only if it is empty', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  const [ground, upper] = storiesOf(project);
  const without = (gone: OpStory | undefined, allowDelete?: readonly number[]): ArchicadOp => ({
    op: 'ac.stories',
    stories: storiesOf(project).filter(({ index }) => index !== gone?.index),
    allowDelete,
  });
  const refusals = async () => {
    const outcome = await edit(without(upper));
    return outcome.status === 'rejected' ? outcome.failed : outcome;
  };
  const onUpper = () => [...archicad.house.elements.values()].filter(({ floorIndex }) => floorIndex === 1);
  const message = `Story 1 has ${onUpper().length} elements on it now, so Dolva does not delete it.`;
  expect(await refusals()).toEqual([{ id: 'stories', message }]);
  expect(archicad.house.activeStory).toBe(ground?.index);

  // If Archicad can't report a single element, that element may be on the story.
  archicad.act('fail', { command: 'GetDetailsOfElements' });
  expect(await refusals()).toMatchObject([{ message: 'Archicad could not say whether story 1 is empty.' }]);

  const [last, ...others] = onUpper().filter(({ type }) => type === 'Zone');
  archicad.act('delete', { ids: onUpper().flatMap(({ guid }) => (guid === last?.guid ? [] : [guid])) });
  expect(others).not.toEqual([]);
  expect(await refusals()).toMatchObject([
    { message: 'Story 1 has an element on it now, so Dolva does not delete it.' },
  ]);
  expect(await edit(without(upper, [1]))).toMatchObject({ result: { undo: { undoBlocked: true } } });
  expect(onUpper()).toEqual([]);
  expect(project.noteArchicadStoriesEdited).toHaveBeenCalledTimes(1);
});

test('keeps changes that were made to the stories in Archicad in the meantime', async () => {
  const project = await openForEditing();
  const { archicad, edit, undo } = project;
  const before = storiesOf(project);
  const names = () => storiesOf(project).map(({ name }) => name);
  const renamed = (index: number, name: string) =>
    before.map((story) => (story.index === index ? { ...story, name } : story));
  const change = (stories: readonly OpStory[], allowDelete?: readonly number[]) =>
    edit({ op: 'ac.stories', stories, before, allowDelete });

  archicad.act('stories', { stories: [...renamed(0, 'Entrance'), attic] });
  expect(await change(renamed(1, 'Bedrooms'))).toMatchObject({ status: 'ok' });
  expect(names()).toEqual(['Entrance', 'Bedrooms', before[2]?.name, 'Attic']);
  const cellar = { index: -1, name: 'Cellar', level: -3, dispOnSections: true };
  archicad.act('stories', { stories: [cellar, ...storiesOf(project)] });
  expect(await undo()).toMatchObject({ status: 'ok' });
  expect(names()).toEqual(['Cellar', 'Entrance', before[1]?.name, before[2]?.name, 'Attic']);

  // The story may be a different one by now, so the change is refused.
  for (const stories of [renamed(0, 'Shop'), [...before, attic]]) {
    expect(await change(stories)).toMatchObject({
      status: 'rejected',
      message: expect.stringMatching(/^The stories were changed in Archicad in the meantime/),
    });
  }
  // The user has agreed to lose the elements on story 1, but not those on story 2.
  expect(await change(before.slice(0, 1), [1])).toMatchObject({
    message: expect.stringMatching(/^Story 2 has .* on it now/),
  });
  const high = before.map((story) => (story.index === 1 ? { ...story, level: 99 } : story));
  expect(await change(high)).toMatchObject({ message: expect.stringMatching(/would be higher than/) });
});

test('reports attributes that can’t be created by name, and undoes only the others', async () => {
  const project = await openForEditing();
  const { edit, undo, archicad } = project;
  const save = (...items: readonly object[]) =>
    edit({
      op: 'ac.attr.save',
      attributeType: 'Surface',
      items: items.map((data) => ({ data: { ...data } })),
    });
  const surfaces = () => archicad.house.attributes.get('Surface')?.map(({ name }) => name);
  const before = surfaces();
  expect(await save(larch, { name: 'Brick' })).toMatchObject({
    status: 'ok',
    result: { failed: [{ id: 'Brick', message: 'There is a Surface “Brick” already' }] },
  });
  expect(surfaces()).toContain('Larch');
  expect(await undo(true)).toMatchObject({ status: 'ok' });
  expect(surfaces()).toEqual(before);

  // The request doesn't include the previous data.
  expect(await save({ index: 1, name: 'Clay' }, { index: 99, name: 'Moss' })).toMatchObject({
    status: 'ok',
    result: { failed: [{ id: 'Moss' }], undo: { undoBlocked: true } },
  });
  const refused: readonly [ArchicadOp, string][] = [
    [{ op: 'ac.prop.groupCreate', name: 'Planning' }, 'Planning'],
    [{ op: 'ac.prop.create', name: 'Price', type: 'number', group: 'Costs' }, 'Price'],
    [{ op: 'ac.class.create', system, parent: structure, id: '1.1', name: 'Wall' }, '1.1'],
    [{ op: 'ac.option.create', set: 'Carport', name: 'Wood', code: 'W' }, 'Wood'],
  ];
  for (const [op, id] of refused) {
    expect(await edit(op)).toMatchObject({ status: 'rejected', failed: [{ id, message: /\w/ }] });
  }
});

test('doesn’t overwrite an attribute that was changed in Archicad in the meantime', async () => {
  const project = await openForEditing();
  const { archicad, edit, undo, redo } = project;
  const { port, house } = archicad;
  const names = () => (house.attributes.get('Surface') ?? []).map(({ name }) => name);
  const read = async (name: string) => {
    const attributeIds = [{ attributeId: { guid: attributeGuid('Surface', name) } }];
    const [entry] = recordsOf((await tapirCall(port, 'GetSurfaces', { attributeIds })).surfaces);
    const before = recordOf(entry?.surface);
    return { ...before, index: String(before.index) };
  };
  const renamed = (before: Fields, name: string) => ({ data: { ...before, name }, before });
  const oak = await read('Oak');
  const glass = await read('Glass');
  const steel = await read('Steel');
  const change = (...items: ArchicadOp<'ac.attr.save'>['items']) =>
    edit({ op: 'ac.attr.save', attributeType: 'Surface', items });

  const paint = (name: string, transparency: number) =>
    tapirCall(port, 'CreateSurfaces', {
      surfaceDataArray: [{ name, transparency }],
      overwriteExisting: true,
    });
  await paint('Oak', 5);
  const message = '“Oak” was changed in Archicad in the meantime and was not overwritten';
  expect(await change(renamed(oak, 'Larch'))).toMatchObject({ status: 'rejected', message });
  expect(await change(renamed(oak, 'Larch'), renamed(glass, 'Window'))).toMatchObject({
    status: 'ok',
    result: { failed: [{ id: 'Larch', message }] },
  });
  expect(names()).toEqual(expect.arrayContaining(['Oak', 'Window']));
  // The undo changes neither the attribute that was skipped by the edit nor what others have changed since.
  await paint('Window', 30);
  expect(await undo()).toMatchObject({ status: 'ok' });
  expect(names()).toEqual(expect.arrayContaining(['Oak', 'Glass']));
  expect(await read('Glass')).toMatchObject({ name: 'Glass', transparency: 30 });
  expect(await read('Oak')).toMatchObject({ transparency: 5 });
  await paint('Glass', 40);
  expect(await redo()).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(names()).toContain('Oak');
  const attributeIds = [{ attributeId: { guid: attributeGuid('Surface', 'Glass') } }];
  expect((await tapirCall(port, 'GetSurfaces', { attributeIds })).surfaces).toMatchObject([
    { surface: { name: 'Window', transparency: 40 } },
  ]);

  await edit({
    op: 'ac.attr.delete',
    attributes: [{ attributeType: 'Surface', guid: attributeGuid('Surface', 'Steel') }],
  });
  expect(await change(renamed(oak, 'Larch'), renamed(steel, 'Iron'))).toMatchObject({
    message: '“Oak” and “Steel” were changed in Archicad in the meantime and were not overwritten',
  });
});

test.each<
  [
    what: string,
    (project: OpenProject) => Promise<[op: ArchicadOp, command: string, (name: string) => Fields]>,
  ]
>([
  [
    'Column',
    async () => [
      { op: 'ac.class.update', itemId: column, set: { name: 'Post' }, before: { name: 'Column' } },
      'UpdateClassificationItems',
      (name) => ({ classificationItems: [{ classificationItemId: { guid: column }, name }] }),
    ],
  ],
  [
    'Remark',
    async () => [
      { op: 'ac.prop.update', propertyId, set: { name: 'Note' }, before: { name: 'Remark' } },
      'UpdatePropertyDefinitions',
      (name) => ({ propertyDefinitions: [{ propertyId: { guid: propertyId }, name }] }),
    ],
  ],
  [
    'Family Berg',
    async () => [
      { op: 'ac.projectNotes', set: { client: 'Family Tal' }, before: { client: 'Family Berg' } },
      'SetProjectNotes',
      (client) => ({ client }),
    ],
  ],
  [
    'Deck',
    async (project) => {
      const optionId = await first(project, '');
      return [
        { op: 'ac.option.rename', optionId, name: 'Wood', before: { name: 'Deck' } },
        'RenameDesignOptions',
        (name) => ({ designOptions: [{ designOptionId: { guid: optionId }, name }] }),
      ];
    },
  ],
])('doesn’t overwrite “%s” after someone else has changed it', async (name, make) => {
  const project = await openForEditing();
  const { archicad, edit, undo } = project;
  const [op, command, renamed] = await make(project);
  const byOthers = (to: string) => tapirCall(archicad.port, command, renamed(to));
  const content = () => JSON.stringify(contentOf(archicad.house, new Set()).project);
  await byOthers('Theirs');
  const held = { isHeldBack: true, message: /changed in Archicad in the meantime/ };
  expect(await edit(op)).toMatchObject({ status: 'rejected', failed: [held] });
  expect(content()).toContain('Theirs');

  await byOthers(name);
  expect(await edit(op)).toMatchObject({ status: 'ok' });
  await byOthers('Theirs');
  // An undo that would be refused every time is discarded, so that the step before it can be undone.
  expect(await undo()).toMatchObject({ status: 'not_undoable', undo: { canUndo: false } });
  expect(content()).toContain('Theirs');
});

test('a redo doesn’t repeat an operation that was held back', async () => {
  const project = await openForEditing();
  const { archicad, edit, undo, redo } = project;
  const { company } = await ask(project, 'GetProjectNotes');
  await tapirCall(archicad.port, 'SetProjectNotes', { client: 'Family See' });
  const before = { client: 'Family Berg', company: String(company) };
  const outcome = await edit(
    { op: 'ac.projectNotes', set: { client: 'Family Tal', company: 'Tal' }, before },
    { op: 'ac.move', ids: [wall('IW-02')], by: [1, 0, 0] },
  );
  expect(outcome).toMatchObject({ status: 'ok', result: { failed: [{ isHeldBack: true }] } });
  await undo();
  expect(await redo()).toMatchObject({ status: 'ok', result: { failed: [] } });
  expect(await ask(project, 'GetProjectNotes')).toMatchObject({ client: 'Family See', company });
});

test('a new property is available for every classification', async () => {
  const project = await openForEditing();
  const { archicad, edit } = project;
  await edit({ op: 'ac.class.create', system, id: '1.1', name: 'Elsewhere' });
  await edit({ op: 'ac.prop.create', name: 'Price', type: 'number', group: 'Planning' });
  const sent = archicad.requests.find(({ command }) => command === 'CreatePropertyDefinitions');
  const listed = await officialCall(archicad.port, 'GetAllClassificationsInSystem', {
    classificationSystemId: { guid: system },
  });
  const all = JSON.stringify(listed).match(/(?<="classificationItemId":\{"guid":")[^"]+/g) ?? [];
  expect(all.length).toBeGreaterThan(15);
  const availability = all.map((guid) => ({ classificationItemId: { guid } }));
  expect(sent?.parameters).toMatchObject({ propertyDefinitions: [{ propertyDefinition: { availability } }] });
});

test('deletions can’t be undone', async () => {
  const project = await openForEditing();
  const guid = attributeGuid('Surface', project.archicad.house.attributes.get('Surface')?.[0]?.name ?? '');
  const deletions: readonly ArchicadOp[] = [
    { op: 'ac.attr.delete', attributes: [{ attributeType: 'Surface', guid }] },
    { op: 'ac.prop.delete', propertyIds: [propertyId] },
    { op: 'ac.prop.groupDelete', groupIds: [guidFor('property group Planning')] },
    { op: 'ac.class.delete', itemIds: [structure] },
    { op: 'ac.option.delete', optionIds: [await first(project, '')] },
    { op: 'ac.option.comboDelete', comboIds: [await first(project, 'Combination')] },
    { op: 'ac.option.setDelete', setIds: [await first(project, 'Set')] },
  ];
  for (const deletion of deletions) {
    expect(await project.edit(deletion)).toMatchObject({
      status: 'ok',
      result: { failed: [], undo: { undoBlocked: true } },
    });
    // The item no longer exists.
    expect(await project.edit(deletion)).toMatchObject({ status: 'rejected' });
  }
});

test.each<
  [
    what: string,
    edits: (project: OpenProject) => Promise<readonly ArchicadOp[]>,
    command: string,
    (id: string) => Fields,
  ]
>([
  [
    'property',
    async () => [{ op: 'ac.property', ids: [wall('IW-02')], propertyId, value: 'Old' }],
    'DeletePropertyDefinitions',
    () => ({ propertyIds: [{ propertyId: { guid: propertyId } }] }),
  ],
  [
    'classification',
    async () =>
      [column, structure].map((itemId) => ({
        op: 'ac.classification',
        ids: [wall('IW-02')],
        systemId: system,
        itemId,
      })),
    'DeleteClassificationItems',
    () => ({ classificationItemIds: [{ classificationItemId: { guid: column } }] }),
  ],
  [
    'design option',
    async (project) => {
      const optionId = await first(project, '');
      return [{ op: 'ac.option.rename', optionId, name: 'Wood', before: { name: 'Deck' } }];
    },
    'DeleteDesignOptions',
    (guid) => ({ designOptions: [{ designOptionId: { guid } }] }),
  ],
  [
    'surface',
    async ({ archicad }) => {
      const [old] = archicad.house.attributes.get('Surface') ?? [];
      const before = { attributeId: { guid: old?.guid }, index: old?.index, name: old?.name, ...old?.fields };
      return [
        {
          op: 'ac.attr.save',
          attributeType: 'Surface',
          items: [{ data: { ...before, name: 'Clay' }, before }],
        },
      ];
    },
    'DeleteAttributes',
    (guid) => ({
      attributesToDelete: [{ attributeType: 'Surface', attributeId: { attributeId: { guid } } }],
    }),
  ],
])('a deleted %s doesn’t prevent the undo of earlier steps', async (_what, make, command, of) => {
  const project = await openForEditing();
  await project.edit({ op: 'ac.projectNotes', set: { client: 'Family Tal' } });
  const operations = await make(project);
  for (const op of operations) expect(await project.edit(op)).toMatchObject({ status: 'ok' });
  const [guid = ''] = JSON.stringify(operations).match(/[0-9A-F]{8}-[0-9A-F-]{27}/) ?? [];
  await tapirCall(project.archicad.port, command, of(guid));
  const last = `Edit ${operations.length + 1}`;
  expect(await project.undo()).toMatchObject({ status: 'rejected' });
  expect(await project.undo()).toMatchObject({
    status: 'not_undoable',
    message: `Dolva cannot undo “${last}”: Archicad has refused it twice.`,
  });
  for (const _op of operations) expect(await project.undo()).toMatchObject({ status: 'ok' });
  expect(project.edits.archicadUndoStateOf(project.file).canUndo).toBe(false);
});
