// The life of the core process: the workspace opens, the steps of the start run, and the end comes.
import { endDb, getDb } from '../db/database.ts'
import { clearSessionForNewLaunch } from '../db/session.ts'
import { receiveArrivals } from '../links/arrivals.ts'
import type { Platform } from '../platform/contract.ts'
import { keepCrashes, recordCrash } from '../upkeep/crashLog.ts'
import { storeCrashes } from '../upkeep/crashRecords.ts'
import { createCommandCenter } from '../window/commandCenter.ts'
import { afterWindow, beforeWindow } from './sequence.ts'
import { keepServices, missingSteps } from './steps.ts'
import { tellDamagedFiles, tellOpening, watchForDamage } from './tellOpening.ts'

export async function openApplication(platform: Platform): Promise<void> {
  const { life, host } = platform
  const services = keepServices()
  // The first to listen and so the last to act: whatever else saves at the end leans on the workspace.
  life.onQuit(() => {
    services.end()
    endDb()
  })
  try {
    // Only now: a second start must leave the running one's session alone.
    clearSessionForNewLaunch()
  } catch (error) {
    console.error('[account] the session of the last launch could not be cleared:', error)
  }

  life.onProcessGone(({ kind, name, reason, exitCode }) => {
    if (reason === 'clean-exit') return
    recordCrash({
      source: 'main',
      kind: 'child-process-gone',
      message: `${kind} ${reason}${exitCode === null ? '' : ` (exit ${exitCode})`}`,
      context: name,
    })
    console.error('[crash] child-process-gone', { kind, name, reason, exitCode })
  })

  if (!(await openWorkspace(platform))) return life.quit()
  keepCrashes(storeCrashes)
  await services.runNow(beforeWindow)
  life.onNoWindows(() => {
    if (host.os !== 'darwin') life.quit()
  })
  life.onReopen(() => void createCommandCenter())

  await life.ready()
  await createCommandCenter()
  // Where the application outlives its windows, it would hold its place and never show one again.
  life.onProcessGone(({ kind }) => {
    if (kind === 'browser') life.quit()
  })
  receiveArrivals(createCommandCenter)
  tellOpening().catch((error) => console.error('[start] the user was not told of the restored workspace:', error))
  life.onQuit(watchForDamage())
  life.onQuit(tellDamagedFiles())
  services.runLater(afterWindow)
  await services.runNow(afterWindow)
  const missing = missingSteps([...beforeWindow, ...afterWindow])
  if (missing.length) console.log(`[start] not part of this build yet: ${missing.join(', ')}`)
}

/** Milliseconds for a browser that has nothing else to do. */
const LONGEST_START = 20_000

/** False when there is no workspace to work in: the user has been told, and the application ends. */
async function openWorkspace({ life, dialogs }: Platform): Promise<boolean> {
  try {
    getDb()
    return true
  } catch (error) {
    console.error('[start] the workspace did not open:', error)
    // On a full disk the browser may start and never come to a window, and then this reason is the one that helps.
    const late = setTimeout(() => void life.giveUp(error), LONGEST_START)
    await life.ready()
    clearTimeout(late)
    const question = {
      title: 'OmbrixDesk cannot open your workspace',
      text: error instanceof Error ? error.message : 'The workspace could not be opened.',
      detail: 'Nothing was changed. The workspace is where it was.',
      warning: true,
      buttons: ['Quit'],
      normal: 0,
      cancel: 0,
    }
    await dialogs.ask(question).catch(() => life.giveUp(error))
    return false
  }
}
