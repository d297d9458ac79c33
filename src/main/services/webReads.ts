/** Files that lie on the web, for the document viewers. */
export interface WebReadServices {
  /** Every failure rejects with a sentence for the user. */
  readUrlToBuffer(address: string, readId: string): Promise<Uint8Array>;
  cancelUrlRead(readId: string): void;
}
