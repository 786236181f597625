// Finds the installed browser and starts it with a profile of its own, without leaving anything in the user's menus.
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import {
  accessSync,
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statfsSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir, hostname } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { openPipe, type Pipe } from './pipe.ts'

const programs = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable']
const places: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  darwin: ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
    ['', homedir()].map((root) => `${root}/Applications/${name}.app/Contents/MacOS/${name}`),
  ),
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((root) =>
    ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'].map(
      (path) => join(process.env[root] ?? 'C:\\', path),
    ),
  ),
  linux: ['/usr/bin', '/usr/local/bin', '/snap/bin', '/opt/google/chrome'].flatMap((folder) => programs.map((name) => `${folder}/${name}`)),
}

export class NoBrowser extends Error {
  override message =
    'OmbrixDesk needs Chromium, Google Chrome or Microsoft Edge to show its window. Please install one of them (on Debian and Ubuntu: "sudo apt install chromium") and start OmbrixDesk again.'
}

export function findBrowser(): string {
  const runs = (path: string) => {
    try {
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  }
  const chosen = process.env.OMBRIX_BROWSER
  if (chosen) {
    if (runs(chosen)) return chosen
    throw new Error(`There is no browser at "${chosen}", which OMBRIX_BROWSER names.`)
  }
  const onPath = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => programs.map((name) => join(folder, name)))
  const found = [...(process.platform === 'win32' ? [] : onPath), ...(places[process.platform] ?? [])].find(runs)
  if (!found) throw new NoBrowser()
  return found
}

/** Debian's "chromium" is a script that takes longer than many a step of the start, and brings along what the user has set for browsing. */
function behindScript(program: string): { program: string; flags: readonly string[] } {
  const itself = '/usr/lib/chromium/chromium'
  // Whoever names the script wants what it brings along.
  if (process.env.OMBRIX_BROWSER || program !== '/usr/bin/chromium' || !existsSync(itself)) return { program, flags: [] }
  return { program: itself, flags: ['--enable-gpu-rasterization'] }
}

// The browser calls its maker in spite of its switches. Hosts that guests sign in to stay reachable.
const silenced = [
  'update.googleapis.com',
  'clients2.google.com',
  'clientservices.googleapis.com',
  'optimizationguide-pa.googleapis.com',
  'safebrowsing.googleapis.com',
  'android.clients.google.com',
  'mtalk.google.com',
  'edgedl.me.gvt1.com',
  'redirector.gvt1.com',
  'msedge.api.cdp.microsoft.com',
  'config.edge.skype.com',
]

export interface Browser {
  readonly pipe: Pipe
  readonly process: ChildProcess
  readonly ended: Promise<number | null>
  /** What sites should be told in place of the browser's own words; null when these do. */
  userAgent: string | null
  /** Lets the browser write its profile, then makes sure that it is gone; false when it had to be ended. */
  close(): Promise<boolean>
}

export interface BrowserOptions {
  /** Holds the profile and the browser's stand-in for the user's home. */
  folder: string
  headless: boolean
  /** Host name with port, and where it really is. */
  hosts?: Readonly<Record<string, string>>
  features?: readonly string[]
  port?: string | undefined
  /** The user's own folder for what sites offer to save; its name depends on the language. */
  downloads?: () => string
  flags?: readonly string[]
}

