import type { Held } from '../../cad/DocumentHolders';
import { PortPresence } from '../../cad/live/PortPresence';
import { ArchicadBridgeError, tapirCall } from '../bridge';
import type { ArchicadHolder, ArchicadInstances } from '../instances';

export interface ProjectEvent {
  readonly event: string;
  readonly cause: string | null;
  readonly sequence: number | null;
}

const RECONNECT_MS = 30_000;
/**
 * Time in ms between attempts while the project isn't open in Archicad. Users who open it there wait this
 * long for the connection.
 */
const AWAY_MS = 3000;
const CONFIRM_MS = 1000;
const REMOVE_MS = 5000;
const SELECTED_AT_MOST = 1000;
const CONFIRMATIONS = 10;

const OPENED = ['Open', 'New', 'NewAndReset'];
const CLOSED = ['Close', 'Quit'];

const CLOSED_TEXT = 'The project was closed in Archicad.';
const BUSY_TEXT = 'Archicad is busy; edits are followed again once it answers.';
const NOT_OPEN_TEXT =
  'The project is not open in Archicad, so edits there are not followed. Use Refresh after changing it.';

export type ConnectionNews =
  | {
      readonly kind: 'held';
      readonly holder: ArchicadHolder;
      /** Whether this is another Archicad than before, or the first one. */
      readonly isMoved: boolean;
      /** Whether the project has been reopened since the last attempt. */
      readonly isReopened: boolean;
    }
  | { readonly kind: 'lost' | 'refused'; readonly message: string };

export function isOpeningOrClosing({ event }: ProjectEvent): boolean {
  return [...OPENED, ...CLOSED].includes(event);
}

/** Finds the Archicad that has the project open, and stays subscribed to its events. */
export class Connection {
  #holder: ArchicadHolder | null = null;
  /** Ports of all instances of Archicad with a subscription. Each has to be cancelled in the end. */
  readonly #ports = new Set<number>();
  #attempt: Promise<void> | null = null;
  #unconfirmed: readonly ProjectEvent[] = [];
  #confirmations = 0;
  #isStopped = false;
  #checkedAt = 0;
  readonly #timer: NodeJS.Timeout;
  readonly #presence = new PortPresence(() => void this.reconnect());
  #soon: NodeJS.Timeout | undefined;

