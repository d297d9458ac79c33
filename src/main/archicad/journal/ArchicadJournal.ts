import { randomUUID } from 'node:crypto';
import type { AddonVersion, ArchicadSelection } from '../../../shared/cad/archicad/link';
import { isRecord } from '../../../shared/isRecord';
import { Notice, Owner } from '../../../shared/lifecycle';
import { filledOr, numberOr } from '../../../shared/read';
import { Burst } from '../../Burst';
import type { JournalFile } from '../../cad/files/JournalFile';
import { EventServer } from '../../cad/live/EventServer';
import { ArchicadBridgeError, tapirCall } from '../bridge';
import type { ArchicadFacts } from '../facts';
import type { ArchicadInstances } from '../instances';
import { Attribution } from './Attribution';
import { ChangeLog, type ChangeSet, idsOf, type JournalRevision, type ObservedChanges } from './ChangeLog';
import { type CheckReason, Checks } from './Checks';
import { Connection, type ConnectionNews, isOpeningOrClosing, type ProjectEvent } from './Connection';
import { NotifiedChanges } from './NotifiedChanges';
import { guidsOf } from './references';
import { SaveState } from './SaveState';
import { StateTracker } from './StateTracker';

export interface JournalStatus {
  readonly state: 'offline' | 'live';
  /** Part of the status, so that listeners are notified of a new session even if nothing else has changed. */
  readonly session: string | null;
  readonly message: string;
  readonly port: number | null;
  readonly addon: AddonVersion | null;
  readonly tracking: boolean;
  readonly agentBusy: boolean;
  readonly savedAt: string | null;
  readonly activeWindow: string | null;
}

const QUIET_MS = 700;
const LATEST_MS = 3000;
const WINDOW_MS = 5000;

const MAY_BRING_CHANGES = ['ReceiveChanges', 'SendChanges', 'ChangeProjectDB', 'AllInputFinished'];

const LIVE = 'Following every change in Archicad.';
const WITHOUT_TRACKING =
  'Following edits made in Archicad. Edits made through the Archicad plugin are seen after Refresh';

interface Session {
  readonly log: ChangeLog;
  /** Null if element states can't be compared. Only changes that Archicad reports are then noticed. */
  readonly tracker: StateTracker | null;
}

type OwnStatus = Pick<JournalStatus, 'state' | 'message' | 'agentBusy' | 'savedAt' | 'activeWindow'>;

/**
 * Follows one project. Archicad reports many of the changes, and checks find the rest. Both are added to the
 * log of a session, which lasts as long as one Archicad has the project open.
 */
