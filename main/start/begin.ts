// What is fixed before anything else runs, and the start of the browser. Whatever is imported here delays the window.
import { version } from '../../package.json'
import { setUserDataDir } from '../db/userData.ts'
import { ALL_DEEP_LINK_SCHEMES, claimsDeepLinks } from '../links/schemes.ts'
import { type Platform, setPlatform } from '../platform/contract.ts'
import { createPlatform } from '../platform/index.ts'
import { installMainCrashHandlers } from '../upkeep/crashLog.ts'
import { detectFlavour, productDisplayName } from '../upkeep/flavour.ts'
import { chooseDataFolder } from './dataFolder.ts'
import { readEnvFiles } from './environment.ts'

interface Place {
  /** The folder of the built page. */
  page: string
  /** The application's own folder. */
  folder: string
}

/** Ends the process when the application is running already. */
export async function beginApplication({ page, folder }: Place): Promise<Platform> {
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
  return platform
}
