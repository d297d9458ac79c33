import { setTimeout as wait } from 'node:timers/promises';
import type { KeyInput } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Gallery } from './driver/Gallery';

let gallery: Gallery;
beforeAll(async () => {
  gallery = await Gallery.start();
});
afterAll(() => gallery?.end());

test('a confirmation dialog stays open while its action runs or after it fails, and then restores the focus', async () => {
  const { person } = gallery;
  await gallery.show('kit/dialogs');
  await person.press('Delete and fail');
  await person.key('Tab');
  // Both keys are pressed together, so that the dialog is busy when it receives the second one.
  await Promise.all([person.key('Enter'), person.key('Escape')]);
  await person.hasFocusOn('Delete');
  await person.press('Cancel');
  await person.hasFocusOn('Delete and fail');

  await person.press('Delete project');
  await person.press('Delete');
  await person.hasFocusOn('Delete project');
});

test('the second click of a double-click neither closes the dialog that it has opened nor acts in it', async () => {
  const { person } = gallery;
  const { page } = person;
  await gallery.show('kit/dialogs');
  const click = async (clickCount: number, name?: string) => {
    if (name) await page.hover(`::-p-aria([name="${name}"][role="button"])`);
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await wait(100);
  };
  const isOpen = async () => (await page.$('[data-slot=dialog-content][data-state=open]')) !== null;
  await click(1, 'Delete project');
  await click(2);
  expect(await isOpen()).toBe(true);
  // Now with a button of the dialog in the place of the second click.
  await click(2, 'Cancel');
  expect(await isOpen()).toBe(true);
  await click(1);
  // A dialog that is still fading out would block the clicks of the next test.
  await page.waitForSelector('[data-slot=dialog-overlay]', { hidden: true });
});

test('menus and hints opened from a dialog are shown above it', async () => {
  const { person } = gallery;
  await gallery.show('kit/dialogs');
  await person.press('Open dialog');
  await person.press('Menu in a dialog');
  await person.seesOnTop('dropdown-menu-content');
  await person.key('Escape');
  await person.hasFocusOn('Menu in a dialog');
  await person.key('Tab', 'Tab');
  await person.seesOnTop('tooltip-content');
});

test('a key is handled by a menu or field first, then by the visible document, and last by the page', async () => {
  const { person } = gallery;
  await gallery.show('kit/commands/keys');
  const takerOf = async (place: string, key: KeyInput, ...modifiers: KeyInput[]) => {
    await person.page.evaluate((name) => {
      const named = [...document.querySelectorAll<HTMLElement>('button, input, [role=treeitem]')];
      named.find((element) => element.textContent === 'Again')?.click();
      const place = named.find((element) => (element.ariaLabel ?? element.textContent) === name);
      if (place) place.focus();
      else if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    }, place);
    for (const modifier of modifiers) await person.page.keyboard.down(modifier);
    await person.key(key);
    for (const modifier of modifiers) await person.page.keyboard.up(modifier);
    return person.page.$eval('[role=status]', ({ firstChild }) => firstChild?.textContent);
  };
  expect(await takerOf('nowhere', 'KeyW')).toBe('document');
  await person.click('Explorer');
  expect(await takerOf('nowhere', 'KeyW')).toBe('page');
  expect(await takerOf('Draw in Plan', 'KeyW')).toBe('document');
  expect(await takerOf('Tab of Plan', 'KeyW')).toBe('document');
  expect(await takerOf('Draw in Plan', 'Enter')).toBe('button');
  // After a click on the button, keys go to the document until the button is focused with the keyboard.
  await person.press('Draw in Plan');
  await person.key('Enter');
  await person.sees(/^document/m);
  await person.shortcut('Shift', 'Tab');
  await person.key('Enter');
  await person.sees(/^button/m);
  // Now Tab moves the focus. After the next click, it goes to the document again.
  await person.key('Tab');
  await person.sees(/^button/m);
  await person.press('Draw in Plan');
  await person.key('Tab');
  await person.sees(/^document/m);
  expect(await takerOf('View', 'KeyW')).toBe('document');
  expect(await takerOf('View', 'Enter')).toBe('nobody yet');
  expect(await takerOf('Draw in Plan', 'KeyW', 'Control', 'Alt')).toBe('page');
  expect(await takerOf('Width in Plan', 'KeyW')).toBe('nobody yet');
  expect(await takerOf('Width in Plan', 'KeyW', 'Control')).toBe('page');
  expect(await takerOf('Message', 'KeyW')).toBe('nobody yet');
  expect(await takerOf('Again', 'KeyW')).toBe('page');
  await person.press('Again');
  await person.press('Menu');
  await person.page.waitForSelector('[role=menu]');
  await person.key('KeyW');
  await person.sees('nobody yet');
  // The menu still has the focus while it fades out.
  await person.key('Escape', 'KeyW');
  await person.sees(/^document/m);
});

