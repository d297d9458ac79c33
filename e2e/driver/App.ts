import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Browser } from 'puppeteer-core';
import { SLOWDOWN } from '../../scripts/slowdown';
import { AppProcess, Machine } from './AppProcess';
import { Person } from './Person';

const WINDOW_PATIENCE = { timeout: 20_000 * SLOWDOWN };

export interface AppOptions {
  /** Pass the machine of a previous app to restart the app on it. */
  readonly machine?: Machine;
  readonly env?: Readonly<Record<string, string>>;
}

/** The running app with its user. */
export class App {
  /** Folder of the project that `openFolderWith` opens. */
  folder: string;

  private constructor(
    readonly process: AppProcess,
    readonly person: Person,
    private readonly browser: Browser,
  ) {
    this.folder = join(process.machine.home, 'Harbour House');
  }

  static async start({ machine, env = {} }: AppOptions = {}): Promise<App> {
    const started = new AppProcess(machine ?? new Machine(), env);
    try {
      const browser = await puppeteer.connect({
        browserWSEndpoint: await started.inspectionAddress(),
        defaultViewport: null,
      });
      const target = await browser.waitForTarget((found) => /\/page\//.test(found.url()), WINDOW_PATIENCE);
      const page = await target.page();
      if (!page) throw new Error('The window shows no page.');
      const person = new Person(page);
      await page.waitForFunction(() => 'dolva' in globalThis);
      return new App(started, person, browser);
    } catch (error) {
      await started.stop('SIGKILL');
      if (!machine) started.machine.remove();
      throw error;
    }
  }

  get machine(): Machine {
    return this.process.machine;
  }

  /**
   * Signs in on a machine whose user is signed out. The name is null for a user who has signed in before.
   */
  async signIn(
    codeSent = this.#codeOnTerminal,
    email = 'ada@office.example',
    name: string | null = 'Ada Byron',
  ): Promise<void> {
    const { person } = this;
    await person.fill('Email', email);
    await person.press('Continue');
    const code = await codeSent();
    await person.sees('verification code');
    await person.page.keyboard.type(code);
    await person.press('Confirm');
    if (name !== null) {
      await person.fill('Full name', name);
      await person.press('Continue');
    }
    await person.sees('Open project');
  }

  readonly #codeOnTerminal = async () => {
    const [code = ''] = await this.process.prints(/Sign-in code for \S+: (\d{6})/);
    return code;
  };

  async openFolder(path: string): Promise<void> {
    await this.person.click('Open project');
    await this.chooseFolder(path);
  }

  /** Chooses a folder in the file dialog, and waits until it is open. */
  async chooseFolder(path: string): Promise<void> {
    const { person } = this;
    await person.fill('Path', path);
    await person.key('Enter');
    await person.press('Open');
    await this.#isOpen();
  }

  async #isOpen(): Promise<void> {
    await this.person.page.waitForSelector('::-p-aria([name="Message Dolva"][role="textbox"])');
  }

  /** Opens a new folder with the given files. */
  async openFolderWith(files: Readonly<Record<string, string | Uint8Array>>): Promise<void> {
    mkdirSync(this.folder);
    for (const [name, content] of Object.entries(files)) {
      writeFileSync(join(this.folder, name), content);
    }
    await this.person.sees('Open project');
    // Quicker than the file dialog, which `openFolder` uses.
    await this.person.drop(this.folder);
    await this.#isOpen();
  }

  /**
   * Returns to the start page with the first settings. The next project gets a new folder, so that it has no
   * chats.
   */
  async startOver(): Promise<void> {
    this.folder = join(mkdtempSync(join(this.machine.home, 'test-')), 'Harbour House');
    const { page } = this.person;
    await page.setViewport(null);
    const added = this.machine.addedSettings();
    await page.evaluate((keys) => Promise.all(keys.map((key) => dolva.store.delete(key))), added);
    await page.reload();
  }

  /** Opens a second window with the keyboard and returns its user. */
  async openSecondWindow(): Promise<Person> {
    const { page } = this.person;
    for (const key of ['Control', 'Shift'] as const) await page.keyboard.down(key);
    await this.person.key('N');
    for (const key of ['Shift', 'Control'] as const) await page.keyboard.up(key);
    const target = await this.browser.waitForTarget(
      (found) => /\/page\//.test(found.url()) && found !== page.target(),
      WINDOW_PATIENCE,
    );
    const second = await target.page();
    if (!second) throw new Error('The second window shows no page.');
    return new Person(second);
  }

  async write(message: string): Promise<void> {
    await this.person.page.locator('::-p-aria([name="Message Dolva"][role="textbox"])').click();
    await this.person.page.keyboard.type(message);
    await this.person.key('Enter');
  }

  /** Crashes the page, and waits until the app has loaded it again. */
  async crashPage(): Promise<void> {
    const { page } = this.person;
    const session = await page.createCDPSession();
    // This call never resolves, because the page has crashed.
    session.send('Page.crash').catch(() => {});
    await page.waitForNavigation({ waitUntil: 'load' });
  }

  /** Quits the app and keeps the machine, so that the app can be started again. */
  async quit(): Promise<void> {
    await this.browser.disconnect().catch(() => {});
    await this.process.stop();
  }

  async end(): Promise<void> {
    await this.quit();
    this.machine.remove();
  }
}
