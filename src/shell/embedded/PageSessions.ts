import { GUEST_BINDING, GUEST_WORLD, type GuestApi, type GuestMessage } from '../../shared/guestWire';
import { Notice } from '../../shared/lifecycle';
import type { ChromiumProcess, OpenedTarget, Params } from '../chromium/ChromiumProcess';
import { ignored } from './ignored';
import { PRINT_SCRIPT } from './printScript';

/** Isolated JavaScript context of a guest script. Each frame of the web page has one. */
export interface GuestWorld {
  readonly sessionId: string;
  readonly frameId: string;
  readonly contextId: number;
}

interface ContextDescription {
  readonly id: number;
  readonly name: string;
  readonly auxData: { readonly frameId: string };
}

/**
 * Sessions of a web page and its frames. Frames of other sites run in separate processes and have sessions of
 * their own.
 */
export class PageSessions {
  readonly onEvent = new Notice<[method: string, params: Params, sessionId: string]>();
  readonly onGuest = new Notice<[message: GuestMessage, world: GuestWorld]>();
  readonly #sessions = new Set<string>();
  /** JavaScript contexts of the guest scripts, keyed by session and context id. */
  readonly #worlds = new Map<string, GuestWorld>();
  /** Sessions of the frames, keyed by frame id. Also contains frames that haven't loaded a document. */
  readonly #frames = new Map<string, string>();
  /** Latest parameters of each `tellAll` call, which are also applied to frames that are added later. */
  readonly #sharedCalls = new Map<string, Params>();

  constructor(
    private readonly browser: ChromiumProcess,
    readonly target: OpenedTarget,
    private readonly guestScript: string,
  ) {
    this.#frames.set(target.targetId, target.sessionId);
    this.#add(target.sessionId);
  }

  /** Calls a method of the page or, with a `sessionId`, of one of its frames. */
  call<Result>(method: string, params?: Params, sessionId = this.target.sessionId): Promise<Result> {
    return this.browser.call<Result>(method, params, sessionId);
  }

  /**
   * Calls a method and ignores the result. Errors don't matter, because the page may be closed at any time.
   */
  tell(method: string, params?: Params): void {
    this.call(method, params).catch(ignored);
  }

  tellAll(method: string, params: Params): void {
    this.#sharedCalls.set(method, params);
    for (const sessionId of this.#sessions) this.browser.call(method, params, sessionId).catch(ignored);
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

  async #evaluate<Result>(expression: string, { contextId, sessionId }: GuestWorld): Promise<Result | null> {
    const params = { expression, contextId, returnByValue: true };
    const { result } = await this.call<{ result: { value?: Result } }>('Runtime.evaluate', params, sessionId);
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
    this.browser.followSession(sessionId, (method, params) => this.#notice(method, params, sessionId));
    const steps: readonly (readonly [string, Params])[] = [
      ['Page.enable', {}],
      ['Runtime.enable', {}],
      ['Runtime.addBinding', { name: GUEST_BINDING, executionContextName: GUEST_WORLD }],
      [
        'Page.addScriptToEvaluateOnNewDocument',
        { source: this.guestScript, worldName: GUEST_WORLD, runImmediately: true },
      ],
      ['Page.addScriptToEvaluateOnNewDocument', { source: PRINT_SCRIPT, runImmediately: true }],
      ['Page.setInterceptFileChooserDialog', { enabled: true }],
      [
        'Target.setAutoAttach',
        {
          autoAttach: true,
          waitForDebuggerOnStart: true,
          flatten: true,
          filter: [{ type: 'iframe' }, { exclude: true }],
        },
      ],
      ...this.#sharedCalls,
      ['Runtime.runIfWaitingForDebugger', {}],
    ];
    for (const [method, params] of steps) this.browser.call(method, params, sessionId).catch(ignored);
  }

  #notice(method: string, params: Params, sessionId: string): void {
    switch (method) {
      case 'Target.attachedToTarget': {
        const { targetId } = params.targetInfo as { targetId: string };
        this.#frames.set(targetId, params.sessionId as string);
        this.#add(params.sessionId as string);
        return;
      }
      case 'Page.frameAttached':
        this.#frames.set(params.frameId as string, sessionId);
        return;
      case 'Page.documentOpened': {
        const { id } = params.frame as { id: string };
        const world = this.#all().findLast(({ frameId }) => frameId === id);
        if (world) this.guest('revive', [], world).catch(ignored);
        return;
      }
      case 'Page.frameDetached':
        // Frames also leave a session when another process takes them over.
        if (params.reason === 'remove') this.#frames.delete(params.frameId as string);
        return;
      case 'Target.detachedFromTarget':
        this.#sessions.delete(params.sessionId as string);
        this.#forget(params.sessionId as string);
        return;
      case 'Runtime.executionContextCreated': {
        const { id, name, auxData } = params.context as ContextDescription;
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
        if (world) this.onGuest.emit(JSON.parse(params.payload as string) as GuestMessage, world);
        return;
      }
      default:
        this.onEvent.emit(method, params, sessionId);
    }
  }

  #forget(sessionId: string): void {
    for (const [key, world] of this.#worlds) if (world.sessionId === sessionId) this.#worlds.delete(key);
  }
}
