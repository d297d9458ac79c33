import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'puppeteer-core';
import { SLOWDOWN } from '../../scripts/slowdown';

const PATIENCE_MS = 15_000 * SLOWDOWN;

/** Simulates a user of a page, who finds elements by their names and checks what is visible. */
export class Person {
  constructor(readonly page: Page) {
    page.setDefaultTimeout(PATIENCE_MS);
  }

  async press(name: string, role = 'button'): Promise<void> {
    await this.find(`::-p-aria([name="${name}"][role="${role}"])`).click();
  }

  /** Cancels the dialog that is open, and waits until the element that had the focus before has it again. */
  async cancel(): Promise<void> {
    await this.press('Cancel');
    await this.page.waitForFunction(
      () => !document.querySelector('[role=dialog]') && document.activeElement !== document.body,
    );
  }

  /** Clicks the element with this text. */
  async click(text: string): Promise<void> {
    await this.find(`::-p-text(${text})`).click();
  }

  /** Finds an element. A person reads a new card of the agent first, and its buttons don't work before. */
  find(selector: string): Locator<Element> {
    return this.page.locator(selector).filter((element) => {
      const card = element.isConnected && element.closest('[data-unread]');
      if (card) card.scrollIntoView({ block: 'nearest' });
      return !card;
    });
  }

  /** Selects text with the mouse, from the start of one text to the end of the same or another one. */
  async selectText(text: string, last = text): Promise<void> {
    const boxOf = async (wanted: string) => {
      const place = `::-p-text(${wanted})`;
      // `hover` waits until the element has stopped moving.
      await this.page.locator(place).hover();
      const element = await this.page.$(place);
      const box = await element?.boundingBox();
      if (!element || !box) throw new Error(`There is no way to select ${wanted}.`);
      // A notification may cover the text for some seconds.
      await this.page.waitForFunction(
        (target, x, y) => target.contains(document.elementFromPoint(x, y)),
        {},
        element,
        box.x + box.width / 2,
        box.y + box.height / 2,
      );
      return { left: box.x + 1, right: box.x + box.width - 1, middle: box.y + box.height / 2 };
    };
    const from = await boxOf(text);
    const to = await boxOf(last);
    const { mouse } = this.page;
    await mouse.move(from.left, from.middle);
    await mouse.down();
    await mouse.move(to.right, to.middle, { steps: 4 });
    await mouse.up();
  }

  /** Replaces the contents of the text field with this name. */
  async fill(name: string, text: string): Promise<void> {
    const field = await this.page.waitForSelector(`::-p-aria([name="${name}"][role="textbox"])`);
    await field?.click({ count: 3 });
    await this.page.keyboard.type(text);
  }

  /**
   * Presses the keys one after the other, without waiting for the page in between: shortcuts of two letters
   * have a time limit.
   */
  async key(...keys: Parameters<Page['keyboard']['press']>[0][]): Promise<void> {
    const { keyboard } = this.page;
    await Promise.all(keys.flatMap((key) => [keyboard.down(key), keyboard.up(key)]));
  }

  /** Presses the keys while a modifier is held. */
  async shortcut(modifier: 'Control' | 'Shift', ...keys: Parameters<Person['key']>): Promise<void> {
    await this.page.keyboard.down(modifier);
    await this.key(...keys);
    await this.page.keyboard.up(modifier);
  }

  /** Drops files or folders on the element with this name, or on the centre of the window. */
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

  /** Drags one element to another with the mouse. Both are given by their names. */
  async drag(name: string, target: string): Promise<void> {
    const from = await this.#pointOf(name);
    const to = await this.#pointOf(target);
    const { mouse } = this.page;
    await mouse.move(from.x, from.y);
    await mouse.down();
    // The browser starts a drag only after a few pixels, and notifies its target with a short delay.
    await mouse.move(to.x, to.y, { steps: 10 });
    await wait(100);
    await mouse.move(to.x, to.y + 1);
    await mouse.up();
  }

  async #pointOf(name: string): Promise<{ readonly x: number; readonly y: number }> {
    const element = await this.page.waitForSelector(`::-p-aria([name="${name}"])`);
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
        {},
        source,
        flags,
      )
      .catch(async () => {
        throw new Error(`Looked in vain for ${text}. The page shows:\n${await this.shown()}`);
      });
  }

  /** Waits until the focused element has this text or value. */
  async hasFocusOn(text: string): Promise<void> {
    await this.page.waitForFunction(
      (wanted) => {
        const { activeElement: element } = document;
        return (element instanceof HTMLInputElement ? element.value : element?.textContent) === wanted;
      },
      {},
      text,
    );
  }

  /** Waits until the component with this `data-slot` is visible and nothing covers its centre. */
  async seesOnTop(slot: string): Promise<void> {
    await this.page.waitForFunction(
      (wanted) => {
        const piece = document.querySelector(`[data-slot="${wanted}"]`);
        if (!piece) return false;
        // An open menu disables pointer events for the rest of the page. Elements without them would not be
        // found.
        const style = document.createElement('style');
        style.textContent = '* { pointer-events: auto !important }';
        document.head.append(style);
        const { x, y, width, height } = piece.getBoundingClientRect();
        const onTop = document.elementFromPoint(x + width / 2, y + height / 2);
        style.remove();
        return piece.contains(onTop);
      },
      {},
      slot,
    );
  }

  shown(): Promise<string> {
    return this.page.evaluate(() => document.body.innerText);
  }
}
