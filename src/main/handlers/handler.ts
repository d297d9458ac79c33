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
export type RequestHandler<Key extends RequestKey> = (
  caller: Caller,
  ...args: ChannelArguments<Key>
) => Answer<Key> | Promise<Answer<Key>>;

export type SendHandler<Key extends SendKey> = (caller: Caller, ...args: ChannelArguments<Key>) => void;

export type AllHandlers = { readonly [Key in RequestKey]: RequestHandler<Key> } & {
  readonly [Key in SendKey]: SendHandler<Key>;
};

/** The handlers of one subject, checked with `satisfies` where they stand. */
export type HandlerGroup = Partial<AllHandlers>;
