// What a text box says until somebody writes in it. Whoever begins there means to replace it.
import { PLACEHOLDER } from '../../../../shared/design/threads.ts'
import { layoutPlaceholders, SLIDE_LAYOUTS } from '../../../../shared/slides/layouts.ts'
import { STARTER_SLIDES } from '../../../../shared/slides/starters.ts'
import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import { resolveTheme } from '../../../../shared/slides/themes.ts'

/** Of a text box that was just drawn. */
export const DRAWN_HINT = 'Text'
/** Of the first cell of a new table. */
export const CELL_HINT = 'Column 1'

let hints: ReadonlySet<string> | undefined
export function isHint(text: string): boolean {
  const theme = resolveTheme(null)
  hints ??= new Set([
    ...['', DRAWN_HINT, PLACEHOLDER, 'Title slide', 'Untitled'],
    ...[...STARTER_SLIDES.flatMap(({ build }) => build(theme)), ...SLIDE_LAYOUTS.flatMap(({ id }) => layoutPlaceholders(id, theme))]
      .filter(hasWords)
      .map(elementText),
  ])
  return hints.has(text.trim())
}
