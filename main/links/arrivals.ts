// What reaches the running application from outside: its own command line, a second start, or the system.
import { platform } from '../platform/contract.ts'
import { isOpenableFile, openFiles } from './openedFiles.ts'
import { handleAuthUrl } from './router.ts'
import { isDeepLinkArg } from './schemes.ts'

/** `openWindow` runs when there is none, so that what arrived has a place to go. */
export function receiveArrivals(openWindow: () => Promise<unknown>): () => void {
  const { life, windows } = platform()
  return life.onArrival(async (items, from) => {
    const link = items.find(isDeepLinkArg)
    if (link) handleAuthUrl(link)
    openFiles(items.filter((item) => !isDeepLinkArg(item) && isOpenableFile(item)))
    if (from === 'start') return
    if (!windows.all().length) await openWindow()
    await windows.all()[0]?.bringForward()
  })
}
