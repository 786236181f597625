// Tells the user what was found damaged: the workspace file, at the start or in the middle of work, and the small files beside it.
import { onDamage } from '../db/damage.ts'
import { closeDb, getDb, openingReport } from '../db/database.ts'
import type { Opening } from '../db/opening.ts'
import { onFileSetAside, type SetAside } from '../db/userData.ts'
import { type Dialogs, platform } from '../platform/contract.ts'

type Restored = Extract<Opening, { state: 'restored' }>

const whenMade = new Intl.DateTimeFormat('en-GB', { dateStyle: 'long', timeStyle: 'short' })

export function describeRestored({ backup, setAside, rescued }: Restored): { title: string; text: string; detail: string } {
  const entries = `${rescued.toLocaleString('en-GB')} ${rescued === 1 ? 'entry' : 'entries'}`
  const opened = backup ? `The newest good backup was opened instead, from ${whenMade.format(backup.time)}.` : 'There was no good backup.'
  const saved = backup
    ? rescued && `${entries} written after it could still be read and were added.`
    : rescued
      ? `${entries} could still be read and were brought into a new workspace.`
      : 'A new, empty workspace was opened.'
  return {
    title: setAside ? 'Your workspace file was damaged' : 'Your workspace file was missing',
    text: [opened, saved].filter(Boolean).join(' '),
    detail: setAside
      ? `The damaged file was not deleted. It is kept at ${setAside}`
      : 'Older backups can be restored in the settings, under Data.',
  }
}

type Question = Parameters<Dialogs['ask']>[0]
/** The window shows one question at a time, and a damaged disk gives reason for several. */
let earlier: Promise<unknown> = Promise.resolve()
function askInTurn(question: Question): Promise<number> {
  const answer = earlier.then(() => platform().dialogs.ask(question))
  earlier = answer.catch(() => {})
  return answer
}

export async function tellOpening(): Promise<void> {
  const opening = openingReport()
  if (opening?.state !== 'restored') return
  const { system } = platform()
  const buttons = opening.setAside ? ['Show the file', 'Continue'] : ['Continue']
  const last = buttons.length - 1
  const answer = await askInTurn({ ...describeRestored(opening), buttons, normal: last, cancel: last })
  if (opening.setAside && answer === 0) await system.reveal(opening.setAside)
}

/** Damage that shows only when a desk is opened or a backup is made, long after the start. */
export function watchForDamage(): () => void {
  return onDamage(() => void offerRepair().catch((error) => console.error('[db] the damaged workspace could not be repaired:', error)))
}

async function offerRepair(): Promise<void> {
  const { windows } = platform()
  const answer = await askInTurn({
    title: 'Your workspace file is damaged',
    text: 'Some of it can no longer be read. OmbrixDesk can open the newest good backup now, and add everything newer that can still be read.',
    detail: 'The damaged file is kept. If you choose “Later”, this happens at the next start; until then no backups can be made.',
    buttons: ['Later', 'Repair now'],
    normal: 1,
    cancel: 0,
  })
  if (answer !== 1) return
  closeDb()
  getDb()
  // Each page saves what was typed, now into the sound file, before it loads anew.
  await Promise.all(windows.all().map((page) => page.frame('reload')))
  await tellOpening()
}

/** What the files hold that somebody would miss; the others are made anew without a word. */
const HELD: readonly [name: RegExp, what: string][] = [
  [/^secrets\.json$/, 'your own service keys and where AI runs'],
  [/^vault-unlock\.json$/, 'the other ways to unlock the vault; your master password still opens it'],
  [/^mail-account/, 'how to reach your mail account'],
  [/^calendar-oauth\.json$/, 'the sign-in to your calendar'],
  [/^meeting-series-prefs\.json$/, 'your choices for series of meetings'],
]

export function tellDamagedFiles(): () => void {
  return onFileSetAside((file) => {
    const what = HELD.find(([name]) => name.test(file.name))?.[1]
    if (what) void tellSetAside(file, what).catch((error) => console.error('[start] the user was not told of a damaged file:', error))
  })
}

async function tellSetAside({ name, keptAs }: SetAside, what: string): Promise<void> {
  const { system } = platform()
  const answer = await askInTurn({
    title: 'A file with settings was damaged',
    text: `${name} could not be read. It held ${what}. Please enter again what is missing.`,
    detail: `The damaged file was not deleted. It is kept at ${keptAs}`,
    buttons: ['Show the file', 'Continue'],
    normal: 1,
    cancel: 1,
  })
  if (answer === 0) await system.reveal(keptAs)
}
