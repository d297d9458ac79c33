import type { CHANNELS } from './channels';

type Channels = typeof CHANNELS;

/** Name of a channel constant, such as `STORE_GET`. */
export type ChannelKey = keyof Channels;

type PageSignature<Key extends ChannelKey> = NonNullable<Channels[Key]['signature']['page']>;
type WireSignature<Key extends ChannelKey> = NonNullable<Channels[Key]['signature']['wire']>;

/** Arguments that are sent on a channel. For a few channels they differ from what the page passes. */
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
  /** Returns the path of a dropped or picked file, or an empty string if the file has none. Never throws. */
  // The file has the type `object`, because shared code doesn't include the DOM's types.
  pathForFile(file: object): string;
}

/**
 * Interface of the core to the pages, available under the global name `dolva`. Pages have no other access to
 * the core.
 */
export type DolvaApi = { readonly platform: string } & {
  readonly [Name in Namespace]: Name extends 'fs'
    ? NamespaceMethods<Name> & LocalFileMethods
    : NamespaceMethods<Name>;
};

/** Interface of the core to the overlay page, available under the global name `dolvaOverlay`. */
export interface DolvaOverlayApi {
  onEvent(listener: PageSignature<'OVERLAY_EVENT'>): () => void;
}
