// Small tools for a desk.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { readInboundHook } from '../../../../shared/widgetContent/inboundHook.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import { isPlaying } from '../kit/playing.ts'
import { describeHex } from './ColorWidget.tsx'
import { resultOf } from './calculate.ts'
import { replaceAddress } from './hookAddress.ts'
import { clockText, elapsedOf, readTimer } from './timer.ts'
import styles from './tools.module.css'

const TimerPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const timer = readTimer(widget.content)
  return <p className={styles.figure}>{clockText(timer.targetSec - elapsedOf(timer, Date.now()))}</p>
}
const CalculatorPreview: WidgetKindBody['preview'] = ({ widget: { content } }) => (
  <p className={styles.figure}>{content.trim() ? resultOf(content) : '0'}</p>
)
const ColourPreview: WidgetKindBody['preview'] = ({ widget: { content } }) => (
  <div className={styles.swatch} style={{ background: describeHex(content || '#fbbf24') ?? 'transparent' }} />
)

const MadePicturePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const stored = parseJson(widget.content)
  const fileId = isObject(stored) && typeof stored.fileId === 'string' ? stored.fileId : ''
  if (!fileId) return <GlyphContent widget={widget} />
  return <img className={styles.made} src={pageAddress(`zv-file://${fileId}`)} alt="" loading="lazy" draggable={false} />
}

const hookRows: WidgetKindBody['menuRows'] = (widget) => {
  const { hookId } = readInboundHook(widget.content)
  return hookId ? [{ id: 'new-address', label: 'New address…', icon: 'refresh', onClick: () => void replaceAddress(widget) }] : []
}

export const kinds: WidgetKindBody[] = [
  {
    kind: 'timer',
    load: () => import('./TimerWidget.tsx'),
    preview: TimerPreview,
    // Its end is heard wherever the desk is scrolled to.
    keepMounted: ({ content }) => readTimer(content).state === 'running',
  },
  { kind: 'calculator', load: () => import('./CalculatorWidget.tsx'), preview: CalculatorPreview },
  { kind: 'color', load: () => import('./ColorWidget.tsx'), preview: ColourPreview },
  { kind: 'image-gen', load: () => import('./ImageGenWidget.tsx'), preview: MadePicturePreview },
  { kind: 'image', load: () => import('./ImageWidget.tsx') },
  { kind: 'video', load: () => import('./VideoWidget.tsx'), keepMounted: ({ id }) => isPlaying(id) },
  { kind: 'portal', load: () => import('./PortalWidget.tsx') },
  { kind: 'webhook', load: () => import('./WebhookWidget.tsx') },
  { kind: 'inbound-hook', load: () => import('./InboundHookWidget.tsx'), menuRows: hookRows },
]
