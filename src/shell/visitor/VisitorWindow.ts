import { isAgreed, Notice, type Question } from '../../shared/lifecycle';
import type { Door } from '../door/Door';
import { PERSON_TICKET_MS } from '../door/entrances';
import type { PageConnection } from '../door/PageConnection';
import type { MainWindowOptions, Rectangle, ShellWindow, WindowState } from '../shell';

/** Time in ms without a connection after which the page counts as closed. Reloading the page takes less. */
const AWAY_MS = 10_000;

/**
 * Window on a computer without a display. Users open the page in their own browser, which controls its size
 * and state. The terminal shows an address for this. Each address works once, so a new one is printed when
 * the last one is no longer valid.
 */
export class VisitorWindow implements ShellWindow {
  readonly onReadyToShow = new Notice();
  readonly onFocus = new Notice();
  readonly onClose = new Notice<[Question]>();
  readonly onClosed = new Notice();
  readonly onStateChanged = new Notice<[state: WindowState, before: WindowState]>();
  readonly state = 'normal';
  readonly bounds: Rectangle;
  #query = '';
  #awayTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly door: Door,
    readonly page: PageConnection,
    options: MainWindowOptions,
  ) {
    const { width, height, x = 0, y = 0 } = options.bounds;
    this.bounds = { x, y, width, height };
    page.onLoaded.on(() => this.onReadyToShow.emit());
    page.onWindowChange.on((change) => {
      if (change === 'focus') this.onFocus.emit();
    });
    page.onTicketRejected.on(() =>
      this.#invite('That address was already used or has expired. Here is a new one:'),
    );
    page.onDetached.on(() => {
      clearTimeout(this.#awayTimer);
      this.#awayTimer = setTimeout(() => {
        if (!page.attached) this.#invite('The page was closed. Dolva keeps running; open it again with:');
      }, AWAY_MS).unref();
    });
  }

  get id(): number {
    return this.page.id;
  }

  get destroyed(): boolean {
    return this.page.destroyed;
  }

  openPage(query: string): void {
    this.#query = query;
    this.#invite(
      'Dolva is running. Open it in a browser on this computer (the address works once, for three minutes):',
    );
  }

  /** Returns nothing, because the user's browser doesn't reveal the paths of files. */
  async pathsOfFiles(): Promise<readonly string[]> {
    return [];
  }

  focus(): void {
    if (!this.page.attached) this.#invite('Dolva is running. Open it with:');
  }

  close(): void {
    if (isAgreed(this.onClose)) this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    clearTimeout(this.#awayTimer);
    this.page.destroy();
    this.onClosed.emit();
  }

  show(): void {}
  minimize(): void {}
  maximize(): void {}
  restore(): void {}
  setBounds(): void {}
  setBackground(): void {}

  #invite(sentence: string): void {
    console.log(`\n${sentence}\n\n  ${this.door.entranceOf(this.page, this.#query, PERSON_TICKET_MS)}\n`);
  }
}
