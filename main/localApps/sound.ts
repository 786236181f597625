// Players and volume of a Mac.
import { platform } from '../platform/contract.ts'
import { runScript } from './script.ts'

const PLAYERS = ['Spotify', 'Music']
const PLAYER_COMMANDS: Readonly<Record<string, string>> = { 'play-pause': 'playpause', next: 'next track', previous: 'previous track' }
const OUTPUT_COMMANDS: Readonly<Record<string, string>> = {
  'volume-up': 'set volume output volume ((output volume of (get volume settings)) + 5)',
  'volume-down': 'set volume output volume ((output volume of (get volume settings)) - 5)',
  mute: 'set volume output muted (not (output muted of (get volume settings)))',
}

export async function pressMediaKey(key: string): Promise<void> {
  if (platform().host.os !== 'darwin') throw new Error('Media keys are macOS-only in v1.')
  const output = Object.hasOwn(OUTPUT_COMMANDS, key) ? OUTPUT_COMMANDS[key] : undefined
  if (output) await runScript(output)
  if (!Object.hasOwn(PLAYER_COMMANDS, key)) return
  for (const player of PLAYERS) {
    const isOpen = await runScript('tell application "System Events" to return exists (process (item 1 of argv))', [player])
    // A script that names a program which is not installed cannot even be read.
    if (isOpen === 'true') await runScript(`tell application "${player}" to ${PLAYER_COMMANDS[key]}`)
  }
}

export const volumeOf = (level: number): number => Math.min(100, Math.max(0, Math.round(level) || 0))

export async function setVolume(level: number): Promise<void> {
  if (platform().host.os !== 'darwin') throw new Error('Volume control is macOS-only in v1.')
  await runScript('set volume output volume (item 1 of argv as integer)', [volumeOf(level)])
}
