// The one folder that holds everything kept on this computer, and the small JSON files in it.
import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, writeSync } from 'node:fs'
import { dirname, join } from 'node:path'

let folder: string | null = process.env.ZV_TEST_USER_DATA ?? null

/** Called once by the start, before anything reads or writes. */
export function setUserDataDir(path: string): void {
  folder = path
}

export function userDataDir(): string {
  if (!folder) throw new Error('The user-data folder has not been chosen yet.')
  return folder
}

/** A path below the user-data folder. */
export function userDataPath(...parts: string[]): string {
  return join(userDataDir(), ...parts)
}

const CURRENT = 'ombrix'
const LEGACY = ['Zorvane', 'Vellicor'] as const

export interface FolderTools {
  exists(path: string): boolean
  /** Throws when the system refuses. */
  rename(from: string, to: string): void
  isNonEmpty(path: string): boolean
  /** Leaves a link under the old name, so that older builds and scripts still find the folder. */
  linkBack(from: string, to: string): void
}
export interface FolderChoice {
  dir: string
  outcome: 'default' | 'both-exist' | 'rename-failed' | 'migrated' | 'rolled-back'
}

/** Chooses the folder below the system's application-data folder, taking over that of an earlier release. */
export function resolveUserDataDir(appData: string, tools: FolderTools, joinPath: (...parts: string[]) => string = join): FolderChoice {
  const current = joinPath(appData, CURRENT)
  const legacy = LEGACY.map((name) => joinPath(appData, name)).find((path) => tools.exists(path))
  if (!legacy) return { dir: current, outcome: 'default' }
  if (tools.exists(current)) return { dir: legacy, outcome: 'both-exist' }
  try {
    tools.rename(legacy, current)
  } catch {
    return { dir: legacy, outcome: 'rename-failed' }
  }
  if (tools.isNonEmpty(current)) {
    try {
      tools.linkBack(legacy, current)
    } catch {
      // The link is a convenience for older builds; the data is where it belongs.
    }
    return { dir: current, outcome: 'migrated' }
  }
  try {
    tools.rename(current, legacy)
  } catch {
    return { dir: current, outcome: 'migrated' }
  }
  return { dir: legacy, outcome: 'rolled-back' }
}

// ── small files, of which some hold what nobody can type in again ─────────────
export interface SetAside {
  name: string
  keptAs: string
}
const setAside: SetAside[] = []
const watchers = new Set<(file: SetAside) => void>()

/** Hears of each unreadable file once, also of those that were met earlier. */
export function onFileSetAside(run: (file: SetAside) => void): () => void {
  watchers.add(run)
  for (const file of setAside) run(file)
  return () => void watchers.delete(run)
}

/** Files that are there and could not be read at all, be it for a moment: nobody writes over them. */
const unread = new Set<string>()

/**
 * The parsed file, or undefined when there is none. A broken one goes aside first: its reader takes it for missing, and would write
 * over what is left of it.
 */
export function readJsonFile(name: string): unknown {
  const path = userDataPath(name)
  let text: string
  try {
    text = readFileSync(path, 'utf8')
    unread.delete(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    console.error(`[files] ${name} could not be read:`, error)
    unread.add(path)
    return undefined
  }
  try {
    return JSON.parse(text)
  } catch (error) {
    console.error(`[files] ${name} is damaged:`, error)
  }
  const file = { name, keptAs: `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, '-')}` }
  try {
    renameSync(path, file.keptAs)
  } catch {
    unread.add(path)
    return undefined
  }
  setAside.push(file)
  for (const run of [...watchers]) run(file)
  return undefined
}

/** Replaces the file as a whole: a stop half-way leaves the old one. */
export function writeJsonFile(name: string, value: unknown): void {
  const path = userDataPath(name)
  if (unread.has(path) && existsSync(path))
    throw new Error(`The file ${name} could not be read, so it was not written over. Check its permissions and start again.`)
  writeFileWhole(path, JSON.stringify(value, null, 2))
}

export function writeFileWhole(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true })
  const temporary = `${path}.writing`
  try {
    const file = openSync(temporary, 'w', 0o600)
    try {
      const bytes = typeof content === 'string' ? Buffer.from(content) : content
      for (let at = 0; at < bytes.length; ) at += writeSync(file, bytes, at)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(temporary, path)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}
