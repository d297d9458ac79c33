import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { HTTPRequest } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App;
let folder: string;
beforeAll(async () => {
  app = await App.start();
  folder = join(app.machine.home, 'Harbour House');
  mkdirSync(folder);
  writeFileSync(join(folder, 'wood.txt'), 'oak\npine\n');
  await app.openFolder(folder);
});
afterAll(() => app?.end());

const control = (key: 'z' | 'x' | 'v' | 'a' | ',') => app.person.shortcut('Control', key);

test('a chosen command applies to all messages of the chat until it is turned off', async () => {
  const { person } = app;
  await person.page.keyboard.type('/fnd');
  await person.key('Enter');
  await person.page.keyboard.type('oak');
  await person.key('Enter');
  await person.sees('wood.txt, line 1: oak');
  await app.write('pine');
  await person.sees('wood.txt, line 2: pine');
  await person.press('Turn off Find a text');
  await app.write('beech');
  await person.sees('I don’t understand that.');
});

test('a command that runs something only applies to its own message', async () => {
  const { person } = app;
  await person.page.keyboard.type('/run');
  await person.key('Enter');
  await person.page.keyboard.type('echo larch');
  await person.key('Enter');
  await person.press('Run command');
  await person.sees('echo larch is done');
  expect(await person.page.$('[aria-label="Active commands"]')).toBeNull();
  await app.write('remove the second door');
  await person.sees(/remove the second door.*I don’t understand that/s);
});

test('a click into the message box while the menu of approvals closes doesn’t choose what was there', async () => {
  const { person } = app;
  await person.press('Approvals: Ask first');
  const choice = await person.page.waitForSelector('::-p-text(Approve automatically)');
  const { x = 0, y = 0 } = (await choice?.clickablePoint()) ?? {};
  await person.key('Escape');
  await person.page.mouse.click(x, y);
  await person.page.waitForSelector('[aria-label="Approvals"]', { hidden: true });
  expect(await person.page.$('[aria-label="Approvals: Ask first"]')).not.toBeNull();
});

test('a file in the message can be deleted, restored, cut and pasted without losing its attachment', async () => {
  const { person } = app;
  await person.page.keyboard.type('read ');
  await person.drop(join(folder, 'wood.txt'), 'Message Dolva');
  const chip = '[data-composer] [data-file-name="wood.txt"]';
  await person.page.waitForSelector(chip);
  await person.key('Backspace', 'Backspace');
  await person.page.waitForSelector(chip, { hidden: true });
  await control('z');
  await person.page.waitForSelector(chip);
  await control('a');
  await control('x');
  await control('v');
  await person.key('Enter');
  await person.sees('wood.txt contains:');
  // Without its attachment, the message would show the path of the file.
  expect(await person.shown()).not.toContain(folder);

  await person.page.keyboard.type('read ');
  await person.drop(join(folder, 'wood.txt'), 'Message Dolva');
  await person.page.waitForSelector(chip);
  await person.page.reload();
  await person.click('Harbour House');
  await person.page.waitForSelector(chip);
  await person.key('Enter');
  await person.sees(/wood\.txt contains:.*wood\.txt contains:/s);
});

test('files dropped together keep their order, and the cursor is placed after them', async () => {
  const { person } = app;
  const names = ['a.txt', 'b.txt', 'c.txt'];
  for (const name of names) writeFileSync(join(folder, name), name);
  await person.drop(
    names.map((name) => join(folder, name)),
    'Message Dolva',
  );
  await person.page.waitForSelector('[data-composer] [data-file-name="c.txt"]');
  await person.page.keyboard.type('compare');
  const written = async () =>
    (await person.page.$eval('[data-composer] [role=textbox]', (box) => box.textContent))?.split(/\s+/);
  expect(await written()).toEqual([...names, 'compare']);

  await person.page.click('[data-composer] [data-file-name="b.txt"]');
  await person.page.keyboard.type('with ');
  expect(await written()).toEqual(['a.txt', 'b.txt', 'with', 'c.txt', 'compare']);
  // The space between the buttons also leads to the text.
  await person.page.focus('[aria-label=Conversation]');
  const attach = await person.page.$('[aria-label="Attach files or folders"]');
  const { x = 0, y = 0 } = (await attach?.boundingBox()) ?? {};
  await person.page.mouse.click(x + 110, y + 10);
  await person.page.keyboard.type(' now');
  expect((await written())?.at(-1)).toBe('now');
  for (const name of names) rmSync(join(folder, name));
  await control('a');
  await person.key('Backspace');
});

test('a file that is inserted while the user types doesn’t change the order of the letters', async () => {
  const { person } = app;
  const box = '[data-composer] [role=textbox]';
  // The file rarely arrives at the worst moment.
  for (let times = 0; times < 5; times++) {
    await person.drop(join(folder, 'wood.txt'), 'Message Dolva');
    await person.page.keyboard.type('abcdefghijklmnopqrstuvwxyz');
    await person.page.waitForSelector(`${box} [data-file-name="wood.txt"]`);
    const text = await person.page.$eval(box, (shown) => shown.textContent);
    expect(text?.replace(/wood\.txt\s/, '')).toBe('abcdefghijklmnopqrstuvwxyz');
    await control('a');
    await person.key('Backspace');
  }
});

