/** Whether a file usually contains passwords or keys, which must not reach the model's server unasked. */
export function holdsSecrets(path: string): boolean {
  return /(?:^|[\\/])(?:\.env[^\\/]*|id_[^\\/]*|[^\\/]*\.(?:pem|key))$/i.test(path);
}