export function startBrowser(options: BrowserOptions): Browser {
  const { program, flags } = behindScript(findBrowser())
  if (process.platform === 'linux' && !options.headless && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    throw new Error('OmbrixDesk needs a desktop to show its window on. Set OMBRIX_HEADLESS=1 to run it unseen.')
  }
  const root = process.getuid?.() === 0
  settleProfile(join(options.folder, 'profile'))
  const mapped = [...Object.entries(options.hosts ?? {}), ...silenced.map((host) => [host, '~NOTFOUND'])]
  const child = spawn(
    program,
    [
      ...(options.headless ? ['--headless=new'] : []),
      // The browser refuses to start as root with its sandbox on; "test-type" hides the warning bar that follows.
      ...(root ? ['--no-sandbox', '--test-type'] : []),
      ...(smallSharedMemory() ? ['--disable-dev-shm-usage'] : []),
      `--user-data-dir=${join(options.folder, 'profile')}`,
      '--remote-debugging-pipe',
      // The port is open to every local program: only for tests.
      ...(options.port ? [`--remote-debugging-port=${options.port}`, '--remote-debugging-address=127.0.0.1'] : []),
      '--no-startup-window',
      '--no-first-run',
      '--no-default-browser-check',
      '--no-pings',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      '--disable-breakpad',
      '--disable-domain-reliability',
      '--disable-client-side-phishing-detection',
      '--disable-session-crashed-bubble',
      '--hide-crash-restore-bubble',
      '--metrics-recording-only',
      // Only the browser's own account service asks here; guests sign in by the site's ordinary address.
      '--gaia-url=https://account.invalid',
      `--host-resolver-rules=${mapped.map(([host, to]) => `MAP ${host} ${to}`).join(', ')}`,
      '--js-flags=--enable-experimental-regexp-engine-on-excessive-backtracks',
      ...(options.features?.length ? [`--enable-features=${options.features.join(',')}`] : []),
      // A page kept ready serves no storage but the default one, which neither the window nor its guests use.
      '--disable-features=SpareRendererForSitePerProcess,MediaRouter,Translate,OptimizationHints,SegmentationPlatform,AutofillServerCommunication,CertificateTransparencyComponentUpdater',
      ...flags,
      ...(options.flags ?? []),
    ],
    {
      env: { ...process.env, ...ownHome(join(options.folder, 'home'), options.downloads) },
      stdio: ['ignore', 'ignore', options.port === '0' ? 'inherit' : 'ignore', 'pipe', 'pipe'],
    },
  )
  const pipe = openPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const ended = new Promise<number | null>((done) => {
    child.on('exit', (code) => done(code))
    child.on('error', () => done(null))
  })
  // The core's own end, however it comes, takes the browser with it.
  const kill = () => child.kill('SIGKILL')
  process.on('exit', kill)
  ended.then(() => process.off('exit', kill))

  async function close() {
    pipe.send('Browser.close').catch(() => {})
    // Sign-ins are written at the very end, which takes many seconds on a busy computer. Nobody sees the window any more.
    let patient = true
    const impatient = setTimeout(() => {
      patient = false
      kill()
    }, 20_000)
    await ended
    clearTimeout(impatient)
    return patient
  }
  return { pipe, process: child, ended, userAgent: null, close }
}

const lockOf = (profile: string) => join(profile, 'SingletonLock')

/** The browser that holds a profile, as it notes itself there: "computer-process". */
function holderOf(profile: string): { computer: string; pid: number } | null {
  try {
    const [, computer = '', pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lockOf(profile))) ?? []
    return pid ? { computer, pid: Number(pid) } : null
  } catch {
    return null
  }
}

function isRunningOn(profile: string, pid: number): boolean {
  try {
    const command =
      process.platform === 'linux' ? readFileSync(`/proc/${pid}/cmdline`) : execFileSync('ps', ['-o', 'command=', '-p', `${pid}`])
    return command.includes(profile)
  } catch {
    return false
  }
}

/** After a core that was killed its browser is still closing. One that starts meanwhile would hand over to it and end. */
export async function formerBrowserGone(folder: string, patience = 10_000): Promise<void> {
  const profile = join(folder, 'profile')
  for (const since = Date.now(); ; ) {
    const holder = holderOf(profile)
    if (holder?.computer !== hostname() || !isRunningOn(profile, holder.pid)) return
    if (Date.now() - since > patience) process.kill(holder.pid, 'SIGKILL')
    await new Promise((done) => setTimeout(done, 50))
  }
}

function settleProfile(profile: string): void {
  // Left by a power cut. Were the computer called otherwise by now, the browser would take it for another one and refuse to start.
  const holder = holderOf(profile)
  if (holder && holder.computer !== hostname()) rmSync(lockOf(profile), { force: true })
  // Without these the browser connects to sites ahead of a request, also where a page may not reach them at all.
  const file = join(profile, 'Default', 'Preferences')
  if (existsSync(file)) return
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  // Dialogs for files would begin in the browser's stand-in for the user's home.
  writeFileSync(file, JSON.stringify({ net: { network_prediction_options: 2 }, selectfile: { last_directory: homedir() } }))
}

