import type { Page } from 'puppeteer-core';

const PATIENCE = { timeout: 15_000 };

/** Does with a page what a person does: finds things by their names, and looks. */
export class Person {
  constructor(readonly page: Page) {}

  async press(name: string, role = 'button'): Promise<void> {
    await this.page
      .locator(`::-p-aria([name="${name}"][role="${role}"])`)
      .setTimeout(PATIENCE.timeout)
      .click();
  }

  /** Clicks on what reads so. */
  async click(text: string): Promise<void> {
    await this.page.locator(`::-p-text(${text})`).setTimeout(PATIENCE.timeout).click();
  }

  /** Draws the mouse across what reads so, or from there to the end of another text. */
  async selectText(text: string, last = text): Promise<void> {
    const boxOf = async (wanted: string) => {
      const place = `::-p-text(${wanted})`;
      // Once it has come to rest.
      await this.page.locator(place).setTimeout(PATIENCE.timeout).hover();
      const element = await this.page.$(place);
      const box = await element?.boundingBox();
      if (!element || !box) throw new Error(`There is no way to select ${wanted}.`);
      // A message may lie over it for some seconds.
      await this.page.waitForFunction(
        (target, x, y) => target.contains(document.elementFromPoint(x, y)),
        PATIENCE,
        element,
        box.x + box.width / 2,
        box.y + box.height / 2,
      );
      return { left: box.x + 1, right: box.x + box.width + 2, middle: box.y + box.height / 2 };
    };
    const from = await boxOf(text);
    const to = await boxOf(last);
    const { mouse } = this.page;
    await mouse.move(from.left, from.middle);
    await mouse.down();
    await mouse.move(to.right, to.middle, { steps: 4 });
    await mouse.up();
  }

  /** Puts a text into the field of this name, in place of what it held. */
  async fill(name: string, text: string): Promise<void> {
    const field = await this.page.waitForSelector(`::-p-aria([name="${name}"][role="textbox"])`, PATIENCE);
    await field?.click({ count: 3 });
    await this.page.keyboard.type(text);
  }

  async key(...keys: Parameters<Page['keyboard']['press']>[0][]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  /** Lets files or folders of the disk fall on what has this name, or on the middle of the window. */
  async drop(path: string | readonly string[], name?: string): Promise<void> {
    const { x, y } = name
      ? await this.#pointOf(name)
      : await this.page.evaluate(() => ({ x: innerWidth / 2, y: innerHeight / 2 }));
    const session = await this.page.createCDPSession();
    const data = { items: [], files: [path].flat(), dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x, y, data });
    }
    await session.detach();
  }

  /** Drags with the mouse from what has one name to what has another. */
  async drag(name: string, target: string): Promise<void> {
    const from = await this.#pointOf(name);
    const to = await this.#pointOf(target);
    const { mouse } = this.page;
    await mouse.move(from.x, from.y);
    await mouse.down();
    // The browser begins a drag only after a few pixels, and tells its target a moment after it has got there.
    await mouse.move(to.x, to.y, { steps: 10 });
    await new Promise((wait) => setTimeout(wait, 100));
    await mouse.move(to.x, to.y + 1);
    await mouse.up();
  }

  async #pointOf(name: string): Promise<{ readonly x: number; readonly y: number }> {
    const element = await this.page.waitForSelector(`::-p-aria([name="${name}"])`, PATIENCE);
    if (!element) throw new Error(`Nothing here is called ${name}.`);
    return element.clickablePoint();
  }

  async sees(text: string | RegExp): Promise<void> {
    const [source, flags] = typeof text === 'string' ? [text, null] : [text.source, text.flags];
    await this.page
      .waitForFunction(
        (wanted, wantedFlags) => {
          const shown = document.body.innerText;
          return wantedFlags === null ? shown.includes(wanted) : new RegExp(wanted, wantedFlags).test(shown);
        },
        PATIENCE,
        source,
        flags,
      )
      .catch(async () => {
        throw new Error(`Looked in vain for ${text}. The page shows:\n${await this.shown()}`);
      });
  }

  /** Waits until the keyboard is on what reads so, or in a field that holds this. */
  async isOn(text: string): Promise<void> {
    await this.page.waitForFunction(
      (wanted) => {
        const { activeElement: element } = document;
        return (element instanceof HTMLInputElement ? element.value : element?.textContent) === wanted;
      },
      PATIENCE,
      text,
    );
  }

  /** Waits until a piece of the kit, told by its `data-slot`, is there and nothing covers its middle. */
  async seesOnTop(slot: string): Promise<void> {
    await this.page.waitForFunction(
      (wanted) => {
        const piece = document.querySelector(`[data-slot="${wanted}"]`);
        if (!piece) return false;
        // Whatever an open menu has made deaf to the pointer would not count otherwise.
        const style = document.createElement('style');
        style.textContent = '* { pointer-events: auto !important }';
        document.head.append(style);
        const { x, y, width, height } = piece.getBoundingClientRect();
        const onTop = document.elementFromPoint(x + width / 2, y + height / 2);
        style.remove();
        return piece.contains(onTop);
      },
      PATIENCE,
      slot,
    );
  }

  shown(): Promise<string> {
    return this.page.evaluate(() => document.body.innerText);
  }
}
