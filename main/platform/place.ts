// One running application a data folder. The first start holds a socket there; a later one hands over its arguments.
import { createHash } from 'node:crypto'
import { accessSync, chmodSync, closeSync, constants, mkdirSync, openSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface Place {
  /** The application is closing: a start that comes now waits for its end and then takes the place itself. */
  close(): void
  leave(): void
}
type Take = (items: readonly string[]) => void

/** Opening a large workspace on a slow disk keeps the first instance busy for a while. */
const PATIENCE = 60_000

/** null: the first instance is running and has our arguments. */
export async function takePlace(folder: string, items: readonly string[], take: Take, patience = PATIENCE): Promise<Place | null> {
  const path = placeIn(folder)
  const claim = join(folder, 'place.claim')
  try {
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY })
    accessSync(folder, constants.W_OK)
  } catch (error) {
    throw new Error(`OmbrixDesk keeps its data in ${folder} and cannot write there (${(error as NodeJS.ErrnoException).code}).`)
  }
  closeToOthers(folder)
  for (;;) {
    if (await handOver(path, items, patience)) return null
    // Between finding a dead socket and replacing it, another start may do the same: one at a time.
    if (!claimed(claim)) {
      await new Promise((done) => setTimeout(done, 50))
      continue
    }
    try {
      if (await handOver(path, items, patience)) return null
      return await hold(path, take)
    } finally {
      rmSync(claim, { force: true })
    }
  }
}

/** Letters, notes and sign-ins lie here, and a home folder may be open to every user of the computer. */
const OWNER_ONLY = 0o700
function closeToOthers(folder: string): void {
  if (process.platform === 'win32') return
  try {
    if (statSync(folder).mode & 0o077) chmodSync(folder, OWNER_ONLY)
  } catch (error) {
    console.error('[start] the data folder could not be closed to other users:', error)
  }
}

function placeIn(folder: string): string {
  const name = `ombrix-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(folder, 'place.sock')
  // Longer socket paths are cut off by the system without an error.
  return path.length < 100 ? path : join(tmpdir(), `${name}.sock`)
}

function claimed(claim: string): boolean {
  try {
    closeSync(openSync(claim, 'wx'))
    return true
  } catch (error) {
    // A folder that nobody may write to would keep us waiting for ever. Windows says the same of a claim that is just going.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST' && process.platform !== 'win32') throw error
    const since = statSync(claim, { throwIfNoEntry: false })?.mtimeMs ?? 0
    if (Date.now() - since > 5000) rmSync(claim, { force: true })
    return false
  }
}

/** False when nobody is there. Whoever takes the call is alive, and two applications on one workspace would destroy it. */
function handOver(path: string, items: readonly string[], patience: number): Promise<boolean> {
  return new Promise((done, fail) => {
    const socket = connect(path)
    socket.on('connect', () => {
      socket.setTimeout(patience, () => {
        fail(new Error('OmbrixDesk is running already but does not answer. End it, then start it again.'))
        socket.destroy()
      })
      socket.write(`${JSON.stringify(items)}\n`)
    })
    socket.on('data', (answer) => {
      if (String(answer) === 'wait') return void socket.setTimeout(0)
      socket.destroy()
      done(true)
    })
    socket.on('error', () => {})
    socket.on('close', () => done(false))
  })
}

async function hold(path: string, take: Take): Promise<Place> {
  if (process.platform !== 'win32') rmSync(path, { force: true })
  const waiting = new Set<Socket>()
  let closing = false
  const server = createServer((socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('error', () => socket.destroy())
    socket.on('data', (data) => {
      text += data
      if (!text.endsWith('\n')) return
      if (closing) {
        waiting.add(socket)
        return void socket.write('wait')
      }
      socket.end('taken')
      try {
        const items: unknown = JSON.parse(text)
        if (Array.isArray(items)) take(items.filter((item) => typeof item === 'string'))
      } catch {
        console.error('[start] a second start sent unreadable arguments')
      }
    })
  })
  await new Promise<void>((done, fail) => {
    server.once('error', fail)
    server.listen(path, done)
  })
  server.unref()
  return {
    close: () => {
      closing = true
    },
    leave() {
      // Closing removes the socket's file too, and must come first: whoever waited makes a new one at once.
      server.close()
      for (const socket of waiting) socket.destroy()
    },
  }
}
