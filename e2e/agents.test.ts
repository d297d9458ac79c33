import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Clients } from '../src/service/chat/Clients';
import { TestService } from '../src/service/testing/TestService';
import type { RunEvent } from '../src/shared/protocol/frames';
import { App } from './driver/App';
import { signedInAt } from './driver/signedInAt';

let scenariosFolder: string;
let service: TestService;
let app: App;

beforeEach(async () => {
  scenariosFolder = mkdtempSync(join(tmpdir(), 'dolva-scenarios-'));
  service = await TestService.start({ scenariosFolder });
  app = await App.start(await signedInAt(service));
  await app.openFolderWith({ 'wood.txt': 'oak\n' });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await app?.end();
  service.end();
  rmSync(scenariosFolder, { recursive: true });
});

/** Sends a message to which the service responds with these events, and then waits for a reply if one is given. */
async function play(name: string, events: readonly object[], wait?: object): Promise<void> {
  const steps = [{ send: events }, ...(wait ? [{ wait }] : [])];
  writeFileSync(join(scenariosFolder, `${name}.json`), JSON.stringify({ steps }));
  await app.write(`scenario ${name}`);
}

const AGENTS = ['doors', 'windows', 'stairs'];

test('three agents with 1,000 tool calls are all there after a reload, with their reports', async () => {
  const { person } = app;
  await play('agents', [
    ...AGENTS.map((id) => ({ type: 'subagent.started', subagent_id: id, title: `Count ${id}`, kind: '' })),
    ...Array.from({ length: 1000 }, (_, at) => {
      const call = { call_id: `c${at}`, subagent_id: AGENTS[at % 3] };
      return [
        { ...call, type: 'tool.call', kind: 'shell_call', label: `Call ${at}` },
        { ...call, type: 'tool.result', ok: true, summary: 'done' },
      ];
    }).flat(),
    ...AGENTS.map((id) => ({
      type: 'subagent.completed',
      subagent_id: id,
      status: id === 'stairs' ? 'timed_out' : 'completed',
      summary: `All ${id} are counted.`,
    })),
    { type: 'message.completed', content: 'Everything is counted.' },
  ]);
  await person.sees('Everything is counted.');
  await person.page.reload();
  await person.click('Harbour House');
  await person.click('Worked for');
  for (const id of AGENTS) await person.sees(`Count ${id}`);
  await person.click('Count stairs');
  await person.sees('All stairs are counted.');
});

test('a question that comes after the end of a run does not block the chat', async () => {
  const { person } = app;
  const late = (call_id: string): RunEvent => ({
    type: 'user.question',
    call_id,
    question: 'Which roof?',
    options: null,
  });
  const send = Clients.prototype.sendRunFrame;
  vi.spyOn(Clients.prototype, 'sendRunFrame').mockImplementation(function (this: Clients, place, frame) {
    send.call(this, place, frame);
    if (frame.type !== 'run.completed') return;
    const { run_id, seq = 0 } = frame;
    for (const at of [1, 2]) send.call(this, place, { run_id, seq: seq + at, ...late('q') });
  });
  await play('late', [{ type: 'message.completed', content: 'There are 12 doors.' }]);
  await person.sees('Not answered');
  await app.write('list');
  await person.sees('Harbour House contains');
  expect(await person.shown()).not.toContain('Waiting for you');
});

test('a command that goes on after its run is shown, also after a reload, and can be stopped', async () => {
  const { person } = app;
  const command = '(while sleep 0.1; do echo pine >> wood.txt; done) &';
  const length = () => readFileSync(join(app.machine.home, 'Harbour House', 'wood.txt')).length;
  const request = {
    type: 'tool.exec_request',
    call_id: 'a',
    kind: 'shell_call',
    payload: { commands: [command] },
  };
  await play('server', [request], { type: 'tool.exec_result', call_id: 'a', ok: true });
  await person.sees('Still running: (while');
  await person.page.reload();
  await person.click('Harbour House');
  await person.press('Stop');
  await person.page.waitForFunction(() => !document.body.innerText.includes('Still running'));
  const before = length();
  expect(before).toBeGreaterThan('oak\n'.length);
  await wait(500);
  expect(length()).toBe(before);
});
