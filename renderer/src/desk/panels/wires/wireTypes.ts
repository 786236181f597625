// What a wire can do, in the words of its popovers, and the instructions offered for each kind of source.
import type { WireType } from '../../../../../shared/records/widget.ts'

export interface WireTypeEntry {
  type: WireType
  icon: string
  label: string
  hint: string
  intent: { label: string; hint: string }
}

export const WIRE_TYPE_LIST: readonly WireTypeEntry[] = [
  {
    type: 'context',
    icon: 'link',
    label: 'Context',
    hint: 'Passive — feeds the target’s AI as related background.',
    intent: { label: 'Feed in as context', hint: 'Use it as background for the target’s AI.' },
  },
  {
    type: 'transform',
    icon: 'auto_awesome',
    label: 'Transform',
    hint: 'When the source changes, run an instruction and write the result into the target.',
    intent: { label: 'Transform it', hint: 'Run an instruction on it and write the result into the target.' },
  },
  {
    type: 'mirror',
    icon: 'sync',
    label: 'Mirror',
    hint: 'Copy the source’s content into the target on every change.',
    intent: { label: 'Keep in sync', hint: 'Copy it into the target whenever it changes.' },
  },
]

export interface WireRecipe {
  id: string
  verb: string
  icon: string
  label: string
}
const text: readonly WireRecipe[] = [
  { id: 'summarise', icon: 'short_text', label: 'Summarise', verb: 'Summarise this in a few short sentences' },
  { id: 'actions', icon: 'checklist', label: 'Extract action items', verb: 'Extract the action items, one a line' },
]
const figures: readonly WireRecipe[] = [
  { id: 'notable', icon: 'insights', label: 'Describe what stands out', verb: 'Describe what stands out in these rows' },
]
const page: readonly WireRecipe[] = [
  { id: 'summarise-page', icon: 'short_text', label: 'Summarise this page', verb: 'Summarise this page in a few short sentences' },
]
const recipes: Readonly<Record<string, readonly WireRecipe[]>> = {
  sticky: text,
  note: text,
  page: text,
  markdown: text,
  doc: text,
  webview: page,
  table: figures,
  sheet: figures,
}
export const recipesFor = (sourceKind: string): readonly WireRecipe[] => recipes[sourceKind] ?? []
