// Which program the user worked in before this one, so that keystrokes reach that one. Only macOS tells.
import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { platform } from '../platform/contract.ts'
import { runScript } from './script.ts'

const LOOK_MS = 1500
const ANSWER_MS = 2000

let previous: string | null = null

/** The window belongs to the browser, whose process has a name of its own. */
export const selfProcessNames = (): string[] => [
  ...new Set([basename(platform().host.executable).replace(/\.exe$/i, ''), 'OmbrixDesk', 'Chromium']),
]

async function getFrontmostNonSelf(): Promise<string | null> {
  const script =
    'tell application "System Events" to set found to name of every process whose visible is true\nset text item delimiters to linefeed\nreturn found as text'
  const names = (await runScript(script, [], ANSWER_MS).catch(() => '')).split('\n')
  const own = selfProcessNames()
  return names.find((name) => name && !own.includes(name)) ?? null
}

/** Returns what ends it. */
export function installFocusTracker(): () => void {
  const { host, windows } = platform()
  if (host.os !== 'darwin') return () => {}
  const look = async () => {
    previous = (await getFrontmostNonSelf()) ?? previous
  }
  void look()
  const timer = setInterval(() => {
    if (!windows.focused()) void look()
  }, LOOK_MS).unref()
  const ends = windows.all().map((window) => window.on('focus', () => void look()))
  return () => {
    clearInterval(timer)
    for (const end of ends) end()
  }
}

/** Fails when the workspace itself would get the keys. */
export async function focusPreviousApp(settleMs = 120): Promise<void> {
  const name = (await getFrontmostNonSelf()) ?? previous
  if (name) {
    await runScript('tell application (item 1 of argv) to activate', [name]).catch(() =>
      runScript('tell application "System Events" to set frontmost of (first process whose name is (item 1 of argv)) to true', [
        name,
      ]).catch(() => {}),
    )
    await wait(settleMs)
  }
  const front = await runScript('tell application "System Events" to return name of first process whose frontmost is true', [], ANSWER_MS)
  if (!front || selfProcessNames().includes(front)) throw new Error('No other program came to the front, so no keys were sent.')
}
