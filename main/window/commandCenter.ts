// The main window: made, shown when its page is ready, and kept on its page.
import { markUiVisible, recordAnonLaunch } from '../db/session.ts'
import type { AppWindow } from '../platform/contract.ts'
import { platform } from '../platform/contract.ts'
import { recordCrash } from '../upkeep/crashLog.ts'

const REVEAL_AFTER = 10_000

const attachments = new Set<(window: AppWindow) => void>()
/** For services that belong to every window: those that are open, and each one that opens later. */
export function onWindow(attach: (window: AppWindow) => void): void {
  attachments.add(attach)
  for (const window of platform().windows.all()) attach(window)
}

export async function createCommandCenter(): Promise<AppWindow> {
  const opened = performance.now()
  const window = await platform().windows.open({
    size: { width: 1440, height: 900 },
    smallest: { width: 1100, height: 680 },
    title: 'OmbrixDesk',
    background: '#f1f2f4',
    address: '/',
  })
  let ready = false
  const reveal = setTimeout(() => {
    if (window.gone) return
    console.error(`[window] the page was not ready after ${REVEAL_AFTER / 1000} s: showing it anyway`)
    markUiVisible()
    void window.bringForward()
  }, REVEAL_AFTER)
  window.on('ready', () => {
    // A page that loads anew tells it again.
    if (ready) return
    ready = true
    clearTimeout(reveal)
    markUiVisible()
    recordAnonLaunch()
    console.log('window ready')
    if (process.env.OMBRIX_TIMES) console.log(`[start] ${Math.round(performance.now() - opened)} ms after asking for the window`)
  })
  window.on('closed', () => clearTimeout(reveal))
  window.onLeave(leave)
  window.onCrash((reason, exitCode) => {
    recordCrash({
      source: 'main',
      kind: 'render-process-gone',
      message: `renderer ${reason}${exitCode === null ? '' : ` (exit ${exitCode})`}`,
    })
    console.error('[crash] render-process-gone', { reason, exitCode })
  })
  window.on('stuck', () => {
    recordCrash({ source: 'main', kind: 'unresponsive', message: 'the window stopped responding' })
    console.error('[crash] window unresponsive')
  })
  for (const attach of attachments) attach(window)
  return window
}

const scheme = (address: string) => (URL.canParse(address) ? new URL(address).protocol : '')

/** Many computers have no mail program. */
async function openMailAddress(address: string): Promise<void> {
  const answer = await platform().system.openAddress(address)
  if (answer.ok) return
  await platform().dialogs.ask({
    title: 'The mail program did not open',
    text: answer.error,
    detail: new URL(address).pathname.replaceAll('%40', '@'),
    buttons: ['OK'],
    normal: 0,
    cancel: 0,
  })
}

/** The page stays where it is. Web and mail links go to the user's own programs. */
function leave(kind: 'new-window' | 'navigate' | 'redirect' | 'frame-to-file', address: string): void {
  if (kind === 'frame-to-file') console.log(`[nav-guard] blocked subframe file: -> ${address.slice(0, 200)}`)
  else if (kind !== 'new-window')
    console.log(`[nav-guard] blocked ${kind === 'redirect' ? 'will-redirect' : 'will-navigate'} -> ${address.slice(0, 200)}`)
  if (kind === 'new-window' && scheme(address) === 'mailto:') void openMailAddress(address)
  else if (/^https?:$/.test(scheme(address)) && kind !== 'frame-to-file') void platform().system.openAddress(address)
}
