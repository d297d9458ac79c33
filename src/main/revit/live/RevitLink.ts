import { randomUUID } from 'node:crypto';
import { covers, parseRevision, revisionText } from '../../../shared/cad/revision';
import type { RevitLiveState } from '../../../shared/cad/revit/link';
import { textOr } from '../../../shared/read';
import type { NotHeld } from '../../cad/DocumentHolders';
import { sameDocument } from '../../cad/documents';
import { ProgramLink } from '../../cad/live/ProgramLink';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import {
  type RevitBridge,
  type RevitHolder,
  type RevitInstance,
  revitBusyMessage,
  revitRequest,
} from '../bridge';
import type { RevitFacts } from '../facts';
import type { RevitJournals } from '../journal';
import type { EditorMarks } from './EditorMarks';
import { type ObservedChange, ObservedChanges } from './ObservedChanges';
import { activeViewOf, changeOf, type PostedEvent, postedEventOf } from './postedEvent';
import { type FollowerParts, type PlanProblem, RevitChangeFollower } from './RevitChangeFollower';

const SUBSCRIBE_MS = 15_000;
const UNSUBSCRIBE_MS = 5000;

const EVENTS = ['doc-changed', 'doc-opened', 'doc-closing', 'doc-saved', 'doc-synced', 'view-activated'];

const CLOSED = 'The document was closed in Revit. Open it again to follow edits.';
const NOT_OPEN =
  'The document is not open in Revit, so edits there are not followed. Use Refresh after opening it.';
const NO_REVIT =
  'No Revit with the Dolva bridge is running. Open the model in Revit (with the plugin on) to follow edits.';
const PROBLEMS: Readonly<Record<PlanProblem, string>> = {
  waiting: 'Revit is busy. Changes made there appear when it responds.',
  unread: 'Some changes could not be read from Revit. Dolva is trying again.',
  unkept: 'The disk is full: the plan shows the changes, but Dolva cannot save them.',
};

export interface LinkParts extends FollowerParts {
  readonly bridge: RevitBridge;
  readonly journals: RevitJournals;
}

type LinkFacts = Pick<RevitFacts, 'agentWork' | 'noteModelChanged'>;
type LinkState = Omit<RevitLiveState, 'path'>;

/** Returns a text that differs each time a Revit opens the document. */
const openingOf = ({ instance, document, port }: RevitHolder): string =>
  [port, instance.pid, instance.session, document.serial].join();

/** Follows one document in the Revit that has it open, for all pages that show it. */
export class RevitLink extends ProgramLink<RevitInstance, LinkState> {
  readonly #observed: ObservedChanges;
  readonly #follower: RevitChangeFollower;
  #serial: RevitHolder['document']['serial'] = null;
  #subscriber: string | null = null;
  /** Identifies the current opening of the document, even if Revit reports no comparable revision. */
  #opening: string | null = null;
  #problem: PlanProblem | null = null;

