// Branches as text: what is pasted into a mind map, and what is copied out of it.
import { beginsWithDate } from '../spokenTime/days.ts'
import type { Outline } from '../widgetContent/mindmap.ts'
import type { MindMapNode } from './content.ts'

const MARKER = /^(?:[-*+•◦▪–—]|\d+[.)])(?:\s+|$)/
const withoutMarker = (line: string) => (beginsWithDate(line) ? line : line.replace(MARKER, ''))

interface Branch extends Outline {
  children: Branch[]
}

export function parseOutlineText(text: string): Branch[] {
  const lines = text.split(/\r\n?|\n/).flatMap((line) => {
    const indent = /^\s*/.exec(line)?.[0] ?? ''
    const label = withoutMarker(withoutMarker(line.trim())).trim()
    const tabs = indent.split('\t').length - 1
    return label ? [{ label, tabs, spaces: indent.split(' ').length - 1 }] : []
  })
  const unit = Math.min(...lines.flatMap(({ spaces }) => (spaces ? [spaces] : [])))
  const top: Branch[] = []
  const open: { level: number; branch: Branch }[] = []
  for (const { label, tabs, spaces } of lines) {
    const level = tabs + (spaces ? Math.round(spaces / unit) : 0)
    while ((open.at(-1)?.level ?? -1) >= level) open.pop()
    const branch: Branch = { label, children: [] }
    ;(open.at(-1)?.branch.children ?? top).push(branch)
    open.push({ level, branch })
  }
  return top
}

const oneLine = ({ label }: MindMapNode) => label.replace(/\s+/g, ' ').trim() || 'Untitled'

/** Reads back as the same tree. */
export function outlineText(idea: MindMapNode, depth = 0): string {
  const label = oneLine(idea)
  // Two markers are taken off a pasted line, so a label that begins like one gets two to lose.
  const line = '\t'.repeat(depth) + (MARKER.test(label) ? `- - ${label}` : label)
  return [line, ...idea.children.map((child) => outlineText(child, depth + 1))].join('\n')
}

const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
export function outlineHtml(idea: MindMapNode): string {
  const below = idea.children.map(outlineHtml).join('')
  return `<ul><li>${oneLine(idea).replace(/[&<>]/g, (sign) => SIGNS[sign] ?? sign)}${below}</li></ul>`
}
