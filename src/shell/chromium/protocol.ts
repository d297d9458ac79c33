import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** Name of a command of the browser's DevTools protocol. */
export type Command = keyof Commands;

/** Parameters of a command, as a tuple that is empty if the command has none. */
export type Params<Name extends Command> = Commands[Name]['paramsType'];

export type Result<Name extends Command> = Commands[Name]['returnType'];

/** Event of the protocol. Comparing `method` with a name tells the compiler which `params` the event has. */
export type ProtocolEvent = {
  [Name in keyof Events]: { readonly method: Name; readonly params: Events[Name][number] };
}[keyof Events];
