// Looks every few seconds which program is in front, while the user has switched that on. Only macOS tells.
import { selfProcessNames } from '../../localApps/frontProgram.ts'
import { runScript } from '../../localApps/script.ts'
import { platform } from '../../platform/contract.ts'
import { onWindow } from '../../window/commandCenter.ts'
import { noteSwitch, readActivityLog, writeActivityLog } from './log.ts'

const EVERY_MS = 10_000
const ANSWER_MS = 1500
const SCRIPT = 'tell application "System Events" to return name of first process whose frontmost is true'

async function getFrontmostApp(): Promise<string | null> {
  // A script that fails gives an empty name, and the next line turns that into null, so one failed
  // look is skipped instead of ending in an unhandled rejection.
  const name = await runScript(SCRIPT, [], ANSWER_MS).catch(() => '')
  return name && !selfProcessNames().includes(name) ? name : null
}

let timer: ReturnType<typeof setInterval> | null = null
let last: string | null = null

async function look() {
  const name = await getFrontmostApp()
  // Switched off while the system was answering.
  if (!timer || !name || name === last) return
  // Looks at this program itself come back as null and leave `last` alone: going from program A to
  // here and back to A notes no second switch.
  last = name
  noteSwitch(name)
}

function startPolling(): void {
  // Resuming happens on every window focus, so a running timer is kept; with a second one the
  // first could no longer be cleared.
  if (timer || platform().host.os !== 'darwin') return
  timer = setInterval(() => void look(), EVERY_MS).unref()
}

function stopPolling(): void {
  if (timer) clearInterval(timer)
  timer = null
  last = null
}

export function setActivityTracking(enabled: boolean): void {
  writeActivityLog({ ...readActivityLog(), enabled })
  if (enabled) startPolling()
  else stopPolling()
}

export function startActivityTracker(): void {
  const { life } = platform()
  const resume = () => {
    if (readActivityLog().enabled) startPolling()
  }
  resume()
  life.onNoWindows(stopPolling)
  life.onQuit(stopPolling)
  onWindow((window) => void window.on('focus', resume))
}
