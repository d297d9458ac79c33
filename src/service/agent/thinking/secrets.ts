/** Files that usually hold passwords and keys. Whatever is read goes to the model's server. */
export function holdsSecrets(path: string): boolean {
  return /(?:^|[\\/])(?:\.env[^\\/]*|id_[^\\/]*|[^\\/]*\.(?:pem|key))$/i.test(path);
}
