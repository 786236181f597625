// Looks for a newer version of the application, tells every window, and installs it when the user says so.
import { type UpdateState, update } from '../../bridge/families/update.ts'
import { tellWindows } from '../calls/events.ts'
import { platform } from '../platform/contract.ts'
import { detectFlavour } from '../upkeep/flavour.ts'
import { getPrivacyPrefs } from '../upkeep/privacy.ts'
import { fetchRelease, forgetRelease, isNewer, isReleased, type Release, readRelease } from './release.ts'
import { prepareBundle } from './replaceBundle.ts'

const FIRST_MS = 30_000
const AGAIN_MS = 6 * 60 * 60 * 1000

let state: UpdateState = { kind: 'idle' }
let release: Release | null = null
let installer = ''
let working: Promise<void> | null = null
/** The user waits for the answer, so a failure is shown. */
let isAsked = false

export const getCurrentUpdateState = (): UpdateState => state
function show(next: UpdateState): void {
  state = next
  tellWindows(update.onState, next)
}
function fail(fault: unknown): void {
  console.warn('[update]', fault)
  show({ kind: 'error', message: fault instanceof Error ? fault.message : 'The update could not be installed.' })
}

/** Null in a build that looks for nothing: one from the sources, a preview, or one without a download host. */
function versionFile(): string | null {
  const host = process.env.OMBRIX_DOWNLOADS
  const flavour = detectFlavour({ OMBRI_APP: process.env.OMBRI_APP, execPath: process.execPath, appName: 'OmbrixDesk' })
  return host && platform().host.packaged && flavour !== 'preview' ? `${host.replace(/\/$/, '')}/updates/${flavour}.json` : null
}

/** One thing at a time: who asks during it joins. */
function work(task: () => Promise<void>): Promise<void> {
  working ??= task().finally(() => {
    working = null
    isAsked = false
  })
  return working
}

async function look(address: string): Promise<void> {
  const before = state
  show({ kind: 'checking' })
  const { host } = platform()
  let found: Release
  try {
    found = await readRelease(address, `${process.platform}-${process.arch}`)
  } catch (fault) {
    // Without a network, no error at every wake.
    return isAsked ? fail(fault) : show(before)
  }
  if (!isNewer(found.version, host.version)) {
    await forgetRelease().catch(() => {})
    return show({ kind: 'none' })
  }
  release = found
  const { version, releaseNotes } = found
  show({ kind: 'available', version, releaseNotes })
  if (host.os !== 'darwin') await download(found)
}

async function download(found: Release): Promise<boolean> {
  try {
    installer = await fetchRelease(found, (percent) => show({ kind: 'downloading', percent }))
    show({ kind: 'ready', version: found.version, releaseNotes: found.releaseNotes })
    return true
  } catch (fault) {
    fail(fault)
    return false
  }
}

export function checkForUpdates(): void {
  const address = versionFile()
  if (address) {
    isAsked = true
    void work(() => look(address))
  } else show({ kind: 'idle' })
}

/** On macOS, where the user decides before anything is fetched. */
export function downloadAndInstall(): void {
  const found = release
  if (!found || state.kind !== 'available') return
  void work(async () => {
    if (!(await download(found))) return
    try {
      await restartWith(found, async () => prepareBundle(installer, platform().host.executable))
    } catch (fault) {
      fail(fault)
    }
  })
}

export function installUpdateAndRestart(): void {
  const found = release
  if (!found || state.kind !== 'ready') return
  void work(() => restartWith(found, async () => installer).catch(fail))
}

async function restartWith({ file }: Release, program: () => Promise<string>): Promise<void> {
  // It has lain on the disk since, where others can write.
  if (!file || !(await isReleased(installer, file.sha256))) {
    await forgetRelease()
    throw new Error('The download has changed since. It was deleted.')
  }
  const answer = await platform().life.replaceAndRestart(await program())
  if (!answer.ok) throw new Error(answer.error)
}

/** Returns what ends it. */
export function installAutoUpdater(): () => void {
  state = { kind: 'idle' }
  const address = versionFile()
  if (!address) return () => {}
  const check = () => {
    if (getPrivacyPrefs().autoUpdateChecks) void work(() => look(address))
  }
  const first = setTimeout(check, FIRST_MS).unref()
  const again = setInterval(check, AGAIN_MS).unref()
  const remove = platform().life.onWake(check)
  return () => {
    clearTimeout(first)
    clearInterval(again)
    remove()
  }
}
