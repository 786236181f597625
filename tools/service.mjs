// Builds the account service as the core is built and runs it: npm run service. service/README.md lists what can be set.
import { rmSync, utimes } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { setUp } from './setup.mjs'

setUp()
const { build } = await import('vite')
const root = fileURLToPath(new URL('..', import.meta.url))
// Of its own, so that several may start at once, each from its sources.
const folder = join(root, 'out', `service-${process.pid}`)
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
await build({
  root,
  configFile: false,
  logLevel: 'warn',
  build: { ssr: 'service/run.ts', outDir: folder, emptyOutDir: true, target: 'node24', sourcemap: true },
})
// Builds of the application clear away what nobody has used for a day.
setInterval(() => utimes(folder, new Date(), new Date(), () => {}), 3_600_000).unref()
await import(pathToFileURL(join(folder, 'run.js')).href)