function smallSharedMemory(): boolean {
  if (process.platform !== 'linux') return false
  try {
    const { bavail, bsize } = statfsSync('/dev/shm')
    return bavail * bsize < 3.8 * 2 ** 30
  } catch {
    return true
  }
}

const redirected = ['HOME', 'PATH', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME', 'XDG_CACHE_HOME', 'XDG_STATE_HOME', 'XDG_RUNTIME_DIR']

/**
 * What the browser opens, such as a mail link on a site, opens with the user's own settings and folders: a mail program that
 * saw the browser's would ask for a new account. Other programs are not for sites to start.
 */
export function writeOpener(file: string, env = process.env): void {
  const missing = redirected.filter((name) => env[name] === undefined).map((name) => `-u ${name}`)
  const known = redirected.flatMap((name) => (env[name] === undefined ? [] : `'${name}=${env[name].replaceAll("'", "'\\''")}'`))
  const allowed = 'case "$1" in mailto:* | http:* | https:* | /*) ;; *) exit 4 ;; esac'
  writeFileSync(file, `#!/bin/sh\n${allowed}\nexec env ${[...missing, ...known].join(' ')} xdg-open "$@"\n`, { mode: 0o700 })
}

/** Installing the window's page writes launchers, icons and menu entries into the home folder that the browser sees. */
function ownHome(home: string, downloads?: () => string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {}
  const real = homedir()
  const folders = {
    config: join(home, '.config'),
    data: join(home, '.local/share'),
    cache: join(home, '.cache'),
    state: join(home, '.local/state'),
  }
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true, mode: 0o700 })
  // Fonts, colours and sound stay the user's own.
  const shared = {
    [join(folders.config, 'fontconfig')]: join(process.env.XDG_CONFIG_HOME ?? join(real, '.config'), 'fontconfig'),
    [join(folders.config, 'gtk-3.0')]: join(process.env.XDG_CONFIG_HOME ?? join(real, '.config'), 'gtk-3.0'),
    [join(folders.config, 'pulse')]: join(process.env.XDG_CONFIG_HOME ?? join(real, '.config'), 'pulse'),
    [join(folders.data, 'fonts')]: join(process.env.XDG_DATA_HOME ?? join(real, '.local/share'), 'fonts'),
    [join(home, '.fonts')]: join(real, '.fonts'),
  }
  for (const [link, target] of Object.entries(shared)) {
    if (existsSync(target) && !lstatSync(link, { throwIfNoEntry: false })) symlinkSync(target, link)
  }
  const saved = join(home, 'Downloads')
  if (downloads && !lstatSync(saved, { throwIfNoEntry: false })) {
    try {
      const target = downloads()
      // Were it missing, what is downloaded would end in a folder that nobody looks into.
      mkdirSync(target, { recursive: true })
      symlinkSync(target, saved)
    } catch (error) {
      console.warn('[window] downloads stay in', saved, error)
    }
  }
  // The system's own tools would take most of the first start for icons and menus that nobody sees.
  const shadows = join(home, 'bin')
  mkdirSync(shadows, { recursive: true, mode: 0o700 })
  for (const tool of ['xdg-icon-resource', 'xdg-desktop-menu']) {
    if (!lstatSync(join(shadows, tool), { throwIfNoEntry: false })) symlinkSync('/bin/true', join(shadows, tool))
  }
  writeOpener(join(shadows, 'xdg-open'))
  const authority = process.env.XAUTHORITY ?? join(real, '.Xauthority')
  return {
    HOME: home,
    PATH: [shadows, process.env.PATH].join(delimiter),
    XDG_CONFIG_HOME: folders.config,
    XDG_DATA_HOME: folders.data,
    XDG_CACHE_HOME: folders.cache,
    XDG_STATE_HOME: folders.state,
    ...(existsSync(authority) && { XAUTHORITY: authority }),
    // Display, sound and the session bus are found through this folder where there is one.
    ...(!process.env.XDG_RUNTIME_DIR && { XDG_RUNTIME_DIR: folders.cache }),
  }
}
