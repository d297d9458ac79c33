import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { App } from './driver/App';
import { makePdf } from './driver/documents';
import type { Person } from './driver/Person';
import { sharedApp } from './driver/sharedApp';
import { clickWebPage, webPicture } from './driver/webPage';

/** Makes an element fill the whole page, so that a click anywhere hits it. */
const FILLING = 'style="position:fixed;inset:0;background:#008000"';

let site: Server;
let address: string;
/** Requests with their results, such as "GET /login 200". */
let requests: string[];
/** Downloads that are complete when their response is ended. */
let slow: ServerResponse[];

const cookieOf = ({ headers }: IncomingMessage) => headers.cookie ?? '';

/** Test site that works like the portals of authorities. */
const PAGES: Readonly<Record<string, (request: IncomingMessage) => string>> = {
  '/': (request) => {
    if (cookieOf(request).includes('session='))
      return `<title>Signed in</title><a href="/plan.pdf" target="_blank" ${FILLING}>Plan</a>`;
    const script = `onmessage = ({ data }) => {
      document.cookie = 'session=' + data;
      location.reload();
    }`;
    return `<title>Signed out</title><script>${script}</script>
      <button onclick="open('/login', 'login', 'width=400,height=500')" ${FILLING}>Sign in with …</button>`;
  },
  '/login': () =>
    `<title>Login</title><button onclick="opener.postMessage('ada', '*'); window.close()" ${FILLING}>Agree</button>`,
  '/search': () =>
    `<title>Search</title><form action="/found" method="post" target="_blank">
      <input type="hidden" name="plot" value="12"><button ${FILLING}>Search</button></form>`,
  '/found': () => '<title>Found plot 12</title>',
  '/print': () => {
    const script = `const view = window.open(''); view.document.write('<title>Print view</title>')`;
    return `<title>Plans</title><button onclick="${script}" ${FILLING}>Print view</button>`;
  },
  '/two': () => {
    // The first press asks for a refused address, the second one for an allowed one.
    const script = "window.open(this.title || '/found', '_blank', 'noopener'); this.title = ''";
    return `<title>Two windows</title><button title="ssh://host" onclick="${script}" ${FILLING}>Open</button>`;
  },
  '/files': () => {
    // Starts a download in six ways. The names of the blob and the data come from the page itself. The last one
    // is for browsers without functions for file dialogs.
    const script = `
      const link = (href, download) => Object.assign(document.createElement('a'), { href, download }).click();
      const starts = [
        () => link('/files/plan.zip', ''),
        () => document.forms[0].submit(),
        () => { document.body.append(Object.assign(document.createElement('iframe'), { src: '/files/frame.zip', hidden: true })); },
        () => link(URL.createObjectURL(new Blob(['blob'])), 'blob.zip'),
        () => link('data:application/zip,data', 'data.zip'),
        () => window.showSaveFilePicker ? showSaveFilePicker() : link('/files/drawing.zip', ''),
      ];
      onclick = () => starts.shift()();`;
    return `<title>Files</title><form action="/files/form.zip" method="post"></form>
      <div ${FILLING}></div><script>${script}</script>`;
  },
  '/upload': () =>
    `<title>Upload</title><input type="file" onchange="document.title = 'Got ' + this.files[0].name" ${FILLING}>`,
  '/letter': () =>
    `<title>Letter</title><textarea oninput="document.title = this.value" ${FILLING}></textarea>`,
  '/letters': () => {
    const look = 'position:fixed;left:0;width:100%;height:60px;text-align:center';
    return `<title>Letters</title><body style="background:#008000">
      <input value="Madam" style="${look};bottom:50%">
      <input style="${look};top:50%" oninput="document.title = 'Dear ' + this.value">`;
  },
  '/doors': ({ headers }) => {
    const otherSite = `http://${headers.host?.replace('localhost', '127.0.0.1')}/door`;
    const script = `document.querySelector('p').attachShadow({ mode: 'open' }).innerHTML = '<b>Oak door</b>'`;
    // The title appears when all frames have loaded.
    return `<body onload="document.title = 'Doors'">Oak door<p></p><iframe srcdoc="Oak door"></iframe>
      <iframe src="${otherSite}"></iframe><iframe src="${otherSite}" hidden></iframe><script>${script}</script>`;
  },
  '/door': () => 'Oak door',
  '/bills': () => {
    const script = `const view = window.open('');
      view.document.write('<title>Bill</title>12 doors');
      view.document.close();
      view.print();
      view.close();`;
    return `<title>Overview</title><button onclick="${script}" ${FILLING}>Print</button>`;
  },
  '/many': () => {
    const frame = `Object.assign(document.createElement('iframe'), { src: '/files/' + number + '.zip' })`;
    const script = `for (let number = 0; number < 40; number += 1) document.body.append(${frame})`;
    return `<title>Many</title><body><div ${FILLING}></div><script>${script}</script>`;
  },
  '/same': () => {
    // The files are only complete after both places were chosen.
    const links = ['first', 'second'].map((name) => `<iframe src="/slow/${name}/section.zip"></iframe>`);
    return `<title>Same names</title><body>${links.join('')}<div ${FILLING}></div>`;
  },
};

