// What would keep somebody from reading a document with a screen reader.
import { type TextNode, walkTree } from './tree.ts'

export interface AccessibilityIssue {
  severity: 'error' | 'warning'
  text: string
}

export function checkDocAccessibility(tree: TextNode): AccessibilityIssue[] {
  let silentPictures = 0
  let bareLinks = 0
  let previous: number | null = null
  const headings: AccessibilityIssue[] = []
  for (const node of walkTree(tree)) {
    if (node.type === 'image' && !String(node.attrs?.alt ?? '').trim()) silentPictures++
    if (node.type === 'heading') {
      const level = Number(node.attrs?.level) || 1
      if (previous === null && level !== 1) {
        headings.push({ severity: 'warning', text: `The first heading is H${level}; a document should start with Heading 1.` })
      } else if (previous !== null && level > previous + 1) {
        const text = `Heading level skips from H${previous} to H${level}; don't jump levels (screen readers rely on the outline).`
        headings.push({ severity: 'warning', text })
      }
      previous = level
    }
    const link = node.type === 'text' ? node.marks?.find((mark) => mark.type === 'link') : undefined
    const words = node.text?.trim() ?? ''
    if (link && (!words || words === link.attrs?.href || /^https?:\/\//i.test(words))) bareLinks++
  }
  const issues: AccessibilityIssue[] = []
  if (silentPictures) {
    const noun = silentPictures === 1 ? 'image' : 'images'
    const text = `${silentPictures} ${noun} missing alt text — add a description so screen readers can convey it.`
    issues.push({ severity: 'error', text })
  }
  issues.push(...headings)
  if (bareLinks) {
    const noun = bareLinks === 1 ? 'link' : 'links'
    const text = `${bareLinks} ${noun} use a bare URL as their text — use words that describe the destination.`
    issues.push({ severity: 'warning', text })
  }
  return issues
}
