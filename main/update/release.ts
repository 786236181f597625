// What the download host says about the newest version, and its file on this computer. Nothing here is believed before it is checked:
// addresses are secure ones at every step, and a file counts only with the checksum of the release.
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { chmod, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { isObject } from '../../shared/records/common.ts'
import { userDataPath } from '../db/userData.ts'

export interface Release {
  version: string
  releaseNotes?: string
  /** Missing when there is none for this computer. */
  file?: { url: string; sha256: string }
}

const MOST_HOPS = 5
const VERSION = /^\d+(\.\d+)*$/

async function get(address: string, signal?: AbortSignal): Promise<Response> {
  let next = address
  for (let hop = 0; hop < MOST_HOPS; hop++) {
    if (!URL.canParse(next) || new URL(next).protocol !== 'https:') throw new Error('The update is not offered over a secure connection.')
    const reply = await fetch(next, { redirect: 'manual', signal }).catch(() => {
      throw new Error('The download server could not be reached.')
    })
    const moved = reply.status >= 300 && reply.status < 400 && reply.headers.get('location')
    if (!moved && !reply.ok) throw new Error(`The download server answered with ${reply.status}.`)
    if (!moved) return reply
    await reply.body?.cancel()
    next = new URL(moved, next).href
  }
  throw new Error('The download server leads nowhere.')
}

export async function readRelease(address: string, computer: string): Promise<Release> {
  const reply = await get(address, AbortSignal.timeout(30_000))
  const facts: unknown = await reply.json().catch(() => null)
  if (!isObject(facts) || typeof facts.version !== 'string' || !VERSION.test(facts.version))
    throw new Error('The version file could not be read.')
  const { version, releaseNotes, files } = facts
  const file = isObject(files) && Object.hasOwn(files, computer) ? files[computer] : null
  return {
    version,
    ...(typeof releaseNotes === 'string' && { releaseNotes }),
    ...(isObject(file) &&
      typeof file.url === 'string' &&
      typeof file.sha256 === 'string' && { file: { url: file.url, sha256: file.sha256.toLowerCase() } }),
  }
}

export function isNewer(version: string, than: string): boolean {
  const [one, other] = [version, than].map((text) => text.split('.').map((part) => Number.parseInt(part, 10) || 0))
  for (let k = 0; k < Math.max(one?.length ?? 0, other?.length ?? 0); k++) {
    const more = (one?.[k] ?? 0) - (other?.[k] ?? 0)
    if (more) return more > 0
  }
  return false
}

export async function isReleased(path: string, sha256: string): Promise<boolean> {
  const hash = createHash('sha256')
  try {
    for await (const piece of createReadStream(path)) hash.update(piece)
  } catch {
    return false
  }
  return hash.digest('hex') === sha256
}

const folder = () => userDataPath('updates')

/** Gives the path of the checked file. One that an earlier start has fetched is not fetched again. */
export async function fetchRelease({ version, file }: Release, tell: (percent: number) => void): Promise<string> {
  if (!file) throw new Error('There is no download for this computer.')
  const ending = URL.canParse(file.url) ? extname(new URL(file.url).pathname) : ''
  const name = `ombrixdesk-${version}${/^\.\w{1,12}$/.test(ending) ? ending : ''}`
  const path = join(folder(), name)
  await mkdir(folder(), { recursive: true })
  for (const other of await readdir(folder())) if (other !== name) await rm(join(folder(), other), { recursive: true, force: true })
  if (await isReleased(path, file.sha256)) return path

  const reply = await get(file.url)
  const size = Number(reply.headers.get('content-length'))
  let [got, told] = [0, -1]
  const count = new Transform({
    transform(piece: Uint8Array, _, done) {
      got += piece.length
      const percent = size ? Math.min(100, Math.floor((got / size) * 100)) : 0
      if (percent > told) tell(percent)
      told = Math.max(told, percent)
      done(null, piece)
    },
  })
  const part = `${path}.part`
  try {
    if (reply.body) await pipeline(Readable.fromWeb(reply.body as never), count, createWriteStream(part, { mode: 0o600 }))
  } catch (fault) {
    await rm(part, { force: true })
    console.warn('[update] the download broke off:', fault)
    throw new Error('The download broke off.')
  }
  if (!(await isReleased(part, file.sha256))) {
    await rm(part, { force: true })
    throw new Error('The download is not the released file. It was deleted.')
  }
  await rename(part, path)
  // Only now may it run.
  await chmod(path, 0o700)
  return path
}

export const forgetRelease = (): Promise<void> => rm(folder(), { recursive: true, force: true })