export class ArchicadJournal {
  readonly #owner: Owner;
  readonly #server = new EventServer('/element_notification', (event) => this.#handleNotification(event));
  #connection: Connection | null = null;
  #session: Session | null = null;
  #lastRevision: JournalRevision = {
    revision: 'offline.0.00000000',
    counter: null,
    session: null,
    serial: null,
  };
  /** Whether Archicad has lost the stored state that changes are compared with. */
  #isCutOff = false;
  /** Whether the add-on doesn't support element states. It isn't asked for them again. */
  #cannotTrack = false;

  readonly #notified = new NotifiedChanges();
  readonly #burst = new Burst(QUIET_MS, LATEST_MS, () => this.#flush());
  readonly #attribution = new Attribution();
  readonly #checks = new Checks(
    () => (this.#session?.tracker ? this.#session.log : null),
    (reason) => this.#compare(reason),
  );

  readonly #sets = new Notice<[ChangeSet]>();
  readonly #events = new Notice<[ProjectEvent]>();
  readonly #selections = new Notice<[Omit<ArchicadSelection, 'path' | 'isByUser'>]>();
  readonly #statuses = new Notice<[JournalStatus]>();
  readonly onSet = this.#sets.on;
  readonly onProject = this.#events.on;
  readonly onSelection = this.#selections.on;
  readonly onStatus = this.#statuses.on;

  #ownStatus: OwnStatus = {
    state: 'offline',
    message: 'Connecting to Archicad…',
    agentBusy: false,
    savedAt: null,
    activeWindow: null,
  };
  #written = Promise.resolve();
  #lastStatus = JSON.stringify(this.status());
  readonly #saveState: SaveState;
  /** The last check for who made a change that Archicad has reported right after an edit of its elements. */
  #attributing: Promise<unknown> = Promise.resolve();
  /** GUIDs of the elements whose changes Archicad has reported since the last check began. */
  #reported = new Set<string>();

  constructor(
    readonly file: string,
    private readonly lines: JournalFile,
    private readonly facts: Pick<ArchicadFacts, 'agentWork' | 'noteModelChanged'>,
    private readonly instances: ArchicadInstances,
  ) {
    this.#owner = new Owner(`journal of ${file}`);
    this.#saveState = new SaveState(file);
  }

  /** Rejects if no port is available for events. */
  async start(): Promise<void> {
    await this.#server.start();
    this.#owner.own(() => this.#server.stop());
    if (this.#owner.ended) return;
    this.#connection = new Connection(
      this.file,
      this.#server.port,
      this.instances,
      (news) => this.#settle(news),
      (event) => quietly(() => this.#events.emit(event)),
    );
    this.#owner.own(() => this.#burst.stop());
    this.#owner.own(() => this.#checks.stop());
    this.#owner.own(
      this.lines.follow((lines) => {
        const agentLines = lines.filter(({ writer, source }) => writer !== 'desktop' && source === 'agent');
        if (this.#attribution.noteAgentLines(agentLines)) void this.check('agent');
      }),
    );
    this.#owner.own(
      this.facts.agentWork.follow(this.file, (agentBusy) => {
        this.#updateStatus({ agentBusy });
        this.#checks.setAgentBusy(agentBusy);
      }),
    );
    void this.reconnect();
    // Pages that read the status at once would otherwise say that the agent has finished.
    await this.facts.agentWork.check();
  }

  /**
   * Resolves when all lines are written, the subscription is cancelled and Archicad has deleted the stored
   * state.
   */
  async stop(): Promise<void> {
    this.#flush();
    this.#owner.end();
    await Promise.all([this.#connection?.stop(), this.#endSession(), this.#written]);
  }

  status(): JournalStatus {
    const holder = this.#connection?.holder ?? null;
    return {
      ...this.#ownStatus,
      port: holder?.port ?? null,
      addon: holder?.addon ?? null,
      session: this.#session?.log.session ?? null,
      tracking: Boolean(this.#session?.tracker),
    };
  }

  revision(): JournalRevision {
    return this.#session?.log.revision ?? this.#lastRevision;
  }

  version() {
    return this.#saveState.version();
  }

  assumeClean(): void {
    this.#saveState.noteClean();
  }

  /** Records a change that affects no elements, but that Archicad would ask the user to save. */
  assumeModified(): void {
    this.#saveState.noteChange();
  }

  /** Begins a new revision after a change that Archicad doesn't report for each element. */
  noteChangeOfAll(): void {
    const nothing = { added: [], modified: [], deleted: [], op: null, label: null };
    const log = this.#session?.log;
    if (log) this.#append(log, { ...nothing, source: 'archicad', checkpoint: false });
  }

  async reconnect(): Promise<void> {
    await this.#connection?.reconnect();
  }

  check(reason: CheckReason): Promise<ChangeSet | null> {
    return this.#checks.check(reason);
  }

  /** Whether a check that began after the given time was successful. */
  hasCheckedSince(time: number): boolean {
    return this.#checks.doneSince >= time;
  }

  /** Returns the changes after the given one. If `complete` is false, anything may have changed. */
  changesSince(counter: number, session: string | null) {
    const log = this.#session?.log;
    const sets = log && log.session === session ? log.since(counter) : null;
    return { ...this.revision(), complete: sets !== null, sets: sets ?? [] };
  }

  /** Records the changes that Archicad has reported so far, instead of waiting for more, and who made them. */
  async recordReported(): Promise<void> {
    this.#flush();
    await this.#attributing;
  }

  async freshen(isNow = false): Promise<void> {
    // The caller is about to read the current state, so the changes reported so far must be in the log.
    this.#flush();
    if (!isNow && this.#checks.isFresh) return;
    await this.check('read');
  }

  /** Call this before an edit is sent. */
  noteEditorOp(ids: readonly string[], op: string | null = null, label: string | null = null) {
    return this.#attribution.noteEdit(ids, op, label);
  }

  async #settle(news: ConnectionNews): Promise<void> {
    if (news.kind !== 'held') {
      if (!this.#connection?.holder) {
        // The remaining notifications may belong to the project that is now open.
        this.#notified.take();
        void this.#endSession();
      }
      this.#updateStatus({ state: 'offline', message: news.message });
      return;
    }
    const { holder, isMoved, isReopened } = news;
    const isOther = isReopened || this.#isCutOff || (isMoved && this.#session !== null);
    if (isMoved || isReopened) {
      this.#cannotTrack = false;
      void this.#endSession();
    }
    const canTrack = holder.addon?.ok === true && !this.#cannotTrack;
    if (!this.#session || (canTrack && !this.#session.tracker)) {
      await this.#beginSession(holder.port, canTrack, isOther);
      if (this.#owner.ended) return;
    }
    if (isReopened) this.#saveState.noteClean();
    this.#flush();
    const isTracking = Boolean(this.#session?.tracker);
    const untracked = `${WITHOUT_TRACKING}${holder.addon?.ok ? '.' : ' until Dolva’s Archicad plugin is loaded.'}`;
    this.#updateStatus({ state: 'live', message: isTracking ? LIVE : untracked });
    if (isMoved) void this.check('reconnect');
  }

  async #beginSession(port: number, canTrack: boolean, isReopened: boolean): Promise<void> {
    const tracker = canTrack ? await this.#beginTracking(port) : null;
    if (this.#owner.ended) {
      await tracker?.end();
      return;
    }
    // A session without tracking is kept if tracking still isn't possible, because a new session would make
    // all readers read the project again.
    if (this.#session && !tracker) return;
    void this.#endSession();
    this.#isCutOff = false;
    const serial = `${port}.${Date.now().toString(36)}`;
    // The session needs an id of its own, because the add-on may use the same id for a state again after a
    // restart.
    this.#session = { log: new ChangeLog(randomUUID(), serial), tracker };
    if (!isReopened) return;
    const nothing = { added: [], modified: [], deleted: [], op: null, label: null };
    this.#append(this.#session.log, { ...nothing, source: 'archicad', checkpoint: false, reopened: true });
  }

  async #beginTracking(port: number): Promise<StateTracker | null> {
    try {
      return await StateTracker.begin(port);
    } catch (error) {
      console.warn('[archicad] change tracking unavailable', error);
      this.#cannotTrack = error instanceof ArchicadBridgeError && error.code === 'not_registered';
      return null;
    }
  }

  async #endSession(): Promise<void> {
    const session = this.#session;
    if (!session) return;
    this.#lastRevision = session.log.ended;
    this.#session = null;
    await session.tracker?.end();
  }

  /** Compares the elements with their state at the last check, and logs what has changed since. */
  async #compare(reason: CheckReason): Promise<ChangeSet | null> {
    const { log, tracker } = this.#session ?? {};
    if (!log || !tracker) return null;
    const reportedBefore = this.#reported;
    this.#reported = new Set();
    const found = await tracker.compare(reason === 'write' || reason === 'read').catch((error: unknown) => {
      for (const guid of reportedBefore) this.#reported.add(guid);
      if (isStateLost(error) && log === this.#session?.log) this.#restartSession();
      throw error;
    });
    if (!found || log !== this.#session?.log) return null;
    // Reported changes are logged first, as a separate set, but at the same moment, so that listeners read
    // the changed elements only once.
    this.#flush();
    for (const [source, guids] of found.late) {
      const changes = { added: [], modified: guids, deleted: [], op: null, label: null };
      this.#append(log, { ...changes, source, checkpoint: true });
    }
    const ids = idsOf(found);
    if (ids.length === 0) return null;
    const { isAssumed: _, ...who } = this.#attribution.of(ids, this.#ownStatus.agentBusy, reason);
    tracker.attribute(found.unstamped, who.source);
    // Periodic checks only look for lost notifications, so elements that have already been reported are left
    // out. The changes of an edit in progress are kept, because the edit waits for them.
    const isForLost = reason === 'idle' && who.source !== 'editor';
    const changes = isForLost ? withoutElements(found, [reportedBefore, this.#reported]) : found;
    if (idsOf(changes).length === 0) return null;
    const { added, modified, deleted } = changes;
    return this.#append(log, { ...who, added, modified, deleted, checkpoint: true });
  }

  #restartSession(): void {
    this.#isCutOff = true;
    void this.#endSession();
    void this.#connection?.reconnectAgain();
  }

  #flush(): void {
    const log = this.#session?.log;
    if (!log || this.#connection?.isInDoubt) return;
    const changes = this.#notified.take();
    if (!changes) return;
    const { replaced, ...lists } = changes;
    const { isAssumed, ...who } = this.#attribution.of(idsOf(lists), this.#ownStatus.agentBusy);
    // Somebody may have changed the elements again right after the edit. The check finds only such changes,
    // because the check of the edit has already found its own.
    if (isAssumed) this.#attributing = this.check('event');
    else for (const guid of idsOf(lists)) this.#reported.add(guid);
    this.#append(log, { ...who, ...lists, ...(replaced.length > 0 && { replaced }), checkpoint: false });
  }

  #append(log: ChangeLog, changes: ObservedChanges): ChangeSet {
    const set = log.append(changes);
    const { source, added, modified, deleted, op, label, counter } = set;
    const ids = idsOf(set);
    const hasElements = ids.length > 0;
    if (hasElements) this.#saveState.noteFound();
    this.#written = this.lines.append({
      writer: 'desktop',
      source,
      kind: set.reopened && !hasElements ? 'opened' : 'change',
      ids,
      added,
      modified,
      deleted,
      op,
      label,
      result: 'observed',
      revision_after: set.revision,
      counter,
    });
    if (hasElements) quietly(() => this.#sets.emit(set));
    quietly(() => this.facts.noteModelChanged(this.file, source));
    return set;
  }

  #handleNotification(notification: unknown): void {
    // Notifications only count while the connection holds, because another project may be open by now.
    if (!isRecord(notification)) return;
    const { selectionChanged, projectEvent } = notification;
    const isHeld = Boolean(this.#connection?.holder);
    if (isHeld && this.#notified.collect(notification)) {
      this.#saveState.noteReport();
      this.#burst.note();
    }
    if (isHeld && isRecord(selectionChanged)) {
      const guids = guidsOf(selectionChanged.elements);
      quietly(() =>
        this.#selections.emit({
          sequence: numberOr(selectionChanged.sequence, 0),
          guids,
          truncated: selectionChanged.truncated === true,
          selectedCount: numberOr(selectionChanged.selectedCount, guids.length),
        }),
      );
    }
    if (!isRecord(projectEvent)) return;
    const event = filledOr(projectEvent.event, null);
    const cause = filledOr(projectEvent.cause, null);
    if (event) this.#handleEvent({ event, cause, sequence: numberOr(projectEvent.sequence, null) });
  }

  #handleEvent(event: ProjectEvent): void {
    if (isOpeningOrClosing(event)) {
      this.#flush();
      void this.#connection?.confirm(event);
      return;
    }
    const port = this.#connection?.holder?.port;
    if (port === undefined || this.#connection?.isInDoubt) return;
    if (event.event === 'ChangeProjectDB') this.assumeModified();
    if (event.event === 'Save') void this.#noteSaved();
    else if (MAY_BRING_CHANGES.includes(event.event)) this.#checks.noteEvent();
    else if (/^Change(Window|Floor)$/.test(event.event)) void this.#noteWindow(port, event);
    quietly(() => this.#events.emit(event));
  }

  async #noteSaved(): Promise<void> {
    this.#flush();
    const savedAt = this.#saveState.noteSaved();
    // The project may have been saved under another name, which makes it another project.
    void this.reconnect();
    this.#updateStatus({ savedAt: new Date(savedAt).toISOString() });
    await this.check('save');
    this.#saveState.confirmSaved(savedAt);
  }

  async #noteWindow(port: number, { event }: ProjectEvent): Promise<void> {
    const answer = await tapirCall(port, 'GetCurrentWindowType', {}, WINDOW_MS).catch(() => null);
    if (this.#owner.ended) return;
    const activeWindow = filledOr(answer?.currentWindowType, null);
    this.#updateStatus({ activeWindow });
    if (event === 'ChangeWindow' && activeWindow === 'FloorPlan') this.#checks.noteEvent();
  }

  #updateStatus(change: Partial<OwnStatus>): void {
    this.#ownStatus = { ...this.#ownStatus, ...change };
    const status = this.status();
    const text = JSON.stringify(status);
    if (text === this.#lastStatus) return;
    this.#lastStatus = text;
    quietly(() => this.#statuses.emit(status));
  }
}

/**
 * Whether Archicad no longer has the stored state. Only `reason` is searched, because `message` begins with
 * the command's name, which itself contains "State".
 */
const isStateLost = (error: unknown): boolean =>
  error instanceof ArchicadBridgeError && error.code === 'command_failed' && /state/i.test(error.reason);

function withoutElements(
  { added, modified, deleted }: Pick<ChangeSet, 'added' | 'modified' | 'deleted'>,
  omitted: readonly ReadonlySet<string>[],
): Pick<ChangeSet, 'added' | 'modified' | 'deleted'> {
  const isKept = (guid: string) => !omitted.some((guids) => guids.has(guid));
  return {
    added: added.filter(isKept),
    modified: modified.filter(isKept),
    deleted: deleted.filter(isKept),
  };
}

/** Calls a listener whose errors must not affect the journal. */
function quietly(notify: () => void): void {
  try {
    notify();
  } catch (error) {
    console.error('[archicad] told by a journal', error);
  }
}