test('after a choice from a list or a click on a notification, keys go to the drawing again', async () => {
  const { person } = gallery;
  await gallery.show('kit/commands/keys');
  const list = '[aria-label=Level]';
  const level = () => person.page.$eval(list, (field) => (field as HTMLSelectElement).value);
  // While the list is open, it receives the keys.
  await person.page.click(list);
  await person.key('ArrowDown', 'Enter');
  expect(await level()).toBe('Roof');
  await person.key('KeyW');
  await person.sees(/^document/m);
  expect(await level()).toBe('Roof');

  await person.press('Again');
  await person.page.click(list);
  // Chooses the same entry again.
  await person.key('Enter');
  await person.key('ArrowUp', 'Digit1', 'Enter');
  await person.sees(/^document/m);
  expect(await level()).toBe('Roof');

  // If the list was focused with the keyboard, the arrow keys open it, and only Enter chooses an entry.
  await person.press('Again');
  await person.page.focus(list);
  await person.page.evaluate(() => {
    document.body.addEventListener('change', ({ target }) => {
      document.body.dataset.chosen = `${document.body.dataset.chosen ?? ''}${(target as HTMLSelectElement).value};`;
    });
  });
  const chosen = () => person.page.evaluate(() => document.body.dataset.chosen);
  for (const leave of ['Escape', 'click'] as const) {
    await person.key('ArrowUp');
    await person.key('ArrowUp');
    if (leave === 'click') await person.page.mouse.click(5, 5);
    else await person.key(leave);
    await expect.poll(level).toBe('Roof');
    await person.page.focus(list);
  }
  expect(await chosen()).toBeUndefined();
  await person.key('ArrowDown');
  await person.key('ArrowDown');
  await person.key('Enter');
  expect(await chosen()).toBe('Window sill;');
  await person.key('KeyR', 'KeyW');
  await person.sees(/^document/m);
  expect(await level()).toBe('Window sill');

  await person.fill('Message', 'one ');
  await person.press('Retry');
  await person.page.keyboard.type('two');
  expect(await person.page.$eval('[aria-label=Message]', (field) => (field as HTMLInputElement).value)).toBe(
    'one two',
  );
});

test('a context menu stays within the window, and its submenu opens where there is space', async () => {
  const { person } = gallery;
  await gallery.show('kit/menus');
  await person.press('Open in the corner');
  const gaps = () =>
    person.page.$$eval('[role=menu]', (menus) =>
      menus.map((menu) => {
        const { right, bottom } = menu.getBoundingClientRect();
        return { right: innerWidth - right, bottom: innerHeight - bottom };
      }),
    );
  await expect.poll(gaps).toMatchObject([{ right: 8, bottom: 8 }]);
  await person.key('ArrowDown');
  await person.hasFocusOn('New file');
  await person.key('ArrowRight');
  await person.hasFocusOn('Text file.txt');
  // The submenu opens to the left of the menu, which is 212 px wide.
  expect((await gaps())[1]?.right).toBeGreaterThan(212);
  await person.key('Escape');
  await expect.poll(gaps).toEqual([]);
});

test('a menu opened at a point has the focus until it is closed', async () => {
  const { person } = gallery;
  const { page } = person;
  await gallery.show('editors/archicad/chrome');
  const menus = () => page.$$eval('[role=menu]', (found) => found.length);
  await person.press('Edit');
  // "Paste" is disabled, so the arrow keys skip it.
  await person.key('ArrowDown', 'ArrowDown');
  await person.hasFocusOn('Delete');
  await person.key('Enter');
  await person.sees('Delete chosen');
  await person.hasFocusOn('Edit');

  await person.press('Layers in the corner');
  const box = () => page.$eval('[role=menu]', (menu) => menu.getBoundingClientRect().toJSON());
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  await expect.poll(box).toMatchObject({ top: 8, bottom: height - 8, right: width - 8 });
  await page.evaluate(() => addEventListener('keydown', ({ key }) => document.body.append(`${key} came by`)));
  await person.key('Escape');
  expect(await menus()).toBe(0);
  expect(await person.shown()).not.toContain('came by');
});

