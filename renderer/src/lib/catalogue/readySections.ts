// Which pages and applications this build has. Menus offer no others; each appears with the file of its screen or editor.
import { documentEditorOf } from '../documents/editors.tsx'
import { hasScreen } from '../view/screen.ts'
import type { Segment } from '../view/views.ts'
import { NAV_SECTIONS, type NavSection } from './navSections.ts'

export function isSectionReady(segment: Segment, { screen, docType, hub }: NavSection): boolean {
  if (docType) return documentEditorOf(docType) !== undefined
  if (screen && hasScreen(screen)) return true
  // The other segments have one screen for all their pages; an application needs its own.
  return hasScreen(segment) && (segment !== 'office' || hub === true)
}

export const readySections = (segment: Segment): NavSection[] => NAV_SECTIONS[segment].filter((section) => isSectionReady(segment, section))
