// Tells the user when their workspace file was damaged or missing and another one took its place.
import { openingReport } from '../db/database.ts'
import type { Opening } from '../db/opening.ts'
import { platform } from '../platform/contract.ts'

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

export async function tellOpening(): Promise<void> {
  const opening = openingReport()
  if (opening?.state !== 'restored') return
  const { dialogs, system } = platform()
  const buttons = opening.setAside ? ['Show the file', 'Continue'] : ['Continue']
  const last = buttons.length - 1
  const answer = await dialogs.ask({ ...describeRestored(opening), buttons, normal: last, cancel: last })
  if (opening.setAside && answer === 0) await system.reveal(opening.setAside)
}
