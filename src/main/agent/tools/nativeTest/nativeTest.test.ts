import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import type { ToolExecContext } from '../../../../shared/records/tools';
import { chunksOf, openAgent } from '../../testing/openAgent';
import { plainPaths } from '../../testing/plainPaths';
import type { FunctionTool, ToolServices } from '../tool';
import { nativeTestTool } from './nativeTestTool';

/** Replaces the downloaded scripts. It prints the output given in the state file, and its own arguments. */
const SCRIPT = `
const { readFileSync } = require('node:fs');
const args = process.argv.slice(2);
const read = (path) => { try { return JSON.parse(readFileSync(path, 'utf8')) } catch { return {} } };
const { stderr = '', exit = 0, talk = 0, line } = read(args[args.indexOf('--state') + 1])[args.includes('ensure') ? 'worker' : 'client'] ?? {};
console.log(args.join(' '));
if (talk) console.log('.'.repeat(talk));
if (line) console.log(JSON.stringify(line) + '\\n{broken}');
process.stderr.write(stderr);
process.exitCode = exit;
`;

interface Behaviour {
  readonly line?: object;
  readonly stderr?: string;
  readonly exit?: number;
  /** Number of characters printed before the result. */
  readonly talk?: number;
}

function open(
  client: Behaviour = {},
  { worker, state = 'rhino-state.json' }: { worker?: Behaviour; state?: string } = {},
) {
  vi.stubEnv('DOLVA_PYTHON', process.execPath);
  // The worker's login shell would otherwise read the start files of the user who runs the tests.
  vi.stubEnv('HOME', '/');
  const opened = openAgent();
  const { home, agent, window, call } = opened;
  const script = (path: string) => {
    mkdirSync(join(home, 'Dolva/.skills', path, '..'), { recursive: true });
    writeFileSync(join(home, 'Dolva/.skills', path), SCRIPT);
  };
  script('rhino/scripts/cad_client.py');
  if (worker) script('archicad/scripts/ac_worker.py');
  const state_path = join(home, state);
  writeFileSync(state_path, JSON.stringify({ client, worker }));

  const plain = (value: unknown) => plainPaths(value, home, '~');
  const run = async (args = {}, context: Partial<ToolExecContext> = {}) => {
    const given = { state_path, request: { key: 'a b/c' }, ...args };
    const answer = await call('function', { name: 'native_test', arguments: given }, context);
    return answer.ok ? plain(answer.result).output : plain(answer.error.message);
  };
  const lines = () => {
    agent.services.terminal.flushTerminal(window);
    return chunksOf(window).flatMap(({ stream, data }) => (stream === 'system' ? data : []));
  };
  const context = { project_id: null, roots: [home], run_id: 'r', chat_id: 'c' };
  /** Runs the tool with other services, or another tool that renders models. */
  const runWith = (services: Partial<ToolServices>, look: FunctionTool, args = {}) =>
    nativeTestTool(
      { state_path, request: { key: 'k' }, ...args },
      { id: 'call', context, window },
      { ...agent.services, ...services },
      look,
    );
  return { home, agent, run, runWith, lines };
}

test('submits a request and returns its result', async () => {
  const line = {
    state: 'succeeded',
    passed: true,
    job: 'j1',
    ops: [1],
    checks: 'none',
    next: 'Go on',
    elapsed_s: 2,
    returned: ['x'.repeat(40_000)],
  };
  const { home, run, lines } = open({ line, stderr: 'a warning' });
  writeFileSync(join(home, 'native-receipt-j1.json'), '{}');
  const output = await run({ wait_seconds: '2', priority: ' Batch ' }, { subagent_id: 'sub_1' });
  const [name = ''] = readdirSync(home).filter((file) => file.startsWith('native-request'));
  expect(name).toMatch(/^native-request-a-b-c-\d{8}T\d{6}Z\.json$/);
  expect(readFileSync(join(home, name), 'utf8')).toBe('{\n  "key": "a b/c"\n}\n');
  expect(output).toEqual({
    key: 'a b/c',
    job: 'j1',
    state: 'succeeded',
    passed: true,
    ops: [1],
    returned_error: 'The returned parts were too large to show here; read them from the receipt file.',
    hint: 'Go on',
    elapsed_s: 2,
    artifacts: [],
    receipt_path: '~/native-receipt-j1.json',
    receipt_dir: '~',
    request_path: `~/${name}`,
    state_path: '~/rhino-state.json',
    priority: 'batch',
    wait_seconds: 5,
    duration_ms: expect.any(Number),
    exit_code: 0,
  });
  expect(lines()).toEqual([
    `[sub_1] $ python3 cad_client.py run ${name} --wait 5 --priority batch\r\n`,
    '[sub_1] ↳ passed · exit 0\r\n',
  ]);
});

test('a long result is read after even longer output', async () => {
  const line = { state: 'succeeded', passed: true, job: 'j1', returned: ['x'.repeat(3_900_000)] };
  const { run } = open({ line, talk: 9_000_000 });
  expect(await run()).toMatchObject({ state: 'succeeded', job: 'j1', returned_error: expect.any(String) });
});

