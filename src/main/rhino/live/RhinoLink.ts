import { isNewerRevision } from '../../../shared/cad/revision';
import type { RhinoEvent, RhinoLiveState } from '../../../shared/cad/rhino/link';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, numberOr, textOr, textsOf } from '../../../shared/read';
import type { NotHeld } from '../../cad/DocumentHolders';
import { ProgramLink } from '../../cad/live/ProgramLink';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { rhinoCommandOf } from '../answers/document';
import { type RhinoBridge, type RhinoHolder, type RhinoInstance, rhinoRequest } from '../bridge';
import { rhinoChangesOf, rhinoRevision } from '../changes';
import type { RhinoFacts } from '../facts';
import type { RhinoJournals } from '../journal';
import { type FollowerParts, RhinoChangeFollower } from './RhinoChangeFollower';

const SUBSCRIBE_MS = 5000;
const UNSUBSCRIBE_MS = 3000;
const MAX_IDS = 200;

const FOLLOWING = 'Following Rhino';
const NOT_OPEN = 'Not open in Rhino: showing the saved file. Open it in Rhino to edit it here.';
const NO_RHINO = 'Rhino is not running: showing the saved file. Open it in Rhino to edit it here.';
const OUTDATED = 'Restart Rhino to load the new Dolva plugin. Showing the saved file until then.';
const PROBLEMS = {
  waiting: 'Rhino is busy. Changes made there appear when it responds.',
  unread: 'Some changes could not be read from Rhino. Dolva is trying again.',
} as const;
const BUSY = 'Rhino is busy. Showing what was read last until it responds.';

export interface LinkParts extends FollowerParts {
  readonly bridge: RhinoBridge;
  readonly journals: RhinoJournals;
}

type LinkFacts = Pick<RhinoFacts, 'agentWork' | 'noteModelChanged'>;
type LinkState = Omit<RhinoLiveState, 'path'>;
type Fields = Readonly<Record<string, unknown>>;

interface ReportedChange {
  readonly ids: readonly string[];
  readonly revision: string | null;
  readonly source: unknown;
  readonly label: string | null;
}

/** Follows one document in the Rhino that has it open, for all pages that show it. */
export class RhinoLink extends ProgramLink<RhinoInstance, LinkState> {
  readonly #follower: RhinoChangeFollower;
  #subscriber: string | null = null;

