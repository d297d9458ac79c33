import type { ChromiumProcess, OpenedTarget } from '../chromium/ChromiumProcess';
import type { EmbeddedView } from './EmbeddedView';

interface ClickedNode {
  readonly frameId: string;
  /** The engine's own id, which is the same for all who look into the page. */
  readonly nodeId: number;
}

interface OpenedInspector {
  readonly targetId: string;
  readonly clicked: ClickedNode | null;
}

/** Runs in the inspector, which has to find the page's frames first. */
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

/** The engine's inspector is a page, too, and is shown like one. */
export class Inspectors {
  /** Those that are open and not shown yet, by the view that they look into. */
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
    const { targetId } = await this.browser.call<{ targetId: string }>('Target.openDevTools', {
      targetId: subject.sessions.target.targetId,
    });
    this.#opened.set(subject.contentsId, { targetId, clicked });
    subject.post('inspector', subject.contentsId);
  }

  async targetFor(contentsId: number): Promise<OpenedTarget> {
    const targetId = this.#opened.get(contentsId)?.targetId;
    if (targetId === undefined) throw new Error('this page has no inspector');
    const { sessionId } = await this.browser.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, sessionId };
  }

  /** The engine hides it until it has a window of its own. */
  show(inspector: EmbeddedView, contentsId: number): void {
    const clicked = this.#opened.get(contentsId)?.clicked ?? null;
    this.#opened.delete(contentsId);
    this.#shown.set(contentsId, inspector);
    const { sessions, fit } = inspector;
    sessions.onEvent.on((method) => {
      if (method !== 'Page.loadEventFired') return;
      run(inspector, 'new Promise((done) => InspectorFrontendHost.setIsDocked(false, done))')
        // The window has brought measures of its own.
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
  return sessions.call('Runtime.evaluate', { expression, awaitPromise: true });
}

async function reveal(inspector: EmbeddedView, clicked: ClickedNode | null): Promise<void> {
  if (clicked) await run(inspector, `(${REVEAL})(${JSON.stringify(clicked)})`);
}

/** What the menu was opened on, unless it has gone since. */
async function clickedNode({ clicked, sessions }: EmbeddedView): Promise<ClickedNode | null> {
  if (!clicked) return null;
  const { contextId, frameId, sessionId } = clicked.world;
  const { result } = await sessions.call<{ result: { objectId?: string } }>(
    'Runtime.evaluate',
    { expression: 'guest.clicked()', contextId },
    sessionId,
  );
  const { objectId } = result;
  if (objectId === undefined) return null;
  const { node } = await sessions.call<{ node: { backendNodeId: number } }>(
    'DOM.describeNode',
    { objectId },
    sessionId,
  );
  await sessions.call('Runtime.releaseObject', { objectId }, sessionId);
  return { frameId, nodeId: node.backendNodeId };
}
