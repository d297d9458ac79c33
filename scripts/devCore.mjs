// Starts the core for `npm run dev`, and for tests on Windows. Windows has no signals, so `SIGTERM` would end
// the core before it has saved its data. Instead, the core receives the name of the signal as a message and
// behaves as if the signal had arrived.
process.on('message', (signal) => process.emit(signal));
// The message channel must not keep the core running.
process.channel?.unref();
await import(`../${process.argv[2] ?? 'dist'}/main/index.js`);
