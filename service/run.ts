// npm run service: the service by hand. Several may run side by side, on one folder or on one DATABASE_URL.
// npm run service -- --move: brings the rows of the folder's own database to the server of DATABASE_URL.
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { startBackups } from './backup.ts'
import { moveRows } from './move.ts'
import { openPostgres } from './postgres.ts'
import { startService } from './service.ts'
import { readSettings } from './settings.ts'

// Patterns in formulas of others go over to a search in linear time when they run away.
setFlagsFromString('--enable-experimental-regexp-engine-on-excessive-backtracks')

async function move() {
  const server = process.env.DATABASE_URL
  if (!server) throw new Error('Set DATABASE_URL to the server that takes the rows.')
  const { folder } = readSettings({ ...process.env, DATABASE_URL: '' })
  const own = await openPostgres(folder, '')
  await moveRows(own.address, server).finally(own.stop)
  console.log(
    `All rows are on the server. From now on, start the service with this DATABASE_URL, and with SERVICE_KEY set to what ${join(folder, 'key')} holds. Files stay in ${folder}.`,
  )
}
async function serve() {
  const settings = readSettings()
  const postgres = await openPostgres(settings.folder)
  const service = await startService({ ...postgres, settings }).catch(async (error) => {
    await postgres.stop()
    throw error
  })
  const stopBackups = process.env.DATABASE_URL ? () => {} : startBackups(settings.folder, postgres.address)
  console.log(`The account service answers at ${service.url}`)
  let ending = false
  async function end() {
    if (ending) return
    ending = true
    stopBackups()
    await service.stop()
    await postgres.stop()
    process.exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => void end())
}
try {
  if (process.argv.includes('--move')) {
    await move()
    process.exit(0)
  }
  await serve()
} catch (error) {
  const port = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(port ? `Something answers at port ${process.env.PORT || 8790} already. Set PORT to another one.` : error)
  process.exit(1)
}
