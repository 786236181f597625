// The core process begins here. The browser takes longest, so it starts before the rest of the core is even loaded.
import { fileURLToPath } from 'node:url'
import { beginApplication } from './start/begin.ts'

/** The browser is on its way. */
export const begun = beginApplication({
  page: fileURLToPath(new URL('../renderer', import.meta.url)),
  folder: process.cwd(),
})

export async function open(): Promise<void> {
  const platform = await begun
  try {
    const { openApplication } = await import('./start/application.ts')
    await openApplication(platform)
  } catch (error) {
    await platform.life.giveUp(error)
  }
}
