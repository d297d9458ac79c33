type AnyMessage = readonly [kind: string, ...args: unknown[]];

/** A function for each kind of message, which gets the content of the message as its arguments. */
export type Handlers<Message extends AnyMessage> = {
  readonly [Kind in Message[0]]: Extract<Message, readonly [Kind, ...unknown[]]> extends readonly [
    unknown,
    ...infer Args,
  ]
    ? (...args: Args) => void
    : never;
};

export function handle<Message extends AnyMessage>(
  handlers: Handlers<Message>,
  [kind, ...args]: Message,
): void {
  // The type of the message guarantees that the arguments match its kind, but TypeScript can't infer it here.
  (handlers as Readonly<Record<string, (...args: readonly unknown[]) => void>>)[kind]?.(...args);
}
