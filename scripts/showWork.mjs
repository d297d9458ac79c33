import { spawn } from 'node:child_process';

const SHOW = `
  const [, what, parent, isTerminal] = process.argv;
  const began = Date.now();
  setInterval(() => {
    if (process.ppid !== Number(parent)) process.exit();
    const seconds = Math.round((Date.now() - began) / 1000);
    if (isTerminal) process.stdout.write('\\r' + what + ' … ' + seconds + ' s');
    else if (seconds % 15 === 0) console.log(what + ' … ' + seconds + ' s');
  }, 1000);
`;

/**
 * Runs work and shows its duration in the terminal. The display needs a separate process, because some work
 * blocks this one.
 */
export async function showWork(what, work) {
  const isTerminal = Boolean(process.stdout.isTTY);
  process.stdout.write(`${what} …${isTerminal ? '' : '\n'}`);
  const began = Date.now();
  const clock = spawn(process.execPath, ['-e', SHOW, what, process.pid, isTerminal ? 'yes' : ''], {
    stdio: ['ignore', 'inherit', 'ignore'],
  });
  try {
    return await work();
  } finally {
    clock.kill();
    const seconds = Math.round((Date.now() - began) / 1000);
    if (isTerminal) process.stdout.write(`\r${what} … ${seconds} s\n`);
  }
}
