/** With what another try makes sense. */
export type Remedy =
  | { readonly with: 'less' }
  | { readonly with: 'no pictures' }
  | { readonly with: 'time'; readonly s?: number };

/** Why the model gives no answer, in a sentence for the user. */
export class ModelFailure extends Error {
  override readonly name = 'ModelFailure';

  constructor(
    message: string,
    readonly remedy?: Remedy,
  ) {
    super(message);
  }
}