beforeEach(async () => {
  requests = [];
  slow = [];
  site = createServer((request, response) => {
    const { url = '/', method } = request;
    response.on('finish', () => requests.push(`${method} ${url} ${response.statusCode}`));
    response.setHeader('content-type', 'text/html; charset=utf-8');
    const page = PAGES[url];
    if (url.startsWith('/files/')) {
      response.setHeader('content-type', 'application/zip');
      response.end(url);
    } else if (url.startsWith('/slow/')) {
      response.setHeader('content-type', 'application/zip');
      response.write(url);
      slow.push(response);
    } else if (url === '/plan.pdf' && cookieOf(request).includes('session=')) {
      response.setHeader('content-type', 'application/pdf');
      response.end(makePdf(['Ground floor']));
    } else if (page) response.end(page(request));
    else response.writeHead(404).end();
  });
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done));
  address = `http://localhost:${(site.address() as AddressInfo).port}`;
});

afterEach(() => {
  site.closeAllConnections();
  site.close();
});

async function openSite(path: string, started: App | Promise<App> = sharedApp()): Promise<App> {
  const app = await started;
  await app.openFolderWith({});
  await app.person.page.evaluate((to) => void window.open(to), address + path);
  return app;
}

/** Waits until the web page is visible. All pages of the test site are filled with the same colour. */
async function seesPage(person: Person): Promise<void> {
  const colour = async () => (await webPicture(person).catch(() => null))?.colour;
  await expect.poll(colour, { timeout: 10_000 }).toBe('0,128,0,255');
}

async function pressPage(person: Person): Promise<void> {
  await seesPage(person);
  await clickWebPage(person);
}

test('a sign-in window reports to its page and closes itself, and the login lasts', async () => {
  let app = await App.start();
  onTestFinished(() => app.end());
  const { person, machine } = await openSite('/', app);
  await person.sees('Signed out');
  await pressPage(person);
  await person.sees('Login');
  expect(requests.filter((request) => request === 'GET /login 200')).toHaveLength(1);
  await pressPage(person);
  await person.sees('Signed in');
  await expect.poll(() => person.shown()).not.toContain('Login');

  await app.quit();
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Signed in');
  await pressPage(app.person);
  await app.person.sees('/plan.pdf');
  await expect.poll(() => requests).toContain('GET /plan.pdf 200');

  // The print button of the browser's PDF viewer would crash the page.
  const { page } = app.person;
  const print = async () => {
    const shown = await page.$$eval('[role=tabpanel] canvas', (canvases) => {
      const canvas = canvases.findLast((each) => each.checkVisibility({ visibilityProperty: true }));
      return canvas?.getBoundingClientRect().toJSON() as DOMRect | undefined;
    });
    if (shown) await page.mouse.click(shown.right - 68, shown.top + 28);
    return page.evaluate(() => document.body.innerText);
  };
  await expect.poll(print, { interval: 500, timeout: 15_000 }).toContain('This can’t be printed here.');
});

test('of two windows that a web page opens at once, only the allowed one gets a tab', async () => {
  const { person } = await openSite('/two');
  await person.sees('Two windows');
  await pressPage(person);
  await clickWebPage(person);
  await person.sees('Found plot 12');
  const tabs = await person.page.$$eval('[aria-label=Documents] > *', (all) =>
    all.map((tab) => tab.textContent),
  );
  expect(tabs).toEqual(['Two windows', 'Found plot 12']);
});

