import { writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadProjectRequest } from '../../../shared/cad/archicad/link';
import { AgentWork } from '../../cad/AgentWork';
import { withArchicadLock } from '../bridge';
import { type OpenProject, openForEditing, wall } from './simulated/openForEditing';

let project: OpenProject;
beforeEach(async () => {
  project = await openForEditing();
});

const act = (action: ArchicadProjectRequest['action'], save?: boolean, file = project.file) =>
  project.edits.archicadProjectFileAction(null, file, { action, save });
const inFolder = (name: string) => join(dirname(project.file), name);
const sent = () =>
  project.archicad.requests
    .filter(({ command }) => /^(?:Save|New|Open|Teamwork)/.test(command))
    .map(({ command, parameters }) => [command, parameters]);
const isModified = async () => (await project.journal.version()).modified;

test('opens another project only after unsaved changes were saved', async () => {
  const { archicad, shell, file } = project;
  archicad.act('save');
  await vi.waitFor(async () => expect(await isModified()).toBe(false));
  expect(await act('open')).toEqual({ status: 'canceled' });
  // No element has changed, but Archicad would ask to save this change as well.
  archicad.act('stories', { stories: [{ name: 'Ground' }] });
  await vi.waitFor(async () => expect(await isModified()).toBe(true));
  const message = `${basename(file)} may have changes that are not saved.`;
  expect(await act('open')).toEqual({ status: 'unsaved', message });
  expect(shell.dialogsShown).toHaveLength(1);
  const barn = inFolder('Barn.pln');
  shell.openAnswers.push([barn]);
  expect(await act('open', true)).toEqual({ status: 'ok', path: barn });
  expect(sent()).toEqual([
    ['SaveProject', {}],
    ['OpenProject', { projectFilePath: barn }],
  ]);
});

test('asks about changes that are made while the user chooses a file', async () => {
  const { archicad, shell } = project;
  archicad.act('save');
  await vi.waitFor(async () => expect(await isModified()).toBe(false));
  const barn = inFolder('Barn.pln');
  vi.spyOn(shell.dialogs, 'open').mockImplementationOnce(async () => {
    archicad.act('move', { ids: ['IW-02'], by: [1, 0] });
    await vi.waitFor(async () => expect(await isModified()).toBe(true));
    return [barn];
  });
  expect(await act('open')).toMatchObject({ status: 'unsaved' });
  expect(sent()).toEqual([]);
});

test.each<[string, () => Promise<object>]>([
  ['saved', () => project.edits.saveArchicadProject(project.file)],
  ['copied', () => act('saveAs')],
  ['shared', () => act('teamwork')],
])('a project that was opened in the meantime is not %s', async (_what, run) => {
  const { archicad, shell } = project;
  shell.saveAnswers.push(inFolder('Copy.pln'));
  let answer: Promise<object> | undefined;
  await withArchicadLock(archicad.port, async () => {
    answer = run();
    archicad.act('open', { path: inFolder('Barn.pln') });
  });
  expect(await answer).toMatchObject({ status: 'offline' });
  expect(sent()).toEqual([]);
});

test('an edit counts as an unsaved change', async () => {
  project.archicad.act('save');
  await vi.waitFor(async () => expect(await isModified()).toBe(false));
  await project.edit({ op: 'ac.move', ids: [wall('IW-02')], by: [1, 0, 0] });
  expect(await act('new')).toMatchObject({ status: 'unsaved' });
  expect(await project.edits.saveArchicadProject(project.file)).toEqual({ status: 'ok' });
  await vi.waitFor(async () => expect(await isModified()).toBe(false));
});

test('the file shows whether a save with a lost response was successful', async () => {
  const { archicad, edits, file } = project;
  archicad.act('lose', { command: 'SaveProject' });
  expect(await edits.saveArchicadProject(file)).toEqual({ status: 'ok' });
  archicad.act('cut', { command: 'SaveProject' });
  expect(await edits.saveArchicadProject(file)).toMatchObject({
    status: 'failed',
    message: 'The connection to Archicad was interrupted. Check in Archicad whether the project was saved.',
  });
});

test('asks before a name without an extension overwrites a file', async () => {
  const { shell } = project;
  const existing = inFolder('House.v2.pln');
  writeFileSync(existing, '');
  shell.saveAnswers.push(inFolder('House.v2'), null);
  expect(await act('saveAs')).toEqual({ status: 'canceled' });
  expect(shell.dialogsShown).toMatchObject([
    { title: 'Save As', defaultPath: inFolder('House copy.pln') },
    { defaultPath: existing },
  ]);
  shell.saveAnswers.push(inFolder('House.v3'));
  expect(await act('saveAs')).toEqual({ status: 'ok', path: inFolder('House.v3.pln') });
  shell.saveAnswers.push(inFolder('Shed.PLN'));
  const now = inFolder('House.v3.pln');
  expect(await act('saveAs', false, now)).toEqual({ status: 'ok', path: inFolder('Shed.PLN') });
});

test('a file of another version is opened in the Archicad that can read it', async () => {
  const { instances, shell } = project;
  const barn = inFolder('Barn.pln');
  const check = vi.spyOn(instances, 'archicadVersionCheck');
  const install = { version: 27, program: '/Archicad 27' };
  check.mockResolvedValueOnce({ archicad: install, fileVersion: 27, problem: null, several: true });
  shell.openAnswers.push([barn], [barn]);
  expect(await act('open', true)).toEqual({ status: 'ok', path: barn, archicad: 27 });
  check.mockResolvedValueOnce({ archicad: null, fileVersion: 99, problem: 'Too new.', several: true });
  const failure = { status: 'failed', code: 'newer_archicad', message: 'Too new.' };
  expect(await act('open', true)).toEqual(failure);
  expect(sent()).toEqual([]);
});

test('an action ends with Archicad’s message if it is refused', async () => {
  const { archicad, shell, edits, file } = project;
  shell.saveAnswers.push(inFolder('Shed.pln'));
  archicad.act('fail', { command: 'SaveProject', message: 'The disk is full' });
  const failure = { status: 'failed', code: 'command_failed', message: 'The disk is full' };
  expect(await act('new', true)).toEqual(failure);
  expect(sent()).toHaveLength(1);
  archicad.act('fail', { command: 'SaveProject', message: 'The disk is full' });
  expect(await edits.saveArchicadProject(file)).toEqual(failure);

  expect(await act('teamwork')).toMatchObject({ status: 'failed', message: 'This is no Teamwork project' });
  archicad.house.isTeamwork = true;
  expect(await act('teamwork')).toEqual({ status: 'ok' });

  vi.spyOn(AgentWork.prototype, 'isBusy').mockResolvedValueOnce(true);
  expect(await edits.saveArchicadProject(file)).toEqual({
    status: 'busy',
    message: 'Dolva is working in this project: save once it finishes.',
  });
  expect(await edits.archicadProjectFileAction(null, file, {} as never)).toMatchObject({
    code: 'bad_request',
  });
  archicad.act('close');
  expect(await edits.saveArchicadProject(file)).toMatchObject({ status: 'offline' });
});
