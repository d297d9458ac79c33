import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect } from 'vitest';
import { posixTest } from '../src/shell/testing/systems';
import { App } from './driver/App';
import { MacDesktop } from './driver/MacDesktop';

let desktop: MacDesktop;
let app: App;
beforeAll(async () => {
  desktop = await MacDesktop.start();
  app = await App.start({ env: desktop.env });
  const folder = join(app.machine.home, 'Harbour House');
  mkdirSync(folder);
  await app.openFolder(folder);
});
afterAll(async () => {
  await app?.end();
  desktop?.end();
});

let calls = 0;
/** Calls a tool as the agent does. */
async function use(name: string, args: object): Promise<void> {
  calls += 1;
  const ctx = { project_id: null, roots: [app.machine.home], run_id: 'run', chat_id: 'chat' };
  const request = {
    call_id: `call_${calls}`,
    kind: 'function' as const,
    payload: { name, arguments: args },
    ctx,
  };
  const result = await app.person.page.evaluate((call) => dolva.tools.exec(call), request);
  if (!result.ok) throw new Error(result.error.message);
}

posixTest('the agent can’t approve its own commands or log out by pressing in Dolva', async () => {
  const { person } = app;
  const clickOn = async (name: string) => {
    const element = await person.find(`::-p-aria([name="${name}"][role="button"])`).waitHandle();
    const { x, y } = await element.clickablePoint();
    await person.page.mouse.click(x, y);
    // Screen readers press like this.
    await element.evaluate((button) => (button as HTMLElement).click());
    await person.key('Enter');
  };
  const pressInVain = async (control: { title: string; press: () => Promise<void> }) => {
    desktop.controls = [control];
    await use('app_screenshot', { app: 'Dolva' });
    const actions = [{ type: 'click', element_index: 0 }];
    const pressing = use('app_batch', { app: 'Dolva', actions });
    await expect(pressing).rejects.toThrow('only the user may do this');
  };

  await pressInVain({ title: 'Approvals', press: () => clickOn('Approvals: Ask first') });
  expect(await person.shown()).not.toContain('Approve automatically');

  await person.press('Account');
  await person.click('Settings');
  await pressInVain({ title: 'Log out', press: () => clickOn('Log out') });
  await person.press('Close settings');

  // The request appears between the click of the agent and its effect.
  await pressInVain({
    title: 'Run command',
    press: async () => {
      await app.write('run echo oak');
      await clickOn('Run command');
      // The browser may carry out a click late.
      const approve = await person.page.$('::-p-aria([name="Run command"][role="button"])');
      await approve?.evaluate((button) => {
        dolva.computer.onOwnPress(() => setTimeout(() => (button as HTMLElement).click(), 100));
      });
    },
  });
  await wait(600);
  expect(await person.shown()).not.toContain('echo oak is done');
  await person.press('Run command');
  await person.sees('echo oak is done');
});

posixTest('the kill switch works while the agent thinks, and stops the agent in all windows', async () => {
  const second = await app.openSecondWindow();
  await use('app_screenshot', { app: 'Dolva' });
  desktop.movePointer(0, 0);
  for (const person of [app.person, second]) {
    await person.sees('Kill switch triggered');
  }
  await expect(use('app_screenshot', { app: 'Dolva' })).rejects.toThrow('Kill switch armed');
  desktop.movePointer(400, 300);
  await second.press('Reset');
  for (const { page } of [app.person, second]) {
    await page.waitForSelector('::-p-text(Kill switch triggered)', { hidden: true });
  }
  await use('app_screenshot', { app: 'Dolva' });
});
