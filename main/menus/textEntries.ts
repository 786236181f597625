// The menu of text in the application's own window. Only fields and selected text have one.
import type { MenuEntry } from '../../shared/menus.ts'
import type { MenuClick } from '../platform/contract.ts'
import { hasText, joinGroups, spellingGroup, textFieldGroups, withIcons } from './entries.ts'

/** What the page's features offer for the text. */
export interface TextOffers {
  askAssist: boolean
  saveSnippet: boolean
  /** The selection was there before the click. */
  selectedBefore: boolean
}

export function readOffers(answer: unknown, selection: string): TextOffers {
  if (!hasText(selection)) return { askAssist: false, saveSnippet: false, selectedBefore: false }
  if (typeof answer !== 'object' || answer === null) return { askAssist: true, saveSnippet: false, selectedBefore: true }
  const { askAssist, saveSnippet, selectedBefore } = answer as Record<string, unknown>
  return { askAssist: askAssist === true, saveSnippet: saveSnippet === true, selectedBefore: selectedBefore !== false }
}

export function buildAppTextMenu(click: MenuClick, offers: TextOffers, platform: string): MenuEntry[] {
  if (!click.editable && !(hasText(click.selection) && offers.selectedBefore)) return []
  const options = { platform, assist: offers.askAssist, snippet: offers.saveSnippet, selectAll: click.editable }
  return withIcons(joinGroups([spellingGroup(click), ...textFieldGroups(click, options)]))
}
