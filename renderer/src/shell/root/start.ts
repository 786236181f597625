// The order in which the page's services begin. A service adds a step by exporting a function from a file beside it:
// `*.early.ts` for what must stand before the first paint, `*.start.ts` for everything after it.
import { api } from '../../lib/api/index.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { keepEarlyRequests } from './earlyRequests.ts'
import { firstScreenShown } from './firstScreen.ts'

/** Steps in this order; others follow in the order of their files. */
const earlyOrder = ['installOrgFetch', 'installWindowErrorReporting', 'applyStoredAppearance', 'applyStoredZoom']
const laterOrder = [
  'loadWorkItems',
  'loadConnectedApps',
  'startSyncPasses',
  'receiveSignIn',
  'receiveShares',
  'receiveMeetings',
  'receiveMarkdownFiles',
  'receiveOpenedFiles',
  'receiveOutsideChanges',
  'showWhatsNew',
]

type Step = () => unknown
type StepFile = Record<string, unknown>

function inOrder(files: StepFile[], order: string[]): [string, Step][] {
  const steps = files.flatMap((file) => Object.entries(file).filter((entry): entry is [string, Step] => typeof entry[1] === 'function'))
  const rank = ([name]: [string, Step]) => (order.includes(name) ? order.indexOf(name) : order.length)
  return steps.sort((a, b) => rank(a) - rank(b))
}

async function run([name, step]: [string, Step]) {
  try {
    await step()
  } catch (error) {
    console.error(`[start] ${name} failed`, error)
  }
}

const answerEarlyRequests = keepEarlyRequests()

export function startBeforeFirstPaint() {
  document.documentElement.dataset.platform = api.platform
  const files = Object.values(import.meta.glob<StepFile>('../../**/*.early.ts', { eager: true }))
  for (const step of inOrder(files, earlyOrder)) void run(step)
  askForFirstScreen()
}

/** The first screen waits for these answers. Asked for at once, they come while the frame is drawn. */
function askForFirstScreen(): Promise<void> {
  const { loading, loaded, refresh } = useNodeStore.getState()
  if (!loading && !loaded) void run(['useNodeStore.refresh', refresh])
  return run(['useAccountStore.init', useAccountStore.getState().init])
}

export async function startAfterFirstPaint() {
  await askForFirstScreen()
  await firstScreenShown()
  const loaded = await Promise.allSettled(Object.values(import.meta.glob<StepFile>('../../**/*.start.ts')).map((load) => load()))
  const files = loaded.flatMap((file) => {
    if (file.status === 'fulfilled') return [file.value]
    console.error('[start] a step could not be loaded', file.reason)
    return []
  })
  // Each step begins in order and none waits for another: one that hangs must not hold up the rest.
  for (const step of inOrder(files, laterOrder)) void run(step)
  answerEarlyRequests()
}
