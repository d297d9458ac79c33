/**
 * File whose content is sent to a page. The shell streams it from the disk instead of loading it into memory.
 */
export class FileBytes {
  constructor(readonly path: string) {}
}
