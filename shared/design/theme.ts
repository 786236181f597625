// How words and shapes of a design look that say nothing of it themselves: the same on the canvas and on paper.
import type { SlideTheme } from '../slides/types.ts'

const SANS = 'Inter, system-ui, sans-serif'

export const DESIGN_CANVAS_THEME: SlideTheme = {
  id: 'design',
  name: 'Design',
  background: '#ffffff',
  fontHeading: SANS,
  fontBody: SANS,
  accent: '#6d5dfc',
  textColor: '#1c1917',
  titleStyle: { fontSize: 48, bold: true, color: '#1c1917' },
  bodyStyle: { fontSize: 24, color: '#44403c' },
}