test("a confirmation dialog can't be closed while its action runs", async () => {
  const { person } = gallery;
  await gallery.show('editors/archicad/chrome');
  await person.press('Ask about a danger');
  await person.press('Delete');
  await person.key('Escape');
  await person.page.mouse.click(5, 5);
  const buttons = await person.page.$$eval('[role=dialog] button', (all) =>
    all.map((button) => `${button.textContent} ${button.matches(':disabled')}`),
  );
  expect(buttons).toEqual(['Cancel true', 'Delete true']);
  await person.page.waitForSelector('[role=dialog]', { hidden: true });
});

test('the window buttons show the state of the window after the system has changed it', async () => {
  const { person } = gallery;
  await gallery.show('kit/window');
  await person.page.evaluate(() => dolva.window.maximize());
  await person.press('Restore');
  await person.press('Maximize');
});

test('a path replaces the current one if the field was clicked before the first folder was read', async () => {
  const { person } = gallery;
  await gallery.show('picker/fileDialogs');
  await person.press('Cancel');
  await person.page.evaluate(() => {
    const { listFolder } = dolvaShell;
    const isClicked = () => document.activeElement?.ariaLabel === 'Path';
    Object.assign(dolvaShell, {
      listFolder: async (...args: Parameters<typeof listFolder>) => {
        while (!isClicked()) await new Promise((wait) => setTimeout(wait, 10));
        Object.assign(dolvaShell, { listFolder });
        return listFolder(...args);
      },
    });
  });
  await person.press('Open a folder');
  await person.page.click('[aria-label=Path]');
  await person.hasFocusOn('/home/ada/Projects');
  await person.page.keyboard.type('/home/ada/Documents');
  await person.hasFocusOn('/home/ada/Documents');
  await person.key('Enter');
  await person.sees('Scan 1.pdf');
  await person.press('Cancel');
});

test('in a file dialog, a dot within a name searches on, and a dot after a pause begins a path', async () => {
  const { person } = gallery;
  const { page } = person;
  // The dialog opens with its page, which another test may have left open.
  await gallery.show('kit/pictures/people');
  await gallery.show('picker/fileDialogs');
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  await page.waitForSelector('[role=listbox] [role=option]');
  await page.focus('[role=listbox]');
  await page.keyboard.type('1.');
  expect(await focused()).toBe('Files and folders');
  await wait(1200);
  await page.keyboard.type('.');
  expect(await focused()).toBe('Path');
  await person.press('Cancel');
});

test('a stack of avatars shows the number of hidden people, and its title names everyone', async () => {
  await gallery.show('kit/pictures/people');
  const [stack] = await gallery.person.page.$$eval('[aria-label=Stacks] [title*=","]', (stacks) =>
    stacks.map((element) => [element.textContent, element.getAttribute('title')]),
  );
  expect(stack).toEqual(['ALLBE+2', 'Ada Lovelace, Lina Bo, eero@example.com, Kenzo, Zaha H.']);
});

test('instructions typed for a built-in command are kept, and Escape closes the settings step by step', async () => {
  const { person } = gallery;
  await gallery.show('app/settings/dialog');
  await person.press('Open settings');
  await person.press('Commands');
  await person.press('Add instructions');
  await person.page.keyboard.type('Be strict.');
  await person.key('Escape');
  await person.hasFocusOn('Edit');
  await person.sees('Instructions added');

  await person.key('Enter');
  await person.page.keyboard.type(' Be quick.');
  await person.press('Close settings');
  await person.hasFocusOn('Open settings');
  await person.press('Open settings');
  await person.sees('Be strict. Be quick.');
  await person.key('Escape');
  await person.hasFocusOn('Open settings');
});

test('copied rows of an answer stay a table in other programs, and messages are copied without the colours of the theme', async () => {
  const { person } = gallery;
  const { page } = person;
  const copy = async (first: string, last: string) => {
    const copied = page.evaluate(
      () =>
        new Promise((read) => {
          const report = ({ clipboardData }: ClipboardEvent) =>
            read(['text/plain', 'text/html'].map((type) => clipboardData?.getData(type)));
          addEventListener('copy', report, { once: true });
        }),
    );
    await person.selectText(first, last);
    await person.shortcut('Control', 'KeyC');
    return copied;
  };
  await gallery.show('chat/view/markdown');
  expect(await copy('Stair A', 'Plant room')).toEqual([
    expect.stringContaining('Plant room'),
    expect.stringContaining(
      '<tbody><tr><td>Stair A</td><td>T30</td><td><strong>T30-RS</strong></td><td align="right">1,010</td></tr>' +
        '<tr><td>0.22</td><td>Plant room</td>',
    ),
  ]);
  await gallery.show('chat/view/gallery/conversation');
  expect(await copy('What is in the folder', 'Seven drawings')).toEqual([
    expect.stringMatching(/\?\s+Seven drawings/),
    '',
  ]);
});

