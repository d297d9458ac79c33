import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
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
  mkdirSync(home, { recursive: true });
  const runBrowser = (socket, args) => {
    const browser = spawn(program, [...args, '--no-sandbox', '--test-type'], {
      // The browser creates files with relative paths here, which must not end up in the project.
      cwd: home,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      detached: true,
      env: { ...process.env, HOME: home },
    });
    running.add(browser);
    const [, , , commands, events] = browser.stdio;
    // Writing fails if the browser has ended, and its `exit` event closes the socket.
    commands.on('error', () => {});
    // `browser.exe` must not end before the browser, because the app then deletes or reuses the profile.
    events.pipe(socket, { end: false });
    browser.on('exit', () => socket.destroy());
    socket.on('end', () => {
      commands.end();
      setTimeout(() => socket.destroy(), CLOSING_MS).unref();
    });
    socket.on('close', () => {
      running.delete(browser);
      killGroup(browser);
    });
    return commands;
  };
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    const args = [];
    let commands = null;
    socket.on('error', () => {});
    readTexts(socket, (text) => {
      if (commands) commands.write(`${withLinuxPath(text, linuxPathOf)}\0`);
      // An empty text ends the list of arguments.
      else if (text === '') commands = runBrowser(socket, args);
      else args.push(text.replace(/(?<==)[a-z]:\\.*/is, linuxPathOf));
    });
  });
  return new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(server.address().port)));
}

/** Calls `use` with each text of a stream. Texts end with a zero byte. */
function readTexts(stream, use) {
  let parts = [];
  stream.on('data', (data) => {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      parts.push(data.subarray(start, end));
      use(Buffer.concat(parts).toString());
      parts = [];
      start = end + 1;
    }
    parts.push(data.subarray(start));
  });
}

/** Replaces the folder for downloads in a command for the browser. */
const withLinuxPath = (command, linuxPathOf) =>
  command.replace(/(?<="downloadPath":)"(?:[^"\\]|\\.)*"/, (path) =>
    JSON.stringify(linuxPathOf(JSON.parse(path))),
  );

function killGroup({ pid }) {
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // All processes of the group have already ended.
  }
}
