// What every area gets: the service it is part of.
import type { Bus, Listener } from './bus.ts'
import type { Database, Query } from './database.ts'
import type { FileStore } from './files.ts'
import type { Jobs } from './jobs.ts'
import type { Limits } from './limits.ts'
import type { Mailer } from './mail.ts'
import type { Secrets } from './secrets.ts'
import type { Settings } from './settings.ts'

export interface Service {
  /** Tells this process from the others of its database. */
  id: string
  settings: Settings
  database: Database
  query: Query
  secrets: Secrets
  limits: Limits
  mail: Mailer
  files: FileStore
  jobs: Jobs
  /** Made anew when its connection breaks. */
  bus(): Bus
  /** Sends a frame to the windows in these rooms. */
  tell(rooms: string | string[], type: string, payload: object, except?: Listener): void
  /** For work that nobody waits for: a failure is a line with this tag, and the end of the service waits for it. */
  inBackground(tag: string, work: Promise<unknown>): void
  /** Closes a person's sockets, which come back and ask for their rights anew. */
  rejoin(...accounts: string[]): void
}

/** What an area keeps for as long as its service runs, shared by its routes and frames. */
export function perService<T>(make: (service: Service) => T): (service: Service) => T {
  const made = new WeakMap<Service, T>()
  return (service) => {
    const known = made.get(service) ?? make(service)
    made.set(service, known)
    return known
  }
}
export const accountRoom = (account: string) => `account:${account}`