  constructor(
    file: string,
    facts: LinkFacts,
    private readonly parts: LinkParts,
  ) {
    super(file, facts.agentWork, parts.bridge.documents, {
      state: 'offline',
      message: 'Connecting to Revit…',
      revision: null,
      patchedTo: null,
      agentBusy: false,
      port: null,
      waitsFor: null,
      activeView: null,
      document: 'closed',
      workshared: null,
      savedAt: null,
    });
    this.#observed = new ObservedChanges(file, parts.journals, () => ({
      ...this.state,
      serial: this.#serial,
    }));
    this.#follower = new RevitChangeFollower(file, facts, parts, {
      port: () => this.state.port,
      onRevision: (revision) => this.adoptRevision(revision),
      onMissedChange: (change) => this.#pushEvent(this.#observed.noteMissedChange(change)),
      onTried: (problem) => {
        this.#problem = problem;
        if (this.state.state === 'live') this.publish(this.#planState());
      },
    });
    this.owner.own(() => this.#follower.stop());
  }

  get marks(): EditorMarks {
    return this.#observed.marks;
  }

  noteEdited(ids: readonly number[]): void {
    this.#follower.noteEdited(ids);
  }

  adoptRevision(revision: string | null): void {
    if (revision !== null && !covers(this.state.revision, revision)) this.publish({ revision });
  }

  protected async join({ instance, document, port }: RevitHolder): Promise<void> {
    const body = {
      host: '127.0.0.1',
      port: this.eventPort,
      path: this.eventPath,
      events: EVENTS,
      client: 'desktop',
      ttl_s: 3600,
      document: document.serial,
    };
    this.#serial = document.serial;
    this.setState({ port });
    try {
      const reply = await revitRequest(port, 'POST', 'notify/subscribe', { body, timeoutMs: SUBSCRIBE_MS });
      this.#subscriber = textOr(reply.subscriber_id, null);
    } catch (error) {
      const isBusy = error instanceof BridgeError && error.code === 'busy';
      // The earlier subscription outlasts a dialog, so the link is still live.
      if (isBusy && this.state.state === 'live' && covers(document.revision, this.state.revision)) return;
      const reason = error instanceof Error ? error.message : String(error);
      const message = isBusy
        ? `${revitBusyMessage(error)}. Dolva follows edits again when it responds.`
        : `Revit did not accept the live connection (${reason}). Use Refresh to update.`;
      this.publish({ state: 'offline', message, document: 'open' });
      return;
    }
    if (this.owner.ended) return this.unsubscribe();
    // Must come before the state becomes `live`, or pages would compare their content with an earlier
    // revision.
    this.#follower.noteRevision(this.#comparableRevision({ instance, document, port }));
    const { revision, activeView, workshared, savedAt } = this.state;
    const savedSeconds = Math.max(document.saved_at ?? 0, document.synced_at ?? 0);
    // The active view may belong to another document, whose ids mean nothing here.
    const shown = document.active === false ? null : activeViewOf(instance.status.active_view);
    this.publish({
      state: 'live',
      ...this.#planState(),
      document: 'open',
      waitsFor: this.parts.bridge.documents.locks.longTaskAt(port),
      // An event may have brought a newer revision since Revit was asked.
      revision: covers(revision, document.revision) ? revision : (document.revision ?? revision),
      activeView: shown ?? activeView,
      workshared: document.is_workshared ?? workshared,
      savedAt: Math.max(savedAt ?? 0, Math.round(savedSeconds * 1000)) || null,
    });
  }

  /**
   * Returns a revision that can be compared with later ones. Older bridges report none, so a new session is
   * made up when the document was away or opened again: pages then read everything again. The first opening
   * needs none, because pages read the document after it.
   */
  #comparableRevision(holder: RevitHolder): string | null {
    const { document } = holder;
    const opening = openingOf(holder);
    const isAgain = this.#opening !== null && (this.state.state !== 'live' || opening !== this.#opening);
    this.#opening = opening;
    if (parseRevision(document.revision)) return document.revision;
    return isAgain ? revisionText({ session: randomUUID(), counter: 0 }) : null;
  }

  protected override isNewer(holder: RevitHolder): boolean {
    return super.isNewer(holder) || openingOf(holder) !== this.#opening;
  }

  #planState(): Pick<LinkState, 'message' | 'planProblem' | 'patchedTo'> {
    const planProblem = this.#problem && PROBLEMS[this.#problem];
    const message = planProblem ?? 'Following edits made in Revit.';
    return { message, planProblem, patchedTo: this.#follower.patchedTo };
  }

  protected leave(held: NotHeld): void {
    this.#serial = null;
    this.#subscriber = null;
    const offline = { state: 'offline', port: null, waitsFor: null } as const;
    if (held.status !== 'closed') this.publish({ ...offline, message: held.message });
    else
      this.publish({ ...offline, message: held.isProgramRunning ? NOT_OPEN : NO_REVIT, document: 'closed' });
  }

  protected async unsubscribe(): Promise<void> {
    const { port } = this.state;
    if (port === null) return;
    const listener = { host: '127.0.0.1', port: this.eventPort, path: this.eventPath };
    const body = this.#subscriber === null ? listener : { subscriber_id: this.#subscriber };
    // Failures are ignored, because the subscription expires anyway.
    await revitRequest(port, 'POST', 'notify/unsubscribe', { body, timeoutMs: UNSUBSCRIBE_MS }).catch(
      () => {},
    );
  }

  protected push(state: LinkState): void {
    this.parts.pages.push(this.file, 'MODELS_REVIT_LIVE', state);
  }

  protected receive(posted: unknown): void {
    const event = postedEventOf(posted);
    if (!event || !this.#isOurs(event)) return;
    switch (event.name) {
      case 'doc-changed':
        this.#noteChange(event);
        break;
      case 'doc-opened':
        void this.reconcile();
        break;
      case 'doc-closing':
        this.publish({ state: 'offline', message: CLOSED, document: 'closed' });
        this.scheduleCheck();
        break;
      case 'doc-saved':
        this.#noteSave(event, 'saved');
        break;
      case 'doc-synced':
        this.#noteSave(event, 'synced');
        break;
      case 'view-activated':
        this.publish({ activeView: activeViewOf(event.data.view) ?? this.state.activeView });
        break;
    }
  }

  #isOurs({ path, serial }: PostedEvent): boolean {
    return sameDocument(path, this.file) || (this.#serial !== null && serial === this.#serial);
  }

  #noteChange(event: PostedEvent): void {
    const change = changeOf(event.data);
    const observed = this.#observed.noteChange(event, change);
    this.#follower.note(change, event.revision);
    this.adoptRevision(event.revision);
    this.#pushEvent(observed);
  }

  #noteSave(event: PostedEvent, kind: 'saved' | 'synced'): void {
    const observed = this.#observed.noteSave(event, kind);
    // Synchronizing also brings changes made by other users.
    this.#follower.noteRevision(event.revision);
    this.adoptRevision(event.revision);
    this.publish({ savedAt: Date.now(), workshared: event.isWorkshared ?? this.state.workshared });
    this.#pushEvent(observed);
  }

  #pushEvent(observed: ObservedChange): void {
    const t = new Date().toISOString();
    this.parts.pages.push(this.file, 'MODELS_REVIT_EVENT', { t, revision: this.state.revision, ...observed });
  }
}
