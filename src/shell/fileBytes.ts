/** A file handed to a page as its bytes: the shell streams it from the disk and never holds it whole. */
export class FileBytes {
  constructor(readonly path: string) {}
}
