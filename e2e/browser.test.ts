import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { App } from './driver/App';
import type { Person } from './driver/Person';
import { sharedApp } from './driver/sharedApp';
import { clickWebPage, webPicture } from './driver/webPage';

/** Makes an element fill the whole page, so that a click anywhere hits it. */
const FILLING = 'style="position:fixed;inset:0;background:#008000"';
/** Tries two ways to open a local file, and then an allowed link. */
const BREAK_OUT = `
  window.open('file:///etc/hostname');
  location.href = 'file:///etc/hostname';
  setTimeout(() => { location.href = '/details'; }, 200)`;

let site: Server;
let address: string;
/** Whether the site breaks off when a form is sent. */
let isFailing: boolean;

beforeEach(async () => {
  let orders = 0;
  isFailing = false;
  site = createServer((request, response) => {
    const [, name = ''] = /name=(\w+)/.exec(request.headers.cookie ?? '') ?? [];
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://site');
    response.setHeader('content-type', 'text/html');
    response.setHeader('x-frame-options', 'DENY');
    if (pathname === '/enter') {
      response.writeHead(303, { 'set-cookie': `name=${searchParams.get('name')}`, location: '/' }).end();
    } else if (pathname === '/details') {
      // The page tries to open more windows than allowed: one before any click, and one too many with the
      // click.
      const greedy = `<script>open('/film')</script><a href="/new" target="_blank" onmouseup="setTimeout(open, 500, '/film')"`;
      response.end(`<title>Details</title>${greedy} ${FILLING}>New window</a>`);
    } else if (pathname === '/locked') {
      response.writeHead(401, { 'www-authenticate': 'Basic realm="Plans"' }).end();
    } else if (pathname === '/new') {
      response.end(`<title>Opened apart</title><a href="/plans.zip" download ${FILLING}>Plans</a>`);
    } else if (pathname === '/film') {
      const keys = `onkeydown="document.title = 'Pressed ' + event.key"`;
      response.end(
        `<title>Film</title><button onclick="this.requestFullscreen()" ${keys} ${FILLING}>Play</button>`,
      );
    } else if (pathname === '/form') {
      const ask = '<script>onbeforeunload = (event) => event.preventDefault()</script>';
      const check = `
        if (this.value.endsWith('?')) for (const end = Date.now() + 15_000; Date.now() < end; );
        document.title = this.value;
        if (this.value.endsWith('!')) alert('Too many rooms')`;
      response.end(`<title>Form</title>${ask}<textarea oninput="${check}" ${FILLING}></textarea>`);
    } else if (pathname === '/order') {
      if (request.method === 'POST' && isFailing) {
        request.destroy();
        return;
      }
      if (request.method === 'POST') orders += 1;
      response.end(
        `<title>Order ${orders}</title><form method="post"><button ${FILLING}>Order</button></form>`,
      );
    } else if (pathname === '/part') {
      response.end(searchParams.get('html'));
    } else if (pathname === '/plans.zip') {
      response.setHeader('content-type', 'application/zip').end('all plans');
    } else if (pathname === '/twice') {
      response.removeHeader('x-frame-options');
      const next = "this.href = this.title || this.href; this.title = '/new'";
      const look = 'style="position:fixed;inset:0;background:#000080"';
      response.end(`<a href="${searchParams.get('first')}" onclick="${next}" ${look}>Look</a>`);
    } else if (pathname === '/starter') {
      const frame = `<iframe src="${searchParams.get('frame') ?? 'ms-word:ofe'}" hidden></iframe>`;
      response.end(`${frame}<a href="/new" ${FILLING}>New page</a>`);
    } else if (pathname === '/asks') {
      const open = "this.onclick = () => location.assign('/new')";
      response.end(
        `<button onclick="${searchParams.get('for')}.catch(() => {}); ${open}" ${FILLING}>Ask</button>`,
      );
    } else if (pathname === '/program') {
      response.writeHead(302, { location: 'ms-word:ofe' }).end();
    } else if (name === '') {
      response.end(`<title>Who are you?</title><form action="/enter"><input name="name" ${FILLING}></form>`);
    } else {
      const button = `<button onclick="${BREAK_OUT}" ${FILLING}>Harbour house, harbour wall</button>`;
      response.end(`<title>Plans of ${name}</title>${button}`);
    }
  });
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done));
  address = `http://localhost:${(site.address() as AddressInfo).port}/`;
});

afterEach(() => {
  site.closeAllConnections();
  site.close();
});

/** Opens a page of the test site in a tab, as a link in a message does. */
async function openSite(path = '', started: App | Promise<App> = sharedApp()): Promise<App> {
  const app = await started;
  await app.openFolderWith({});
  await app.person.page.evaluate((to) => void window.open(to), address + path);
  return app;
}

