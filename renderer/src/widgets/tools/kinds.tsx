// Small tools for a desk.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { describeHex } from './ColorWidget.tsx'
import { evaluateCalcExpression, formatCalcResult } from './calculate.ts'
import { clockText, elapsedOf, readTimer } from './timer.ts'
import styles from './tools.module.css'

const TimerPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const timer = readTimer(widget.content)
  return <p className={styles.figure}>{clockText(timer.targetSec - elapsedOf(timer, Date.now()))}</p>
}
const CalculatorPreview: WidgetKindBody['preview'] = ({ widget: { content } }) => (
  <p className={styles.figure}>{content.trim() ? formatCalcResult(evaluateCalcExpression(content)) : '0'}</p>
)
const ColourPreview: WidgetKindBody['preview'] = ({ widget: { content } }) => (
  <div className={styles.swatch} style={{ background: describeHex(content || '#fbbf24') ?? 'transparent' }} />
)

export const kinds: WidgetKindBody[] = [
  { kind: 'timer', load: () => import('./TimerWidget.tsx'), preview: TimerPreview },
  { kind: 'calculator', load: () => import('./CalculatorWidget.tsx'), preview: CalculatorPreview },
  { kind: 'color', load: () => import('./ColorWidget.tsx'), preview: ColourPreview },
  { kind: 'image-gen', load: () => import('./ImageGenWidget.tsx') },
  { kind: 'image', load: () => import('./ImageWidget.tsx') },
  { kind: 'video', load: () => import('./VideoWidget.tsx') },
  { kind: 'portal', load: () => import('./PortalWidget.tsx') },
  { kind: 'webhook', load: () => import('./WebhookWidget.tsx') },
]
