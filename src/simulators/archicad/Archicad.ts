import { Events } from '../frame/postEvent';
import type { Changes, Project } from './Project';
import { type Fields, inLowerCase, reference } from './values';

/** Error that Archicad reports to a client, with its code and a message for the user. */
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

/** The running program, with its open project and the clients that it notifies. */
export class Archicad {
  version = 28;
  addOnVersion = '1.7.4-dolva.8';
  open: Project | null;
  /** Title of the dialog that blocks all commands; null if none is open. */
  dialog: string | null = null;
  busyUntil = 0;
  /** Reasons why changes to certain elements are refused, keyed by GUID. */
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

  /** Throws if Archicad is waiting for its user. */
  checkFree(): void {
    if (this.dialog !== null) {
      throw new Refusal(USER_INPUT, `The command can't run now (modal dialog: “${this.dialog}”)`);
    }
    if (Date.now() < this.busyUntil) {
      throw new Refusal(USER_INPUT, 'The command can’t run while Archicad waits for user input');
    }
  }

  addClient(client: Client): void {
    this.removeClient(client);
    this.clients = [...this.clients, client];
  }

  removeClient({ host, port }: Pick<Client, 'host' | 'port'>): void {
    this.clients = this.clients.filter((client) => client.host !== host || client.port !== port);
  }

  /** Removes all clients, as a restart does: Archicad doesn't store them. */
  forgetClients(): void {
    this.clients = [];
  }

  /**
   * Notifies clients of changes by the user. Changes made by commands aren't reported; clients detect those
   * by comparing element states.
   */
  tellOfChanges({ added, changed, removed }: Changes): void {
    if (added.length + changed.length + removed.length === 0) return;
    this.notify((wants) => ({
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
    this.notify(({ notifyOnSelectionChange, maxSelectedElementIds }) => {
      if (notifyOnSelectionChange !== true) return null;
      const maximum = typeof maxSelectedElementIds === 'number' ? maxSelectedElementIds : selected.length;
      const elements = selected.slice(0, maximum).map(reference);
      const truncated = selected.length > maximum;
      return { selectionChanged: { elements, sequence, truncated, selectedCount: selected.length } };
    });
  }

  tellOfEvent(event: string, cause: string | null = null): void {
    this.sequence += 1;
    const projectEvent = { event, cause, sequence: this.sequence };
    this.notify(({ notifyOnProjectEvents }) => (notifyOnProjectEvents === true ? { projectEvent } : null));
  }

  private notify(bodyFor: (wants: Fields) => Fields | null): void {
    for (const client of this.clients) {
      const body = bodyFor(client.wants);
      if (body) this.events.post({ ...client, path: '/element_notification' }, inLowerCase(body));
    }
  }
}
