import type { ClientFrame, ServiceFrame } from '../../../../shared/protocol/frames';

/** A WebSocket whose other end the test plays. */
export class ScriptedSocket extends EventTarget {
  readonly OPEN = 1;
  readyState = 0;
  readonly sent: ClientFrame[] = [];

  constructor(readonly address: string) {
    super();
  }

  /** What the chat client takes for the web engine's own; it uses no more than stands here. */
  get asWebSocket(): WebSocket {
    return this as unknown as WebSocket;
  }

  open(): void {
    this.readyState = 1;
    this.dispatchEvent(new Event('open'));
  }

  receive(...frames: readonly ServiceFrame[]): void {
    for (const frame of frames) this.#emit('message', { data: JSON.stringify(frame) });
  }

  /** The service, or the network, ends the connection. */
  drop(code = 1006, reason = ''): void {
    this.readyState = 3;
    this.#emit('close', { code, reason });
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text) as ClientFrame);
  }

  close(): void {
    this.readyState = 3;
  }

  #emit(type: string, fields: object): void {
    this.dispatchEvent(Object.assign(new Event(type), fields));
  }
}
