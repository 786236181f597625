import { removeOpenedAttachments } from './attachments.ts'
import { sendLeftLetters } from './heldLetters.ts'
import { sendFrom } from './sendOnce.ts'
import { SWEEP_MS, sweepMail } from './sweep.ts'

const FIRST_MS = 45_000
/** The window shows its first page before the rest is read. */
const SOON_MS = 1500
let timer: NodeJS.Timeout | null = null
/** A sweep that was under way when it was asked for knew nothing of it. */
let asked = 0

async function run(): Promise<void> {
  const before = asked
  void sendWhatIsLeft()
  const wait = await sweepMail().catch((error) => {
    console.error('[mail] the sweep failed:', error)
    return SWEEP_MS
  })
  if (timer) runAfter(asked === before ? wait : SOON_MS)
}
function runAfter(ms: number): void {
  if (timer) clearTimeout(timer)
  timer = setTimeout(run, ms).unref()
}

const sendWhatIsLeft = () =>
  sendLeftLetters(sendFrom).catch((error) => console.error('[mail] messages that were kept could not be sent:', error))

/** Reads the connected mailbox from time to time. Returns what ends it. */
export function startMailSync(): () => void {
  if (!timer) {
    runAfter(FIRST_MS)
    removeOpenedAttachments().catch((error) => console.warn('[mail] opened attachments were not looked through:', error))
    void sendWhatIsLeft()
  }
  return () => {
    if (timer) clearTimeout(timer)
    timer = null
  }
}

/** For a mailbox that was just connected: whoever searches it waits for its older mail. */
export function sweepSoon(): void {
  asked++
  if (timer) runAfter(SOON_MS)
}
