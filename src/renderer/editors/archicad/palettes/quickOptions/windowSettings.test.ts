import { beforeEach, expect, test } from 'vitest';
import type { ArchicadUiRequest } from '../../../../../shared/cad/archicad/link';
import { fakeDolva } from '../../../../dev/fakeDolva';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { applyWindowSetting, type WindowSettingId, windowSettingOf } from './windowSettings';

/** Archicad's response to each command. Commands that are missing fail. */
let answers: Readonly<Record<string, unknown>>;
const sent: ArchicadUiRequest[] = [];

beforeEach(() => {
  sent.length = 0;
  globalThis.dolva = fakeDolva({
    archicad: {
      call: async ({ command }) =>
        command in answers
          ? { ok: true, result: answers[command] }
          : { ok: false, code: 'offline', message: '' },
      ui: async (_path, request) => {
        sent.push(request);
        return { ok: true };
      },
    },
  }).api;
});

const labels = (choices: readonly { readonly label: string }[] = []) => choices.map(({ label }) => label);

test.each<
  [
    id: WindowSettingId,
    answers: Readonly<Record<string, unknown>>,
    choices: RegExp | null,
    current?: string | null,
  ]
>([
  ['qo.archicadScale', { GetCurrentWindowDrawingScale: { scale: 75 } }, /1:50 1:75 1:100/, '75'],
  ['qo.archicadScale', { GetCurrentWindowDrawingScale: { scale: 100 } }, /1:50 1:100 1:200/, '100'],
  ['qo.archicadScale', {}, null],
  ['qo.structure', {}, /^Entire Model Core Only/, null],
  [
    'qo.mvo',
    {
      GetModelViewOptions: { modelViewOptions: [{ name: 'Planning' }, { name: '' }] },
      GetCurrentModelViewOption: { name: 'Planning', matchesCombination: false },
    },
    /^Planning$/,
    null,
  ],
  [
    'qo.designOption',
    {
      GetDesignOptionCombinations: {
        designOptionCombinations: [
          { name: 'B', designOptionCombinationId: { guid: 'b-1' } },
          { name: 'lost' },
        ],
      },
      GetDesignOptionCombinationOfWindow: { status: 'MainModelOnly' },
    },
    /^Main Model Only B$/,
    'main-model-only',
  ],
  ['qo.renovation', { GetActiveRenovationFilter: {} }, null],
  ['qo.override', {}, /^$/, null],
])('%s offers the right choices when Archicad responds with %j', async (id, given, choices, current) => {
  answers = given;
  const known = await windowSettingOf(id).load('/house.pln');
  if (choices === null) expect(known).toBeNull();
  else {
    expect(labels(known?.choices).join(' ')).toMatch(choices);
    expect(known?.current).toBe(current);
  }
});

test('a setting applies to the story that is shown, and a pen set is changed only after confirmation', async () => {
  const store = createArchicadEditorStore('/house.pln');
  store.getState().openView({ id: 'plan:2', kind: 'plan', title: 'Roof', story: 2 });
  const applied = new Promise<void>((done) =>
    applyWindowSetting(store, windowSettingOf('qo.archicadScale'), { value: '20', label: '1:20' }, done),
  );
  await applied;
  expect(sent).toEqual([{ route: 'scale', body: { scale: 20, storyIndex: 2 } }]);
  expect(store.getState().windowScale).toBe(20);

  applyWindowSetting(store, windowSettingOf('qo.penSet'), { value: 'P', label: 'Print' });
  expect(sent).toHaveLength(1);
  await store.getState().confirm?.onConfirm();
  expect(sent[1]).toEqual({ route: 'pen_set', body: { attributeId: 'P', storyIndex: 2 } });
});
