// Builds the benchmarks as the core is built and runs those whose names are given, or all: npm run bench -- sheets
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { setUp } from './setup.mjs'

setUp()
// Or the first start measured would pay for it.
;(await import('./build.mjs')).build()
const { build } = await import('vite')
const root = fileURLToPath(new URL('..', import.meta.url))
const folder = join(root, 'out', `bench-${process.pid}`)
await build({
  root,
  configFile: false,
  logLevel: 'warn',
  build: { ssr: 'bench/index.ts', outDir: folder, emptyOutDir: true, target: 'node24', minify: false },
})
await import(pathToFileURL(join(folder, 'index.js')).href)
