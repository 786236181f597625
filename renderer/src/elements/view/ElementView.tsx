// One element of a slide as it looks, in lengths of the slide. Whoever shows it scales the whole layer.
import { type CSSProperties, createContext, memo, type ReactNode, Suspense, use, useId } from 'react'
import { readableTextOn } from '../../../../shared/colours.ts'
import { endsOf } from '../../../../shared/slides/arrange.ts'
import { isOutline, outlinePath, outlineStroke } from '../../../../shared/slides/outline.ts'
import { borderToCss, chartScale, cropToBackground, fillToCss, isCropped, urlToCss } from '../../../../shared/slides/paint.ts'
import { columnShares, shownCells } from '../../../../shared/slides/tables.ts'
import { hasWords } from '../../../../shared/slides/text.ts'
import {
  type CellLook,
  type ChartElement,
  type ImageElement,
  type LineElement,
  type Outline,
  SHADOWS,
  type ShapeElement,
  type SlideElement,
  type TableElement,
  type WidgetElement,
} from '../../../../shared/slides/types.ts'
import { ChartView, WorkWidgetEmbed } from '../../editorKit/index.ts'
import { HeldPicture } from '../../lib/heldPictures/HeldPicture.tsx'
import { isForeign, useFetchedPictures } from '../../lib/heldPictures/heldPictures.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { fileAddressOf } from '../../lib/widgetFrame/fileAddress.ts'
import type { Marks } from './MarkedText.tsx'
import { ShapeWords, TextView } from './TextView.tsx'
import styles from './view.module.css'

export interface ElementViewProps {
  element: SlideElement
  /** Changes of place glide over this time. */
  transitionMs?: number
  marks?: Marks | undefined
  /** In which its words are typed, in place of them. */
  field?: ReactNode
  /** For work widgets: without them they can only be looked at. */
  onDisplayChange?: ((display: 'data' | 'object') => void) | undefined
  onRemove?: (() => void) | undefined
}

const shadowOf = ({ shadow }: SlideElement) => (shadow ? SHADOWS[shadow] : undefined)

const middleOf = (line: LineElement) => {
  const { x, y, x2, y2 } = endsOf(line)
  return `${(x2 - x) / 2}px ${(y2 - y) / 2}px`
}

export const ElementView = memo(function ElementView({ element, transitionMs, ...rest }: ElementViewProps) {
  const { type, x, y, w, h, rotation, opacity, cornerRadius } = element
  const isFramed = type !== 'shape' && type !== 'line'
  const style: CSSProperties = {
    left: x,
    top: y,
    width: w,
    // Of a table no row is cut off: its frame may have been made for less.
    height: type === 'table' ? undefined : h,
    ...(rotation && { rotate: `${rotation}deg`, transformOrigin: type === 'line' ? middleOf(element) : undefined }),
    ...(opacity !== undefined && { opacity }),
    ...(isFramed && { borderRadius: cornerRadius, boxShadow: shadowOf(element) }),
    ...(transitionMs && {
      transition: ['left', 'top', 'width', 'height', 'opacity', 'rotate'].map((name) => `${name} ${transitionMs}ms ease-in-out`).join(),
    }),
  }
  return (
    <div className={isFramed && !rest.field ? styles.element : styles.open} style={style} data-element-type={type}>
      <Content element={element} {...rest} />
    </div>
  )
})

function Content({ element, marks, field, onDisplayChange, onRemove }: Omit<ElementViewProps, 'transitionMs'>) {
  switch (element.type) {
    case 'text':
      return <TextView element={element} marks={marks} field={field} />
    case 'image':
      return <Picture element={element} />
    case 'shape':
      return (
        <>
          <Shape element={element} />
          {(field || hasWords(element)) && <ShapeWords element={element} marks={marks} field={field} />}
        </>
      )
    case 'line':
      return <Line element={element} />
    case 'widget':
      return <Embed element={element} onDisplayChange={onDisplayChange} onRemove={onRemove} />
    case 'table':
      return <Cells element={element} />
    case 'chart':
      return <Chart element={element} />
  }
}

/** Pictures are stored files; the slide keeps only their address. */
const shownAddress = (src: string) => pageAddress(fileAddressOf(src))

function Picture({ element: { src, fit = 'contain', crop, border } }: { element: ImageElement }) {
  const edge = borderToCss(border)
  const fetched = useFetchedPictures((state) => state.stored[src])
  if (isForeign(src) && !fetched) return <HeldPicture className={styles.fill} src={src} />
  if (isCropped(crop)) {
    const { size, position } = cropToBackground(crop)
    return (
      <div
        className={styles.fill}
        style={{
          backgroundImage: urlToCss(shownAddress(fetched ?? src)),
          backgroundSize: size,
          backgroundPosition: position,
          border: edge,
        }}
      />
    )
  }
  return (
    <img className={styles.fill} src={shownAddress(fetched ?? src)} alt="" draggable={false} style={{ objectFit: fit, border: edge }} />
  )
}

const RADII: Readonly<Partial<Record<ShapeElement['shape'], string>>> = { roundRect: '16px' }

