import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { App } from './driver/App';
import type { Person } from './driver/Person';

let app: App | undefined;
afterEach(() => app?.end());

/**
 * Drags a file over the chat and then ends the drag without an event, as some systems do when the element
 * under the pointer has disappeared.
 */
async function holdOverChat({ page }: Person, path: string): Promise<void> {
  const session = await page.createCDPSession();
  const box = await (await page.$('[data-composer]'))?.boundingBox();
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  const place = { x: (box?.x ?? 0) + 20, y: (box?.y ?? 0) + 10 };
  for (const type of ['dragEnter', 'dragOver'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...place, data });
  }
  await session.detach();
}

/** Drops a file without a path on an element, as when an attachment is dragged out of an email. */
async function dropPathless({ page }: Person, selector: string): Promise<void> {
  await page.$eval(selector, (target) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['%PDF'], 'mailed plan.pdf'));
    target.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  });
}

test('a folder dropped on the start page is opened, and a file dropped on the chat is attached', async () => {
  app = await App.start();
  const { person, machine } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(folder);
  const elsewhere = join(machine.home, 'site survey.pdf');
  writeFileSync(elsewhere, '%PDF');
  await person.sees('Open project');
  await person.drop(folder);
  await person.sees('What are we building, Ada?');
  await person.drop(elsewhere, 'Message Dolva');
  await person.sees('site survey.pdf');
  await holdOverChat(person, elsewhere);
  await person.sees('Drop files or folders to attach');
  await person.page.mouse.move(50, 300);
  await person.page.waitForFunction(() => !document.body.innerText.includes('Drop files or folders'));
  const notes = join(machine.home, 'notes.txt');
  writeFileSync(notes, 'Measure door 12');
  await person.drop(notes);
  await person.sees('Measure door 12');
  await dropPathless(person, '[data-composer]');
  await person.sees('“mailed plan.pdf” can’t be reached. Save it on this computer first.');
});

test.each(['before the drop', 'while the path is looked up'])(
  'a folder dropped on the start page is opened, though the element under it changes %s',
  async (moment) => {
    app = await App.start();
    const { person, machine } = app;
    const folder = join(machine.home, 'Harbour House');
    mkdirSync(folder);
    await person.sees('Open project');
    await person.page.evaluate((when) => {
      if (when === 'before the drop') {
        const cover = document.createElement('div');
        cover.style.cssText = 'position: fixed; inset: 0';
        addEventListener('dragover', () => document.querySelector('main')?.append(cover), { once: true });
        return;
      }
      const { send } = WebSocket.prototype;
      WebSocket.prototype.send = function (message) {
        if (String(message).includes('file-paths')) {
          document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.remove();
        }
        send.call(this, message);
      };
    }, moment);
    await person.drop(folder);
    await person.sees('What are we building, Ada?');
  },
);
