import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach } from 'vitest';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

/**
 * Returns the response to a command of Archicad or of the add-on. If it is undefined, nothing is sent, and an
 * error is sent as text instead of JSON.
 */
export type ArchicadAnswer = (command: string, parameters: unknown) => unknown;

/** Simulates an Archicad with the given responses until the test ends. Returns its port. */
export async function answerAsArchicad(answer: ArchicadAnswer): Promise<number> {
  const server = createServer(async (request, response) => {
    const { command, parameters } = JSON.parse(Buffer.concat(await request.toArray()).toString());
    const { addOnCommandId, addOnCommandParameters } = parameters ?? {};
    const reply = addOnCommandId
      ? answer(addOnCommandId.commandName, addOnCommandParameters)
      : answer(command, parameters);
    if (reply !== undefined) response.end(reply instanceof Error ? String(reply) : JSON.stringify(reply));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  ends.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return (server.address() as AddressInfo).port;
}

/** Returns a response of Archicad itself. */
export const answered = (result: object) => ({ succeeded: true, result });
/** Returns a response of the add-on. */
export const done = (response: object) => answered({ addOnCommandResponse: response });
export const refused = (code: number, message?: string) => ({ succeeded: false, error: { code, message } });
