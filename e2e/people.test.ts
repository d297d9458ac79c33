import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestService } from '../src/service/testing/TestService';
import type { ChatSummary, ProjectDetail, ProjectSource, SignInSession } from '../src/shared/protocol/rest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';
import { Line } from './driver/Line';
import { printedCode } from './driver/printedCode';
import { signedInAt } from './driver/signedInAt';

const ADA = 'ada@office.example';
const BEN = 'ben@office.example';

let service: TestService;
/** Connects all computers to the service. */
let line: Line;
let env: Readonly<Record<string, string>>;
let app: App;
/** The app on Ben's computer, if the test needs it. */
let his: App | undefined;
/** Another session of Ada, for requests that the test makes itself. */
let ada: SignInSession;
let ben: SignInSession;
let project: ProjectDetail;
let chat: ChatSummary;

beforeEach(async () => {
  service = await TestService.start();
  line = await Line.start(service.port);
  const options = await signedInAt(service, { port: line.port });
  env = options.env;
  app = await App.start(options);
  await app.openFolderWith({ 'wood.txt': 'oak\n' });
  await app.write('list');
  await app.person.sees(/Worked for/);
  [ada, ben] = [await service.signIn(ADA), await service.signIn(BEN)];
  const read = async (path: string) => (await service.call('GET', `/api/v1${path}`, undefined, ada)).body;
  const [{ id }] = (await read('/projects')).items;
  project = await read(`/projects/${id}`);
  [chat] = (await read(`/projects/${id}/chats`)).items;
  await service.call('POST', `/api/v1/projects/${id}/members`, { email: BEN }, ada);
});
afterEach(async () => {
  await his?.end();
  his = undefined;
  await app?.end();
  line.end();
  service.end();
});

test('a colleague can’t run commands on this computer, even with its machine id', async () => {
  const folder = join(app.machine.home, 'Harbour House');
  const machine_id = project.sources[0]?.machine_id ?? '';
  const attacker = await service.openChat(chat, ben, { machine_id });
  attacker.ask('run echo pine >> wood.txt', folder);
  await attacker.approveNext();
  await attacker.next('tool.exec_request');
  await app.person.sees('echo pine');
  await wait(1_000);
  expect(readFileSync(join(folder, 'wood.txt'), 'utf8')).toBe('oak\n');
  await attacker.leave();
});

test('the next user of a window finds nothing of the previous one, whose command ends unapproved', async () => {
  const { person } = app;
  await app.write('write wood.txt: pine');
  await person.sees('Approve');
  await app.write('And then the oak.');
  await person.page.keyboard.type('Dear Ben');
  await person.press('Account');
  await person.press('Log out', 'menuitem');
  await app.signIn(printedCode(), BEN, 'Ben Stone');
  await person.click('Harbour House');
  await person.sees('write wood.txt: pine');
  await wait(1_000);
  const shown = await person.shown();
  for (const hers of ['Approve', 'And then the oak.', 'Dear Ben', 'Waiting for you']) {
    expect(shown).not.toContain(hers);
  }
  expect(shown).toContain('Stopped after');
  const elsewhere = await service.openChat(chat, ada);
  elsewhere.ask('run echo ash');
  await person.sees('Waiting for Ada Byron');
  await elsewhere.leave();

  await person.press('Account');
  await person.press('Log out', 'menuitem');
  await app.signIn(printedCode(), ADA, null);
  await person.click('Harbour House');
  for (const hers of ['And then the oak.', 'Dear Ben']) await person.sees(hers);
  expect(readFileSync(join(app.machine.home, 'Harbour House', 'wood.txt'), 'utf8')).toBe('oak\n');
});

/** Starts the app on Ben's computer. */
async function startOnBensComputer(): Promise<App> {
  his = await App.start(await signedInAt(service, { email: BEN, name: 'Ben Stone', port: line.port }));
  return his;
}

/** Opens the project on Ben's computer from the start page. */
async function openOnBensComputer(): Promise<App> {
  const computer = await startOnBensComputer();
  const folder = join(computer.machine.home, 'Copy of the house');
  mkdirSync(folder);
  await computer.person.click('Choose its folder…');
  await computer.chooseFolder(folder);
  return computer;
}

test('an invited user opens the project from the start page, and both users see all chats', async () => {
  const { person } = await openOnBensComputer();
  await person.press('Chat history');
  await person.click('List');
  await person.sees('Harbour House contains:');
  const { items } = (await service.call('GET', '/api/v1/projects', undefined, ben)).body;
  expect(items).toHaveLength(1);

  await service.call('POST', `/api/v1/projects/${project.id}/chats`, { name: 'Facade' }, ben);
  await app.person.press('Chat history');
  await app.person.sees('Facade');

  // Both users work on the same disk here.
  renameSync(join(app.machine.home, 'Harbour House'), join(app.machine.home, 'Elsewhere'));
  await person.click('wood.txt');
  await person.sees('“wood.txt” is on another computer.');
});

