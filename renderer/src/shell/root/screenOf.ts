// Which screen draws a view.
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import type { View, ViewKind } from '../../lib/view/views.ts'
import { type LoadedScreen, screens } from './registry.ts'

/** The pages of a segment have screens of their own. */
function pageOf(view: View): ViewKind | undefined {
  if (view.kind !== 'ombridesk' && view.kind !== 'ombripeople' && view.kind !== 'zuderuvoze') return undefined
  return findSectionEntry(view.kind, view.app)?.screen
}

/** A kind that nobody knows, from another version, leads home. */
export const screenOf = (view: View): LoadedScreen | undefined =>
  screens.get(pageOf(view) ?? view.kind) ?? screens.get(view.kind) ?? screens.get('home')
