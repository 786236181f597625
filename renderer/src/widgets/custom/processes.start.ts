import { api } from '../../lib/api/index.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'

const AFTER_START_MS = 3000
const idle = () => new Promise((done) => requestIdleCallback(done, { timeout: 2000 }))

/** The first desk with custom widgets opens as quickly as every later one: their processes start while nothing else is going on. */
export function startWidgetProcesses(): void {
  setTimeout(() => {
    prepare().catch((error: unknown) => console.warn('[custom widgets] no processes were started ahead:', error))
  }, AFTER_START_MS)
}

async function prepare(): Promise<void> {
  const wanted = await api.customWidget.mostOnADesk()
  if (!wanted) return
  const [{ MOST_FREE_PROCESSES, startProcesses }, { roomForWaiting }] = await Promise.all([
    import('./pageProcess.ts'),
    import('./sandbox.ts'),
    bodyOfKind('custom')?.load(),
  ])
  for (let count = 1; count <= Math.min(wanted, MOST_FREE_PROCESSES); count++) {
    await idle()
    await startProcesses(roomForWaiting(), count)
  }
}
