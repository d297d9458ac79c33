import type { ChromiumProcess, OpenedTarget } from '../chromium/ChromiumProcess';
import type { EmbeddedView } from './EmbeddedView';

/** The engine's inspector is a page, too, and is shown like one. */
export class Inspectors {
  /** The targets of those that are open, by the view that they look into. */
  readonly #targets = new Map<number, string>();

  constructor(private readonly browser: ChromiumProcess) {}

  async open(subject: EmbeddedView): Promise<void> {
    const { targetId } = await this.browser.call<{ targetId: string }>('Target.openDevTools', {
      targetId: subject.sessions.target.targetId,
    });
    this.#targets.set(subject.contentsId, targetId);
    subject.post('inspector', subject.contentsId);
  }

  async targetFor(contentsId: number): Promise<OpenedTarget> {
    const targetId = this.#targets.get(contentsId);
    if (targetId === undefined) throw new Error('this page has no inspector');
    this.#targets.delete(contentsId);
    const { sessionId } = await this.browser.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, sessionId };
  }

  /** The engine hides it until it has a window of its own. */
  show({ sessions, fit }: EmbeddedView): void {
    const expression = 'new Promise((done) => InspectorFrontendHost.setIsDocked(false, done))';
    sessions.onEvent.on((method) => {
      if (method !== 'Page.loadEventFired') return;
      sessions
        .call('Runtime.evaluate', { expression, awaitPromise: true })
        // The window has brought measures of its own.
        .then(fit)
        .catch(() => {});
    });
  }
}