test('elements of a model can be selected with the mouse and the keyboard, also below the cut of a plan', async () => {
  const { person } = gallery;
  const { page } = person;
  await gallery.show('viewers/model');
  const canvas = await page.waitForSelector('canvas');
  await canvas?.click();
  await person.sees('Roof');
  await person.key('Escape');

  await page.focus('[aria-label=Render]');
  await person.key('Tab', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await person.sees('IfcSite');

  await person.press('Plan');
  await person.press('Clear');
  await canvas?.click();
  await person.sees('Slab 300');
  // The viewer keeps its selection and its cut after it has been closed and opened again.
  await gallery.show('kit/tokens');
  await gallery.show('viewers/model');
  await person.sees('Slab 300');
  await person.sees('Ground floor');
});

test('elements in 3D are selected by clicks and boxes, and Escape cancels a box without any change', async () => {
  const { person } = gallery;
  const { page } = person;
  await gallery.show('models/live/hostView');
  await page.waitForSelector('[data-ready=true]');
  const selected = () => page.$eval('output', ({ textContent }) => Number.parseInt(textContent, 10));
  const canvas = await page.$('canvas');
  const area = await canvas?.boundingBox();
  if (!area) throw new Error('There is no 3D view');
  const left = area.x + 5;
  const top = area.y + 5;
  const right = area.x + area.width - 5;
  const bottom = area.y + area.height - 5;
  const middle = [(left + right) / 2, (top + bottom) / 2] as const;
  const drag = async (from: readonly [number, number], to: readonly [number, number]) => {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 3 });
  };

  await page.mouse.click(...middle);
  await vi.waitFor(async () => expect(await selected()).toBe(1));

  await person.press('Select by boxes');
  await drag([left, top], [right, bottom]);
  await page.waitForSelector('svg rect[stroke]');
  await person.key('Escape');
  await page.mouse.up();
  expect([await selected(), await page.$('svg rect[stroke="#2f6bff"]')]).toEqual([1, null]);

  await drag([left, top], [right, bottom]);
  await page.mouse.up();
  await vi.waitFor(async () => expect(await selected()).toBeGreaterThan(50));
  const all = await selected();
  // Only visible elements can be selected. A box drawn to the left selects everything that it touches.
  await person.press('Next story');
  await drag([right, bottom], [left, top]);
  await page.mouse.up();
  await vi.waitFor(async () => expect(await selected()).toBeLessThan(all));
});

test('in a chat in Hebrew, each sentence ends at its left, but those in English and code at their right', async () => {
  await gallery.show('chat/view/gallery/languages');
  const endsAtLeft = (texts: readonly string[]) =>
    gallery.person.page.evaluate(
      (wanted) =>
        wanted.filter((text) => {
          const place = `//text()[contains(., "${text}")]`;
          const { singleNodeValue: node } = document.evaluate(place, document, null, 9);
          const start = node?.textContent?.indexOf(text) ?? 0;
          const [first = 0, last = 0] = [start, start + text.length - 1].map((at) => {
            const letter = new Range();
            letter.setStart(node as Node, at);
            letter.setEnd(node as Node, at + 1);
            return letter.getBoundingClientRect().left;
          });
          return last < first;
        }),
      texts,
    );
  const hebrew = [
    'אילו דלתות שגויות?',
    'דלתות לתיקון',
    'אם זה נכון, מסגרת T30 מתאימה.',
    // Follows code at the start of its line.
    ' לא מצא עוד.',
    'דרכי מילוט חייבות להיות ברוחב 1.20 מ׳ לפחות.',
    'מדרגות A',
    'לוח דלתות (נבדק)',
    'איזו מסגרת תקבל דלת 0.27 (קומה 0)?',
    'מסגרת פינה (T30)',
  ];
  expect(await endsAtLeft(hebrew)).toEqual(hebrew);
  expect(await endsAtLeft(['Which doors are wrong?', 'return door.width > 1250', 'Leave it open'])).toEqual(
    [],
  );
});

test.each(['Light', 'Dark'])('every component is drawn without errors in the theme "%s"', async (theme) => {
  await gallery.show('kit/tokens');
  await gallery.person.press(theme, 'radio');
  for (const file of await gallery.files()) await gallery.show(file);
  expect(gallery.errors).toEqual([]);
});
