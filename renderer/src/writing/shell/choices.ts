// What the strips offer to choose from.
import type { CSSProperties } from 'react'

export const SIZES: readonly number[] = [10, 11, 12, 14, 15, 16, 18, 20, 24, 28, 32, 40, 48, 64, 72]
export const LINE_SPACINGS: readonly { label: string; value: string | null }[] = [
  { label: 'Default', value: null },
  { label: 'Single', value: '1.2' },
  { label: '1.15', value: '1.38' },
  { label: '1.5', value: '1.8' },
  { label: 'Double', value: '2.4' },
]

/** The series of greys, then one row strong and one row dark, all readable on white. */
export const TEXT_COLOURS: readonly string[] = [
  ...['#1c1917', '#44403c', '#57534e', '#78716c', '#a8a29e', '#d6d3d1', '#f5f5f4', '#ffffff'],
  ...['#dc2626', '#ea580c', '#ca8a04', '#16a34a', '#0891b2', '#2563eb', '#7c3aed', '#db2777'],
  ...['#7f1d1d', '#7c2d12', '#713f12', '#14532d', '#164e63', '#1e3a8a', '#4c1d95', '#831843'],
]
export const HIGHLIGHTS: readonly string[] = ['#fdf0c4', '#fed7aa', '#fecaca', '#fbcfe8', '#e9d5ff', '#bfdbfe', '#a5f3fc', '#bbf7d0']

/** Sizes on the page before a document changes them. */
export const HEADING_SIZES = { 1: 28, 2: 22, 3: 18, 4: 16, 5: 15, 6: 15 } as const

interface ParagraphStyle {
  label: string
  block: string
  command: string
  look: CSSProperties
}
export const PARAGRAPH_STYLES: readonly ParagraphStyle[] = [
  { label: 'Normal text', block: 'paragraph', command: 'paragraph', look: { fontWeight: 400 } },
  { label: 'Heading 1', block: 'h1', command: 'h1', look: { fontSize: 17, fontWeight: 600 } },
  { label: 'Heading 2', block: 'h2', command: 'h2', look: { fontSize: 15, fontWeight: 600 } },
  { label: 'Heading 3', block: 'h3', command: 'h3', look: { fontSize: 13, fontWeight: 600 } },
  { label: 'Quote block', block: 'quote', command: 'quote', look: { fontStyle: 'italic', fontWeight: 400 } },
  { label: 'Code block', block: 'codeblock', command: 'codeblock', look: { fontFamily: 'var(--font-mono)', fontWeight: 400 } },
]
