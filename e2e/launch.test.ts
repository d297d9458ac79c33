import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

let app: App | undefined;
afterEach(() => app?.end());

test('the first start shows the intro film once, and then opens a usable window', async () => {
  app = await App.start({ machine: new Machine({ sessions: {}, settings: {} }) });
  const { person, machine } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(folder);
  await app.signIn();
  await person.press('Skip intro');
  // This region is not accessible until the intro is over.
  await person.page.waitForSelector('::-p-aria([name="Recent projects"][role="region"])');
  await person.page.reload();
  await person.page.waitForSelector('::-p-aria([name="Recent projects"][role="region"])');
  await app.openFolder(folder);

  await app.quit();
  app = await App.start({ machine });
  expect(new URL(app.person.page.url()).search).toBe('?intro=0');
  await app.person.click('Harbour House');
  await app.person.sees('What are we building, Ada?');
});

test('a wrong sign-in code can be replaced by typing, even if some digits are the same', async () => {
  app = await App.start({ machine: new Machine({ sessions: {} }) });
  const { person } = app;
  await person.fill('Email', 'ada@office.example');
  await person.press('Continue');
  const [code = ''] = await app.process.prints(/Sign-in code for \S+: (\d{6})/);
  await person.sees('verification code');
  await person.page.keyboard.type(`${code.slice(0, 5)}${(Number(code[5]) + 1) % 10}`);
  await person.press('Confirm');
  await person.sees('invalid or has expired');
  await person.page.keyboard.type(code);
  expect(await person.shown()).not.toContain('invalid or has expired');
  await person.press('Confirm');
  await person.page.waitForSelector('::-p-aria([name="Full name"][role="textbox"])');
});
