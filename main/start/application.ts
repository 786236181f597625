// The life of the core process: what is fixed before anything else runs, the steps of the start, and the end.
import { version } from '../../package.json'
import { closeDb, getDb } from '../db/database.ts'
import { clearSessionForNewLaunch } from '../db/session.ts'
import { setUserDataDir } from '../db/userData.ts'
import { receiveArrivals } from '../links/arrivals.ts'
import { ALL_DEEP_LINK_SCHEMES, claimsDeepLinks } from '../links/schemes.ts'
import { type Platform, setPlatform } from '../platform/contract.ts'
import { createPlatform } from '../platform/index.ts'
import { installMainCrashHandlers, recordCrash, storeWaitingCrashes } from '../upkeep/crashLog.ts'
import { detectFlavour, productDisplayName } from '../upkeep/flavour.ts'
import { createCommandCenter } from '../window/commandCenter.ts'
import { chooseDataFolder } from './dataFolder.ts'
import { readEnvFiles } from './environment.ts'
import { afterWindow, beforeWindow } from './sequence.ts'
import { missingSteps, runLater, runNow } from './steps.ts'
import { tellOpening } from './tellOpening.ts'

interface Place {
  /** The folder of the built page. */
  page: string
  /** The application's own folder. */
  folder: string
}

export async function startApplication({ page, folder }: Place): Promise<void> {
  installMainCrashHandlers()
  readEnvFiles(folder)
  const flavour = detectFlavour({ OMBRI_APP: process.env.OMBRI_APP, execPath: process.execPath, appName: 'OmbrixDesk' })
  // The development server stands for a build that nobody installed.
  const packaged = !process.env.OMBRIX_PAGE
  const platform = createPlatform({ page, version, packaged, resourcesFolder: folder })
  setPlatform(platform)
  const { life, host } = platform
  const dataFolder = chooseDataFolder(host.appDataFolder, flavour, packaged)
  setUserDataDir(dataFolder)
  const claims = claimsDeepLinks({ flavour, packaged, os: host.os, env: process.env })
  const place = await life.begin({
    name: productDisplayName(flavour),
    dataFolder,
    systemId: 'work.ombrix.desk',
    schemes: claims ? ALL_DEEP_LINK_SCHEMES : [],
  })
  if (place === 'second') process.exit(0)
  // Only now: a second start must leave the running one's session alone.
  clearSessionForNewLaunch()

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
  storeWaitingCrashes()
  await runNow(beforeWindow)
  let stopTimers = () => {}
  // Timers first: a sweep that runs now would open the database again.
  life.onQuit(() => {
    stopTimers()
    closeDb()
  })
  life.onNoWindows(() => {
    if (host.os !== 'darwin') life.quit()
  })
  life.onReopen(() => void createCommandCenter())

  await life.ready()
  await createCommandCenter()
  receiveArrivals(createCommandCenter)
  tellOpening().catch((error) => console.error('[start] the user was not told of the restored workspace:', error))
  stopTimers = runLater(afterWindow)
  await runNow(afterWindow)
  const missing = missingSteps([...beforeWindow, ...afterWindow])
  if (missing.length) console.log(`[start] not part of this build yet: ${missing.join(', ')}`)
}

/** False when there is no workspace to work in: the user has been told, and the application ends. */
async function openWorkspace({ life, dialogs }: Platform): Promise<boolean> {
  try {
    getDb()
    return true
  } catch (error) {
    console.error('[start] the workspace did not open:', error)
    await life.ready()
    await dialogs.ask({
      title: 'OmbrixDesk cannot open your workspace',
      text: error instanceof Error ? error.message : 'The workspace could not be opened.',
      detail: 'Nothing was changed. The workspace is where it was.',
      warning: true,
      buttons: ['Quit'],
      normal: 0,
      cancel: 0,
    })
    return false
  }
}
