import { runProcess } from '../process';

// Prints the id of a command that ignores requests to terminate, and runs until it is killed.
const script = 'trap "" TERM; echo $$; while sleep 1; do :; done';
void runProcess({
  file: 'bash',
  args: ['-c', script],
  timeoutMs: 60_000,
  onData: (_stream, text) => process.stdout.write(text),
});
