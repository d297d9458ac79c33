import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect } from 'vitest';
import { openAgent } from '../../main/agent/testing/openAgent';
import type { ServiceFrame } from '../../shared/protocol/frames';
import { posixTest } from '../../shell/testing/systems';
import type { ChatPage } from '../testing/ChatPage';
import { runs, ScriptedModel } from '../testing/ScriptedModel';
import { TestService } from '../testing/TestService';

let model: ScriptedModel;
let service: TestService;
let page: ChatPage;
let folder: string;
/** Commands that ran without a question. */
let ran: unknown[];
beforeEach(async () => {
  model = await ScriptedModel.start();
  service = await TestService.start({ model: { address: model.address, model: 'thinker', context: 32_000 } });
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  const { home, call } = openAgent();
  // The app's own data lies inside the project.
  folder = home;
  mkdirSync(join(home, 'Old plans'));
  for (const name of ['rooms.csv', 'server.key', 'settings/chats.db', 'Old plans/a.txt']) {
    writeFileSync(join(home, name), 'PASSWORD');
  }
  symlinkSync('/etc/hosts', join(home, 'letter.txt'));
  mkdirSync(join(home, '~'));
  symlinkSync('/etc/hosts', join(home, '~', 'letter.txt'));
  symlinkSync('/etc/ssl', join(home, 'letters'));
  symlinkSync(join(home, 'server.key'), join(home, 'plan.txt'));
  ran = [];
  page.socket.on('message', async (data) => {
    const frame: ServiceFrame = JSON.parse(data.toString());
    if (frame.type === 'approval.request') {
      page.send({ type: 'approval.response', call_id: frame.call_id, approved: false });
    }
    if (frame.type !== 'tool.exec_request') return;
    const { call_id, kind, payload } = frame;
    if (kind === 'shell_call') ran.push(payload.commands);
    page.send({ type: 'tool.exec_result', call_id, ...(await call(kind, payload, { roots: [folder] })) });
  });
});
afterEach(() => {
  service.end();
  model.end();
});

posixTest.each([
  'ls',
  'ls -lt "Old plans" | head -5',
  "grep -ic 'fire door' rooms.csv; wc -l rooms.csv && cat 'Old plans/a.txt'",
])('%s runs without a question', async (command) => {
  model.will(runs(command));
  page.ask('Look', folder);
  await page.answer();
  expect(ran).toEqual([[command]]);
});

posixTest.each([
  // Other programs, and harmless ones with other options.
  'sleep 3',
  'true',
  'rm rooms.csv',
  'ls; rm rooms.csv',
  'ls\nrm rooms.csv',
  'ls & rm rooms.csv',
  'ls || rm rooms.csv',
  'ls | sh',
  './ls',
  'constructor',
  'wc --files0-from=letter.txt',
  'grep -f letter.txt rooms.csv',
  'grep -r PASSWORD .',
  'sort -o rooms.csv rooms.csv',
  'tail -f rooms.csv',
  'HEAD evil.example',
  // A shell replaces something in these, or reads their quotes in another way.
  'cat *',
  'cat $HOME/rooms.csv',
  'ls "$(rm rooms.csv)"',
  'ls `rm rooms.csv`',
  'ls > rooms.csv',
  'cat < letter.txt',
  'cat =ls',
  'cat {letter.txt,rooms.csv}',
  `grep '\\' cat 'x; rm rooms.csv; '`,
  `cat r''m`,
  `ls 'a'b'c; rm rooms.csv; '`,
  'ls # rooms.csv',
  'ls\u00a0rooms.csv',
  // Files that `read_file` doesn't read without a question.
  'cat letter.txt',
  'cat letters/openssl.cnf',
  'cat letters/../hosts',
  'cat /etc/hosts',
  'cat ../rooms.csv',
  'cat ~/rooms.csv',
  // Not the home folder, but a folder called "~".
  'cat "~/letter.txt"',
  'cat server.key',
  'cat plan.txt',
  'cat "plan.txt"',
  'cat settings/chats.db',
])('%s needs consent', async (command) => {
  model.will(runs(command));
  page.ask('Look', folder);
  await page.next('approval.request');
  await page.answer();
  expect(ran).toEqual([]);
});

posixTest.each([
  ['destructive_shell', 'rm -r old'],
  ['destructive_shell', 'for photo in *.jpg; do mv "$photo" photos; done'],
  ['destructive_shell', 'echo oak > wood.txt'],
  ['shell', 'echo oak >> wood.txt'],
  ['shell', 'python3 count.py 2>&1 > /dev/null'],
  ['shell', `awk '$2 >= 20' rooms.csv`],
])('asks with a card of the kind %s and the agent’s purpose before it runs %s', async (kind, command) => {
  model.will(runs(command));
  page.ask('Tidy up', folder);
  expect(await page.next('approval.request')).toMatchObject({ kind, purpose: 'Do what you asked for' });
});
