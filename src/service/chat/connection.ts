import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
import type { ClientFrame, ServiceFrame } from '../../shared/protocol/frames';
import { asFailure, invalid, ServiceFailure, unauthorized } from '../failure';
import { addressOf } from '../http/address';
import { Fields } from '../http/Fields';
import type { Service } from '../service';
import type { Caller } from '../storage/Accounts';
import type { Client } from './Clients';
import { clientFrameOf } from './clientFrame';

const MAX_CLOSE_REASON_BYTES = 123;

/**
 * Connects a page to a chat. Refusals are sent as close codes, because a page can't read the response of a
 * failed handshake.
 */
export function connect(service: Service, socket: WebSocket, request: IncomingMessage): void {
  // An error without a listener would end the process. The "close" event that follows is handled instead.
  socket.on('error', () => {});
  try {
    const { path, query } = addressOf(request);
    const caller = service.accounts.callerOf(query.get('token') ?? '');
    if (!caller) throw unauthorized();
    const client = clientFor(service, socket, caller, path, query);
    socket.on('close', service.clients.add(client));
    socket.on('message', (data) => receive(service, client, data.toString()));
    const tokenEnds = setTimeout(() => client.close(4401, 'token expired'), caller.expiresAt - Date.now());
    socket.on('close', () => clearTimeout(tokenEnds));
    catchUp(service, client, query);
  } catch (error) {
    const { status, code, message } = asFailure(error);
    const isShort = Buffer.byteLength(message) <= MAX_CLOSE_REASON_BYTES;
    // After the codes 4400, 4401 and 4404, a page doesn't reconnect automatically. After 4500 it does.
    socket.close(4000 + status, isShort ? message : code);
  }
}

function clientFor(
  service: Service,
  socket: WebSocket,
  caller: Caller,
  path: string,
  query: URLSearchParams,
): Client {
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

/**
 * Sends the events that the page has missed. The page has to request everything else, as with the hosted
 * service.
 */
function catchUp(service: Service, client: Client, query: URLSearchParams): void {
  const runId = query.get('run_id');
  const seen = query.get('since_seq');
  if (runId === null || seen === null || !service.runs.isIn(client.chatId, runId)) return;
  for (const frame of service.runs.eventsAfter(runId, Number(seen) || 0)) client.send(frame);
}

function receive(service: Service, client: Client, data: string): void {
  let fields = new Fields({});
  try {
    fields = Fields.parse(data);
    answer(service, client, clientFrameOf(fields));
  } catch (error) {
    const { code, message } = asFailure(error);
    const { client_run_id } = fields.all;
    // Tells the page which start was refused, so that it can return the message to the user.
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
      if (run?.id === frame.run_id) run.cancel(client.userId);
      return;
    case 'run.resume':
      // Missed events were sent when the page connected, so only an unknown run needs a response.
      if (!service.runs.isIn(client.chatId, frame.run_id)) {
        const error = { message: 'The local service does not know this run.' };
        client.send({ type: 'run.resume_failed', run_id: frame.run_id, error });
      }
      return;
    default:
      if (!run?.receive(client, frame) && !service.activeRuns.receiveAfterStop(client, frame)) {
        throw new ServiceFailure(404, 'unknown_call_id', 'No request is waiting for this answer.');
      }
  }
}
