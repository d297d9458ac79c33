import type { CHANNEL_LISTS } from '../../shared/channels';
import type { ChannelAnswer, ChannelArguments, RequestKey, SendKey } from '../../shared/dolvaApi';
import type { FileBytes } from '../../shell/fileBytes';
import type { ShellPage, ShellWindow } from '../../shell/shell';

/** The page and window that a request comes from. */
export interface Caller {
  readonly page: ShellPage;
  /** The main window that shows the page. */
  readonly window: ShellWindow;
}

/** A response. Bytes may also be returned as a file, which the shell then streams. */
type Answer<Key extends RequestKey> =
  ChannelAnswer<Key> extends Uint8Array ? Uint8Array | FileBytes : ChannelAnswer<Key>;

/**
 * Handles a request from a page. The types describe what a well-behaved page sends, but nothing has checked
 * the arguments. A handler must convert those that matter, and treat a flag as set only if it is exactly
 * `true`.
 */
type RequestHandler<Key extends RequestKey> = (
  caller: Caller,
  ...args: ChannelArguments<Key>
) => Answer<Key> | Promise<Answer<Key>>;

type SendHandler<Key extends SendKey> = (caller: Caller, ...args: ChannelArguments<Key>) => void;

type Lists = typeof CHANNEL_LISTS;
type ServedKey<Subject extends keyof Lists> = keyof Lists[Subject] & (RequestKey | SendKey);

/**
 * One handler for each channel of a subject on which pages send requests or messages. A missing or surplus
 * handler is a type error.
 */
export type HandlersOf<Subject extends keyof Lists> = {
  readonly [Key in ServedKey<Subject>]: Key extends RequestKey
    ? RequestHandler<Key>
    : Key extends SendKey
      ? SendHandler<Key>
      : never;
};

/** The parts of the core that handle channels. Each part serves only the channels of its own subject. */
export type ServingParts = {
  readonly [Subject in keyof Lists as ServedKey<Subject> extends never ? never : Subject]: {
    readonly handlers: HandlersOf<Subject>;
  };
};
