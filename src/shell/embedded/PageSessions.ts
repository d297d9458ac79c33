import { GUEST_BINDING, GUEST_WORLD, type GuestApi, type GuestMessage } from '../../shared/guestWire';
import { Notice } from '../../shared/lifecycle';
import type { ChromiumProcess, OpenedTarget } from '../chromium/ChromiumProcess';
import type { Command, Params, ProtocolEvent, Result } from '../chromium/protocol';
import { ignored } from './ignored';
import { PICKER_SCRIPT } from './pickerScript';
import { PRINT_SCRIPT } from './printScript';
import { REFUSAL_SCRIPT } from './refusalScript';
import { STOPPED_EVENTS_SCRIPT } from './stoppedEventsScript';

/** Isolated JavaScript context of a guest script. Each frame of the web page has one. */
export interface GuestWorld {
  readonly sessionId: string;
  readonly frameId: string;
  readonly contextId: number;
}

/**
 * Sessions of a web page and its frames. Frames of other sites run in separate processes and have sessions of
 * their own.
 */
export class PageSessions {
  readonly onEvent = new Notice<[event: ProtocolEvent, sessionId: string]>();
  readonly onGuest = new Notice<[message: GuestMessage, world: GuestWorld]>();
  readonly #sessions = new Set<string>();
  /** JavaScript contexts of the guest scripts, keyed by session and context id. */
  readonly #worlds = new Map<string, GuestWorld>();
  /** Sessions of the frames, keyed by frame id. Also contains frames that haven't loaded a document. */
  readonly #frames = new Map<string, string>();
  /** Latest `tellAll` call of each command, which is repeated for frames that are added later. */
  readonly #sharedCalls = new Map<Command, (sessionId: string) => void>();

  constructor(
    private readonly browser: ChromiumProcess,
    readonly target: OpenedTarget,
    private readonly guestScript: string,
  ) {
    this.#frames.set(target.targetId, target.sessionId);
    // Reports how the first document is requested. `PageProgress` disables this again.
    this.tell('Network.enable');
    this.#add(target.sessionId);
  }

  /** Sends a command to the main frame of the page. */
  send<Name extends Command>(method: Name, ...params: Params<Name>): Promise<Result<Name>> {
    return this.sendTo(this.target.sessionId, method, ...params);
  }

  /** Sends a command to the frames of a session. */
  sendTo<Name extends Command>(
    sessionId: string,
    method: Name,
    ...params: Params<Name>
  ): Promise<Result<Name>> {
    return this.browser.sendTo(sessionId, method, ...params);
  }

  /**
   * Sends a command and ignores the result. Errors don't matter, because the page may be closed at any time.
   */
  tell<Name extends Command>(method: Name, ...params: Params<Name>): void {
    this.send(method, ...params).catch(ignored);
  }

  tellAll<Name extends Command>(method: Name, ...params: Params<Name>): void {
    const tell = (sessionId: string) => void this.sendTo(sessionId, method, ...params).catch(ignored);
    this.#sharedCalls.set(method, tell);
    this.#sessions.forEach(tell);
  }

  /** Calls a function of the guest script, in the given frame or by default in the main frame. */
  async guest<Method extends keyof GuestApi>(
    method: Method,
    args: Parameters<GuestApi[Method]>,
    world = this.#mainWorld(),
  ): Promise<ReturnType<GuestApi[Method]> | null> {
    return world ? this.#evaluate(`guest.${method}(...${JSON.stringify(args)})`, world) : null;
  }

  /** Evaluates an expression in the main frame, in a context that the page's scripts can't access. */
  async ask(expression: string): Promise<unknown> {
    const world = this.#mainWorld();
    return world ? this.#evaluate(expression, world) : null;
  }

