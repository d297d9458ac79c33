// Loaded first in every Node process. Wine 8 rejects the socket option of `setKeepAlive`, which would make
// `fetch` fail.
const { emitWarning } = process;
process.emitWarning = () => {};
process.binding('tcp_wrap').TCP.prototype.setKeepAlive = () => 0;
process.emitWarning = emitWarning;
