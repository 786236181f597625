// The inside of a text box and the words of a shape, with what was found in them marked.
import type { CSSProperties, ReactNode } from 'react'
import type { StoryFrame } from '../../../../shared/design/types.ts'
import { borderToCss, fillToCss, LEVEL_STEP } from '../../../../shared/slides/paint.ts'
import { shapeInk, wordInsets } from '../../../../shared/slides/shapeWords.ts'
import { lineSize, listNumber, paragraphText } from '../../../../shared/slides/text.ts'
import type { Paragraph, ShapeElement, TextElement, TextRun, Words } from '../../../../shared/slides/types.ts'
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

const STANDS = { top: 'flex-start', middle: 'center', bottom: 'flex-end' } as const

interface WordsViewProps {
  words: Words
  stands: keyof typeof STANDS
  look?: CSSProperties
  marks: Marks | undefined
  /** In which they are typed, in place of them. */
  field: ReactNode
}

function WordsView({ words, stands, look, marks, field }: WordsViewProps) {
  const { paragraphs, fontFamily, lineHeight } = words
  return (
    <div className={styles.text} style={{ fontFamily, lineHeight, justifyContent: STANDS[stands], ...look }}>
      {field ??
        paragraphs.map((paragraph, index) => (
          <Line
            // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids
            key={index}
            paragraph={paragraph}
            number={listNumber(paragraphs, index)}
            fontSize={lineSize(words, paragraph)}
            marks={marks?.get(index)}
          />
        ))}
    </div>
  )
}

interface TextViewProps<E> {
  element: E
  marks: Marks | undefined
  field: ReactNode
}

export function TextView({ element, marks, field }: TextViewProps<TextElement & StoryFrame>) {
  const { vAlign = 'top', fill, border, flowLines } = element
  const look = { background: fillToCss(fill), border: borderToCss(border) }
  if (!flowLines?.length) return <WordsView words={element} stands={vAlign} look={look} marks={marks} field={field} />
  return (
    <div className={styles.fill} style={look}>
      <FlowLines lines={flowLines} marks={marks} />
    </div>
  )
}

export function ShapeWords({ element, marks, field }: TextViewProps<ShapeElement>) {
  const { paragraphs = [], vAlign = 'middle' } = element
  const { top, right, bottom, left } = wordInsets(element)
  const look = { position: 'absolute', inset: 0, padding: `${top}px ${right}px ${bottom}px ${left}px`, color: shapeInk(element) } as const
  return <WordsView words={{ ...element, paragraphs }} stands={vAlign} look={look} marks={marks} field={field} />
}
