// What people call the kinds of saved pieces, and how each editor can hold them.
import type { SnippetKind } from '../records/snippet.ts'

export const SNIPPET_KIND_LABELS: Readonly<Record<SnippetKind, string>> = {
  doc: 'Text',
  widget: 'Work widget',
  sheet: 'Cells',
  slide: 'Slide elements',
  design: 'Design elements',
  diagram: 'Diagram',
  draw: 'Drawing',
}
export const SNIPPET_KIND_ICONS: Readonly<Record<SnippetKind, string>> = {
  doc: 'description',
  widget: 'widgets',
  sheet: 'table_chart',
  slide: 'slideshow',
  design: 'palette',
  diagram: 'account_tree',
  draw: 'draw',
}

export const ORG_REACH_NOTE = 'Everybody in this organisation can find it, insert it and change it.'

export type InsertMode = 'duplicate' | 'live'
export type LiveMode = 'editable' | 'readonly' | 'detached'
export const LIVE_MODES: Readonly<Record<LiveMode, { label: string; title: string }>> = {
  editable: { label: 'Live', title: 'Live: edits here change the saved snippet, everywhere it is used' },
  readonly: {
    label: 'Live · read-only',
    title: 'Live, but converted to fit here, so it cannot be edited in place. Open the original to change it.',
  },
  detached: { label: 'Copy', title: 'An independent copy. Changes to the saved snippet never reach it.' },
}

/** Only texts can show a saved piece that follows its changes. */
export const snippetEmbedMode = (kind: SnippetKind, host: SnippetKind): LiveMode =>
  host !== 'doc' ? 'detached' : kind === 'doc' ? 'editable' : 'readonly'

export function targetInsertModes(
  target: { host?: SnippetKind; supports?: readonly InsertMode[] },
  kind: SnippetKind,
): readonly InsertMode[] {
  const possible: readonly InsertMode[] =
    target.host && snippetEmbedMode(kind, target.host) !== 'detached' ? ['duplicate', 'live'] : ['duplicate']
  return target.supports ? possible.filter((mode) => target.supports?.includes(mode)) : possible
}
