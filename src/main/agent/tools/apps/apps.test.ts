import { PNG } from 'pngjs';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ToolExecContext } from '../../../../shared/records/tools';
import { scriptedApps } from '../../../os/accessibility/testing/scriptedApps';
import { chunksOf, openAgent } from '../../testing/openAgent';
import type { FunctionToolResult } from '../tool';

// Captures are compressed in a worker thread that exists only in the built app. Without it, a warning is
// logged.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const window = (id: number, width: number, height: number) => ({ id, width, height });
const APPS = [
  { name: 'Preview', bundle: 'preview', pid: 7, windows: [window(31, 40, 30), window(32, 80, 60)] },
  { name: 'Notes', pid: 8, windows: [window(33, 40, 30)] },
  // The first browser shows the app's own windows; the second belongs to the user.
  { name: 'Browser', bundle: 'browser', pid: 4242, windows: [window(41, 90, 90)] },
  { name: 'Browser', bundle: 'browser', pid: 9, windows: [window(42, 20, 20)] },
];

function open() {
  const windows = structuredClone(APPS);
  const apps = scriptedApps(windows);
  const happens = {
    gate: false,
    /** Whether the pages confirm that they ignore clicks on the user's decisions. */
    ready: true,
    beforeAnswer: async (_verb?: string) => {},
    beforePress: async (_signal?: AbortSignal) => {},
    afterPress: async () => {},
  };
  const opened = openAgent(
    {
      anyGateOpen: () => happens.gate,
      async runProcess(options) {
        await happens.beforeAnswer(options.args?.[0]);
        if (options.args?.[0] !== 'press') return apps.runProcess(options);
        await happens.beforePress(options.signal);
        if (options.signal?.aborted) {
          return { stdout: '', stderr: '', exit_code: 1, timed_out: false, pid: 1 };
        }
        const answer = await apps.runProcess(options);
        await happens.afterPress();
        return answer;
      },
    },
    'win32',
  );
  const { page } = opened.window;
  const { handlers } = opened.agent.services.desktop;
  const push = page.push.bind(page);
  page.push = (key, ...args) => {
    push(key, ...args);
    const [id, phase] = args;
    if (key === 'COMPUTER_OWN_PRESS' && phase === 'begin' && happens.ready) {
      handlers.COMPUTER_OWN_PRESS_READY({ page, window: opened.window }, Number(id));
    }
  };
  const use = (name: string, args: object, context: Partial<ToolExecContext> = {}) =>
    opened.call('function', { name, arguments: args }, context);
  /** Returns the result of a call that must succeed. */
  const result = async (name: string, args: object, context?: Partial<ToolExecContext>) => {
    const answer = await use(name, args, context);
    if (!answer.ok) throw new Error(answer.error.message);
    return answer.result as FunctionToolResult & { readonly output: Record<string, unknown> };
  };
  const failure = async (name: string, args: object, context?: Partial<ToolExecContext>) => {
    const answer = await use(name, args, context);
    return answer.ok ? answer : `${answer.error.code} ${answer.error.message}`;
  };
  /** Takes a screenshot, without which the agent may press nothing. */
  const look = async (app: string) => {
    await result('app_screenshot', { app });
    apps.done();
  };
  return { ...opened, windows, controls: apps.controls, happens, done: apps.done, result, failure, look };
}

test('finds the programs in the requested order and reserves them for the agent', async () => {
  const { result, window } = open();
  const { output } = await result(
    'request_access',
    { apps: [' Preview ', '', 'Notes'] },
    { subagent_id: 'sub' },
  );
  const frame = { width: 80, height: 60 };
  expect(output.apps).toEqual([
    { query: 'Preview', bundle_id: 'preview', name: 'Preview', pid: 7, tier: 'full', window_id: 32, frame },
    expect.objectContaining({ query: 'Notes', bundle_id: 'Notes', name: 'Notes', window_id: 33 }),
  ]);
  await vi.waitFor(() =>
    expect(chunksOf(window).map(({ data }) => data)).toEqual(['[sub] ƒ request_access Preview, Notes\r\n']),
  );
});

