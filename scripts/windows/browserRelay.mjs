import { spawn } from 'node:child_process';
import { createServer } from 'node:net';

/** Time in ms that a browser has to save its profile after `browser.exe` has closed its pipe. */
const CLOSING_MS = 3000;

/**
 * Starts a Linux browser for each `browser.exe` that connects, and forwards the messages of its two pipes.
 * Resolves with the port.
 */
export function startBrowserRelay({ program, linuxPathOf, home }) {
  const running = new Set();
  process.on('exit', () => running.forEach(killGroup));
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let received = Buffer.alloc(0);
    const args = [];
    const readArguments = (data) => {
      received = Buffer.concat([received, data]);
      for (let end = received.indexOf(0); end >= 0; end = received.indexOf(0)) {
        const argument = received.toString('utf8', 0, end);
        received = received.subarray(end + 1);
        if (argument === '') {
          socket.off('data', readArguments);
          runBrowser(socket, received);
          return;
        }
        args.push(argument.replace(/(?<==)[a-z]:\\.*/is, linuxPathOf));
      }
    };
    const runBrowser = (socket, firstCommands) => {
      const browser = spawn(program, [...args, '--no-sandbox', '--test-type'], {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        detached: true,
        env: { ...process.env, HOME: home },
      });
      running.add(browser);
      const [, , , commands, events] = browser.stdio;
      // Writing fails if the browser has ended, and its `exit` event closes the socket.
      commands.on('error', () => {});
      commands.write(firstCommands);
      socket.pipe(commands);
      // `browser.exe` must not end before the browser, because the app then deletes or reuses the profile.
      events.pipe(socket, { end: false });
      browser.on('exit', () => socket.destroy());
      socket.on('end', () => setTimeout(() => socket.destroy(), CLOSING_MS).unref());
      socket.on('close', () => {
        running.delete(browser);
        killGroup(browser);
      });
    };
    socket.on('error', () => {});
    socket.on('data', readArguments);
  });
  return new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(server.address().port)));
}

function killGroup({ pid }) {
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // All processes of the group have already ended.
  }
}
