import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { TOOL_WORDS } from '../../../../main/agent/tools/functionTools';
import type { RunEnvelope, RunEvent, RunFrame } from '../../../../shared/protocol/frames';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import type { AgentRun } from '../runTypes';
import { applyRunEvent } from './applyRunEvent';
import { newAgentRun } from './newRun';
import { cutOffRunId } from './runStatus';

AppInfoStore.setState({ tools: new Map(Object.entries(TOOL_WORDS)) });

type Event = RunEvent & Partial<RunEnvelope>;

const START = '2026-03-01T10:00:00.000Z';
const at = (seconds: number) => new Date(Date.parse(START) + seconds * 1000).toISOString();

function fold(...events: readonly Event[]): AgentRun {
  return events.reduce(
    (run, event) => applyRunEvent(run, { run_id: 'r', ...event } as RunFrame),
    newAgentRun({ id: 'r', chat_id: 'c', started_at: START }),
  );
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse(at(90)) });
});

afterEach(() => {
  vi.useRealTimers();
});

const thought = (delta: string, subagent_id?: string): Event => ({
  type: 'reasoning.delta',
  delta,
  subagent_id,
});
const said = (delta: string): Event => ({ type: 'message.delta', delta });
const call = (call_id: string, kind = 'shell_call'): Event => ({
  type: 'tool.call',
  call_id,
  kind,
  label: call_id,
});
const action = (call_id: string, fields: Readonly<Record<string, unknown>>): Event => ({
  type: 'tool.exec_request',
  call_id,
  kind: 'computer_action',
  payload: { action: fields },
});
const helper = (event: object): Event => ({ subagent_id: 's', ...event }) as Event;
const question = (call_id: string, fields = {}): Event => ({
  type: 'user.question',
  call_id,
  question: 'Which roof?',
  options: ['Flat', 'Hipped'],
  ...fields,
});

