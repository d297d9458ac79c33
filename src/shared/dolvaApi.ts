import type { CHANNELS } from './channels';

type Channels = typeof CHANNELS;

/** The channel constants by name, such as `STORE_GET`. */
export type ChannelKey = keyof Channels;

type PageSignature<Key extends ChannelKey> = NonNullable<Channels[Key]['signature']['page']>;
type WireSignature<Key extends ChannelKey> = NonNullable<Channels[Key]['signature']['wire']>;

/** What travels on a channel, which for a few differs from what the page passes. */
export type ChannelArguments<Key extends ChannelKey> = Parameters<WireSignature<Key>>;
export type ChannelAnswer<Key extends ChannelKey> = ReturnType<WireSignature<Key>>;

type KeysOfKind<Kind> = {
  [Key in ChannelKey]: Channels[Key]['kind'] extends Kind ? Key : never;
}[ChannelKey];

export type RequestKey = KeysOfKind<'request'>;
export type SendKey = KeysOfKind<'send'>;
export type PushKey = KeysOfKind<'push'>;

type PageMethod<Key extends ChannelKey> = Key extends RequestKey
  ? (...args: Parameters<PageSignature<Key>>) => Promise<ReturnType<PageSignature<Key>>>
  : Key extends SendKey
    ? (...args: Parameters<PageSignature<Key>>) => void
    : (listener: PageSignature<Key>) => () => void;

type Namespace = NonNullable<Channels[ChannelKey]['namespace']>;

type NamespaceMethods<Name extends Namespace> = {
  readonly [Key in ChannelKey as Channels[Key]['namespace'] extends Name
    ? NonNullable<Channels[Key]['method']>
    : never]: PageMethod<Key>;
};

interface LocalFileMethods {
  /** The path of a file that was dropped or picked; empty for one that has none. Never throws. */
  // The page's own file object: shared code knows no DOM.
  pathForFile(file: object): string;
}

/** The pages' only door to the core, under the global name `dolva`. */
export type DolvaApi = { readonly platform: string } & {
  readonly [Name in Namespace]: Name extends 'fs'
    ? NamespaceMethods<Name> & LocalFileMethods
    : NamespaceMethods<Name>;
};

/** The overlay page's only door, under the global name `dolvaOverlay`. */
export interface DolvaOverlayApi {
  onEvent(listener: PageSignature<'OVERLAY_EVENT'>): () => void;
}
