import type { CHANNEL_LISTS } from '../../shared/channels';
import type { ChannelAnswer, ChannelArguments, RequestKey, SendKey } from '../../shared/dolvaApi';
import type { FileBytes } from '../../shell/fileBytes';
import type { ShellPage, ShellWindow } from '../../shell/shell';

/** Who asks. */
export interface Caller {
  readonly page: ShellPage;
  /** The main window that shows the page. */
  readonly window: ShellWindow;
}

/** Bytes may be answered as a file, which the shell then streams. */
type Answer<Key extends RequestKey> =
  ChannelAnswer<Key> extends Uint8Array ? Uint8Array | FileBytes : ChannelAnswer<Key>;

/**
 * The types of the arguments are what an honest page passes. Nothing checked them on the way, so a handler
 * whose work depends on one shapes it first: a flag is true only when it is exactly true.
 */
type RequestHandler<Key extends RequestKey> = (
  caller: Caller,
  ...args: ChannelArguments<Key>
) => Answer<Key> | Promise<Answer<Key>>;

type SendHandler<Key extends SendKey> = (caller: Caller, ...args: ChannelArguments<Key>) => void;

type Lists = typeof CHANNEL_LISTS;
type ServedKey<Subject extends keyof Lists> = keyof Lists[Subject] & (RequestKey | SendKey);

/** One handler for each channel of the subject that pages ask or send on; fewer or more don't compile. */
export type HandlersOf<Subject extends keyof Lists> = {
  readonly [Key in ServedKey<Subject>]: Key extends RequestKey
    ? RequestHandler<Key>
    : Key extends SendKey
      ? SendHandler<Key>
      : never;
};

/** The parts of the core that serve the channels. Each is asked only for those of its own subject. */
export type ServingParts = {
  readonly [Subject in keyof Lists as ServedKey<Subject> extends never ? never : Subject]: {
    readonly handlers: HandlersOf<Subject>;
  };
};
