// Loaded into every Node process before anything else. Wine 8 refuses the socket option behind `setKeepAlive`, and
// without this `fetch` would fail.
const { emitWarning } = process;
process.emitWarning = () => {};
process.binding('tcp_wrap').TCP.prototype.setKeepAlive = () => 0;
process.emitWarning = emitWarning;