  constructor(
    file: string,
    facts: LinkFacts,
    private readonly parts: LinkParts,
  ) {
    super(file, facts.agentWork, parts.bridge.documents, {
      state: 'offline',
      message: NO_RHINO,
      revision: null,
      patchedTo: null,
      agentBusy: false,
      port: null,
      waitsFor: null,
      serial: null,
      session: null,
      counter: 0,
      modified: false,
      savedTo: null,
      command: null,
      busy: false,
      outdated: false,
    });
    this.#follower = new RhinoChangeFollower(file, facts, parts, {
      port: () => this.state.port,
      onMissedChange: ({ ids, revision, source }) =>
        this.#reportChange({ ids, revision, source, label: null }),
      onTried: (problem) => {
        if (this.state.state !== 'live') return;
        this.publish({ planProblem: problem && PROBLEMS[problem], patchedTo: this.#follower.patchedTo });
      },
    });
    this.owner.own(() => this.#follower.stop());
  }

  protected async join({ instance, document, port }: RhinoHolder): Promise<void> {
    if (instance.outdated) {
      this.#goOffline(OUTDATED, { outdated: true });
      return;
    }
    const { serial } = document;
    // Must come before the subscription. Otherwise an early event would count as the start of the session,
    // and pages that lack its change would read the whole document again.
    this.#follower.noteRevision(rhinoRevision(document));
    const body = { port: this.eventPort, path: this.eventPath, document: serial, ttl_s: 3600 };
    try {
      const options = { body, timeoutMs: SUBSCRIBE_MS };
      const reply = fieldsOf(await rhinoRequest(port, 'POST', 'events/subscribe', options));
      this.#subscriber = textOr(reply.subscriber_id, null);
    } catch (error) {
      if (!(error instanceof BridgeError) || error.code === 'unreachable') throw error;
      // The earlier subscription remains valid, for example during a dialog, so the link is still live.
      const { state, session } = this.state;
      if (state !== 'live' || session !== document.session) this.#goOffline(BUSY, { busy: true });
      return;
    }
    const { session, counter, revision, savedTo } = this.state;
    if (this.owner.ended) {
      this.setState({ port });
      return this.unsubscribe();
    }
    const isSame = session === document.session;
    // An event may have brought a newer revision since Rhino was asked.
    const isNewer = !isSame || document.counter > counter;
    this.publish({
      state: 'live',
      message: FOLLOWING,
      port,
      serial,
      session: document.session,
      revision: isNewer ? document.revision : revision,
      counter: isNewer ? document.counter : counter,
      patchedTo: this.#follower.patchedTo,
      modified: document.modified,
      savedTo: document.modified ? savedTo : rhinoRevision(document),
      waitsFor: this.parts.bridge.documents.locks.longTaskAt(port),
      planProblem: null,
      command: instance.command,
      busy: false,
      outdated: false,
    });
  }

  protected override isNewer({ document }: RhinoHolder): boolean {
    return isNewerRevision(this.#follower.reportedTo, rhinoRevision(document));
  }

  protected async unsubscribe(): Promise<void> {
    const { port } = this.state;
    if (port === null || this.#subscriber === null) return;
    const options = { body: { subscriber_id: this.#subscriber }, timeoutMs: UNSUBSCRIBE_MS };
    // Failures are ignored, because the subscription expires anyway.
    await rhinoRequest(port, 'POST', 'events/unsubscribe', options).catch(() => {});
  }

  protected leave(held: NotHeld): void {
    if (held.status === 'closed') this.#goOffline(held.isProgramRunning ? NOT_OPEN : NO_RHINO);
    else this.#goOffline(BUSY, { busy: true });
  }

  #goOffline(message: string, { busy = false, outdated = false } = {}): void {
    const offline = { state: 'offline', message, port: null, waitsFor: null, serial: null } as const;
    const { patchedTo } = this.#follower;
    this.publish({
      ...offline,
      patchedTo,
      planProblem: null,
      command: null,
      modified: false,
      busy,
      outdated,
    });
  }

  protected push(state: LinkState): void {
    this.parts.pages.push(this.file, 'MODELS_RHINO_LIVE', state);
  }

  protected receive(event: unknown): void {
    if (!isRecord(event)) return;
    const { serial } = this.state;
    if (typeof event.document === 'number' && serial !== null && event.document !== serial) return;
    const { pages } = this.parts;
    switch (event.type) {
      case 'doc-changed':
        this.#noteChange(event);
        break;
      case 'selection':
        pages.push(this.file, 'MODELS_RHINO_SELECTION', {
          seq: numberOr(event.seq, 0),
          ids: textsOf(event.ids),
          truncated: event.truncated === true,
        });
        break;
      case 'command': {
        const command = rhinoCommandOf(event);
        this.setState({ command });
        pages.push(this.file, 'MODELS_RHINO_COMMAND', { command });
        break;
      }
      case 'command-finished':
        pages.push(this.file, 'MODELS_RHINO_COMMAND_FINISHED', {
          key: String(event.key ?? ''),
          ok: event.ok === true,
          output: textsOf(event.output),
        });
        break;
      case 'document':
        if (event.state === 'closed') this.#noteClosed();
        if (event.state === 'saved') this.#noteSaved();
        break;
    }
  }

  #noteChange(event: Fields): void {
    const { counter: last, session } = this.state;
    const counter = numberOr(event.counter, last);
    const revision = textOr(event.revision, this.state.revision);
    const reportedRevision = rhinoRevision({ session, counter });
    this.#follower.note({ ...rhinoChangesOf(event), isCut: event.ids_capped === true }, reportedRevision);
    this.publish({ modified: true, ...(counter >= last && { counter, revision }) });

    const ids = [event.added, event.modified, event.deleted].flatMap(textsOf);
    this.#reportChange({ ids, revision, source: event.source, label: textOr(event.label, null) });
  }

  #reportChange({ ids, revision, source: reportedSource, label }: ReportedChange): void {
    const { agentBusy, serial } = this.state;
    const source = reportedSource === 'editor' ? 'editor' : agentBusy ? 'agent' : 'rhino';
    void this.parts.journals.appendRhinoJournal(this.file, {
      document_serial: serial,
      source,
      kind: 'doc-changed',
      ids,
      label: label ?? undefined,
      result: 'observed',
      revision_after: revision,
    });
    const first = ids.slice(0, MAX_IDS);
    this.#pushEvent({ kind: 'change', source, label, ids: first, count: ids.length, revision });
  }

  #noteClosed(): void {
    this.#goOffline(NOT_OPEN);
    this.#pushEvent({ kind: 'closed', source: 'rhino', label: null, ids: [], count: 0, revision: null });
    this.scheduleCheck();
  }

  #noteSaved(): void {
    this.publish({ modified: false, savedTo: rhinoRevision(this.state) });
    const { serial, revision } = this.state;
    void this.parts.journals.appendRhinoJournal(this.file, {
      document_serial: serial,
      source: 'rhino',
      kind: 'saved',
      ids: [],
      result: 'observed',
      revision_after: revision,
    });
    this.#pushEvent({ kind: 'saved', source: 'rhino', label: null, ids: [], count: 0, revision });
  }

  #pushEvent(event: Omit<RhinoEvent, 'path'>): void {
    this.parts.pages.push(this.file, 'MODELS_RHINO_EVENT', event);
  }
}
