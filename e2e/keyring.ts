// A keyring of the test's own, since a machine without one refuses to keep keys. Null where its programs are not installed.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface Keyring {
  /** For the application that uses it. */
  readonly env: Record<string, string>
  end(): void
}

const isInstalled = (program: string) => spawnSync('which', [program]).status === 0

export async function startKeyring(): Promise<Keyring | null> {
  if (!isInstalled('dbus-daemon') || !isInstalled('gnome-keyring-daemon')) return null
  const home = mkdtempSync(join(tmpdir(), 'ombrix-keyring-'))
  const own = { ...process.env, HOME: home, XDG_RUNTIME_DIR: home, XDG_DATA_HOME: home }
  const firstLine = (child: ChildProcess) =>
    new Promise<string>((done, fail) => {
      child.stdout?.once('data', (text: Buffer) => done(String(text).trim().split('\n')[0] ?? ''))
      child.once('exit', (code) => fail(new Error(`It ended with ${code}.`)))
    })
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1'], { env: own, stdio: ['ignore', 'pipe', 'ignore'] })
  const address = await firstLine(bus)
  const keys = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets', '--foreground'], {
    env: { ...own, DBUS_SESSION_BUS_ADDRESS: address },
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  keys.stdin?.end('test')
  // Asking the keyring itself would make the bus start another one, which is locked.
  const owner = [`--bus=${address}`, '--print-reply', '--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.NameHasOwner']
  const isThere = () => spawnSync('dbus-send', [...owner, 'string:org.freedesktop.secrets']).stdout.includes('true')
  while (!isThere()) await new Promise((again) => setTimeout(again, 50))
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: address },
    end() {
      keys.kill()
      bus.kill()
      rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