const cases: readonly [name: string, events: readonly Event[], expected: Partial<AgentRun>][] = [
  [
    'keeps the highest seq',
    [
      { ...said('a'), seq: 7 },
      { ...said('b'), seq: 3 },
      { ...said('c'), seq: 0 },
    ],
    { last_seq: 7, message_draft: 'abc' },
  ],
  [
    'accepts a start without a time and a failure without a message',
    [
      {
        type: 'run.started',
        client_run_id: 'x',
        user_message_id: 'm',
        model: 'a',
        reasoning_effort: '',
        started_at: '',
      },
      { type: 'run.failed', error: { code: '', message: '' } },
    ],
    { started_at: START, error: { code: '', message: 'Something went wrong. Please try again.' } },
  ],
  ['ignores unknown events', [{ type: 'toString' } as unknown as Event], { steps: [] }],
  [
    'adds the reasoning of each agent to a separate step',
    [thought('Roof'), thought('Walls', 's'), thought(' first'), said('Well')],
    {
      reasoning_draft: '',
      steps: [
        expect.objectContaining({ type: 'reasoning', text: 'Roof first', streaming: false }),
        expect.objectContaining({ text: 'Walls', streaming: true, subagent_id: 's' }),
      ],
    },
  ],
  [
    'replaces streamed reasoning with the finished text, and ignores repetitions',
    [
      thought('One'),
      { type: 'reasoning.step', text: 'One  idea', seq: 4 },
      { type: 'reasoning.step', text: 'Two' },
      { type: 'reasoning.step', text: 'One idea\nTwo' },
      { type: 'reasoning.step', text: 'one' },
    ],
    {
      steps: [
        expect.objectContaining({ text: 'One  idea', seq: 4, streaming: false }),
        expect.objectContaining({ text: 'Two' }),
        expect.objectContaining({ text: 'one' }),
      ],
    },
  ],
  ['removes blank reasoning', [thought(' \n'), said('Well')], { steps: [], message_draft: 'Well' }],
  [
    'turns a finished piece of the answer into narration',
    [said('Hello world, more'), { type: 'message.segment', text: 'Hello  world', seq: 5 }],
    { message_draft: ', more', steps: [{ type: 'narration', id: 'narr-5', seq: 5, text: 'Hello  world' }] },
  ],
  [
    'places streamed text above the next tool call, and only once',
    [said('I look.'), { type: 'message.segment', text: 'I look.' }, said('I look. Now'), call('a')],
    {
      message_draft: '',
      steps: [
        expect.objectContaining({ text: 'I look.' }),
        expect.objectContaining({ text: 'Now' }),
        expect.objectContaining({ type: 'tool', id: 'a', status: 'running' }),
      ],
    },
  ],
  [
    'combines the actions of a computer call into one step',
    [
      call('c1', 'computer_call'),
      action('c1/1', { type: 'click', x: 5, y: '6' }),
      action('c1/2', { type: 'type', text: 'x'.repeat(41) }),
    ],
    {
      computer_active: true,
      steps: [
        expect.objectContaining({
          id: 'c1',
          kind: 'computer_call',
          actions: ['left click (5, 6)', `type "${'x'.repeat(40)}…"`],
          pointer: { type: 'click', x: 5, y: 6 },
        }),
      ],
    },
  ],
  [
    'stops controlling the desktop at the end of a computer call',
    [
      action('c1/1', { type: 'drag', path: [{ x: 1, y: 2 }, { x: 'left' }, { x: 3, y: 4 }] }),
      { type: 'tool.result', call_id: 'c1', ok: true, summary: 'done' },
    ],
    {
      computer_active: false,
      steps: [expect.objectContaining({ status: 'ok', actions: ['drag (1, 2) → (3, 4)'], summary: 'done' })],
    },
  ],
  [
    'shows the result of an unknown call',
    [{ type: 'tool.result', call_id: 'x', ok: false, summary: 'No such file', image: { path: '/a.png' } }],
    {
      steps: [
        expect.objectContaining({
          kind: 'function',
          label: 'No such file',
          status: 'error',
          image_path: '/a.png',
        }),
      ],
    },
  ],
  [
    'shows readable names of skills, and hides the calls that maintain the app',
    [
      { ...call('a', 'read_skill'), label: 'Tapir-Capabilities', detail: { paths: ['x', 'y'] } } as Event,
      { type: 'tool.exec_request', call_id: 'b', kind: 'function', payload: { name: ' plugin_status ' } },
    ],
    { steps: [expect.objectContaining({ label: 'Archicad plugin capabilities', detail: 'x, y' })] },
  ],
  [
    'counts the pause during a question only once',
    [
      { ...question('q', { pauses_clock: true, window_s: 60 }), created_at: at(0) },
      { ...question('q', { pauses_clock: true }), created_at: at(10) },
      { type: 'user.answered', call_id: 'q', answers: [' Flat ', ''], created_at: at(30) },
      { type: 'run.cancelled' },
    ],
    {
      paused_ms: 30_000,
      paused_since: null,
      duration_ms: 60_000,
      status: 'cancelled',
      steps: [
        expect.objectContaining({
          answers: ['Flat'],
          answer: 'Flat',
          askedAt: Date.parse(START),
          windowMs: 60_000,
        }),
      ],
    },
  ],
  [
    'waits for the user, and continues when the time for an answer has run out',
    [question('q'), { type: 'user.answered', call_id: 'q', timed_out: true }],
    { status: 'running', steps: [expect.objectContaining({ timedOut: true, answers: null })] },
  ],
  [
    'follows a subagent that completes its work and is resumed',
    [
      helper({
        type: 'subagent.started',
        title: 'Doors',
        kind: 'worker',
        folder: 'sub_1',
        created_at: at(1),
      }),
      ...Array.from({ length: 51 }, (_, line) => helper({ type: 'subagent.progress', text: String(line) })),
      helper({ type: 'subagent.completed', status: 'completed', summary: 'Done', created_at: at(2) }),
      call('a'),
      helper({ type: 'subagent.resumed', folder: 'C:\\work', message: 'Windows now' }),
      helper({ type: 'subagent.message', text: ' Hi ', from_title: ' ', seq: 9 }),
    ],
    {
      steps: [
        expect.objectContaining({ id: 'a' }),
        {
          type: 'subagent',
          id: 's',
          title: 'Doors',
          status: 'running',
          folder: 'C:\\work',
          started_at: Date.parse(at(1)),
          progress: [...Array.from({ length: 49 }, (_, line) => String(line + 2)), 'Windows now'],
        },
        expect.objectContaining({ type: 'peer_message', id: 'pm-9', text: ' Hi ', delivered: true }),
      ],
    },
  ],
  [
    'ends every active step together with the run',
    [
      thought('Hm', 's'),
      call('a'),
      { type: 'run.failed', error: { code: 'connection_lost', message: 'Gone' }, duration_ms: 5 },
    ],
    {
      status: 'failed',
      duration_ms: 5,
      finished_at: at(90),
      steps: [
        expect.objectContaining({ streaming: false }),
        expect.objectContaining({ status: 'cancelled' }),
      ],
    },
  ],
  [
    'stays ended, whatever its agents send afterwards',
    [
      { type: 'run.completed', duration_ms: 5 },
      question('q', { pauses_clock: true, subagent_id: 's' }),
      { type: 'approval.request', call_id: 'a', kind: 'install', detail: 'LibreOffice' },
      { type: 'approval.request', call_id: 'a', kind: 'install', detail: 'LibreOffice' },
      { type: 'user.answered', call_id: 'q', timed_out: true },
      call('c', 'computer_call'),
      thought('Hm'),
      helper({ type: 'subagent.started', title: 'Doors', kind: 'worker' }),
    ],
    {
      status: 'completed',
      duration_ms: 5,
      paused_since: undefined,
      computer_active: false,
      reasoning_draft: '',
      steps: [
        expect.objectContaining({ id: 'q', timedOut: true }),
        expect.objectContaining({ id: 'a' }),
        expect.objectContaining({ id: 'c', status: 'ok' }),
        expect.objectContaining({ type: 'subagent', status: 'completed' }),
      ],
    },
  ],
];

it.each(cases)('%s', (_name, events, expected) => {
  expect(fold(...events)).toMatchObject(expected);
});

describe('an interrupted run', () => {
  const lost = fold({ type: 'run.failed', error: { code: 'resume_failed', message: '' } });
  const session = { runs: { r: lost }, runOrder: ['r'], cutOffClosedRun: null };
  const active = newAgentRun({ id: 'b', chat_id: 'c' });

  it.each([
    ['can be continued', session, 'r'],
    ['is not offered again after the user has closed the offer', { ...session, cutOffClosedRun: 'r' }, null],
    [
      'is not offered while another run is active',
      { ...session, runs: { r: lost, b: active }, runOrder: ['b', 'r'] },
      null,
    ],
  ])('%s', (_name, given, expected) => {
    expect(cutOffRunId(given)).toBe(expected);
  });
});

it('modifies no record, and keeps the steps that an event does not change', () => {
  const before = fold(thought('Roof'), said(''), call('a'), call('b'));
  const copy = structuredClone(before);
  const after = applyRunEvent(before, {
    type: 'tool.result',
    run_id: 'r',
    call_id: 'a',
    ok: true,
    summary: '',
  });
  expect(before).toEqual(copy);
  expect(after.steps.map((step, place) => step === before.steps[place])).toEqual([true, false, true]);
});
