import { Notice, Question } from '../../shared/lifecycle';
import type { PageConnection } from '../door/PageConnection';
import type { MainWindowOptions, Rectangle, ShellWindow, WindowState } from '../shell';

/**
 * A window on a machine without a display: the page opens in a browser of the user's own, wherever that is.
 * Its size and state belong to that browser.
 */
export class VisitorWindow implements ShellWindow {
  readonly onReadyToShow = new Notice();
  readonly onFocus = new Notice();
  readonly onClose = new Notice<[Question]>();
  readonly onClosed = new Notice();
  readonly onStateChanged = new Notice<[state: WindowState, before: WindowState]>();
  readonly state = 'normal';
  readonly bounds: Rectangle;

  constructor(
    readonly page: PageConnection,
    options: MainWindowOptions,
  ) {
    const { width, height, x = 0, y = 0 } = options.bounds;
    this.bounds = { x, y, width, height };
    page.onLoaded.on(() => this.onReadyToShow.emit());
    page.onWindowChange.on((change) => {
      if (change === 'focus') this.onFocus.emit();
    });
  }

  get id(): number {
    return this.page.id;
  }

  get destroyed(): boolean {
    return this.page.destroyed;
  }

  close(): void {
    const question = new Question();
    this.onClose.emit(question);
    if (!question.refused) this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.page.destroy();
    this.onClosed.emit();
  }

  show(): void {}
  focus(): void {}
  minimize(): void {}
  maximize(): void {}
  restore(): void {}
  setBounds(): void {}
  setBackground(): void {}
}
