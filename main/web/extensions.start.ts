// Unpacked browser extensions for the sites shown here. A browser that lets none reach them refuses each, and says so.
import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { ExtensionInfo } from '../../bridge/families/browserExtensions.ts'
import type { Result } from '../../shared/records/common.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { listConnectedApps } from '../db/connectedApps.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { platform, type Session } from '../platform/contract.ts'

interface Entry {
  path: string
  enabled: boolean
}
const FILE = 'browser-extensions.json'
const NOBODY = 'No browser session accepted that extension.'

/** By folder: the id under which each session has taken it. */
const loaded = new Map<string, { session: Session; id: string }[]>()

function entries(): Entry[] {
  const read = readJsonFile(FILE)
  const list = isObject(read) && Array.isArray(read.entries) ? read.entries : []
  return list.flatMap((entry) =>
    isObject(entry) && typeof entry.path === 'string' ? [{ path: entry.path, enabled: entry.enabled === true }] : [],
  )
}
const save = (list: Entry[]) => writeJsonFile(FILE, { entries: list })

function browserSessions(): Session[] {
  let apps: string[] = []
  try {
    apps = listConnectedApps().map(({ id }) => `persist:connectedapp-${id}`)
  } catch {
    // The browser itself still gets them.
  }
  return ['persist:webview-default', ...apps].map((name) => platform().guests.session(name))
}

function readManifest(folder: string): { problem: string } | { manifest: Record<string, unknown> } {
  if (!existsSync(folder)) return { problem: 'That folder does not exist.' }
  const path = join(folder, 'manifest.json')
  if (!existsSync(path)) {
    return {
      problem: 'No manifest.json in that folder. Point at the extension’s own directory — the unpacked folder, not a .crx or a zip.',
    }
  }
  const manifest = parseJson(readFileSync(path, 'utf8').replace(/^\uFEFF/, ''))
  if (!isObject(manifest)) return { problem: 'That manifest.json is not valid JSON.' }
  return manifest.name ? { manifest } : { problem: 'That manifest has no name.' }
}

async function loadInto(folder: string): Promise<Result> {
  const read = readManifest(folder)
  if ('problem' in read) return { ok: false, error: read.problem }
  const taken: { session: Session; id: string }[] = []
  for (const session of browserSessions()) {
    const answer = await session.loadExtension(folder)
    if (answer.ok) taken.push({ session, id: answer.id })
    else if (!taken.length) return { ok: false, error: answer.error }
  }
  if (!taken.length) return { ok: false, error: NOBODY }
  loaded.set(folder, taken)
  return { ok: true }
}

async function unload(folder: string): Promise<void> {
  for (const { session, id } of loaded.get(folder) ?? []) await session.unloadExtension(id).catch(() => {})
  loaded.delete(folder)
}

export function listExtensions(): ExtensionInfo[] {
  const text = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
  return entries().map(({ path, enabled }) => {
    const read = readManifest(path)
    const manifest = 'manifest' in read ? read.manifest : {}
    const id = loaded.get(path)?.[0]?.id
    const action = [manifest.action, manifest.browser_action].find(isObject)
    return {
      path,
      enabled,
      id,
      name: text(manifest.name) ?? basename(path.replace(/[/\\]+$/, '')),
      version: text(manifest.version),
      error: enabled && !id ? ('problem' in read ? read.problem : 'Not loaded.') : undefined,
      browserAction: action && { title: text(action.default_title), popup: text(action.default_popup) },
    }
  })
}

export async function addExtension(path: string): Promise<Result> {
  const read = readManifest(path)
  if ('problem' in read) return { ok: false, error: read.problem }
  if (entries().some((entry) => entry.path === path)) return { ok: false, error: 'That extension is already installed.' }
  const answer = await loadInto(path)
  if (answer.ok) save([...entries(), { path, enabled: true }])
  return answer
}

export async function pickExtension(): Promise<Result | { ok: false; cancelled: true }> {
  const [folder] = await platform().dialogs.pick('folder', {
    title: 'Choose an unpacked extension folder',
    message: 'Pick the folder that contains the extension’s manifest.json.',
    over: dialogParent(),
  })
  return folder ? addExtension(folder) : { ok: false, cancelled: true }
}

export async function setExtensionEnabled(path: string, enabled: boolean): Promise<Result> {
  if (!entries().some((entry) => entry.path === path)) return { ok: false, error: 'That extension is not installed.' }
  if (enabled) {
    const answer = await loadInto(path)
    if (!answer.ok) return answer
  } else await unload(path)
  save(entries().map((entry) => (entry.path === path ? { path, enabled } : entry)))
  return { ok: true }
}

export async function removeExtension(path: string): Promise<Result> {
  await unload(path)
  save(entries().filter((entry) => entry.path !== path))
  return { ok: true }
}

export async function restoreExtensions(): Promise<void> {
  try {
    for (const { path, enabled } of entries()) if (enabled) await loadInto(path)
  } catch (error) {
    console.error('[extensions] restore failed:', error instanceof Error ? error.message : error)
  }
}
