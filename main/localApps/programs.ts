// Programs of this computer among the connected apps: choosing one, telling what it is, starting it.
import { spawn } from 'node:child_process'
import { constants, existsSync } from 'node:fs'
import { access, readFile, rm, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { LocalAppToLaunch, PickedLocalApp } from '../../bridge/families/localApp.ts'
import type { Result } from '../../shared/records/common.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { type PickOptions, platform } from '../platform/contract.ts'
import { runProgram, runScript } from './script.ts'

const ICON_SIZE = 128
/** Programs that stay open have started; only a quick failure is one. */
const WELL_MS = 1500
const onMac = () => platform().host.os === 'darwin'

const CHOICES: Readonly<Record<string, Partial<PickOptions>>> = {
  darwin: { startAt: '/Applications', filters: [{ name: 'Applications', extensions: ['app'] }] },
  win32: { filters: [{ name: 'Programs', extensions: ['exe', 'lnk', 'bat', 'cmd'] }] },
  // Programs have no ending here.
  linux: { startAt: '/usr/share/applications' },
}

export async function pickLocalApp(): Promise<PickedLocalApp | null> {
  const { host, dialogs } = platform()
  try {
    const [path] = await dialogs.pick('file', { title: 'Add local app', ...CHOICES[host.os], over: dialogParent() })
    return path ? await describeLocalApp(path) : null
  } catch (fault) {
    console.error('[localApp:pick] dialog failed:', fault)
    throw fault
  }
}

/** null for what is no program. */
export async function describeLocalApp(appPath: string): Promise<PickedLocalApp | null> {
  if (!existsSync(appPath) || (onMac() && !appPath.endsWith('.app'))) return null
  if (!onMac()) return { title: await titleOf(appPath), appPath, bundleId: null, iconPngBase64: null }
  const [bundleId, icon] = await Promise.all([readInfo(appPath, 'CFBundleIdentifier'), captureAppIcon(appPath)])
  return { title: basename(appPath, '.app'), appPath, bundleId, iconPngBase64: icon && Buffer.from(icon).toString('base64') }
}

async function titleOf(path: string): Promise<string> {
  const name = basename(path).replace(/\.(?:exe|lnk|bat|cmd|desktop)$/i, '')
  if (!path.endsWith('.desktop')) return name
  const entry = await readFile(path, 'utf8').catch(() => '')
  return /^Name=(.+)$/m.exec(entry)?.[1]?.trim() || name
}

async function readInfo(bundle: string, key: string): Promise<string | null> {
  const info = join(bundle, 'Contents/Info')
  const told = await runProgram('/usr/bin/defaults', ['read', info, key], 2000).catch(() => '')
  if (told) return told
  const text = await readFile(`${info}.plist`, 'utf8').catch(() => '')
  return new RegExp(`<key>${key}</key>\\s*<string>([^<]+)</string>`).exec(text)?.[1]?.trim() || null
}

async function captureAppIcon(bundle: string): Promise<Uint8Array | null> {
  const drawn = await platform().system.thumbnail(bundle, ICON_SIZE)
  if (drawn?.length) return drawn
  const name = await readInfo(bundle, 'CFBundleIconFile')
  if (!name) return null
  for (const file of [name, `${name}.icns`].map((each) => join(bundle, 'Contents/Resources', each))) {
    if (!existsSync(file)) continue
    const png = join(platform().host.tempFolder, `zv-icon-${Date.now()}.png`)
    try {
      await runProgram('/usr/bin/sips', ['-s', 'format', 'png', '-Z', String(ICON_SIZE), file, '--out', png], 4000)
      return await readFile(png)
    } catch {
      // The next one may be readable.
    } finally {
      await rm(png, { force: true })
    }
  }
  return null
}

export async function launchLocalApp({ appPath, bundleId, title }: LocalAppToLaunch): Promise<Result> {
  if (!onMac()) return appPath ? openProgram(appPath) : { ok: false, error: 'No app path on the connected app.' }
  const open = (...args: string[]) =>
    runProgram('/usr/bin/open', args, 5000).then(
      (): Result => ({ ok: true }),
      (fault: Error): Result => ({ ok: false, error: fault.message }),
    )
  let answer: Result = { ok: false, error: 'No appPath or bundleId on the connected app.' }
  if (bundleId) answer = await open('-b', bundleId)
  if (!answer.ok && appPath) answer = await open('-a', appPath)
  if (answer.ok) await showWindows(await processName({ appPath, bundleId, title }))
  return answer
}

async function processName({ appPath, bundleId, title }: LocalAppToLaunch): Promise<string> {
  const script = 'tell application "System Events" to return name of first process whose bundle identifier is (item 1 of argv)'
  const told = bundleId ? await runScript(script, [bundleId]).catch(() => '') : ''
  return told || (appPath ? basename(appPath, '.app') : title)
}

async function showWindows(name: string): Promise<void> {
  if (!name) return
  const process = 'tell application "System Events" to tell process (item 1 of argv) to'
  await runScript(`${process} set visible to true`, [name]).catch(() => {})
  await runScript(`${process} set value of attribute "AXMinimized" of window 1 to false`, [name]).catch(() => {})
}

/** Only macOS tells; elsewhere a program would be started again instead of brought to the front. */
export async function isLocalAppRunning({ appPath, title }: Pick<LocalAppToLaunch, 'appPath' | 'title'>): Promise<boolean> {
  const name = appPath ? basename(appPath, '.app') : title
  if (!onMac() || !name) return false
  const script = 'tell application "System Events" to return exists (process (item 1 of argv))'
  return (await runScript(script, [name], 2000).catch(() => '')) === 'true'
}

/** Away from macOS: a program starts by itself, anything else with what the system has for it. */
export async function openProgram(path: string): Promise<Result> {
  if (platform().host.os !== 'linux') return platform().system.openPath(path)
  if (path.endsWith('.desktop')) return start('gio', ['launch', path])
  const isProgram = await Promise.all([stat(path), access(path, constants.X_OK)]).then(
    ([found]) => found.isFile(),
    () => false,
  )
  return isProgram ? start(path, []) : platform().system.openPath(path)
}

function start(program: string, args: readonly string[]): Promise<Result> {
  return new Promise((done) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', cwd: homedir() })
    const well = setTimeout(() => done({ ok: true }), WELL_MS)
    const end = (ok: boolean) => {
      clearTimeout(well)
      done(ok ? { ok } : { ok: false, error: 'The program could not be started.' })
    }
    child.on('error', () => end(false))
    child.on('exit', (code) => end(code === 0))
    child.unref()
  })
}
