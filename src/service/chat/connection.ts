import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
import type { ClientFrame, ServiceFrame } from '../../shared/protocol/frames';
import { asFailure, invalid, ServiceFailure, unauthorized } from '../failure';
import { addressOf } from '../http/address';
import { Fields } from '../http/Fields';
import type { Service } from '../service';
import { asPast } from './ActiveRun';
import { type Client, forOnlookers } from './Clients';
import { clientFrameOf } from './clientFrame';

/** Lets a page into a chat. Refusals travel as close codes: a page can't read a failed handshake. */
export function connect(service: Service, socket: WebSocket, request: IncomingMessage): void {
  // Without a listener a broken connection would end the process; the close that follows says enough.
  socket.on('error', () => {});
  try {
    const { path, query } = addressOf(request);
    const client = clientFor(service, socket, path, query);
    socket.on('close', service.clients.add(client));
    socket.on('message', (data) => receive(service, client, data.toString()));
    catchUp(service, client, query.get('run_id'), Number(query.get('since_seq')) || 0);
  } catch (error) {
    const { status, code } = asFailure(error);
    // After 4400, 4401 and 4404 a page does not come back by itself; after 4500 it tries again.
    socket.close(4000 + status, code);
  }
}

function clientFor(service: Service, socket: WebSocket, path: string, query: URLSearchParams): Client {
  const caller = service.accounts.callerOf(query.get('token') ?? '');
  if (!caller) throw unauthorized();
  const [, chatId = ''] = /^\/ws\/chats\/([^/]+)$/.exec(path) ?? [];
  const chat = service.chatFor(caller.user, chatId);
  const machineId = query.get('machine_id');
  if (!machineId) throw invalid('The machine is not named.');
  return {
    chatId: chat.id,
    projectId: chat.project_id,
    userId: caller.user.id,
    sessionId: caller.sessionId,
    machineId,
    send: (frame: ServiceFrame) => socket.send(JSON.stringify(frame)),
    close: (code, reason) => socket.close(code, reason),
  };
}

/** Sends what the page has missed: the rest of the run that it knows, and all of one that it doesn't. */
function catchUp(service: Service, client: Client, runId: string | null, seen: number): void {
  const active = service.activeRuns.in(client.chatId);
  if (runId !== null && runId !== active?.id && service.runs.isIn(client.chatId, runId)) {
    for (const frame of service.runs.eventsAfter(runId, seen)) client.send(asPast(frame));
  }
  if (!active) return;
  for (const frame of active.framesAfter(runId === active.id ? seen : 0)) {
    client.send(active.userId === client.userId ? frame : forOnlookers(frame));
  }
}

function receive(service: Service, client: Client, data: string): void {
  let fields = new Fields({});
  try {
    fields = Fields.parse(data);
    answer(service, client, clientFrameOf(fields));
  } catch (error) {
    const { code, message } = asFailure(error);
    const { client_run_id } = fields.all;
    // A page that is told which start was refused gives the user the message back.
    const start = typeof client_run_id === 'string' ? { client_run_id } : {};
    client.send({ type: 'error', code, message, ...start });
  }
}

function answer(service: Service, client: Client, frame: ClientFrame): void {
  const run = service.activeRuns.in(client.chatId);
  switch (frame.type) {
    case 'ping':
      client.send({ type: 'pong' });
      return;
    case 'run.start':
      service.activeRuns.start(client, frame);
      return;
    case 'run.cancel':
      if (run?.id === frame.run_id) run.cancel();
      return;
    case 'run.resume':
      // The connection has brought everything that was missed, so only an unknown run is worth a word.
      if (!service.runs.isIn(client.chatId, frame.run_id)) {
        const error = { message: 'The local service does not know this run.' };
        client.send({ type: 'run.resume_failed', run_id: frame.run_id, error });
      }
      return;
    default:
      if (!run?.receive(client, frame)) {
        throw new ServiceFailure(404, 'unknown_call_id', 'Nothing waits for this answer.');
      }
  }
}
