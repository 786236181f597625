// The core process begins here. The browser takes longest, so it starts before the rest of the core is even loaded.
import { fileURLToPath } from 'node:url'
import { beginApplication } from './start/begin.ts'

const platform = await beginApplication({
  page: fileURLToPath(new URL('../renderer', import.meta.url)),
  folder: process.cwd(),
})
try {
  const { openApplication } = await import('./start/application.ts')
  await openApplication(platform)
} catch (error) {
  await platform.life.giveUp(error)
}
