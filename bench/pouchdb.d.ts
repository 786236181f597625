// As much of the peer as the measurements use: it brings no types.
declare module 'pouchdb' {
  export default class PouchDB {
    constructor(folder: string)
    bulkDocs(documents: readonly object[]): Promise<unknown>
    replicate: { to(other: PouchDB, options?: { batch_size: number }): Promise<unknown> }
    close(): Promise<void>
  }
}