test('text typed after pasted rows of a spreadsheet begins on a new line', async () => {
  const { person } = app;
  await person.page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'oak\t2\r\npine\t3\r\n');
    document.activeElement?.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  });
  await person.page.keyboard.type('sum');
  await person.hasFocusOn('oak\t2\npine\t3\nsum');
  await control('a');
  await person.key('Backspace');
});

test('the cursor is where it was after the settings were open', async () => {
  const { person } = app;
  await control('a');
  await person.page.keyboard.type('oak beam');
  await person.key('ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft');
  await control(',');
  await person.hasFocusOn('');
  await person.key('Escape');
  await person.hasFocusOn('oak beam');
  await person.page.keyboard.type('and pine ');
  await person.hasFocusOn('oak and pine beam');
  await control('a');
  await person.key('Backspace');
});

test('the button that opened a dialog has the focus again after it, also if the dialog begins with a field', async () => {
  const { person } = app;
  await person.press('Share');
  await person.page.waitForFunction(() => document.activeElement?.ariaLabel === 'Email');
  await person.key('Escape');
  await person.hasFocusOn('Share');
});

test('after answering a card with the mouse, the user can continue to type', async () => {
  const { person } = app;
  await app.write('run true');
  await person.press('Run command');
  await person.page.keyboard.type('larch');
  await person.hasFocusOn('larch');
  await control('a');
  await person.key('Backspace');
});

test('Enter answers a card in a chat that was behind another one, but only after a pause', async () => {
  const { person } = app;
  await person.press('New chat');
  await app.write('write new.txt: oak');
  await person.press('New chat');
  await wait(4000);
  await person.click('Write new.txt');
  await person.key('Enter');
  await wait(1000);
  expect(await person.shown()).toContain('Waiting for you');
  await wait(2500);
  await person.key('Enter');
  await person.sees(/Worked for/);
});

test('text typed while a new chat is being created stays in the message box', async () => {
  const { person } = app;
  const { page } = person;
  await person.press('New chat');
  await page.setRequestInterception(true);
  const delayed = (request: HTTPRequest) =>
    void setTimeout(() => void request.continue(), request.url().endsWith('/chats') ? 1000 : 0);
  page.on('request', delayed);
  await app.write('list the folder');
  await page.keyboard.type('find oak');
  await person.sees('contains:');
  await person.hasFocusOn('find oak');
  page.off('request', delayed);
  await page.setRequestInterception(false);
  await control('a');
  await person.key('Backspace');
});

test('a question that is longer than the conversation shows its beginning first', async () => {
  const { person } = app;
  const startOf = (element: string) =>
    person.page.$eval(element, (found) => found.getBoundingClientRect().top).catch(() => null);
  const question = '[role=tabpanel]:not([inert]) [aria-label="Questions from the agent"]';
  // The question is much longer than the conversation in a window of 400 pixels, and slightly longer in one of 660.
  for (const height of [400, 660]) {
    await person.page.setViewport({ width: 1280, height });
    await person.press('New chat');
    await app.write('ask me something');
    await person.page.waitForSelector(question);
    const conversation = await startOf('[aria-label=Conversation]');
    // A conversation that still followed its end would scroll back to it within this time.
    await wait(300);
    await expect.poll(() => startOf(question)).toBeGreaterThanOrEqual(conversation ?? 0);
  }
  await person.page.setViewport(null);
});

test('a new message has its own height at once, so that the conversation keeps following its end', async () => {
  const { person } = app;
  await person.press('New chat');
  const height = person.page.evaluate(() => {
    const known = new Set(document.querySelectorAll('.thread-entry'));
    return new Promise<number>((resolve) => {
      const changes = new MutationObserver(() => {
        const added = [...document.querySelectorAll('.thread-entry')].find((entry) => !known.has(entry));
        if (!added) return;
        changes.disconnect();
        resolve(added.clientHeight);
      });
      changes.observe(document.body, { childList: true, subtree: true });
    });
  });
  await app.write('pine');
  expect(await height).toBeLessThan(60);
});

/** Delays what the page sends by a second as soon as it asks for unfinished answers. */
function slowDown(): void {
  const { send } = WebSocket.prototype;
  let isSlow = false;
  WebSocket.prototype.send = function (message) {
    isSlow ||= /unsent:take.*answers/.test(String(message));
    if (isSlow) setTimeout(() => send.call(this, message), 1000);
    else send.call(this, message);
  };
}

test('starting to answer stops the timer, and the draft survives a reload, even if the user types at once', async () => {
  const { person } = app;
  await app.write('ask me something');
  await person.fill('Your answer', 'List the');
  await person.sees('Timer stopped. Dolva waits for your answer.');
  const { identifier } = await person.page.evaluateOnNewDocument(slowDown);
  await person.page.reload();
  await person.page.removeScriptToEvaluateOnNewDocument(identifier);
  await person.click('Harbour House');
  await person.page.locator('[aria-label="Your answer"]').click();
  await person.key('End');
  await person.page.keyboard.type(' folder');
  await person.hasFocusOn('List the folder');
  await person.key('Enter');
  await person.sees('contains:');
  await person.press('New chat');
});