  askEverywhere(expression: string): void {
    for (const world of this.#all()) this.#evaluate(expression, world).catch(ignored);
  }

  /** Returns the current context of each frame, in the order in which the frames were added to the page. */
  frameWorlds(): readonly GuestWorld[] {
    const worlds = new Map(this.#all().map((world) => [world.frameId, world]));
    return [...this.#frames.keys()].flatMap((frameId) => worlds.get(frameId) ?? []);
  }

  hasFrame(frameId: string): boolean {
    return this.#frames.has(frameId);
  }

  sessionOf(frameId: string): string | undefined {
    return this.#frames.get(frameId);
  }

  async #evaluate<Value>(expression: string, { contextId, sessionId }: GuestWorld): Promise<Value | null> {
    const params = { expression, contextId, returnByValue: true };
    const { result } = await this.sendTo(sessionId, 'Runtime.evaluate', params);
    return result.value ?? null;
  }

  #all(): readonly GuestWorld[] {
    return [...this.#worlds.values()];
  }

  #mainWorld(): GuestWorld | undefined {
    return this.#all().findLast(({ frameId }) => frameId === this.target.targetId);
  }

  #add(sessionId: string): void {
    this.#sessions.add(sessionId);
    this.browser.followSession(sessionId, (event) => this.#notice(event, sessionId));
    const tell = <Name extends Command>(method: Name, ...params: Params<Name>) =>
      void this.sendTo(sessionId, method, ...params).catch(ignored);
    const runImmediately = true;
    tell('Page.enable');
    tell('Runtime.enable');
    tell('Runtime.addBinding', { name: GUEST_BINDING, executionContextName: GUEST_WORLD });
    tell('Page.addScriptToEvaluateOnNewDocument', {
      source: this.guestScript,
      worldName: GUEST_WORLD,
      runImmediately,
    });
    for (const source of [PRINT_SCRIPT, PICKER_SCRIPT, REFUSAL_SCRIPT, STOPPED_EVENTS_SCRIPT]) {
      tell('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately });
    }
    tell('Page.setInterceptFileChooserDialog', { enabled: true });
    // These responses may redirect a page or frame to another program. Requests aren't paused: the browser would report
    // all that they upload, which may be too long to receive.
    tell('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] });
    tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { exclude: true }],
    });
    for (const repeat of this.#sharedCalls.values()) repeat(sessionId);
    tell('Runtime.runIfWaitingForDebugger');
  }

  #notice(event: ProtocolEvent, sessionId: string): void {
    const { method, params } = event;
    switch (method) {
      case 'Target.attachedToTarget':
        this.#frames.set(params.targetInfo.targetId, params.sessionId);
        this.#add(params.sessionId);
        return;
      case 'Page.frameAttached':
        this.#frames.set(params.frameId, sessionId);
        return;
      case 'Page.documentOpened': {
        const world = this.#all().findLast(({ frameId }) => frameId === params.frame.id);
        if (world) this.guest('revive', [], world).catch(ignored);
        return;
      }
      case 'Page.frameDetached':
        // Frames also leave a session when another process takes them over.
        if (params.reason === 'remove') this.#frames.delete(params.frameId);
        return;
      case 'Target.detachedFromTarget':
        this.#sessions.delete(params.sessionId);
        this.#forget(params.sessionId);
        return;
      case 'Runtime.executionContextCreated': {
        const { id, name, auxData } = params.context;
        if (name !== GUEST_WORLD) return;
        this.#worlds.set(`${sessionId} ${id}`, { sessionId, contextId: id, frameId: auxData.frameId });
        return;
      }
      case 'Runtime.executionContextDestroyed':
        this.#worlds.delete(`${sessionId} ${params.executionContextId}`);
        return;
      case 'Runtime.executionContextsCleared':
        this.#forget(sessionId);
        return;
      case 'Runtime.bindingCalled': {
        const world = this.#worlds.get(`${sessionId} ${params.executionContextId}`);
        if (world) this.onGuest.emit(JSON.parse(params.payload) as GuestMessage, world);
        return;
      }
      default:
        this.onEvent.emit(event, sessionId);
    }
  }

  #forget(sessionId: string): void {
    for (const [key, world] of this.#worlds) if (world.sessionId === sessionId) this.#worlds.delete(key);
  }
}
