// The core process begins here.
import { fileURLToPath } from 'node:url'
import { startApplication } from './start/application.ts'

await startApplication({
  page: fileURLToPath(new URL('../renderer', import.meta.url)),
  folder: process.cwd(),
})
