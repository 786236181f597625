// Draws a glimpse as the widget itself would look: rows of a table, lines of a document, bars of a chart.
import type { CSSProperties } from 'react'
import type { Glimpse } from '../../../../shared/records/glimpse.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import styles from './GlimpseContent.module.css'

/**
 * Picks the one member of the glimpse union with that form, so each drawing function gets exactly
 * the fields of its own form.
 */
type Of<Form extends Glimpse['form']> = Extract<Glimpse, { form: Form }>

/**
 * `figures` holds column indexes, used alike for the head and the cells. `|| undefined` matters:
 * React leaves an undefined attribute out, but writes false as the text "false", which an
 * attribute selector would still match.
 */
const Grid = ({ head, rows, figures }: Of<'grid'>) => (
  <table className={styles.grid}>
    {head.length > 0 && (
      <thead>
        <tr>
          {head.map((label, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name
            <th key={at} data-figure={figures.includes(at) || undefined}>
              {label}
            </th>
          ))}
        </tr>
      </thead>
    )}
    <tbody>
      {rows.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows are known by their place
        <tr key={at}>
          {row.map((cell, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: so are cells
            <td key={column} data-figure={figures.includes(column) || undefined}>
              {cell}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
)

const Text = ({ lines }: Of<'text'>) => (
  <div className={styles.text}>
    {lines.map(({ text, isHead }, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines are known by their place
      <p key={at} className={join(isHead && styles.heading)}>
        {text}
      </p>
    ))}
  </div>
)

/**
 * `done` has three states: undefined is a plain item without an icon, false an open circle, true a
 * check mark and the done style. Testing it for truth alone would take the circle from open tasks.
 */
const List = ({ items }: Of<'list'>) => (
  <ul className={styles.list}>
    {items.map(({ text, side, done }, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: items are known by their place
      <li key={at} className={join(done && styles.done)}>
        {done !== undefined && <SymbolIcon name={done ? 'check_circle' : 'radio_button_unchecked'} size={16} filled={false} />}
        <span>{text}</span>
        {side && <small>{side}</small>}
      </li>
    ))}
  </ul>
)

/**
 * Units of the view box, not pixels: the drawing is stretched to whatever size the element has.
 */
const WIDE = 300
const HIGH = 160

/**
 * Zero is put among the values for both bounds, so the scale always contains it and an empty list
 * gives 0 and 0, not infinities. For 0, 20, 10 the points are "0,160 150,0 300,80".
 */
function Line({ values, isFilled }: { values: readonly number[]; isFilled: boolean }) {
  const most = Math.max(...values, 0)
  const least = Math.min(...values, 0)
  // A single value stands in the middle, as dividing by `length - 1` would be 0 / 0.
  const x = (at: number) => (values.length > 1 ? (at / (values.length - 1)) * WIDE : WIDE / 2)
  // SVG counts y downwards, so the share is taken from HIGH. When all values are zero the span is
  // 0, and `|| 1` keeps the line on the bottom edge.
  const y = (value: number) => HIGH - ((value - least) / (most - least || 1)) * HIGH
  const points = values.map((value, at) => `${x(at)},${y(value)}`).join(' ')
  // The margin of 4 on each side keeps a stroke at the extremes from being cut. The filled form
  // runs from the bottom left corner through the points to the bottom right.
  return (
    <svg viewBox={`-4 -4 ${WIDE + 8} ${HIGH + 8}`} preserveAspectRatio="none" aria-hidden="true">
      {isFilled && <polygon className={styles.area} points={`0,${HIGH} ${points} ${WIDE},${HIGH}`} />}
      <polyline className={styles.line} points={points} />
    </svg>
  )
}

function Pie({ values }: { values: readonly number[] }) {
  // Negative values count as nothing, here and in the slices below, so the shares add up to 100.
  // The 1 stands in when no value is positive.
  const whole = values.reduce((sum, value) => sum + Math.max(0, value), 0) || 1
  // Carries the end of one slice to the start of the next, so the values must be walked in order:
  // 1 and 3 give 0% to 25%, then 25% to 100%. The colours start again after the eighth slice.
  let from = 0
  const stops = values.map((value, at) => {
    const start = from
    from += (Math.max(0, value) / whole) * 100
    return `var(--series-${(at % 8) + 1}) ${start}% ${from}%`
  })
  return <div className={styles.pie} style={{ background: `conic-gradient(${stops.join(', ')})` }} />
}

function Chart({ type, values, labels }: Of<'chart'>) {
  if (type === 'kpi') return <strong className={styles.figure}>{values[0]?.toLocaleString()}</strong>
  if (type === 'pie') return <Pie values={values} />
  if (type === 'line' || type === 'area') return <Line values={values} isFilled={type === 'area'} />
  // Any other type is drawn as bars. With -10 and 30 the span is 40: the bar for 30 is 75% high
  // and starts at 25%, the one for -10 is 25% high and starts at 0%, so both meet at the zero
  // line.
  const [least, most] = [Math.min(...values, 0), Math.max(...values, 0)]
  const share = (value: number) => `${(value / (most - least || 1)) * 100}%`
  return (
    <div className={styles.bars}>
      {values.map((value, at) => (
        <div key={labels[at] ?? at} className={styles.bar}>
          <div>
            <i style={{ height: share(Math.abs(value)), bottom: share(Math.min(value, 0) - least) }} data-below={value < 0 || undefined} />
          </div>
          <small>{labels[at]}</small>
        </div>
      ))}
    </div>
  )
}

/**
 * The view box is fitted around the boxes with 10 units to spare; lines have no say in it. One box
 * at x 0 and 100 wide gives a left edge of -10 and a width of 120.
 */
function Boxes({ boxes, lines }: Of<'boxes'>) {
  const left = Math.min(...boxes.map(({ x }) => x)) - 10
  const top = Math.min(...boxes.map(({ y }) => y)) - 10
  const width = Math.max(...boxes.map((box) => box.x + box.width)) + 10 - left
  const height = Math.max(...boxes.map((box) => box.y + box.height)) + 10 - top
  // SVG paints in document order, so the lines come first and the boxes lie over them. A label
  // over 22 characters is cut to 21 and an ellipsis.
  return (
    <svg className={styles.boxes} viewBox={`${left} ${top} ${width} ${height}`} aria-hidden="true">
      {lines.map(([x1, y1, x2, y2]) => (
        <line key={`${x1} ${y1} ${x2} ${y2}`} x1={x1} y1={y1} x2={x2} y2={y2} />
      ))}
      {boxes.map(({ x, y, width, height, label, color }) => (
        <g key={`${x} ${y} ${label}`} className="tinted" style={(color ? { '--tint': color } : {}) as CSSProperties}>
          <rect x={x} y={y} width={width} height={height} rx={8} />
          <text x={x + width / 2} y={y + height / 2}>
            {label.length > 22 ? `${label.slice(0, 21)}…` : label}
          </text>
        </g>
      ))}
    </svg>
  )
}

/**
 * Each test narrows the union, which leaves only boxes for the last return. A form added to the
 * union needs a branch here, or that return no longer type-checks.
 */
export function GlimpseContent({ glimpse }: { glimpse: Glimpse }) {
  if (glimpse.form === 'grid') return <Grid {...glimpse} />
  if (glimpse.form === 'text') return <Text {...glimpse} />
  if (glimpse.form === 'list') return <List {...glimpse} />
  if (glimpse.form === 'chart') return <Chart {...glimpse} />
  return <Boxes {...glimpse} />
}