test('a screenshot has the requested scale and includes the controls', async () => {
  const { result, failure, done } = open();
  const shot = await result('app_screenshot', { app: 'Preview', scale: '0.5' });
  expect(shot.output).toMatchObject({
    app: 'preview',
    window_id: 32,
    scale: 0.5,
    tree: "[3] Button 'Don\\'t save' (812,44 64×28)",
    coordinate_space:
      'Click coordinates are window pixels in the 80×60 frame, not image pixels. scale 0.5 means the screenshot image is 40×30 (50% of the frame). A point read on that image at (px, py) is (px/0.5, py/0.5) in the frame.',
  });
  const picture = PNG.sync.read(Buffer.from(shot.images?.[0] ?? '', 'base64'));
  expect(picture).toMatchObject({ width: 40, height: 30 });
  expect((await result('app_screenshot', { app: 'preview', scale: 'half' })).output.scale).toBe(0.5);
  expect(await result('screenshot_window', { id: '31' })).toMatchObject({
    output: { width: 40, height: 30, scale: 1, window_id: 31 },
  });
  done();
  for (const scale of [0, 1.5]) {
    expect(await failure('app_screenshot', { app: 'preview', scale })).toContain(
      'scale must be between 0 and 1',
    );
  }
  expect(done()).toEqual([]);
});

test.each<[name: string, args: object, message: string]>([
  ['request_access', { apps: [' '] }, 'request_access requires "apps"'],
  ['request_access', { app: 'Nothing' }, 'could not resolve an application named Nothing'],
  [
    'app_screenshot',
    { app: 5 },
    'app_screenshot: missing "app" (bundle id from request_access, or an app name)',
  ],
  ['app_batch', { app: 'Notes', actions: [] }, 'app_batch requires a non-empty "actions" array'],
  [
    'app_batch',
    { app: 'Notes', actions: Array(13).fill({ type: 'click' }) },
    'app_batch accepts at most 12 actions',
  ],
  [
    'app_batch',
    { app: 'Notes', actions: [{ type: 'click', x: 1, y: 1 }, 5] },
    'app_batch actions[1] must be an object',
  ],
  [
    'app_batch',
    { app: 'Notes', actions: [{ type: 'click', x: 1, y: 1 }, { type: ' drag ' }] },
    'not_supported: app_batch action "drag". Use click, screenshot, or zoom.',
  ],
  [
    'app_batch',
    { app: 'Notes', actions: [{ type: 'click', x: 1 }] },
    'click requires element_index or x and y in window-frame pixels',
  ],
  [
    'app_batch',
    { app: 'Notes', actions: [{ type: 'zoom', box: [1, 2, 3] }] },
    'zoom requires region [x1, y1, x2, y2] in window-frame pixels',
  ],
])('%s refuses %j before any action runs', async (name, args, message) => {
  const { failure, done } = open();
  expect(await failure(name, args)).toBe(`exec_failed ${message}`);
  expect(done()).toEqual([]);
});

test('a zoom uses the last capture, and takes a new one after a click', async () => {
  const { result, look, done } = open();
  await look('Preview');
  const zoom = { type: 'zoom', region: [40, 30, 0, 0] };
  const { output, images } = await result('app_batch', {
    app: 'Preview',
    actions: [{ type: 'screenshot', scale: 1 }, zoom, { type: 'click', element_index: 3 }, zoom],
  });
  expect(done()).toEqual(['capture 32', 'press 32', 'capture 32']);
  expect(output.steps).toMatchObject([
    { type: 'screenshot', image: 0, scale: 1 },
    { type: 'zoom', image: 1, region: [40, 30, 0, 0] },
    { type: 'click', pressed: 'Invoke', index: 3, window_id: 32 },
    { type: 'zoom', image: 2 },
  ]);
  const sizes = images?.map((png) => PNG.sync.read(Buffer.from(png, 'base64')).width);
  expect(sizes).toEqual([80, 40, 40]);
});

test('only one agent at a time controls a program, whatever name is used for it', async () => {
  const { result, failure, agent } = open();
  const sub = { subagent_id: 'sub_1' };
  const driven = /preview is being driven by .+\. Wait for it to call app_release/i;
  const [first, second] = await Promise.all([
    failure('request_access', { app: 'Preview' }, { run_id: 'run_1' }),
    failure('request_access', { app: 'Preview.exe' }, { run_id: 'run_2' }),
  ]);
  expect([first, second].filter((answer) => driven.test(String(answer)))).toHaveLength(1);
  // Either of them may have been first.
  const { releaseRunLeases } = agent.services.desktop.apps.leases;
  releaseRunLeases('run_2');
  await result('request_access', { app: 'Preview' });

  expect(await failure('app_screenshot', { app: 'preview' }, sub)).toBe(
    'exec_failed app_screenshot: Preview is being driven by the main agent of run run_1. Wait for it to call app_release or finish, or drive another app.',
  );
  expect(await failure('app_release', { app: 'Preview' }, sub)).toContain('Only that agent can release it');
  expect((await result('app_release', { app: 'PREVIEW' })).output).toMatchObject({
    released: true,
    app: 'preview',
  });
  await result('app_screenshot', { app: 'Preview.exe' }, sub);
  expect(await failure('app_screenshot', { app: 'Preview' }, { run_id: 'run_12345678' })).toContain(
    'driven by subagent sub_1 of run run_1.',
  );
  releaseRunLeases('run_1');
  await result('app_screenshot', { app: 'Preview' }, { run_id: 'run_12345678' });
  expect(await failure('app_screenshot', { app: 'Preview' })).toContain('main agent of run run_1234….');
});