test('a website that forbids framing is shown, works as in a browser, and keeps its login', async () => {
  let app = await App.start();
  onTestFinished(() => app.end());
  const shown = await openSite('', app);
  const { person, machine } = shown;
  await person.sees('Who are you?');
  await clickWebPage(shown.person);
  await person.page.keyboard.type('ada');
  await person.key('Enter');
  await person.sees('Plans of ada');
  const colour = async () => (await webPicture(shown.person)).colour;
  await expect.poll(colour, { timeout: 10_000 }).toBe('0,128,0,255');

  await person.shortcut('Control', 'f');
  await person.fill('Find in page', 'HARBOUR');
  await person.key('Enter');
  await person.sees('2/2');

  // The button first tries to open a local file.
  await clickWebPage(shown.person);
  await person.sees('Details');
  expect(await person.shown()).not.toContain('hostname');
  await person.press('Back');
  await person.sees('Plans of ada');
  await person.press('Forward');
  await person.sees('Details');

  await person.press('Close Details');
  // The browser would forget the login a moment after its last window has closed.
  await wait(1000);
  await person.page.evaluate((to) => void window.open(to), address);
  await person.sees('Plans of ada');
  await shown.quit();
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Plans of ada');
});

test('a page that fails to load shows an error until another page has loaded, which then gets the focus', async () => {
  const { person } = await openSite();
  const goTo = async (wanted: string) => {
    await person.fill('Address', wanted);
    await person.key('Enter');
  };
  const message = 'This page couldn’t be loaded';
  await person.sees('Who are you?');
  const nobody = createServer();
  await new Promise<void>((done) => nobody.listen(0, '127.0.0.1', done));
  const { port } = nobody.address() as AddressInfo;
  nobody.close();
  await goTo(`http://127.0.0.1:${port}/`);
  await person.sees(message);
  // The browser retries automatically after one second.
  for (let look = 0; look < 20; look += 1) {
    expect(await person.shown()).toContain(message);
    await wait(100);
  }
  await goTo(`${address}locked`);
  await person.sees('asks for a name and a password');
  await goTo(address);
  await expect.poll(() => person.shown(), { timeout: 10_000 }).not.toContain(message);
  // The error disappears when the page begins to load, which is too early for its form.
  await person.sees('Who are you?');
  await person.key('Tab');
  await person.page.keyboard.type('ada');
  await person.key('Enter');
  await person.sees('Plans of ada');
});

test('a web page with unsaved input asks before its tab or project is closed, and quick presses close several tabs', async () => {
  const shown = await openSite('form');
  const { person } = shown;
  const closeTab = () => person.shortcut('Control', 'w');
  await person.sees('Form');
  await clickWebPage(shown.person);
  await person.page.keyboard.type('Two stairs');
  await person.sees('Two stairs');
  await closeTab();
  await person.cancel();
  await person.page.keyboard.type(' and a lift');
  await person.sees('Two stairs and a lift');
  // The page can't ask while it shows a message.
  await person.page.keyboard.type('!');
  await person.sees('Too many rooms');
  await person.press('Back to projects');
  await person.sees('Close the project?');
  await person.cancel();
  await closeTab();
  await person.press('Close tab');
  await person.sees('Open a file from the explorer');

  for (const tab of [1, 2]) {
    await person.page.evaluate((to) => void window.open(to), `${address}?${tab}`);
    await person.page.waitForSelector(`[aria-label=Documents] > :nth-child(${tab})`);
    // Only pages that were used are asked before they close, which takes a moment.
    await clickWebPage(shown.person);
  }
  await closeTab();
  await closeTab();
  await person.sees('Open a file from the explorer');
});

test('a web page that doesn’t respond is closed only if the user agrees', async () => {
  const { person } = await openSite('form');
  await person.sees('Form');
  await clickWebPage(person);
  await person.page.keyboard.type('Stairs');
  await person.sees('Stairs');
  await person.page.keyboard.type('?');
  await person.press('Close Stairs');
  await person.sees('Stairs doesn’t respond, and may have unsaved input.');
  await person.press('Close tab');
  await person.sees('Open a file from the explorer');
});

test('a web page in which nothing was typed is closed without a question, also if it doesn’t respond', async () => {
  const isBusy = 'for (const end = Date.now() + 15_000; Date.now() < end; );';
  const person = await clickPart(`<button onclick="${isBusy}" ${FILLING}></button>`);
  await person.press('Close Part');
  await person.sees('Open a file from the explorer');
});

