// What has changed from release to release, newest first, and what of it the user has seen.
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export type ReleaseTag = 'feature' | 'polish' | 'fix' | 'design'
export interface ReleaseNote {
  date: string
  tag?: ReleaseTag
  title: string
  highlights: readonly string[]
}

export const releaseNotes: readonly ReleaseNote[] = [
  {
    date: '2026-12-31T08:00:00Z',
    tag: 'feature',
    title: 'One desk for each piece of work',
    highlights: [
      'Notes, tasks, tables, documents and files lie together on one canvas.',
      'Rooms keep the desks of one thing together, and plans show them over time.',
      'The places you opened last wait as tabs at the bottom of the window.',
    ],
  },
  {
    date: '2026-12-31T08:00:00Z',
    tag: 'feature',
    title: 'Thoughts go where they belong',
    highlights: [
      'Capture a thought without leaving the screen: who, when and what it asks are read from your own words.',
      'Focus gathers what needs you from every desk, and the calendar finds time for it.',
    ],
  },
  {
    date: '2026-12-31T08:00:00Z',
    tag: 'design',
    title: 'A calm window',
    highlights: [
      'Light, dark and three further themes, two typefaces that are easy to read, and a size for everything that suits your eyes.',
    ],
  },
]

export interface WhatsNewEntry {
  version: string
  summary?: string
  highlights: readonly string[]
  links?: readonly { label: string; href: string }[]
}

/** Shown once after an update to that version. A version without an entry shows nothing. */
export const whatsNew: readonly WhatsNewEntry[] = [
  {
    version: '4.3.54',
    summary: 'Your words stay yours, and everything can be found.',
    highlights: [
      'Desks, Focus and the Trash stand in the sidebar, and the search finds captured thoughts too.',
      'Whatever comes by itself waits beside your work and leaves the keyboard to you.',
      'Large interfaces, small windows and high contrast have room and edges.',
    ],
  },
]

export const buildDate = releaseNotes[0]?.date.slice(0, 10) ?? ''

const seenKey = 'zv.changelog.seen'
/** On the first start everything is new, so nothing is marked. */
export function hasUnseenChanges(): boolean {
  const seen = readStored(seenKey)
  if (seen === null) markChangesSeen()
  return seen !== null && releaseNotes.length > 0 && seen !== releaseNotes[0]?.date
}
export const markChangesSeen = () => writeStored(seenKey, releaseNotes[0]?.date ?? null)

const noticeKey = 'zv.whatsNew.shown'
export const wasWhatsNewShown = (version: string) => readStored(noticeKey) === version
export const markWhatsNewShown = (version: string) => writeStored(noticeKey, version)
