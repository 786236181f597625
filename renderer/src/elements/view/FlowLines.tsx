// Lines of a story where they were laid. Nothing is laid out here, or the window would show other lines than the paper.
import type { CSSProperties } from 'react'
import type { FlowLine } from '../../../../shared/design/types.ts'
import { MarkedText, type Marks } from './MarkedText.tsx'
import styles from './view.module.css'

function Line({ line, marks }: { line: FlowLine; marks: ReturnType<Marks['get']> }) {
  const { x, y, w, lh, size, family, bold, italic, color, letterSpacing, align, lastOfPara, text, rule, bullet, dropCap } = line
  const isWide = align === 'justify' && !lastOfPara
  const own: CSSProperties = { fontFamily: family, color }
  const words: CSSProperties = {
    ...own,
    left: x,
    top: y,
    width: w,
    lineHeight: `${lh}px`,
    fontSize: size,
    fontWeight: bold ? 700 : 400,
    fontStyle: italic ? 'italic' : undefined,
    letterSpacing: letterSpacing || undefined,
    textAlign: isWide ? 'justify' : align === 'justify' ? 'left' : align,
    textAlignLast: isWide ? 'justify' : undefined,
  }
  return (
    <>
      {rule && <i style={{ left: x, top: y - 0.55 * size, width: w * rule.width, height: rule.thickness, background: rule.color }} />}
      {bullet && (
        <span
          style={{ ...own, left: x - 1.4 * size, top: y, width: 1.15 * size, textAlign: 'right', fontSize: size, lineHeight: `${lh}px` }}
        >
          {bullet}
        </span>
      )}
      {dropCap && (
        <span
          style={{
            ...own,
            left: x - dropCap.width - 0.12 * size,
            top: y,
            fontSize: dropCap.size,
            lineHeight: `${dropCap.size}px`,
            fontWeight: 700,
          }}
        >
          {dropCap.text}
        </span>
      )}
      <span style={words}>{text ? <MarkedText text={text} marks={marks} /> : '\u200b'}</span>
    </>
  )
}

/** `marks`: by line. */
export const FlowLines = ({ lines, marks }: { lines: readonly FlowLine[]; marks?: Marks | undefined }) => (
  <div className={styles.flow}>
    {lines.map((line, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines have no ids
      <Line key={index} line={line} marks={marks?.get(index)} />
    ))}
  </div>
)
