import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import { CHANNELS } from '../../shared/channels';
import type { ChannelRow } from '../../shared/channels/table';
import type { ChannelArguments, PushKey } from '../../shared/dolvaApi';
import { Notice } from '../../shared/lifecycle';
import type {
  DialogRequest,
  PageMessage,
  ShellMessage,
  SurfaceCall,
  Surroundings,
  WindowChange,
} from '../../shared/pageWire';
import { FileBytes } from '../fileBytes';
import type { PageReceiver, ShellPage } from '../shell';
import { ByteExchange } from './ByteExchange';

/** Displays a page: a window of the app, or a browser that the user has opened. */
export interface PageSurface {
  /** Loads the document of the page, for which it needs a ticket from the door. */
  open(query: string): void;
  /** Handles calls for parts of the user interface that the page draws instead of the system. */
  answer(call: SurfaceCall): Promise<unknown>;
}

const ROWS: ReadonlyMap<string, ChannelRow> = new Map(
  Object.values(CHANNELS).map((row) => [row.channel, row as ChannelRow]),
);

/** Page of the app with its socket. After a reload, a new socket is attached to the same page. */
export class PageConnection implements ShellPage {
  /**
   * Secret part of the page's address. Browsers send cookies to all ports of a host, but this one only to
   * addresses with this path, which other local programs don't know.
   */
  readonly key = randomBytes(16).toString('base64url');
  /**
   * Secret by which the page recognizes this core. After a crash, another program may listen on the port, and
   * an open page must not send its data there.
   */
  readonly proof = randomBytes(16).toString('base64url');
  readonly onLoaded = new Notice();
  readonly onDestroyed = new Notice();
  readonly onCrashed = new Notice();
  readonly onLeaveRefused = new Notice<[address: string]>();
  readonly onNewWindowRefused = new Notice<[address: string]>();
  readonly onSurroundings = new Notice<[Surroundings]>();
  readonly onDetached = new Notice();
  /** Emitted when a ticket of this page is used that has expired or was used before. */
  readonly onTicketRejected = new Notice();
  /** Emitted when the page tries to connect without a valid cookie. */
  readonly onCookieLost = new Notice();
  readonly onWindowChange = new Notice<[WindowChange]>();
  readonly bytes = new ByteExchange();
  readonly onAccelerator = new Notice<[accelerator: string]>();
  receiver: PageReceiver | null = null;
  /** Keyboard shortcuts of the menu items. The page listens for them. */
  accelerators: readonly string[] = [];
  document: 'index' | 'overlay' = 'index';

  readonly #dialogs = new Map<number, (paths: readonly string[]) => void>();
  #socket: WebSocket | null = null;
  #destroyed = false;
  #lastDialogId = 0;

  constructor(
    readonly id: number,
    private readonly surface: PageSurface,
  ) {}

  get destroyed(): boolean {
    return this.#destroyed;
  }

  get backlog(): number {
    return this.#socket?.bufferedAmount ?? 0;
  }

  /** Whether a page is connected. */
  get attached(): boolean {
    return this.#socket !== null;
  }

  load(page: 'workbench' | 'overlay', query: Readonly<Record<string, string>> = {}): void {
    this.document = page === 'overlay' ? 'overlay' : 'index';
    this.surface.open(new URLSearchParams(query).toString());
  }

  push<Key extends PushKey>(key: Key, ...args: ChannelArguments<Key>): void {
    this.#post(['push', CHANNELS[key].channel, args]);
  }