test('a program can be taken over after half an hour without use', async () => {
  const { result, failure } = open();
  await result('request_access', { app: 'Notes' });
  const now = Date.now();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + 1_790_000);
  expect(await failure('request_access', { app: 'Notes' }, { run_id: 'other' })).toContain('is being driven');
  clock.mockReturnValue(now + 1_800_001);
  await result('request_access', { app: 'Notes' }, { run_id: 'other' });
});

test('Dolva is controlled only if requested by name, and never while it waits for an approval', async () => {
  const { result, failure, look, happens, done } = open();
  const click = { type: 'click', x: 5, y: 5 };
  expect((await result('request_access', { app: 'Browser' })).output.apps).toMatchObject([{ window_id: 42 }]);
  await look('Browser');
  await look('Dolva');
  await result('app_batch', { app: 'Browser', actions: [click] });
  await result('app_batch', { app: 'Dolva', actions: [click] });
  expect(done()).toEqual(['press 42', 'press 41']);

  happens.gate = true;
  expect(await failure('app_batch', { app: 'Dolva', actions: [click] })).toContain('permission_denied');
  await result('app_batch', { app: 'Browser', actions: [click] });
  expect(done()).toEqual(['press 42']);
});

test('a press in Dolva begins only after all pages ignore clicks on the user’s decisions', async () => {
  const { agent, result, failure, look, happens, done, window } = open();
  const batch = { app: 'Dolva', actions: [{ type: 'click', element_index: 3 }] };
  const pushes = () => window.page.pushed.filter(([key]) => key === 'COMPUTER_OWN_PRESS');
  await look('Dolva');
  happens.beforePress = async () => expect(pushes()).toEqual([['COMPUTER_OWN_PRESS', 1, 'begin']]);
  await result('app_batch', batch);
  expect(pushes()).toEqual([
    ['COMPUTER_OWN_PRESS', 1, 'begin'],
    ['COMPUTER_OWN_PRESS', 1, 'end'],
  ]);
  expect(done()).toEqual(['press 41']);

  const { COMPUTER_OWN_PRESS_IGNORED } = agent.services.desktop.handlers;
  happens.afterPress = async () => COMPUTER_OWN_PRESS_IGNORED({ page: window.page, window }, 2);
  happens.beforePress = async () => {};
  expect(await failure('app_batch', batch)).toContain('only the user may do this');
  expect(done()).toEqual(['press 41']);

  happens.ready = false;
  expect(await failure('app_batch', batch)).toContain('A window of Dolva doesn’t respond');
  expect(pushes()).toHaveLength(6);
  expect(done()).toEqual([]);
});

test('a click presses only the control that the agent has seen under this number', async () => {
  const { result, failure, look, controls, happens, done } = open();
  const [button] = controls;
  if (!button) throw new Error('There is no control.');
  const named = (...titles: readonly string[]) =>
    controls.splice(
      0,
      controls.length,
      ...titles.map((title, index) => ({ ...button, title, index: index + 1, y: index * 30 })),
    );
  const clicks = (...actions: readonly object[]) => ({
    app: 'Notes',
    actions: actions.map((action) => ({ type: 'click', ...action })),
  });
  const first = { element_index: 1 };
  expect(await failure('app_batch', clicks(first))).toContain('You haven’t seen the window of Notes yet.');

  named('Lock layer', 'Hide layer');
  await look('Notes');
  // The program adds a control after each press, which moves the others.
  happens.afterPress = async () => void named('Delete layer', ...controls.map(({ title }) => title));
  expect(await failure('app_batch', clicks(first, first))).toContain("It isn't Lock layer");
  expect(await failure('app_batch', clicks({ x: 820, y: 40 }))).toContain("It isn't Hide layer");
  expect(done()).toEqual(['press 33']);

  // Labels that are missing or not unique don't identify a control.
  const changed = 'The controls of the window have changed since your last screenshot.';
  for (const titles of [
    ['', ''],
    ['Delete', 'Delete'],
  ]) {
    named(...titles);
    await look('Notes');
    happens.afterPress = async () => void named(...titles, ...titles);
    expect(await failure('app_batch', clicks(first, first))).toContain(changed);
    expect(done()).toEqual(['press 33']);
  }

  // The agent chose this click before it received the screenshot.
  named('Lock layer');
  await look('Notes');
  named('Delete layer');
  const batch = clicks(first);
  const actions = [{ type: 'screenshot' }, ...batch.actions];
  expect(await failure('app_batch', { ...batch, actions })).toContain("It isn't Lock layer");
  expect(await failure('app_batch', clicks({ element_index: 7 }))).toContain('has no control [7]');
  await look('Notes');
  happens.afterPress = async () => {};
  await result('app_batch', clicks(first));
});

