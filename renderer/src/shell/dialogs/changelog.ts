// What has changed from release to release, newest first, and what of it the user has seen.
import { readStored, writeStored } from '../../lib/store/stored.ts'

export type ReleaseTag = 'feature' | 'polish' | 'fix' | 'design'
export interface ReleaseNote {
  date: string
  tag?: ReleaseTag
  title: string
  highlights: readonly string[]
}

export const releaseNotes: readonly ReleaseNote[] = []

export interface WhatsNewEntry {
  version: string
  summary?: string
  highlights: readonly string[]
  links?: readonly { label: string; href: string }[]
}

/** Shown once after an update to that version. A version without an entry shows nothing. */
export const whatsNew: readonly WhatsNewEntry[] = []

export const buildDate = releaseNotes[0]?.date.slice(0, 10) ?? ''

const seenKey = 'zv.changelog.seen'
export const hasUnseenChanges = () => releaseNotes.length > 0 && readStored(seenKey) !== releaseNotes[0]?.date
export const markChangesSeen = () => writeStored(seenKey, releaseNotes[0]?.date ?? null)

const noticeKey = 'zv.whatsNew.shown'
export const wasWhatsNewShown = (version: string) => readStored(noticeKey) === version
export const markWhatsNewShown = (version: string) => writeStored(noticeKey, version)