test.each([
  [{ state: 'succeeded', passed: false, checks: [1, 2] }, '2 checks failed'],
  [{ state: 'succeeded', passed: false }, 'a check failed'],
  [{ state: 'running' }, 'still running after 300 s'],
  [{ state: 'failed', error: 'x'.repeat(700) }, `${'x'.repeat(599)}…`],
  [{}, 'unknown'],
])('a job that ended as %j', async (line, error) => {
  const { run } = open({ line, exit: 3, stderr: 'why' });
  expect(await run()).toMatchObject({ error, exit_code: 3, stderr_tail: 'why', job: null });
});

test.each([
  [{ state_path: '' }, {}, 'missing required string argument "state_path"'],
  [{ state_path: '~/none.json' }, {}, 'state file does not exist: ~/none.json.'],
  [{ state_path: '/etc/x' }, {}, 'Path is outside'],
  [{ priority: 'high' }, {}, '"priority" must be one of probe, pilot, batch (got "high")'],
  [{ request: '{' }, {}, '"request" is not valid JSON'],
  [{ request: '[]' }, {}, '"request" must be a JSON object'],
  [{ request: null }, {}, 'provide request_path'],
  [{ request_path: 'none.json' }, {}, 'request file does not exist: ~/none.json'],
  [{ receipt_dir: 'rhino-state.json' }, {}, 'receipt_dir is not a folder: ~/rhino-state.json'],
  [
    {},
    { exit: 2, stderr: "invalid choice: 'run'" },
    'cad_client.py printed no result line (exit 2). The deliv',
  ],
  [{}, { exit: 1, stderr: 'connection lost' }, /may have been submitted: .+\nconnection lost$/],
  [{}, { exit: 127 }, /^native_test: python ?3 was not found/i],
])('%j with a client that does %j fails', async (args, client, message) => {
  expect(await open(client).run(args)).toMatch(message);
});

test('after a timeout of the client, the status of the job is unknown', async () => {
  const { agent, runWith, lines } = open();
  const runProgram: typeof agent.services.shells.runProgram = async (_program, { timeoutMs }) => {
    expect(timeoutMs).toBe(1_860_000);
    return { stdout: '', stderr: '', outcome: { type: 'timeout' }, pid: 1 };
  };
  const { output } = await runWith({ shells: { ...agent.services.shells, runProgram } }, vi.fn(), {
    wait_seconds: 99_999,
  });
  expect(output).toMatchObject({ state: 'unknown', key: 'k', exit_code: 124, timed_out: true });
  expect(lines()).toEqual(['⏱ cad_client did not finish within 1860 s\r\n']);
});

const NOT_STARTED = { job: null, state: 'not_submitted', passed: null };

test.each([
  [{ line: { ok: true, started: true, held_by: 'B' } }, { state: 'succeeded', worker: { started: true } }],
  [
    { line: { ok: false, error: 'busy', held_by: 'B' }, exit: 1 },
    { ...NOT_STARTED, error: 'Archicad worker not started: busy', worker: { error: 'busy', held_by: 'B' } },
  ],
  [
    { stderr: 'crash', exit: 1 },
    { ...NOT_STARTED, worker: { error: 'crash', code: 'worker_failed' } },
  ],
  // With older or missing scripts, the agent has started the worker itself.
  [
    { stderr: "invalid choice: 'ensure'", exit: 2 },
    { state: 'succeeded', passed: true },
  ],
  [undefined, { state: 'succeeded', passed: true }],
])('an Archicad job with a worker that does %j', async (worker, output) => {
  const client = { line: { state: 'succeeded', passed: true } };
  expect(await open(client, { state: 'Archicad-State.json', worker }).run()).toMatchObject(output);
});

test('returns the files of a job and images of its model', async () => {
  const shots = [{ view: 'plan' }];
  const artifacts = [
    '1.png',
    '2.jpg',
    'bad.png',
    '3.png',
    '4.png',
    '5.png',
    'none.csv',
    '/etc/hosts',
    ' ',
    7,
  ];
  const review = { ifc: 'house.ifc', shots, rooms: 3, reused: true };
  const { home, run, runWith } = open({ line: { state: 'succeeded', passed: true, artifacts, review } });
  for (const name of artifacts.slice(0, 6)) {
    const create = { width: name === '1.png' ? 2048 : 2, height: 1, channels: 3, background: 'red' } as const;
    await sharp({ create }).toFile(join(home, String(name)));
  }
  writeFileSync(join(home, 'bad.png'), 'no picture');

  const look = vi.fn<FunctionTool>(async () => ({
    output: { shots: ['seen'], note: 'N' },
    images: ['plan'],
  }));
  const { output, images } = await runWith({}, look);
  expect(look.mock.calls[0]?.[0]).toEqual({ model: 'house.ifc', shots, refresh: false });
  expect(output).toMatchObject({
    review: { model: 'house.ifc', rooms: 3, shots: ['seen'], note: 'N' },
    artifacts: [
      { kind: 'png', shown: { width: 1024, height: 1 }, original: { width: 2048 }, image: 0 },
      { kind: 'jpeg', image: 1 },
      { skipped: expect.stringMatching(/^could not decode/) },
      { image: 2 },
      { image: 3 },
      { path: join(home, '5.png'), kind: 'png', bytes: expect.any(Number) },
      { kind: 'csv', skipped: 'file not found' },
      { path: '/etc/hosts', skipped: 'outside the allowed roots' },
    ],
  });
  expect(images).toHaveLength(5);
  expect(images?.at(-1)).toBe('plan');
  expect(await run()).toMatchObject({ review: { error: expect.stringContaining('look_at_model') } });
});