  /**
   * Shows a file dialog in the page. Returns an empty array if the user cancels it, or if the page is
   * reloaded or closed.
   */
  showDialog(dialog: Omit<DialogRequest, 'id'>): Promise<readonly string[]> {
    if (this.#socket === null) return Promise.resolve([]);
    this.#lastDialogId += 1;
    const id = this.#lastDialogId;
    return new Promise((resolve) => {
      this.#dialogs.set(id, resolve);
      this.#post(['dialog', { ...dialog, id }]);
    });
  }

  /** Called when the page loads its document, also after a reload. */
  beginDocument(): void {
    // Pending bytes belong to the document that this one replaces.
    this.bytes.clear();
  }

  attach(socket: WebSocket): void {
    const before = this.#socket;
    this.#socket = socket;
    before?.close(4000, 'the page was opened again');
    this.#post(['here', this.proof]);
    this.#cancelDialogs();
    this.#post(['accelerators', this.accelerators]);
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) return;
      try {
        this.#take(socket, JSON.parse(data.toString('utf8')) as PageMessage);
      } catch (error) {
        console.error('[shell] a message of a page could not be read:', error);
        socket.close(4400, 'unreadable message');
      }
    });
    socket.on('error', () => {});
    socket.on('close', () => {
      if (this.#socket !== socket) return;
      this.#socket = null;
      this.onDetached.emit();
    });
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#socket?.close(4001, 'the window has closed');
    this.#socket = null;
    this.#cancelDialogs();
    this.bytes.clear();
    this.onDestroyed.emit();
  }

  #take(socket: WebSocket, message: PageMessage): void {
    switch (message[0]) {
      case 'request': {
        const [, id, channel, args] = message;
        this.#answer(socket, id, async () => {
          const answer = await this.#receiver().request(this, channel, this.#argumentsOf(channel, args));
          const carried = ROWS.get(channel)?.bytes;
          const carriesBytes = carried === 'answer' || carried === 'ticket';
          const isBytes = answer instanceof Uint8Array || answer instanceof FileBytes;
          if (!carriesBytes || !isBytes) return answer;
          if (socket !== this.#socket)
            throw new Error('The page that requested the data was closed or reloaded.');
          return this.bytes.offer(answer);
        });
        return;
      }
      case 'send': {
        const [, channel, args] = message;
        this.#receiver().send(this, channel, this.#argumentsOf(channel, args));
        return;
      }
      case 'surface-request': {
        const [, id, call] = message;
        this.#answer(socket, id, () => this.surface.answer(call));
        return;
      }
      case 'dialog-answer': {
        const [, id, paths] = message;
        this.#dialogs.get(id)?.(paths);
        this.#dialogs.delete(id);
        return;
      }
      case 'window':
        if (message[1] === 'ready') this.onLoaded.emit();
        this.onWindowChange.emit(message[1]);
        return;
      case 'surroundings':
        this.onSurroundings.emit(message[1]);
        return;
      case 'accelerator':
        this.onAccelerator.emit(message[1]);
        return;
      case 'leave-refused':
        this.onLeaveRefused.emit(message[1]);
        return;
      case 'new-window-refused':
        this.onNewWindowRefused.emit(message[1]);
        return;
      default:
        message satisfies never;
    }
  }

  /**
   * Sends the response to the socket that made the request, because a reloaded page starts its request ids
   * from 1 again.
   */
  #answer(socket: WebSocket, id: number, work: () => Promise<unknown>): void {
    const post = (message: ShellMessage) => socket.send(JSON.stringify(message), () => {});
    work()
      .then((value) => post(value === undefined ? ['answer', id] : ['answer', id, value]))
      // Also handles values that can't be serialized.
      .catch((error: unknown) => post(['failure', id, String(error)]));
  }

  #argumentsOf(channel: string, args: readonly unknown[]): readonly unknown[] {
    if (ROWS.get(channel)?.bytes !== 'arguments') return args;
    return this.bytes.restore(args) as readonly unknown[];
  }

  #receiver(): PageReceiver {
    if (!this.receiver) throw new Error('The core is not ready yet.');
    return this.receiver;
  }

  #post(message: ShellMessage): void {
    this.#socket?.send(JSON.stringify(message), () => {});
  }

  #cancelDialogs(): void {
    for (const [id, answer] of this.#dialogs) {
      answer([]);
      // After a lost connection, the page still shows the dialog.
      this.#post(['dialog-gone', id]);
    }
    this.#dialogs.clear();
  }
}