function OutlinedShape({ element, outline }: { element: ShapeElement; outline: Outline }) {
  // Each picture of a slide has a gradient of its own: one that belongs to a hidden picture paints nothing.
  const gradient = useId()
  const { fill, shadow, w, h } = element
  const { color = '#000000' } = fill && fill.type !== 'none' ? fill : {}
  const { stroke, 'stroke-width': strokeWidth, 'stroke-dasharray': dashes } = outlineStroke(element)
  const paint = !fill || fill.type === 'none' ? 'none' : fill.type === 'gradient' ? `url(#${gradient})` : color
  return (
    // While the hand makes it larger, the form goes along.
    <svg
      className={styles.drawn}
      viewBox={`0 0 ${w} ${h}`}
      preserveAspectRatio="none"
      aria-hidden="true"
      style={{ filter: shadow && `drop-shadow(${SHADOWS[shadow]})` }}
    >
      {fill?.type === 'gradient' && (
        <linearGradient id={gradient} gradientTransform={`rotate(${(fill.angle ?? 135) - 90} 0.5 0.5)`}>
          <stop stopColor={color} />
          <stop offset={1} stopColor={fill.color2 ?? color} />
        </linearGradient>
      )}
      <path
        d={outlinePath(outline, { w, h })}
        fill={paint}
        fillRule="evenodd"
        stroke={stroke}
        strokeWidth={strokeWidth}
        strokeDasharray={dashes}
        strokeLinejoin="round"
      />
    </svg>
  )
}

function Shape({ element }: { element: ShapeElement }) {
  const { shape, fill, border, cornerRadius, shadow, outline } = element
  if (isOutline(outline)) return <OutlinedShape element={element} outline={outline} />
  const background = fillToCss(fill) ?? 'transparent'
  if (shape === 'triangle') {
    const filter = shadow ? `drop-shadow(${SHADOWS[shadow]})` : undefined
    return (
      <div className={styles.fill} style={{ filter }}>
        <div className={styles.fill} style={{ background, clipPath: 'polygon(50% 0, 100% 100%, 0 100%)' }} />
      </div>
    )
  }
  const borderRadius = shape === 'ellipse' ? '50%' : cornerRadius !== undefined ? cornerRadius : RADII[shape]
  return <div className={styles.fill} style={{ background, borderRadius, border: borderToCss(border), boxShadow: shadowOf(element) }} />
}

function Line({ element }: { element: LineElement }) {
  // Each picture of a slide has arrowheads of its own: one that belongs to a hidden picture paints nothing.
  const arrow = useId()
  const { stroke = '#1c1917', strokeWidth = 2, arrowEnd } = element
  const { x, y, x2, y2 } = endsOf(element)
  return (
    <svg className={styles.line} aria-hidden="true">
      {arrowEnd && (
        <marker id={arrow} markerWidth={10} markerHeight={10} refX={8} refY={3} orient="auto">
          <path d="M0,0 L0,6 L9,3 z" fill={stroke} />
        </marker>
      )}
      <line
        x1={0}
        y1={0}
        x2={x2 - x}
        y2={y2 - y}
        stroke={stroke}
        strokeWidth={strokeWidth}
        markerEnd={arrowEnd ? `url(#${arrow})` : undefined}
      />
    </svg>
  )
}

/** What a work widget is taken off: "this slide". */
export const HostNoun = createContext('this slide')

interface EmbedProps extends Pick<ElementViewProps, 'onDisplayChange' | 'onRemove'> {
  element: WidgetElement
}
const Embed = ({ element: { widgetId, embedDisplay }, onDisplayChange, onRemove }: EmbedProps) => (
  <div className={styles.embed}>
    <WorkWidgetEmbed
      widgetId={widgetId}
      display={embedDisplay ?? 'data'}
      hostNoun={use(HostNoun)}
      {...(onDisplayChange && { onDisplayChange })}
      {...(onRemove && { onRemove })}
    />
  </div>
)

const cellStyle = (fill: string | undefined, look: CellLook = {}): CSSProperties => ({
  ...(fill && { background: fill, color: readableTextOn(fill) }),
  ...(look.bold && { fontWeight: 700 }),
  ...(look.italic && { fontStyle: 'italic' }),
  ...(look.underline && { textDecoration: 'underline' }),
  ...(look.color && { color: look.color }),
  ...(look.align && { textAlign: look.align }),
})

function Cells({ element }: { element: TableElement }) {
  const { cells, h: height, headerRow, fontSize = 16, accent = '#e2e8f0' } = element
  const shares = columnShares(element)
  const look = { height, fontSize, '--accent-line': accent, '--accent-ink': readableTextOn(accent) } as CSSProperties
  return (
    <table className={styles.table} style={look}>
      {shares && (
        <colgroup>
          {shares.map((share, c) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: columns have no ids
            <col key={c} style={{ width: `${share}%` }} />
          ))}
        </colgroup>
      )}
      <tbody>
        {shownCells(element).map((row, r) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no ids
          <tr key={r} data-head={(headerRow && r === 0) || undefined} style={{ height: `${100 / cells.length}%` }}>
            {row.map(({ c, text, rowSpan, colSpan, fill, look }) => (
              <td key={c} data-cell={`${r},${c}`} rowSpan={rowSpan} colSpan={colSpan} style={cellStyle(fill, look)}>
                {text}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

function Chart({ element }: { element: ChartElement }) {
  const { chart, h } = element
  const { title } = chart
  const scale = chartScale(element)
  return (
    <div className={styles.chart}>
      {title && <p style={{ '--scale': scale } as CSSProperties}>{title}</p>}
      <Suspense>
        <ChartView
          chart={chart}
          label={title || `${chart.type} chart`}
          height={Math.max(0, h - (title ? 16 + 24 * scale : 16))}
          textSize={12 * scale}
        />
      </Suspense>
    </div>
  )
}
