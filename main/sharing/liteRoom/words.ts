// What the user reads about a room that the lite application sent.
import type { LeftOut } from '../../../bridge/families/liteRoom.ts'
import { counted } from '../../../shared/counted.ts'
import type { LiteRoomRefusal } from './handoffFile.ts'
import type { Left, LiteRoomPlan, WhyLeftOut } from './plan.ts'

const AGAIN = 'Send it again from OmbrixLite'
export const LITE_ROOM_REFUSED: Readonly<Record<LiteRoomRefusal, string>> = {
  missing: `That room from OmbrixLite isn’t there any more, so nothing was brought in. ${AGAIN} (Open This Room in Ombrix).`,
  unreadable: `That room from OmbrixLite couldn’t be read, so nothing was brought in. ${AGAIN}.`,
  format: 'That wasn’t a room from OmbrixLite, so nothing was brought in.',
  schema: `That room from OmbrixLite couldn’t be trusted in full, so nothing was brought in. ${AGAIN}.`,
  newer: 'That room was sent by a newer OmbrixLite than this Ombrix reads. Update Ombrix, then send it again.',
  expired: `That room was sent from OmbrixLite more than a day ago, so nothing was brought in. ${AGAIN}.`,
  future: 'That room from OmbrixLite has a date in the future, so nothing was brought in. Check this Mac’s clock, then send it again.',
}

const LEFT_OUT_SHORT: Readonly<Record<WhyLeftOut, string>> = {
  'in-cloud': 'only in iCloud',
  folder: 'a folder',
  count: 'over the 200-file limit',
  size: 'over the 1 GB limit',
  unlisted: 'not listed by OmbrixLite',
  gone: 'no longer there',
  'not-a-file': 'not a plain file',
  outside: 'a link to outside the folder',
  denied: 'Ombrix wasn’t allowed to read it',
  unreadable: 'couldn’t be read',
}
const LEFT_OUT_LONG: Readonly<Record<WhyLeftOut, readonly [one: string, many?: string]>> = {
  'in-cloud': ['Only in iCloud, so Ombrix doesn’t download it', 'Only in iCloud, so Ombrix doesn’t download them'],
  folder: ['A folder: only the files directly in the room come in', 'Folders: only the files directly in the room come in'],
  count: ['Over Ombrix’s limit of 200 files from one room'],
  size: ['Over Ombrix’s limit of 1 GB from one room'],
  unlisted: ['More than OmbrixLite lists'],
  gone: ['No longer there'],
  'not-a-file': ['Not a plain file (a package or a special file)', 'Not plain files (packages or special files)'],
  outside: ['A link to somewhere outside the folder', 'Links to somewhere outside the folder'],
  denied: ['Ombrix wasn’t allowed to read it', 'Ombrix wasn’t allowed to read them'],
  unreadable: ['Couldn’t be read'],
}

export const listNames = (names: readonly string[], most: number): string =>
  names.length <= most ? names.join(', ') : `${names.slice(0, most).join(', ')} and ${(names.length - most).toLocaleString('en-US')} more`

export function sizeWords(bytes: number): string {
  if (bytes < 1000) return counted(bytes, 'byte')
  const units = ['KB', 'MB', 'GB', 'TB']
  let value = bytes / 1000
  let unit = 0
  while (value >= 1000 && unit < units.length - 1) {
    value /= 1000
    unit++
  }
  return `${value >= 10 ? Math.round(value) : Number(value.toFixed(1))} ${units[unit]}`
}

/** One line for each reason, in the order in which they first occur. */
function reasons(leftOut: readonly Left[]): string[] {
  return [...new Set(leftOut.map(({ why }) => why))].map((why) => {
    const names = leftOut.filter((entry) => entry.why === why).map(({ name }) => name)
    const [one, many = one] = LEFT_OUT_LONG[why]
    return `${listNames(names, 4)}. ${names.length === 1 ? one : many}.`
  })
}
export const shortFolder = (folder: string, home: string): string => {
  const own = home.replace(/\/+$/, '')
  return own && (folder === own || folder.startsWith(`${own}/`)) ? `~${folder.slice(own.length)}` : folder
}
const pagesWords = (count: number) => (count ? [counted(count, 'browser window')] : [])

export interface Question {
  message: string
  detail: string
  buttons: readonly [string, string]
}
export function liteRoomQuestion({ room, bring, bytes, pages, leftOut }: LiteRoomPlan, home: string): Question {
  const files = counted(bring.length, 'file') + (bring.length ? ` (${sizeWords(bytes)})` : '')
  const what = [files, ...pagesWords(pages.length)].join(' and ')
  const own = bring.filter(({ ombrixFile }) => ombrixFile).length
  const ownWords =
    own === 1
      ? '1 of them is a Ombrix file: it comes in as a work widget or document you can edit.'
      : `${own.toLocaleString('en-US')} of them are Ombrix files: they come in as work widgets and documents you can edit.`
  const lines = [
    `Ombrix will make a new desk, “${room.name}”, with its own copy of ${what} from ${shortFolder(room.folder, home)}, laid out as they are in OmbrixLite.`,
    ...(own ? ['', ownWords] : []),
    '',
    'The folder and its files aren’t changed: Ombrix keeps its own copy.',
    ...(leftOut.length
      ? ['', `Left out (${leftOut.length.toLocaleString('en-US')}):`, ...reasons(leftOut).map((line) => `• ${line}`)]
      : []),
  ]
  return { message: `Bring “${room.name}” into Ombrix?`, detail: lines.join('\n'), buttons: ['Bring In', 'Cancel'] }
}

export const liteRoomNothing = ({ room, leftOut }: Pick<LiteRoomPlan, 'room' | 'leftOut'>): string =>
  `Nothing in “${room.name}” can be brought into Ombrix. ${leftOut.length ? reasons(leftOut).join(' ') : 'The room is empty.'}`

interface Brought {
  name: string
  files: number
  pages: number
  leftOut: readonly LeftOut[]
  live: number
  asPlain: readonly string[]
}
export function liteRoomSummary({ name, files, pages, leftOut, live, asPlain }: Brought): string {
  const what = [counted(files, 'file'), ...pagesWords(pages)].join(' and ')
  const edited =
    live === 0
      ? ''
      : live === 1
        ? ', 1 of them as a work widget or document you can edit'
        : `, ${live.toLocaleString('en-US')} of them as work widgets and documents you can edit`
  const named = leftOut.slice(0, 3).map((entry) => `${entry.name} (${LEFT_OUT_SHORT[entry.why as WhyLeftOut]})`)
  const rest = leftOut.length > 3 ? ` and ${(leftOut.length - 3).toLocaleString('en-US')} more` : ''
  const left = leftOut.length ? `; ${leftOut.length.toLocaleString('en-US')} left out: ${named.join(', ')}${rest}` : ''
  const plainNames = asPlain.length === 2 ? asPlain.join(' and ') : listNames(asPlain, 3)
  const plain = !asPlain.length
    ? ''
    : asPlain.length === 1
      ? ` ${plainNames} came in as a plain file: it couldn’t be read as a Ombrix file.`
      : ` ${plainNames} came in as plain files: they couldn’t be read as Ombrix files.`
  return `${what} brought in from “${name}”${edited}${left}.${plain}`
}
