import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import { openAgent } from '../testing/openAgent';

const PICTURE = 'a new picture';

function openProject() {
  const backend = { askBackend: async () => new Response(PICTURE), onAccessToken: () => {} };
  const { call, home } = openAgent({ backend });
  const folder = join(home, 'project');
  mkdirSync(folder);
  /** Calls each tool that writes files, and returns the results. */
  const write = async (path: string) => {
    const roots = { roots: [folder] };
    const operation = { type: 'create_file', path, diff: '+D-100' };
    const sha256 = createHash('sha256').update(PICTURE).digest('hex');
    const answers = [
      await call('apply_patch_call', { operation }, roots),
      await call('function', { name: 'save_table', arguments: { path, rows: [['D-100']] } }, roots),
      await call(
        'function',
        { name: 'save_generated_image', arguments: { path, image_id: 'a', sha256 } },
        roots,
      ),
    ];
    return answers.map((answer) => JSON.stringify(answer));
  };
  return { write, folder, at: (name: string) => join(folder, name) };
}

test.each(
  'xlsx XLSX xls docx pptx pdf png jpg tif heic pln pla rvt rfa 3dm dwg skp blend glb zip'.split(' '),
)('no tool writes over a .%s file', async (extension) => {
  const { write, at } = openProject();
  const path = at(`House.${extension}`);
  // Some PDF files have no zero byte at the beginning, so the extension must be enough.
  writeFileSync(path, '%PDF-1.7');
  for (const answer of await write(path))
    expect(answer).toMatch(/Refusing to patch|already exists|must end in/);
  expect(readFileSync(path, 'utf8')).toBe('%PDF-1.7');
});

test('IFC, DXF and OBJ files can be written as text, but no binary file is overwritten', async () => {
  const { write, at } = openProject();
  for (const name of ['House.ifc', 'House.dxf', 'House.obj']) {
    writeFileSync(at(name), 'old');
    expect((await write(at(name)))[0]).toContain('completed');
    expect(readFileSync(at(name), 'utf8')).toBe('D-100\n');
  }
  writeFileSync(at('binary.dxf'), 'AutoCAD Binary DXF\r\n\x1a\0');
  expect((await write(at('binary.dxf')))[0]).toContain('binary file');
});

posixTest('a binary file isn’t overwritten through a link', async () => {
  const { write, at } = openProject();
  writeFileSync(at('Prices.xlsx'), 'PK');
  symlinkSync(at('Prices.xlsx'), at('prices.txt'));
  expect((await write(at('prices.txt')))[0]).toContain('binary file (Excel files don’t contain plain text)');
  expect(readFileSync(at('Prices.xlsx'), 'utf8')).toBe('PK');
});

test('a free name is suggested if the file exists', async () => {
  const { write, at } = openProject();
  for (const name of ['Doors.xlsx', 'Doors (2).xlsx']) writeFileSync(at(name), '');
  const [, table, picture] = await write(at('Doors.xlsx'));
  const free = JSON.stringify(at('Doors (3).xlsx')).slice(1, -1);
  expect(table).toContain(`Use a free name: ${free}`);
  expect(picture).toContain(`Use a free name: ${free}`);
});

test('a project folder that was moved isn’t created again', async () => {
  const { write, folder, at } = openProject();
  renameSync(folder, `${folder} 2`);
  for (const answer of await write(at('lists/Doors.xlsx')))
    expect(answer).toContain('does not exist any more');
  expect(existsSync(folder)).toBe(false);
});