test('a link to a page whose tab has moved on loads the page again, but asks before a form is lost', async () => {
  const html = `<title>Plans</title><a href="/form" ${FILLING}></a>`;
  const path = `part?${new URLSearchParams({ html })}`;
  const { person } = await openSite(path);
  await person.sees('Plans');
  await clickWebPage(person);
  await person.sees('Form');
  await clickWebPage(person);
  await person.page.keyboard.type('Two stairs');
  // The new page may not have the focus yet when the first letter arrives.
  await person.sees('stairs');
  await person.page.evaluate((to) => void window.open(to), address + path);
  await person.press('Leave');
  await person.sees('Plans');
});

test('the window closes only after the user has agreed to leave a web page with unsaved input', async () => {
  const app = await App.start();
  onTestFinished(() => app.end());
  const { person } = await openSite('form', app);
  await person.sees('Form');
  await clickWebPage(person);
  await person.page.keyboard.type('Two stairs');
  await person.sees('Two stairs');
  const closeWindow = () => person.page.evaluate(() => dolva.window.close());
  await closeWindow();
  await person.sees('Two stairs: what you filled in isn’t saved.');
  // An impatient second attempt doesn't decide for the user.
  await closeWindow();
  await person.cancel();
  await person.page.keyboard.type(' and a lift');
  await person.sees('Two stairs and a lift');
  await closeWindow();
  await person.press('Close window');
  await app.process.ends();
});

test('reloading a page sends its form again only if the user agrees', async () => {
  const { person } = await openSite('order');
  await person.sees('Order 0');
  await clickWebPage(person);
  await person.sees('Order 1');
  await person.press('Reload');
  await person.press('Cancel');
  await person.press('Reload');
  await person.press('Send again');
  await person.sees('Order 2');

  isFailing = true;
  await clickWebPage(person);
  await person.sees('This page couldn’t be loaded');
  isFailing = false;
  await person.press('Try again');
  await person.press('Send again');
  await person.sees('Order 3');
  await person.press('Reload');
  await person.press('Cancel');
});

/** Opens a page that consists of this HTML, and clicks it. */
async function clickPart(html: string): Promise<Person> {
  const title = '<title>Part</title>';
  const { person } = await openSite(`part?${new URLSearchParams({ html: title + html })}`);
  await person.sees('Part');
  await clickWebPage(person);
  return person;
}

test.each([
  [
    'list in the controls of a map',
    `<div onmousedown="event.stopPropagation()"><select ${FILLING}></select></div>`,
  ],
  [
    'list of a page that stops all other listeners',
    `<div onmousedown="event.stopImmediatePropagation()"><select ${FILLING}></select></div>`,
  ],
  [
    'calendar of a button',
    `<input type="date" id="day"><button onclick="day.showPicker()" ${FILLING}></button>`,
  ],
])('the %s opens in the app', async (_, html) => {
  const { page } = await clickPart(html);
  await page.waitForSelector('[aria-label=Value]');
});

test('a form that can’t be sent says why', async () => {
  const person = await clickPart(
    `<form><label>Name <input required></label><button ${FILLING}></button></form>`,
  );
  await person.sees('Name: Please fill out this field.');
});

test('a page that can sign users in with a dialog of the browser opens a window instead', async () => {
  const signIn = `self.IdentityCredential ? navigator.credentials.get({ identity: {} }) : window.open('/new')`;
  const person = await clickPart(`<button onclick="${signIn}" ${FILLING}></button>`);
  await person.sees('Opened apart');
});

test('a text field offers its suggestions while the user types', async () => {
  const field = `<input list="towns" oninput="document.title = 'Town: ' + this.value" ${FILLING}>`;
  const person = await clickPart(`${field}<datalist id="towns"><option>Basel<option>Zug</datalist>`);
  await person.key('z');
  await person.sees('Town: z');
  await person.key('ArrowDown', 'Enter');
  await person.sees('Town: Zug');
});

test('a link into a tab that is already open shows this tab, and tells its tooltip', async () => {
  const person = await clickPart(`<a href="/new" target="plans" title="Show the plans" ${FILLING}></a>`);
  const { page } = person;
  await page.waitForSelector('[title="Show the plans"]');
  const showsTab = (title: string) =>
    page.waitForFunction(
      (wanted) => document.querySelector('[data-pane=document] [aria-selected=true]')?.textContent === wanted,
      {},
      title,
    );
  await showsTab('Opened apart');
  await person.press('Part', 'tab');
  await showsTab('Part');
  await clickWebPage(person);
  await showsTab('Opened apart');
});