  constructor(
    private readonly file: string,
    private readonly listenPort: number,
    private readonly instances: Pick<ArchicadInstances, 'projects'>,
    /** Called after each attempt with a definite result. */
    private readonly onNews: (news: ConnectionNews) => Promise<void>,
    /** Called for each opening or closing that Archicad itself has confirmed. */
    private readonly onConfirmed: (event: ProjectEvent) => void,
  ) {
    this.#timer = setInterval(() => {
      if (!this.#holder || Date.now() - this.#checkedAt >= RECONNECT_MS) void this.reconnect();
    }, AWAY_MS).unref();
  }

  get holder(): ArchicadHolder | null {
    return this.#holder;
  }

  /**
   * Whether it is unconfirmed which project is open. Until then, reported changes may belong to another
   * project.
   */
  get isInDoubt(): boolean {
    return this.#unconfirmed.length > 0;
  }

  /** Connects to the Archicad that has the project open, or joins the attempt that is already running. */
  reconnect(): Promise<void> {
    if (this.#isStopped) return Promise.resolve();
    this.#attempt ??= this.#connect()
      .catch((error: unknown) => console.error('[archicad] connection', error))
      .finally(() => {
        this.#attempt = null;
      });
    return this.#attempt;
  }

  /**
   * Asks Archicad which project it has open. The event alone proves nothing: any program can send one, and
   * the opened project may be another.
   */
  async confirm(event: ProjectEvent): Promise<void> {
    this.#unconfirmed = [...this.#unconfirmed, event];
    this.#confirmations = 0;
    await this.reconnectAgain();
  }

  /** Starts a new attempt after the running one, which may have missed the latest events. */
  async reconnectAgain(): Promise<void> {
    await this.#attempt;
    await this.reconnect();
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    clearInterval(this.#timer);
    this.#presence.follow(null);
    clearTimeout(this.#soon);
    await Promise.all([...this.#ports].map((port) => stopListeningTo(port, this.listenPort)));
  }

  async #connect(): Promise<void> {
    const events = this.#unconfirmed;
    this.#checkedAt = Date.now();
    const found = await this.#find();
    if (this.#isStopped) return;
    const last = events.at(-1);
    const isHeld = found !== null && found.status === 'open';
    // Archicad reports that it is closing a project before it has finished.
    const isClosing = isHeld && last !== undefined && CLOSED.includes(last.event);
    if (last && (isClosing || found === null) && this.#confirmations < CONFIRMATIONS) {
      this.#confirmations += 1;
      this.#soon = setTimeout(() => void this.reconnect(), CONFIRM_MS).unref();
      return;
    }
    if (found === null) return;
    this.#unconfirmed = this.#unconfirmed.slice(events.length);
    const isReopened = events.some(({ event }) => OPENED.includes(event));
    if (isHeld) await this.#hold(found.holder, isReopened);
    else await this.#lose(events, found.status !== 'closed');
    const isTrue = ({ event }: ProjectEvent) => (isHeld ? isReopened : CLOSED.includes(event));
    for (const event of events.filter(isTrue)) this.onConfirmed(event);
  }

  /** Returns null if the Archicad that had the project open is running, but can't report what is open. */
  async #find(): Promise<Held<ArchicadHolder> | null> {
    const { projects } = this.instances;
    const report = this.#holder && (await projects.at(this.file, this.#holder.port));
    if (report?.status === 'open') return report;
    return report && report.status !== 'closed' ? null : projects.find(this.file);
  }

  async #hold({ port, addon }: ArchicadHolder, isReopened: boolean): Promise<void> {
    const isMoved = port !== this.#holder?.port;
    const holder = { port, addon };
    try {
      this.#ports.add(port);
      await listenTo(holder, this.listenPort);
    } catch (error) {
      // The previous Archicad no longer has the project open.
      if (isMoved) {
        this.#holder = null;
        this.#presence.follow(null);
        // While Archicad shows a dialog, the earlier subscription stays.
      } else if (error instanceof ArchicadBridgeError && error.code === 'user_input') return;
      await this.onNews({ kind: 'refused', message: refusalText(error) });
      return;
    }
    if (this.#isStopped) {
      await stopListeningTo(port, this.listenPort);
      return;
    }
    this.#holder = holder;
    this.#presence.follow(port);
    await this.onNews({ kind: 'held', holder, isMoved, isReopened });
  }

  async #lose(events: readonly ProjectEvent[], isAnyBusy: boolean): Promise<void> {
    const isClosed = events.some(({ event }) => CLOSED.includes(event));
    this.#holder = null;
    this.#presence.follow(null);
    await this.onNews({
      kind: 'lost',
      message: isClosed ? CLOSED_TEXT : isAnyBusy ? BUSY_TEXT : NOT_OPEN_TEXT,
    });
  }
}

function refusalText(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  return /not (found|available|registered)|unknown/i.test(text)
    ? 'This Archicad plugin cannot report edits. Update it in Settings → Plugins.'
    : `Archicad did not accept the live connection (${text}). Use Refresh to update.`;
}

/**
 * Subscribes to Archicad's events. This has to be repeated regularly, because Archicad drops subscriptions.
 */
async function listenTo({ port, addon }: ArchicadHolder, listenPort: number): Promise<void> {
  await tapirCall(port, 'SetElementNotificationClient', {
    host: '127.0.0.1',
    port: listenPort,
    notifyOnNewElement: true,
    notifyOnModificationOfAnElement: true,
    notifyOnReservationChanges: false,
    ...(addon?.ok && {
      notifyOnSelectionChange: true,
      maxSelectedElementIds: SELECTED_AT_MOST,
      notifyOnProjectEvents: true,
      notifyOnUserInput: false,
    }),
  });
}

async function stopListeningTo(port: number, listenPort: number): Promise<void> {
  const client = { host: '127.0.0.1', port: listenPort };
  await tapirCall(port, 'RemoveElementNotificationClient', client, REMOVE_MS).catch(() => {});
}
