// The inside of a text box, with what was found in it marked.
import { Fragment } from 'react'
import { borderToCss, fillToCss, LEVEL_STEP } from '../../../../shared/slides/paint.ts'
import { paragraphText } from '../../../../shared/slides/text.ts'
import type { Paragraph, TextElement, TextRun } from '../../../../shared/slides/types.ts'
import styles from './view.module.css'

export interface Hit {
  start: number
  end: number
  current?: boolean
}
/** By paragraph: places in its whole text. */
export type Marks = ReadonlyMap<number, readonly Hit[]>

const HITS = { current: 'rgba(249, 168, 37, 0.85)', other: 'rgba(250, 204, 21, 0.38)' }

export function MarkedText({ text, marks }: { text: string; marks?: readonly Hit[] | undefined }) {
  if (!marks?.length) return text
  const parts: { from: number; to: number; hit?: Hit }[] = []
  let at = 0
  for (const hit of [...marks].sort((a, b) => a.start - b.start)) {
    const [from, to] = [Math.max(at, hit.start), Math.min(text.length, hit.end)]
    if (from >= to) continue
    if (from > at) parts.push({ from: at, to: from })
    parts.push({ from, to, hit })
    at = to
  }
  if (at < text.length) parts.push({ from: at, to: text.length })
  return parts.map(({ from, to, hit }) => {
    const words = text.slice(from, to)
    return hit ? (
      <mark key={from} className={styles.mark} style={{ background: hit.current ? HITS.current : HITS.other }}>
        {words}
      </mark>
    ) : (
      <Fragment key={from}>{words}</Fragment>
    )
  })
}

const SIDES = { left: 'start', center: 'center', right: 'end', justify: 'start' } as const

function Run({ run: { text, bold, italic, underline, color, fontSize }, marks }: { run: TextRun; marks: readonly Hit[] | undefined }) {
  return (
    <span
      style={{
        fontWeight: bold ? 700 : undefined,
        fontStyle: italic ? 'italic' : undefined,
        textDecoration: underline ? 'underline' : undefined,
        color,
        fontSize,
      }}
    >
      {text ? <MarkedText text={text} marks={marks} /> : '\u200b'}
    </span>
  )
}

function Line({ paragraph, number, marks }: { paragraph: Paragraph; number: number; marks: readonly Hit[] | undefined }) {
  const { runs, align = 'left', listStyle = 'none', bulletLevel = 0 } = paragraph
  const sign = listStyle === 'bullet' ? '•' : listStyle === 'number' ? `${number}.` : ''
  const [first] = runs
  let from = 0
  return (
    <p style={{ justifyContent: SIDES[align], marginInlineStart: bulletLevel * LEVEL_STEP || undefined }}>
      {sign && paragraphText(paragraph) !== '' && (
        <span className={styles.sign} style={{ fontSize: first?.fontSize, color: first?.color }}>
          {sign}
        </span>
      )}
      <span style={{ textAlign: align }}>
        {runs.map((run, index) => {
          const start = from
          from += run.text.length
          const own = marks?.map((hit) => ({ ...hit, start: hit.start - start, end: hit.end - start }))
          // biome-ignore lint/suspicious/noArrayIndexKey: runs have no ids
          return <Run key={index} run={run} marks={own} />
        })}
      </span>
    </p>
  )
}

export function TextView({ element, marks }: { element: TextElement; marks?: Marks | undefined }) {
  const { paragraphs, fontFamily, vAlign = 'top', fill, border } = element
  const side = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }[vAlign]
  return (
    <div className={styles.text} style={{ fontFamily, justifyContent: side, background: fillToCss(fill), border: borderToCss(border) }}>
      {paragraphs.map((paragraph, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids
        <Line key={index} paragraph={paragraph} number={index + 1} marks={marks?.get(index)} />
      ))}
    </div>
  )
}
