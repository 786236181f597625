// Markdown files of the operations console, edited in the window. Only the folder that the console itself names is open,
// and only files read in this launch may be written.
import { randomUUID } from 'node:crypto'
import { realpath, rename, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, normalize, sep } from 'node:path'
import type { MarkdownRead, Written } from '../../bridge/families/mdext.ts'
import { readTextFile } from '../files/readTextFile.ts'

const OPS_HEALTH_URL = 'http://127.0.0.1:8765/api/health'
const ROOT_KEPT = 60_000
const MOST_TEXT = 5_000_000

let root: { path: string; at: number } | null = null
const read = new Set<string>()

export async function allowedRoot(now = Date.now(), health = OPS_HEALTH_URL): Promise<string | null> {
  if (root && now - root.at < ROOT_KEPT) return root.path
  try {
    const answer = await fetch(health, { signal: AbortSignal.timeout(3000) })
    const told = answer.ok ? ((await answer.json()) as { workspace_root?: unknown } | null)?.workspace_root : null
    if (typeof told === 'string' && isAbsolute(told)) root = { path: normalize(told), at: now }
  } catch {
    // The last known folder stays open while the console restarts.
  }
  return root?.path ?? null
}

/** The real place of a file that may not exist yet, so that no link leads out of the folder. */
async function realPlace(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    return join(await realpath(dirname(path)).catch(() => dirname(path)), basename(path))
  }
}

type Checked = { path: string } | { refusal: string }
export async function checkPath(path: string): Promise<Checked> {
  if (!path || !isAbsolute(path)) return { refusal: 'path must be absolute' }
  if (!path.endsWith('.md')) return { refusal: 'only .md files can be edited externally' }
  if (path.includes('..')) return { refusal: 'path traversal refused' }
  const allowed = await allowedRoot()
  if (!allowed) return { refusal: 'the ops console is not reachable, so external editing is disabled' }
  const [place, top] = await Promise.all([realPlace(normalize(path)), realPlace(allowed)])
  if (place !== top && !place.startsWith(top.endsWith(sep) ? top : top + sep)) return { refusal: 'path is outside the ops workspace' }
  return { path: place }
}

const message = (error: unknown) => (error instanceof Error ? error.message : String(error))

export async function readMarkdown(path: string): Promise<MarkdownRead> {
  const checked = await checkPath(path)
  if ('refusal' in checked) return { ok: false, error: checked.refusal }
  try {
    const content = await readTextFile(checked.path)
    read.add(checked.path)
    return { ok: true, content }
  } catch (error) {
    return { ok: false, error: `could not read the file: ${message(error)}` }
  }
}

export async function writeMarkdown(path: string, content: unknown): Promise<Written> {
  const checked = await checkPath(path)
  if ('refusal' in checked) return { ok: false, error: checked.refusal }
  if (!read.has(checked.path)) return { ok: false, error: 'refusing to write a file this session never read' }
  if (typeof content !== 'string' || content.length > MOST_TEXT) return { ok: false, error: 'invalid content' }
  const temporary = `${checked.path}.${randomUUID().slice(0, 8)}.ombritmp`
  try {
    await writeFile(temporary, content)
    await rename(temporary, checked.path)
    return { ok: true }
  } catch (error) {
    await rm(temporary, { force: true })
    return { ok: false, error: `could not save: ${message(error)}` }
  }
}
