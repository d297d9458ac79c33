import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { makePdf } from './driver/documents';
import type { Person } from './driver/Person';
import { clickWebPage, webPicture } from './driver/webPage';

/** Makes an element fill the whole page, so that a click anywhere hits it. */
const FILLING = 'style="position:fixed;inset:0;background:#008000"';

let app: App | undefined;
let site: Server;
let address: string;
/** Requests with their results, such as "GET /login 200". */
let requests: string[];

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
};

beforeEach(async () => {
  requests = [];
  site = createServer((request, response) => {
    const { url = '/', method } = request;
    response.on('finish', () => requests.push(`${method} ${url} ${response.statusCode}`));
    response.setHeader('content-type', 'text/html; charset=utf-8');
    const page = PAGES[url];
    if (url === '/plan.pdf' && cookieOf(request).includes('session=')) {
      response.setHeader('content-type', 'application/pdf');
      response.end(makePdf(['Ground floor']));
    } else if (page) response.end(page(request));
    else response.writeHead(404).end();
  });
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done));
  address = `http://localhost:${(site.address() as AddressInfo).port}`;
});

afterEach(async () => {
  await app?.end();
  site.closeAllConnections();
  site.close();
});

async function openSite(path: string): Promise<App> {
  const started = await App.start();
  app = started;
  await started.openFolderWith({});
  await started.person.page.evaluate((to) => void window.open(to), address + path);
  return started;
}

/** Clicks the web page once it is visible. All pages of the test site are filled with the same colour. */
async function pressPage(person: Person): Promise<void> {
  const colour = async () => (await webPicture(person).catch(() => null))?.colour;
  await expect.poll(colour, { timeout: 10_000 }).toBe('0,128,0,255');
  await clickWebPage(person);
}

test('a sign-in window reports to its page and closes itself, and the login lasts', async () => {
  const { person, machine } = await openSite('/');
  await person.sees('Signed out');
  await pressPage(person);
  await person.sees('Login');
  expect(requests.filter((request) => request === 'GET /login 200')).toHaveLength(1);
  await pressPage(person);
  await person.sees('Signed in');
  await expect.poll(() => person.shown()).not.toContain('Login');

  await app?.quit();
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Signed in');
  await pressPage(app.person);
  await app.person.sees('/plan.pdf');
  await expect.poll(() => requests).toContain('GET /plan.pdf 200');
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
