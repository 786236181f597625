// The system around the application: default programs, the file manager, notifications, thumbnails.
import { execFile, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, realpath, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, extname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Answer, Bytes, System } from './contract.ts'
import { busObject, hasBus } from './portal.ts'
import type { Spelling } from './spelling.ts'
import { offerSound, withdrawSound } from './systemSound.ts'

export function makeSystem(spelling: Spelling): System {
  return {
    openAddress: async (address) => {
      let url: URL
      try {
        url = new URL(address)
      } catch {
        return { ok: false, error: 'This address cannot be opened.' }
      }
      if (!/^(https?|mailto):$/.test(url.protocol)) return { ok: false, error: 'This address cannot be opened.' }
      return openWithDefault(url.href, 'No program on this computer opens such addresses.')
    },
    openPath: async (path) => {
      if (!existsSync(path)) return { ok: false, error: 'The file is no longer there.' }
      return openWithDefault(path, 'No program on this computer opens this file.')
    },
    reveal,
    learnWord: spelling.learn,
    thumbnail: (path, size) => drawThumbnail(path, size).catch(() => null),
    canNotify: () => process.platform !== 'linux' || hasBus(),
    notify: (title, body, clicked) => void notify(title, body, clicked).catch(() => {}),
    microphone: async () => 'granted',
    offerSound,
    withdrawSound,
  }
}

/** Programs that stay open have succeeded; only a quick failure is one. */
export function openWithDefault(what: string, failure: string): Promise<Answer> {
  const [program, args] =
    process.platform === 'darwin'
      ? ['open', [what]]
      : process.platform === 'win32'
        ? ['rundll32', ['url.dll,FileProtocolHandler', what]]
        : ['xdg-open', [what]]
  return new Promise((done) => {
    const child = spawn(program as string, args as string[], { detached: true, stdio: 'ignore' })
    const well = setTimeout(() => done({ ok: true }), 1500)
    const end = (ok: boolean) => {
      clearTimeout(well)
      done(ok ? { ok: true } : { ok: false, error: failure })
    }
    child.on('error', () => end(false))
    child.on('exit', (code) => end(code === 0))
    child.unref()
  })
}

export async function reveal(given: string): Promise<boolean> {
  if (!existsSync(given)) return false
  // The window's browser has a folder of its own that leads to the user's.
  const path = await realpath(given)
  if (process.platform === 'darwin') return run('open', ['-R', path])
  // The file manager of Windows reports failure even when it shows the file.
  if (process.platform === 'win32') return run('explorer', [`/select,${path}`]).then(() => true)
  const manager = await busObject('org.freedesktop.FileManager1', '/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1')
  try {
    if (manager) {
      await manager.call('ShowItems', [pathToFileURL(path).href], '')
      return true
    }
  } catch {
    // The folder itself is the next best.
  }
  return (await openWithDefault(dirname(path), '')).ok
}

function run(program: string, args: string[], { timeout = 3000, input = '' } = {}): Promise<boolean> {
  return new Promise((done) => {
    const child = execFile(program, args, { timeout }, (error) => done(!error))
    // The program may be missing; the callback tells.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  })
}

export async function notify(title: string, body: string, clicked: () => void) {
  if (process.platform === 'darwin') {
    const script = 'on run argv\ndisplay notification (item 2 of argv) with title (item 1 of argv) sound name "default"\nend run'
    // Behind "-e", the title of a stranger's invitation could be an "-e" of its own.
    await run('osascript', ['-', title, body], { input: script })
    return
  }
  const service = await busObject('org.freedesktop.Notifications', '/org/freedesktop/Notifications', 'org.freedesktop.Notifications')
  if (!service) return
  const { Variant } = await import('@jellybrick/dbus-next')
  const hints = { 'sound-name': new Variant('s', 'message-new-instant') }
  const id = await service.call('Notify', 'OmbrixDesk', 0, '', title, body, ['default', 'Open'], hints, -1)
  const act = (of: unknown, action: unknown) => {
    if (of === id && action === 'default') clicked()
  }
  const end = (of: unknown) => {
    if (of !== id) return
    service.off('ActionInvoked', act)
    service.off('NotificationClosed', end)
  }
  service.on('ActionInvoked', act)
  service.on('NotificationClosed', end)
}

const pictures = /^\.(png|jpe?g|webp|gif|avif|tiff?|svg)$/i
const films = /^\.(mp4|m4v|mov|webm|mkv|avi)$/i

async function drawThumbnail(path: string, size: number): Promise<Bytes | null> {
  if (!(await stat(path)).isFile()) return null
  const { default: sharp } = await import('sharp')
  const shrink = (from: string) =>
    sharp(from, { failOn: 'error' }).rotate().resize(size, size, { fit: 'inside', withoutEnlargement: true }).png().toBuffer()
  const kind = extname(path)
  if (pictures.test(kind)) return shrink(path)
  const folder = await mkdtemp(join(tmpdir(), 'ombrix-thumbnail-'))
  try {
    const out = join(folder, 'page')
    const made = /^\.pdf$/i.test(kind)
      ? await run('pdftoppm', ['-png', '-singlefile', '-scale-to', String(size), path, out])
      : films.test(kind) && (await run('ffmpegthumbnailer', ['-i', path, '-o', `${out}.png`, '-s', String(size)]))
    return made ? await readFile(`${out}.png`) : null
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
