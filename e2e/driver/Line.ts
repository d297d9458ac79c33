import type { AddressInfo } from 'node:net';
import { connect, createServer, type Server, type Socket } from 'node:net';

/** Connects an app to a service, and can be cut as the network of a sleeping laptop is. */
export class Line {
  readonly #sockets = new Set<Socket>();
  #isCut = false;

  private constructor(private readonly server: Server) {}

  static async start(port: number): Promise<Line> {
    const server = createServer();
    const line = new Line(server);
    server.on('connection', (page) => {
      if (line.#isCut) {
        page.destroy();
        return;
      }
      const service = connect(port, 'localhost');
      for (const [socket, other] of [
        [page, service],
        [service, page],
      ] as const) {
        line.#sockets.add(socket);
        // The "close" event follows.
        socket.on('error', () => {});
        socket.on('close', () => {
          line.#sockets.delete(socket);
          other.destroy();
        });
        socket.pipe(other);
      }
    });
    await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
    return line;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  cut(): void {
    this.#isCut = true;
    for (const socket of this.#sockets) socket.destroy();
  }

  restore(): void {
    this.#isCut = false;
  }

  end(): void {
    this.cut();
    this.server.close();
  }
}
