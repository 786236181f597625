// What keeps a deck from being understood by everybody.
import { elementText } from './text.ts'
import type { Slide, SlideDeck } from './types.ts'

export interface AccessibilityIssue {
  severity: 'error' | 'warning'
  message: string
}

const hasTitle = ({ elements }: Slide) =>
  elements.some((element) => element.type === 'text' && element.styleRole === 'title' && elementText(element).trim())

/** Errors first; empty when there is nothing to mend. */
export function checkDeckAccessibility(deck: Pick<SlideDeck, 'slides'> | null | undefined): AccessibilityIssue[] {
  const slides = deck?.slides ?? []
  const issues: AccessibilityIssue[] = []
  const pictures = slides.flatMap(({ elements }) => elements.filter((element) => element.type === 'image' && !element.alt?.trim()))
  if (pictures.length) {
    const word = pictures.length === 1 ? 'image' : 'images'
    issues.push({
      severity: 'error',
      message: `${pictures.length} ${word} missing alt text — add a description in the inspector so screen readers can convey it.`,
    })
  }
  const untitled = slides.flatMap((slide, index) => (slide.elements.length && !hasTitle(slide) ? [index + 1] : []))
  if (untitled.length) {
    const [word, verb] = untitled.length === 1 ? ['Slide', 'has'] : ['Slides', 'have']
    issues.push({
      severity: 'warning',
      message: `${word} ${untitled.join(', ')} ${verb} no title text — a title helps navigation and screen-reader reading order.`,
    })
  }
  return issues
}