test('after its window has closed, a click waits for a new screenshot', async () => {
  const { result, failure, look, windows, done } = open();
  const batch = { app: 'Preview', actions: [{ type: 'click', element_index: 3 }] };
  await look('Preview');
  windows[0]?.windows.pop();
  const closed = 'The window of Preview in your last screenshot is closed or hidden.';
  expect(await failure('app_batch', batch)).toContain(closed);
  // A picture without controls doesn't count.
  await result('app_batch', { app: 'Preview', actions: [{ type: 'zoom', region: [0, 0, 9, 9] }] });
  expect(await failure('app_batch', batch)).toContain(closed);
  await look('Preview');
  await result('app_batch', batch);
  expect(done()).toEqual(['press 31']);
});

test('batches that use different names of a program run one after another', async () => {
  const { result, look, happens } = open();
  await look('Preview');
  const pressed: string[] = [];
  happens.beforePress = async () => void pressed.push('begin');
  happens.afterPress = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    pressed.push('end');
  };
  const actions = Array(2).fill({ type: 'click', element_index: 3 });
  // The first name is not known yet.
  await Promise.all(['Preview.exe', 'Preview'].map((app) => result('app_batch', { app, actions })));
  expect(pressed).toEqual(Array(4).fill(['begin', 'end']).flat());
});

const STOPS: readonly [how: string, stop: (opened: ReturnType<typeof open>) => void][] = [
  ['the kill switch', ({ shell }) => Object.assign(shell.displays, { pointer: { x: 0, y: 0 } })],
  ['a stop of the run', ({ agent }) => agent.cancelRunChildren('run_1')],
];

test.each(STOPS)('%s prevents a press that a slow program hasn’t carried out yet', async (_how, stop) => {
  const opened = open();
  await opened.look('Notes');
  opened.happens.beforePress = async (signal) => {
    stop(opened);
    await vi.waitFor(() => expect(signal?.aborted).toBe(true));
  };
  const actions = [{ type: 'click', element_index: 3 }];
  expect(await opened.failure('app_batch', { app: 'Notes', actions })).toMatch(/^cancelled /);
  expect(opened.done()).toEqual([]);
});

test.each(STOPS)('%s ends a batch before its next action', async (_how, stop) => {
  const opened = open();
  await opened.look('Notes');
  opened.happens.afterPress = async () => {
    stop(opened);
    const goOn = () => {
      opened.agent.services.desktop.computer.refuseWhenArmed();
      opened.agent.services.refuseWhenStopped('run_1');
    };
    await vi.waitFor(() => expect(goOn).toThrow());
  };
  const actions = [
    { type: 'click', element_index: 3 },
    { type: 'click', element_index: 3 },
  ];
  // Otherwise, the agent might repeat the first click.
  expect(await opened.failure('app_batch', { app: 'Notes', actions })).toMatch(
    /^cancelled .+\nDone before this: 1 of 2 actions\./,
  );
  expect(opened.done()).toEqual(['press 33']);
  expect(await opened.failure('app_screenshot', { app: 'Notes' })).toMatch(/^cancelled /);
});

test.each([
  ['resolve', 'request_access', { app: 'Notes' }],
  ['capture', 'app_screenshot', { app: 'Notes' }],
  ['capture', 'screenshot_window', { id: '33' }],
  ['capture', 'app_batch', { app: 'Notes', actions: [{ type: 'screenshot' }] }],
])(
  'a stop during the step "%s" of %s returns nothing and leaves the program free',
  async (step, name, args) => {
    const { agent, happens, failure, result } = open();
    happens.beforeAnswer = async (verb) => {
      if (verb !== step) return;
      agent.cancelRunChildren('run_1');
      agent.services.desktop.apps.leases.releaseRunLeases('run_1');
    };
    expect(await failure(name, args)).toMatch(/^cancelled /);
    happens.beforeAnswer = async () => {};
    await result('request_access', { app: 'Notes' }, { run_id: 'run_2' });
  },
);
