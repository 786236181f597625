// The inside of a text box, with what was found in it marked.
import type { StoryFrame } from '../../../../shared/design/types.ts'
import { borderToCss, fillToCss, LEVEL_STEP } from '../../../../shared/slides/paint.ts'
import { lineSize, paragraphText } from '../../../../shared/slides/text.ts'
import type { Paragraph, TextElement, TextRun } from '../../../../shared/slides/types.ts'
import { FlowLines } from './FlowLines.tsx'
import { type Hit, MarkedText, type Marks } from './MarkedText.tsx'
import styles from './view.module.css'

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

interface LineProps {
  paragraph: Paragraph
  number: number
  fontSize: number | undefined
  marks: readonly Hit[] | undefined
}
function Line({ paragraph, number, fontSize, marks }: LineProps) {
  const { runs, align = 'left', listStyle = 'none', bulletLevel = 0 } = paragraph
  const sign = listStyle === 'bullet' ? '•' : listStyle === 'number' ? `${number}.` : ''
  const [first] = runs
  let from = 0
  return (
    <p style={{ fontSize, justifyContent: SIDES[align], marginInlineStart: bulletLevel * LEVEL_STEP || undefined }}>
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

export function TextView({ element, marks }: { element: TextElement & StoryFrame; marks?: Marks | undefined }) {
  const { paragraphs, fontFamily, lineHeight, vAlign = 'top', fill, border, flowLines } = element
  if (flowLines?.length) {
    return (
      <div className={styles.fill} style={{ background: fillToCss(fill), border: borderToCss(border) }}>
        <FlowLines lines={flowLines} marks={marks} />
      </div>
    )
  }
  const side = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }[vAlign]
  return (
    <div
      className={styles.text}
      style={{ fontFamily, lineHeight, justifyContent: side, background: fillToCss(fill), border: borderToCss(border) }}
    >
      {paragraphs.map((paragraph, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids
        <Line key={index} paragraph={paragraph} number={index + 1} fontSize={lineSize(element, paragraph)} marks={marks?.get(index)} />
      ))}
    </div>
  )
}
