import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { createProjectFolders, type ProjectFolders } from './projectFolders';

let documents: string;
let shell: ScriptedShell;
let folders: ProjectFolders;

beforeEach(() => {
  documents = mkdtempSync(join(tmpdir(), 'dolva-projects-'));
  shell = new ScriptedShell({ folders: { documents } });
  folders = createProjectFolders(shell);
});
afterEach(() => rmSync(documents, { recursive: true, maxRetries: 10 }));

function create(name: string | null, template?: string, defaultName?: string) {
  shell.saveAnswers.push(name && join(documents, name));
  return folders.create(shell.windows.createMain(), { template, defaultName });
}

describe('a new project folder', () => {
  test.each([
    [' Tower ', 'Tower'],
    ['CON', 'New project'],
    [undefined, 'New project'],
  ])('asked for as %j is proposed as %s', async (asked, proposed) => {
    expect(await create(null, 'empty', asked)).toEqual({ status: 'canceled' });
    expect(shell.dialogsShown.at(-1)).toMatchObject({ defaultPath: join(documents, proposed) });
    expect(readdirSync(documents)).toEqual([]);
  });

  test.each([
    ['revit-navisworks', ['Tower.rvt', 'Tower.nwf']],
    ['archicad-28', ['Tower.pln']],
    ['unheard of', []],
  ])('from %s begins with %j', async (template, files) => {
    const path = join(documents, 'Tower');
    expect(await create('Tower', template)).toEqual({ status: 'created', path, name: 'Tower', files });
    expect(readdirSync(path)).toEqual([...files].sort());
  });

  test('reports which files could not be created, and which could', async () => {
    mkdirSync(join(documents, 'Old'));
    writeFileSync(join(documents, 'notes.txt'), '');
    expect(await create('Old')).toEqual({ status: 'exists', path: join(documents, 'Old') });
    expect(await create('a?')).toEqual({ status: 'error', message: 'A name cannot contain "?".' });
    const nowhere = 'Choose a location that exists and that you can write to.';
    expect(await create('gone/New')).toEqual({ status: 'error', message: nowhere });
    const noFolder = 'The location is not a folder.';
    expect(await create('notes.txt/New')).toEqual({ status: 'error', message: noFolder });
    const long = 'x'.repeat(253);
    expect(await create(long, 'revit')).toMatchObject({
      status: 'created',
      files: [],
      templateError: 'That name is too long (255 bytes at most).',
    });
  });
});

describe('starter files', () => {
  const content = new TextEncoder().encode('content');
  const fill = (dir: string, ...names: string[]) =>
    folders.fill({ dir, files: names.map((name) => ({ name, bytes: content })) });

  test('are filled once, and a file with content is never replaced', async () => {
    await create('Tower', 'revit-navisworks');
    const path = join(documents, 'Tower');
    writeFileSync(join(path, 'Tower.rvt'), 'saved by Revit');
    expect(await fill(path, 'Tower.rvt', 'Tower.nwf', '../Tower.rvt')).toEqual({
      written: ['Tower.nwf'],
      error: 'Tower.rvt already has content.',
    });
    expect(readFileSync(join(path, 'Tower.rvt'), 'utf8')).toBe('saved by Revit');
    expect(readFileSync(join(path, 'Tower.nwf'), 'utf8')).toBe('content');
    expect(readdirSync(path)).toEqual(['Tower.nwf', 'Tower.rvt']);

    writeFileSync(join(path, 'Tower.rvt'), '');
    expect(await fill(path, 'Tower.rvt')).toEqual({ written: ['Tower.rvt'] });
    const refusal = 'That folder was not just created as a project.';
    expect(await fill(path, 'Tower.rvt')).toEqual({ written: [], error: refusal });
    expect(await fill(documents, 'Tower.rvt')).toEqual({ written: [], error: refusal });
  });

  test.each([
    ['an empty content', new Uint8Array()],
    ['a content of more than 256 MiB', new Uint8Array(256 * 1024 * 1024 + 1)],
    ['a text', 'content' as unknown as Uint8Array],
  ])('take no %s', async (_, bytes) => {
    await create('Tower', 'revit');
    const path = join(documents, 'Tower');
    expect(await folders.fill({ dir: path, files: [{ name: 'Tower.rvt', bytes }] })).toEqual({
      written: [],
      error: 'Tower.rvt: the content is empty or too large.',
    });
  });

  test('that could not be filled stay empty and can be retried', async () => {
    await create('Tower', 'revit');
    const path = join(documents, 'Tower');
    rmSync(join(path, 'Tower.rvt'));
    expect(await fill(path, 'Tower.rvt')).toEqual({ written: [], error: expect.stringMatching(/^ENOENT/) });
    expect(readdirSync(path)).toEqual([]);
    writeFileSync(join(path, 'Tower.rvt'), '');
    expect(await fill(path, 'Tower.rvt')).toEqual({ written: ['Tower.rvt'] });
  });
});