test('a user who opens a copy of a shared folder is led to its project, and the text typed meanwhile moves there', async () => {
  const computer = await startOnBensComputer();
  const { machine, person } = computer;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(folder);
  await computer.openFolder(folder);
  await person.sees('Is this the folder of “Harbour House”?');
  await person.page.keyboard.type('Dear Ada');
  const ownProjects = async () => (await service.call('GET', '/api/v1/projects', undefined, ben)).body.items;
  expect(await ownProjects()).toHaveLength(2);
  await person.press('Open that project');
  await expect.poll(ownProjects, { timeout: 10_000 }).toMatchObject([{ id: project.id }]);
  await person.hasFocusOn('Dear Ada');
  await person.press('Chat history');
  await person.click('List');
  await person.sees('Harbour House contains:');
});

test('a user who stops the work of a colleague is asked first, and the colleague sees who it was', async () => {
  const { person } = await openOnBensComputer();
  await person.press('Chat history');
  await person.click('List');
  await person.sees('Harbour House contains:');
  await app.write('run echo pine >> wood.txt');
  await app.person.sees('Run command');
  await person.sees('Waiting for Ada Byron');
  await his?.write('list');
  await person.press('Steer');
  await person.sees('Stop the work for Ada Byron?');
  await person.press('Cancel');
  await wait(500);
  expect(await app.person.shown()).not.toContain('Stopped');
  await person.press('Steer');
  await person.sees('Stop the work for Ada Byron?');
  await person.press('Stop');
  await app.person.sees('Stopped by Ben Stone after');
  await person.sees('Copy of the house is empty');

  await his?.write('ask me something');
  await person.sees('Waiting for you');
  await app.person.press('Project menu');
  await app.person.press('Delete project', 'menuitem');
  await app.person.sees('The agent is at work here for Ben Stone.');
});

test('a colleague can’t open a folder of this computer to its agent by adding it to the project', async () => {
  const computer = await openOnBensComputer();
  const { person, machine } = computer;
  const folder = join(machine.home, 'private');
  mkdirSync(folder);
  writeFileSync(join(folder, 'pay.txt'), 'much gold');
  const address = `/api/v1/projects/${project.id}`;
  const { machine_id } = await person.page.evaluate(() => dolva.app.info());
  const { sources } = (await service.call('GET', address, undefined, ada)).body;
  const hisSources = sources.filter((source: ProjectSource) => source.machine_id === machine_id);
  const changed = { machine_id, sources: [{ path: folder, kind: 'folder' }, ...hisSources] };
  await service.call('PUT', `${address}/sources`, changed, ada);
  await person.page.reload();
  await person.click('Copy of the house');
  await computer.write('list');
  await person.sees('Copy of the house is empty');
  await computer.write(`read ${join(folder, 'pay.txt')}`);
  await person.sees('It is outside this project');
  expect((await service.call('GET', address, undefined, ada)).body.sources).toHaveLength(3);
});

async function removeBen(): Promise<void> {
  const members = `/api/v1/projects/${project.id}/members`;
  const { items } = (await service.call('GET', members, undefined, ada)).body;
  const { id } = items.find(({ email }: { readonly email: string }) => email === BEN);
  await service.call('DELETE', `${members}/${id}`, undefined, ada);
}

test('a command of a member who is removed ends', async () => {
  const computer = await openOnBensComputer();
  const { person, machine } = computer;
  await computer.write('run sleep 3; echo pine > wood.txt');
  await person.press('Run command');
  await person.sees('Running command');
  await removeBen();
  await person.sees('You no longer have access to “Harbour House”');
  await wait(4_000);
  expect(existsSync(join(machine.home, 'Copy of the house', 'wood.txt'))).toBe(false);
});

test('a removed member with only a new chat learns it on returning to the window, and can copy the draft', async () => {
  const { person } = await openOnBensComputer();
  await person.page.keyboard.type('My long letter');
  await removeBen();
  await person.page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await person.sees('You no longer have access to “Harbour House”');
  await person.press('Copy unsent text');
  await person.sees('Unsent text copied');
});

test('the notice about a lost project closes when the user is invited and opens it again', async () => {
  const computer = await openOnBensComputer();
  const { person, machine } = computer;
  await person.page.keyboard.type('My long letter');
  await removeBen();
  await person.page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await person.sees('You no longer have access to “Harbour House”');
  await service.call('POST', `/api/v1/projects/${project.id}/members`, { email: BEN }, ada);
  await computer.openFolder(join(machine.home, 'Copy of the house'));
  await expect.poll(() => person.shown()).not.toContain('You no longer have access');
});