test('forms and documents of a web page open in tabs', async () => {
  const { person } = await openSite('/search');
  await person.sees('Search');
  await pressPage(person);
  await person.sees('Found plot 12');
  expect(requests).toContain('POST /found 200');
  await person.page.evaluate((to) => void window.open(to), `${address}/print`);
  await person.sees('Plans');
  await pressPage(person);
  await person.sees('Print view');
});

test('downloads are saved however a web page starts them', async () => {
  const { person, machine } = await openSite('/files');
  await person.sees('Files');
  for (const name of ['plan', 'form', 'frame', 'blob', 'data', 'drawing']) {
    await pressPage(person);
    await person.press('Save');
    await person.sees(`Saved ${name}.zip`);
    expect(existsSync(join(machine.home, `${name}.zip`))).toBe(true);
  }
});

test('a web page can’t fill the window with downloads', async () => {
  const { person } = await openSite('/many');
  await person.press('Cancel');
  // A download that begins after the click would ask again.
  await expect.poll(() => requests.filter((request) => request.includes('/files/'))).toHaveLength(40);
  await pressPage(person);
  expect(await person.shown()).not.toMatch(/Save file|Downloading/);
});

test('two downloads with the same name are both saved, even if their tab is closed meanwhile', async () => {
  const { person, machine } = await openSite('/same');
  // The second dialog opens when the first one has closed, which takes a moment after the click.
  const firstSave = await person.page.waitForSelector('::-p-aria([name="Save"][role="button"])');
  await person.press('Save');
  await person.page.waitForFunction((button) => !button?.isConnected, {}, firstSave);
  await person.press('Save');
  await person.press('Close Same names');
  for (const response of slow) response.end();
  await person.sees('Saved section (2).zip');
  const saved = ['section.zip', 'section (2).zip'].map((name) =>
    readFileSync(join(machine.home, name), 'utf8'),
  );
  expect(saved.toSorted()).toEqual(['/slow/first/section.zip', '/slow/second/section.zip']);
});

test('files are dropped into a web page, which keeps its text if it accepts none', async () => {
  const { person, folder } = await openSite('/upload');
  const file = join(folder, 'facade.txt');
  writeFileSync(file, 'Brick');
  await person.sees('Upload');
  await seesPage(person);
  await person.drop(file);
  await person.sees('Got facade.txt');

  await person.page.evaluate((to) => void window.open(to), `${address}/letter`);
  await person.sees('Letter');
  await pressPage(person);
  await person.page.keyboard.type('Dear Ada');
  await person.sees('Dear Ada');
  await person.drop(file);
  await person.sees('Nothing here accepts files.');
  await person.page.keyboard.type(', hello');
  await person.sees('Dear Ada, hello');
});

test('text can be dragged from one field of a web page to another', async () => {
  const { person } = await openSite('/letters');
  await person.sees('Letters');
  await seesPage(person);
  const { x, y } = await webPicture(person);
  const { mouse } = person.page;
  const drag = async () => {
    await mouse.click(x, y - 30, { count: 2 });
    await mouse.down();
    // The browser starts a drag and notifies its target with short delays.
    for (const [dx, dy] of [
      [9, -30],
      [0, 30],
      [1, 30],
    ] as const) {
      await mouse.move(x + dx, y + dy, { steps: 5 });
      await wait(200);
    }
    await mouse.up();
    return person.shown();
  };
  await expect.poll(drag, { timeout: 15_000 }).toContain('Dear Madam');
  expect(await person.shown()).not.toContain('Nothing here accepts files.');
});

test('“Find in page” finds text in frames and web components', async () => {
  const { person } = await openSite('/doors');
  await person.sees('Doors');
  await person.press('Find in page');
  await person.fill('Find in page', 'oak');
  await person.sees('1/4');
  for (const active of [2, 3, 4, 1]) {
    await person.key('Enter');
    await person.sees(`${active}/4`);
  }
});

test('a print view is saved as a PDF file, which opens in its place', async () => {
  const { person, machine } = await openSite('/bills');
  await person.sees('Overview');
  await pressPage(person);
  await person.sees('Print to PDF');
  await person.press('Save');
  await person.sees('Bill.pdf');
  expect(readFileSync(join(machine.home, 'Bill.pdf'), 'latin1')).toMatch(/^%PDF/);
  await expect.poll(() => person.shown()).not.toMatch(/^Bill$/m);
});
