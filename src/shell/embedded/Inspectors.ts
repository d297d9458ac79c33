import type { ChromiumProcess, OpenedTarget } from '../chromium/ChromiumProcess';
import type { EmbeddedView } from './EmbeddedView';

interface ClickedNode {
  readonly frameId: string;
  /** Id of the node in the browser's backend. It is the same for all DevTools sessions. */
  readonly nodeId: number;
}

interface OpenedInspector {
  readonly targetId: string;
  readonly clicked: ClickedNode | null;
}

/**
 * Runs in the developer tools. It waits until they have found the frame and then selects the clicked element.
 */
const REVEAL = `async ({ frameId, nodeId }) => {
  const load = (name) => import(new URL('core/' + name + '/' + name + '.js', location.href));
  const [{ FrameManager, DOMModel }, { Revealer }] = await Promise.all([load('sdk'), load('common')]);
  for (let tries = 0; tries < 100; tries += 1) {
    const frame = FrameManager.FrameManager.instance().getFrame(frameId);
    if (frame) {
      return Revealer.reveal(new DOMModel.DeferredDOMNode(frame.resourceTreeModel().target(), nodeId));
    }
    await new Promise((wait) => setTimeout(wait, 100));
  }
}`;

/** Manages the browser's developer tools, which are web pages and are shown in a view like any other page. */
export class Inspectors {
  /** Developer tools that are open but not shown yet, keyed by the inspected view. */
  readonly #opened = new Map<number, OpenedInspector>();
  readonly #shown = new Map<number, EmbeddedView>();

  constructor(private readonly browser: ChromiumProcess) {}

  async open(subject: EmbeddedView): Promise<void> {
    const clicked = await clickedNode(subject).catch(() => null);
    const shown = this.#shown.get(subject.contentsId);
    if (shown) {
      await reveal(shown, clicked);
      return;
    }
    const { targetId } = await this.browser.send('Target.openDevTools', {
      targetId: subject.sessions.target.targetId,
    });
    this.#opened.set(subject.contentsId, { targetId, clicked });
    subject.post('inspector', subject.contentsId);
  }

  async targetFor(contentsId: number): Promise<OpenedTarget> {
    const targetId = this.#opened.get(contentsId)?.targetId;
    if (targetId === undefined) throw new Error('this page has no inspector');
    return this.browser.attachTo(targetId);
  }

  /** Shows the developer tools in a view. They must be undocked, because the browser hides docked ones. */
  show(inspector: EmbeddedView, contentsId: number): void {
    const clicked = this.#opened.get(contentsId)?.clicked ?? null;
    this.#opened.delete(contentsId);
    this.#shown.set(contentsId, inspector);
    const { sessions, fit } = inspector;
    sessions.onEvent.on(({ method }) => {
      if (method !== 'Page.loadEventFired') return;
      run(inspector, 'new Promise((done) => InspectorFrontendHost.setIsDocked(false, done))')
        // Undocking changes the size of the window.
        .then(fit)
        .then(() => reveal(inspector, clicked))
        .catch(() => {});
    });
  }

  forget(inspector: EmbeddedView): void {
    for (const [contentsId, shown] of this.#shown) if (shown === inspector) this.#shown.delete(contentsId);
  }
}

function run({ sessions }: EmbeddedView, expression: string): Promise<unknown> {
  return sessions.send('Runtime.evaluate', { expression, awaitPromise: true });
}

async function reveal(inspector: EmbeddedView, clicked: ClickedNode | null): Promise<void> {
  if (clicked) await run(inspector, `(${REVEAL})(${JSON.stringify(clicked)})`);
}

/** Returns the element on which the menu was opened, or null if it was removed since. */
async function clickedNode({ clicked, sessions }: EmbeddedView): Promise<ClickedNode | null> {
  if (!clicked) return null;
  const { contextId, frameId, sessionId } = clicked.world;
  const { result } = await sessions.sendTo(sessionId, 'Runtime.evaluate', {
    expression: 'guest.clicked()',
    contextId,
  });
  const { objectId } = result;
  if (objectId === undefined) return null;
  const { node } = await sessions.sendTo(sessionId, 'DOM.describeNode', { objectId });
  await sessions.sendTo(sessionId, 'Runtime.releaseObject', { objectId });
  return { frameId, nodeId: node.backendNodeId };
}
