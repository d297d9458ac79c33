type AnyMessage = readonly [kind: string, ...args: unknown[]];

/** A function for each kind of message; it gets what the message carries as its arguments. */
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
  // That each kind comes with its own arguments is known to the types of its sender.
  (handlers as Readonly<Record<string, (...args: readonly unknown[]) => void>>)[kind]?.(...args);
}
