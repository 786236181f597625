// macOS lets an application send keystrokes only after the user has permitted it.
import { basename } from 'node:path'
import { platform } from '../platform/contract.ts'
import { askSystem, runProgram } from './script.ts'

const OPEN_MS = 3000
const onMac = () => platform().host.os === 'darwin'

/** Fails when the system does not say. */
export const isTrusted = async (): Promise<boolean> => (await askSystem('$.AXIsProcessTrusted()')) === 'true'

export const checkAccessibility = async (): Promise<boolean> => !onMac() || isTrusted().catch(() => false)

export const promptAccessibility = async (): Promise<boolean> =>
  !onMac() ||
  askSystem('$.AXIsProcessTrustedWithOptions($({ AXTrustedCheckOptionPrompt: true }))').then(
    (answer) => answer === 'true',
    () => false,
  )

const open = (...args: string[]) =>
  runProgram('/usr/bin/open', args, OPEN_MS).then(
    () => true,
    () => false,
  )

export const openSettingsApp = async (): Promise<boolean> =>
  onMac() && ((await open('-a', 'System Settings')) || open('-a', 'System Preferences'))

/** From there the user can drag the application into the system's list. */
export async function revealAppInFinder(): Promise<{ ok: boolean; bundleName: string | null }> {
  if (!onMac()) return { ok: false, bundleName: null }
  const bundle = /^.*?\.app(?=\/)/.exec(platform().host.executable)?.[0]
  return bundle ? { ok: await open('-R', bundle), bundleName: basename(bundle) } : { ok: await open('/Applications'), bundleName: null }
}
