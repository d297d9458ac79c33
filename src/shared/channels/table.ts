// biome-ignore lint/suspicious/noExplicitAny: a row may hold any signature; callers get the exact one.
type Signature = (...args: any[]) => unknown;

/** A request gets a response, a send gets none, and a push goes from the core to the pages. */
export type ChannelKind = 'request' | 'send' | 'push';

export interface ChannelOptions<Page extends Signature> {
  /**
   * Which side carries byte arrays. They travel over HTTP beside the message, never inside it. With `ticket`,
   * the response has bytes as well, but the page gets their ticket and fetches them itself.
   */
  readonly bytes?: 'arguments' | 'answer' | 'ticket';
  /** Converts the arguments of the page's method into those that are sent to the core. */
  readonly pass?: (...args: Parameters<Page>) => readonly unknown[];
}

export interface ChannelRow<
  Kind extends ChannelKind = ChannelKind,
  Channel extends string = string,
  Namespace extends string | null = string | null,
  Method extends string | null = string | null,
  Page extends Signature = Signature,
  Wire extends Signature = Page,
> extends ChannelOptions<Page> {
  readonly kind: Kind;
  readonly channel: Channel;
  /** Null for the one channel that no method of the `dolva` object uses. */
  readonly namespace: Namespace;
  readonly method: Method;
  readonly signature: Signatures<Page, Wire>;
}

/** Carries two types through type inference; the object is empty at run time. */
export interface Signatures<Page extends Signature, Wire extends Signature> {
  readonly page?: Page;
  readonly wire?: Wire;
}

const NO_VALUE: Signatures<never, never> = {};

/** Declares the signature that pages see and, where it differs, the one that the core receives. */
export function of<Page extends Signature, Wire extends Signature = Page>(): Signatures<Page, Wire> {
  return NO_VALUE;
}

function rowOf<Kind extends ChannelKind>(kind: Kind) {
  return <
    const Channel extends string,
    const Namespace extends string | null,
    const Method extends string | null,
    Page extends Signature,
    Wire extends Signature,
  >(
    channel: Channel,
    namespace: Namespace,
    method: Method,
    signature: Signatures<Page, Wire>,
    options: ChannelOptions<Page> = {},
  ): ChannelRow<Kind, Channel, Namespace, Method, Page, Wire> => ({
    kind,
    channel,
    namespace,
    method,
    signature,
    ...options,
  });
}

export const request = rowOf('request');
export const send = rowOf('send');
export const push = rowOf('push');
