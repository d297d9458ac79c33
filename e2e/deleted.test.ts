import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

let app: App;
afterEach(() => app?.end());

/** Returns the files below a folder that contain a text in any usual encoding. */
function filesWith(text: string, folder: string): readonly string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => {
      // The app may have just renamed a temporary file.
      if (!existsSync(path)) return false;
      const content = readFileSync(path);
      return [Buffer.from(text), Buffer.from(text, 'utf16le')].some((bytes) => content.includes(bytes));
    });
}

// The trash of other systems can't be replaced by a script.
test.skipIf(process.platform !== 'linux').each(['chat', 'project'])(
  'a deleted %s leaves nothing in the data folder, and its files are in the trash',
  async (what) => {
    const machine = new Machine();
    const trash = join(machine.folder, 'trash');
    const programs = join(machine.folder, 'programs');
    for (const folder of [trash, programs]) mkdirSync(folder);
    writeFileSync(join(programs, 'gio'), `#!/bin/sh\nmv "$3" '${trash}'\n`);
    chmodSync(join(programs, 'gio'), 0o755);
    app = await App.start({ machine, env: { PATH: `${programs}:${process.env.PATH}` } });
    const { person } = app;
    const picture = await sharp({ create: { width: 40, height: 40, channels: 3, background: 'red' } })
      .png()
      .toBuffer();
    const attached = Buffer.concat([picture, Buffer.from('marzipan')]);
    await app.openFolderWith({ 'wood.txt': 'oak\n', 'sketch.png': attached });

    await person.page.evaluate(
      (bytes) => {
        const clipboardData = new DataTransfer();
        clipboardData.items.add(new File([Uint8Array.from(bytes)], 'image.png', { type: 'image/png' }));
        const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
        document.querySelector('[aria-label="Message Dolva"]')?.dispatchEvent(event);
      },
      [...picture],
    );
    // The name is only shown as text until the picture has loaded.
    await person.page.waitForSelector('[data-composer] [aria-label^="Pasted image"]');
    await person.drop(join(machine.home, 'Harbour House', 'sketch.png'), 'Message Dolva');
    await app.write('marzipan');
    await person.sees('Dolva has finished');
    await person.page.keyboard.type('A draft about marzipan');
    const [chat = ''] = readdirSync(join(machine.home, 'Dolva', 'chats'));
    writeFileSync(join(machine.home, 'Dolva', 'chats', chat, 'outputs', 'report.txt'), 'marzipan');
    expect(filesWith('marzipan', machine.userData)).not.toEqual([]);

    await person.press(what === 'chat' ? 'Chat history' : 'Project menu');
    if (what === 'chat') await person.press('Chat actions');
    await person.press(`Delete ${what}`, 'menuitem');
    await person.sees('go to the Trash');
    await person.press('Delete');
    await expect.poll(() => readdirSync(trash).length).toBe(2);
    await app.quit();
    expect(filesWith('marzipan', machine.userData)).toEqual([]);
    expect(existsSync(join(machine.home, 'Harbour House', 'sketch.png'))).toBe(true);
  },
);
