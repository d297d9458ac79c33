import type { ClientFrame, ServiceFrame } from '../../../../shared/protocol/frames';

/** A WebSocket whose server is played by the test. */
export class ScriptedSocket extends EventTarget {
  readonly OPEN = 1;
  readyState = 0;
  readonly sent: ClientFrame[] = [];

  constructor(readonly address: string) {
    super();
  }

  /** This object as a browser's WebSocket. The chat client uses nothing beyond the members defined here. */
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

  /** Closes the connection as the service or the network would. */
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
