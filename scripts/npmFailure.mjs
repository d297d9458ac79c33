const { platform } = process;
/** Explanations for npm's error codes. */
const REASONS = [
  [/ENOSPC|EDQUOT/, () => 'the disk is full'],
  [
    /\b(?:EACCES|EPERM|EROFS|EBUSY)\b/,
    (path) =>
      platform === 'win32'
        ? `${path} is open in a program, or may not be changed; close Dolva, and whatever else uses this folder`
        : `there is no permission to write to ${path}`,
  ],
  [
    /\b(?:ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ERR_SOCKET_TIMEOUT|EIDLETIMEOUT|ENETUNREACH|EHOSTUNREACH)\b/,
    () =>
      'the package registry can’t be reached; check the connection, and npm’s settings if there is a proxy',
  ],
  [
    /SELF_SIGNED_CERT|UNABLE_TO_(?:GET_ISSUER|VERIFY)|CERT_HAS_EXPIRED/,
    () => 'the registry’s certificate isn’t trusted; name the one of your network in NODE_EXTRA_CA_CERTS',
  ],
];

/**
 * Returns the reason why npm failed. Only considers the final error, because npm also prints warnings and
 * errors from which it has recovered.
 */
export function npmFailureIn(printed, folder) {
  const errors = Array.from(printed.matchAll(/^npm (?:error|ERR!) ?(.*)$/gm), ([, line]) => line.trim());
  const partOf = (name) => errors.find((line) => line.startsWith(`${name} `))?.slice(name.length + 1);
  // npm prints this command if its cache belongs to root.
  const chown = errors.find((line) => line.startsWith('sudo chown '));
  if (chown) return `npm’s cache belongs to another user. Run this command, then start again:\n${chown}`;
  const log = /A complete log of this run can be found in: (.*)/.exec(printed)?.[1];
  const ending = log ? `. npm’s log: ${log}` : '';
  const code = partOf('code') ?? printed;
  const known = REASONS.find(([pattern]) => pattern.test(code));
  if (known) return known[1](partOf('path') ?? folder) + ending;
  const message = errors.find((line) => line !== '' && !/^(?:code|errno|syscall|path) /.test(line));
  return (message ?? 'npm reports no reason').replace(/\.$/, '') + ending;
}