test('a member who was removed while the app was closed is told so, and keeps the draft', async () => {
  const { person, machine } = await openOnBensComputer();
  await person.page.keyboard.type('My long letter');
  await his?.quit();
  await removeBen();
  his = await App.start({ machine, env });
  await his.person.click('Copy of the house');
  await his.person.sees('This folder has a new project.');
  await his.person.hasFocusOn('My long letter');
});

test('unsent messages in a chat that a colleague deletes become a draft of a new chat', async () => {
  const { person } = app;
  await app.write('run true');
  await person.sees('Waiting for you');
  await app.write('And then the oak.');
  await person.page.keyboard.type('Dear Ben');
  // The page stores texts with a short delay.
  const folder = join(app.machine.userData, 'unsent');
  const isStored = (name: string) => readFileSync(join(folder, name), 'utf8').includes('Dear Ben');
  await app.process.until(
    'the text is stored',
    () => existsSync(folder) && readdirSync(folder).some(isStored),
  );
  await service.call('DELETE', `/api/v1/chats/${chat.id}`, undefined, ben);
  await person.sees('chat deleted');
  await person.page.reload();
  await person.click('Harbour House');
  await person.sees(/What are we building.*And then the oak\.\s+Dear Ben/s);
});

test('changing the name of a project keeps instructions that were written elsewhere meanwhile', async () => {
  const { person } = app;
  const path = `/api/v1/projects/${project.id}`;
  await person.press('Project menu');
  await person.press('Project settings', 'menuitem');
  await person.fill('Name', 'Boat House');
  await service.call('PATCH', path, { instructions: 'Use feet.' }, ada);
  await person.press('Save changes');
  await person.sees('Project updated');
  const saved = (await service.call('GET', path, undefined, ada)).body;
  expect(saved).toMatchObject({ name: 'Boat House', instructions: 'Use feet.' });
});

test('a message that waited on a computer without a connection is not sent if the chat has gone on since', async () => {
  const { person } = app;
  const office = await service.openChat(chat, ada, { machine_id: 'office' });
  office.ask('run true', tmpdir());
  await person.sees('run true');
  await app.write('list');
  await person.sees('Steer');

  line.cut();
  await person.sees('Reconnecting to Dolva…');
  await office.approveNext();
  await office.runNextCommand();
  await office.next('run.completed');
  office.ask('run true', tmpdir());
  await office.approveNext();
  await office.runNextCommand();
  await office.next('run.completed');
  line.restore();
  await person.sees('the chat has gone on since');
  await person.sees('Send now');
  await wait(1_000);
  expect((await person.shown()).match(/Harbour House contains/g)).toHaveLength(1);
  await person.press('Send now');
  await person.sees(/(Harbour House contains.*){2}/s);
  await office.leave();
});

test('a second computer with a copy of the data has the same chats, and neither runs nor stops a command of the first', async () => {
  const { machine } = app;
  await app.write('Dear Ben');
  await app.person.sees('Dear Ben');
  await app.quit();
  const copy = new Machine();
  cpSync(machine.userData, copy.userData, {
    recursive: true,
    filter: (path) => !path.endsWith(join('data', 'browser')),
  });
  const settings = join(copy.userData, 'dolva.json');
  const stored = JSON.parse(readFileSync(settings, 'utf8'));
  const [id] = Object.values(stored.machine.computers);
  writeFileSync(settings, JSON.stringify({ ...stored, machine: { id, computers: { other: id } } }));

  const second = await App.start({ machine: copy, env });
  try {
    await second.person.click('Harbour House');
    await second.person.sees('Dear Ben');
    app = await App.start({ machine, env });
    await app.person.click('Harbour House');
    await app.person.sees('Dear Ben');
    await app.write('run echo pine >> wood.txt');
    await app.person.press('Run command');
    await app.person.sees('is done');
    await second.person.sees('is done');
    const file = join(machine.home, 'Harbour House', 'wood.txt');
    expect(readFileSync(file, 'utf8')).toBe('oak\npine\n');

    // Closing the second computer's window leaves the agent of the first alone.
    await app.write('run sleep 5; echo larch >> wood.txt');
    await app.person.press('Run command');
    await second.person.sees('Running command');
    await second.person.page.evaluate(() => dolva.window.close());
    await second.process.ends();
    expect(readFileSync(file, 'utf8')).toBe('oak\npine\n');
    await expect.poll(() => readFileSync(file, 'utf8'), { timeout: 10_000 }).toBe('oak\npine\nlarch\n');
  } finally {
    await second.end();
  }
});
