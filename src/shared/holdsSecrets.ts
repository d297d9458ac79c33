/** `dolva.json` is the app's own file with the sign-in. */
const SECRET_NAMES =
  /^(?:.*passw.*|.*kennwort.*|dolva\.json|\.env.*|.*\.(?:env|pem|key|pfx|p12)|id_.*|credentials(?:\..*)?|\.git-credentials|\.gitconfig|[._]netrc|\.npmrc|\.pypirc|\.pgpass)$/is;
/** Its addresses of servers may contain passwords. */
const REPOSITORY_SETTINGS = /(?:^|[\\/])\.git[\\/]config$/i;

/** Whether a file usually contains passwords or keys, which must not reach the model's server unasked. */
export function holdsSecrets(path: string): boolean {
  return SECRET_NAMES.test(path.replace(/^.*[\\/]/s, '')) || REPOSITORY_SETTINGS.test(path);
}