test('a full-screen web page receives keys, and its context menu opens above it', async () => {
  const shown = await openSite('film');
  const { page } = shown.person;
  await shown.person.sees('Film');
  await clickWebPage(shown.person);
  await page.waitForFunction(() => document.fullscreenElement !== null);
  await shown.person.key('m');
  await shown.person.sees('Pressed m');
  await page.mouse.click(200, 200, { button: 'right' });
  await shown.person.seesOnTop('dropdown-menu-content');
});

test('new windows of a web page open as tabs, and its downloads are saved', async () => {
  const shown = await openSite('details');
  const { person, machine } = shown;
  await person.sees('Details');
  await clickWebPage(shown.person);
  await person.sees('Opened apart');
  await clickWebPage(shown.person);
  await person.press('Save');
  await person.sees('Saved plans.zip');
  expect(readFileSync(join(machine.home, 'plans.zip'), 'utf8')).toBe('all plans');

  expect(await person.shown()).not.toContain('Film');
  await person.page.keyboard.down('Control');
  await person.key('w');
  await expect.poll(() => person.shown()).not.toContain('Opened apart');
  await person.page.keyboard.up('Control');
});

test('the address of a download opens no tab that stays empty', async () => {
  const { person, machine } = await openSite('plans.zip');
  // Another test saves a file with the same name.
  rmSync(join(machine.home, 'plans.zip'), { force: true });
  await person.press('Save');
  await person.sees('Saved plans.zip');
  expect(await person.page.$('[data-pane=document] [role=tab]')).toBeNull();
});

test("a website inside a local page can't open local files", async () => {
  const shown = await openSite('details');
  const { person, machine } = shown;
  const report = join(machine.home, 'report.html');
  writeFileSync(
    report,
    `<title>Report</title><iframe src="${address}twice?first=file:///etc/hostname" width="100%" height="900"></iframe>`,
  );
  await person.sees('Details');
  await person.fill('Address', `file://${report}`);
  await person.key('Enter');
  await person.sees('Report');
  await expect
    .poll(async () => (await webPicture(shown.person)).colour, { timeout: 10_000 })
    .toBe('0,0,128,255');

  await person.page.keyboard.down('Control');
  // The first click requests the local file, the second a page of the site.
  await clickWebPage(shown.person);
  await clickWebPage(shown.person);
  await person.page.keyboard.up('Control');
  await person.sees('Opened apart');
  expect(await person.shown()).not.toContain('hostname');
});

test('a local page shows its new version, but keeps what the user has filled in', async () => {
  const app = await sharedApp();
  const { person } = app;
  const pageOf = (title: string) =>
    `<title>${title}</title><textarea oninput="document.title = this.value" ${FILLING}></textarea>`;
  const seesPage = (title: string) => person.page.waitForSelector(`::-p-aria([name="${title}"])`);
  await app.openFolderWith({ 'report.html': pageOf('First') });
  const report = join(app.folder, 'report.html');
  await person.click('report.html');
  await seesPage('First');
  writeFileSync(report, pageOf('Second'));
  await seesPage('Second');
  await clickWebPage(person);
  await person.page.keyboard.type('Oak');
  await seesPage('Oak');
  writeFileSync(report, pageOf('Third'));
  await person.sees('Oak has changed.');
  await seesPage('Oak');
});

test.each([
  ['link', 'ssh://host'],
  ['hidden frame', '/starter'],
  ['redirect', '/program'],
  ['redirect in a hidden frame', '/starter?frame=/program'],
])('a web page that tries to start another program with a %s still takes clicks', async (_, first) => {
  const shown = await openSite(`twice?first=${first}`);
  const colour = async () => (await webPicture(shown.person)).colour;
  await expect.poll(colour, { timeout: 10_000 }).toBe('0,0,128,255');
  await clickWebPage(shown.person);
  await shown.person.sees('This page can’t start other programs here.');
  // After this time, the browser engine would have asked the user in an invisible dialog.
  await wait(3000);
  await clickWebPage(shown.person);
  await shown.person.sees('Opened apart');
});

test.each([
  ['can’t use passkeys', 'navigator.credentials.get({ publicKey: { challenge: new Uint8Array(16) } })'],
  ['can’t share your screen', 'navigator.mediaDevices.getDisplayMedia()'],
  ['asks for a name and a password', `fetch('/locked')`],
])('a web page that %s here still takes clicks', async (problem, call) => {
  const { person } = await openSite(`asks?for=${encodeURIComponent(call)}`);
  const colour = async () => (await webPicture(person)).colour;
  await expect.poll(colour, { timeout: 10_000 }).toBe('0,128,0,255');
  await clickWebPage(person);
  await person.sees(problem);
  await clickWebPage(person);
  await person.sees('Opened apart');
});

test('a web page can’t start another program while its tab opens', async () => {
  const { person } = await openSite('starter');
  await person.sees('This page can’t start other programs here.');
});
