// npm start: the service by hand. DATA is its folder; several may run side by side, on one folder or on one DATABASE_URL.
// npm start -- --move: brings the rows of the folder's own database to the server of DATABASE_URL.
import { moveRows } from './move.ts'
import { openPostgres } from './postgres.ts'
import { startService } from './service.ts'

const folder = process.env.DATA ?? 'data'
if (process.argv.includes('--move')) {
  const server = process.env.DATABASE_URL
  if (!server) throw new Error('Set DATABASE_URL to the server that takes the rows.')
  const own = await openPostgres(folder, '')
  await moveRows(own.address, server).finally(own.stop)
  console.log('All rows are on the server. From now on, start the service with this DATABASE_URL.')
  process.exit(0)
}
const postgres = await openPostgres(folder)
const service = await startService({ address: postgres.address, folder, port: Number(process.env.PORT ?? 8790) })
console.log(`The account service answers at ${service.url}`)
async function end() {
  await service.stop()
  await postgres.stop()
  process.exit(0)
}
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void end())
