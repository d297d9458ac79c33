// The core as `npm run dev` starts it. Windows has no signals: SIGTERM would end the core at once, with what it was about
// to save. So the core is sent the signal's name, and acts as if the signal had come.
process.on('message', (signal) => process.emit(signal));
// Waiting for a message must not keep the core running.
process.channel?.unref();
await import('../dist/main/index.js');
