import { Events } from '../frame/postEvent';
import type { Changes, Project } from './Project';
import { type Fields, inLowerCase, reference } from './values';

/** Said to a client as Archicad says it: by a code, and words for its user. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export const USER_INPUT = 4001;
export const NOT_REGISTERED = 4010;
export const REFUSED = -2130313112;

interface Client {
  readonly host: string;
  readonly port: number;
  readonly wants: Fields;
}

/** The running program: what it has open, and who listens. */
export class Archicad {
  version = 28;
  addOnVersion = '1.7.4-dolva.8';
  open: Project | null;
  /** The title of the dialog that keeps it from answering. */
  dialog: string | null = null;
  busyUntil = 0;
  /** What it won't change, and why. */
  readonly refused = new Map<string, string>();
  readonly quit: () => void;

  private clients: readonly Client[] = [];
  private sequence = 0;
  readonly events = new Events();

  constructor(project: Project | null, quit: () => void) {
    this.open = project;
    this.quit = quit;
  }

  get project(): Project {
    if (!this.open) throw new Refusal(USER_INPUT, 'There is no open project');
    return this.open;
  }

  /** Throws while its user has to finish something first. */
  checkFree(): void {
    if (this.dialog !== null) {
      throw new Refusal(USER_INPUT, `The command can't run now (modal dialog: “${this.dialog}”)`);
    }
    if (Date.now() < this.busyUntil) {
      throw new Refusal(USER_INPUT, 'The command can’t run while Archicad waits for user input');
    }
  }

  listen(client: Client): void {
    this.deafen(client);
    this.clients = [...this.clients, client];
  }

  deafen({ host, port }: Pick<Client, 'host' | 'port'>): void {
    this.clients = this.clients.filter((client) => client.host !== host || client.port !== port);
  }

  /** Who listens is known to the running program alone. */
  forgetClients(): void {
    this.clients = [];
  }

  /** Edits by commands are not told to clients: they see them by comparing states. */
  tellOfChanges({ added, changed, removed }: Changes): void {
    if (added.length + changed.length + removed.length === 0) return;
    this.tell((wants) => ({
      ...(wants.notifyOnNewElement === true && { newElements: added.map(reference) }),
      ...(wants.notifyOnModificationOfAnElement === true && {
        changedElements: changed.map(reference),
        deletedElements: removed.map(reference),
      }),
    }));
  }

  tellOfSelection(): void {
    const selected = [...(this.open?.selection ?? [])];
    this.sequence += 1;
    const { sequence } = this;
    this.tell(({ notifyOnSelectionChange, maxSelectedElementIds }) => {
      if (notifyOnSelectionChange !== true) return null;
      const most = typeof maxSelectedElementIds === 'number' ? maxSelectedElementIds : selected.length;
      const elements = selected.slice(0, most).map(reference);
      const truncated = selected.length > most;
      return { selectionChanged: { elements, sequence, truncated, selectedCount: selected.length } };
    });
  }

  tellOfEvent(event: string, cause: string | null = null): void {
    this.sequence += 1;
    const projectEvent = { event, cause, sequence: this.sequence };
    this.tell(({ notifyOnProjectEvents }) => (notifyOnProjectEvents === true ? { projectEvent } : null));
  }

  private tell(bodyFor: (wants: Fields) => Fields | null): void {
    for (const client of this.clients) {
      const body = bodyFor(client.wants);
      if (body) this.events.post({ ...client, path: '/element_notification' }, inLowerCase(body));
    }
  }
}
