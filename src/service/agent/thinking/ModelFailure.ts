/** What a retry needs in order to succeed. */
export type Remedy =
  | { readonly with: 'less' }
  | { readonly with: 'no pictures' }
  | { readonly with: 'time'; readonly s?: number }
  /** The server is still loading the model. */
  | { readonly with: 'patience' };

/** Failure of the model or its server. The message is a sentence for the user. */
export class ModelFailure extends Error {
  override readonly name = 'ModelFailure';

  constructor(
    message: string,
    readonly remedy?: Remedy,
  ) {
    super(message);
  }
}

/** Maximum number of characters quoted from a server's error message. */
export const MAX_REASON_LENGTH = 300;

const TOO_LONG =
  /context|n_ctx|too (?:long|large|big|many)|(?:max|limit|exceed|reduce).*(?:length|size|tokens?\b)|(?:length|size|tokens?\b).*(?:max|limit|exceed)/i;

/** Returns what a retry needs, judged by the wording of the error. Undefined if a retry wouldn't help. */
export function remedyFor(reason: string): Remedy | undefined {
  if (TOO_LONG.test(reason)) return { with: 'less' };
  return /image|vision|multimodal|content.*(?:string|type)/i.test(reason)
    ? { with: 'no pictures' }
    : undefined;
}
