import childProcess from 'node:child_process';
import { syncBuiltinESMExports } from 'node:module';
import { basename } from 'node:path';

// Lets the core run as on a Mac. `MacDesktop` passes this file to Node, which loads it before the core. The
// core's child processes load it as well, but must not change.
if (/dist.main.index\.js$/.test(process.argv[1] ?? '')) {
  // Loaded first, because the library needs native code for the real platform.
  await import('sharp');
  Object.defineProperty(process, 'platform', { value: 'darwin' });
  // The core searches its native program in the working folder.
  process.chdir(process.env.MAC_DESKTOP);
  const { spawn } = childProcess;
  // The programs of the system are replaced by those of `MacDesktop`, which are found by their names.
  const replaced = (program) => {
    if (program === '/bin/zsh') return '/bin/sh';
    return program.startsWith('/usr/sbin/') ? basename(program) : program;
  };
  childProcess.spawn = (program, ...rest) => spawn(replaced(program), ...rest);
  syncBuiltinESMExports();
}
