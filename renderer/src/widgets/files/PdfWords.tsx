// The words of a page, unseen above its picture: they can be marked, copied and found.
import { type CSSProperties, Fragment, type ReactNode } from 'react'
import type { PdfRun } from '../../../../shared/records/pdf.ts'
import styles from './files.module.css'
import type { Match, Part } from './pdfSearch.ts'

/** The part of a letter's height that stands above the line. */
const ASCENT = 0.8
const MEASURED = 100
let pen: CanvasRenderingContext2D | null | undefined

/** How much wider the words are on the page than in the font that stands in for theirs. */
function stretchOf({ text, width, size, font }: PdfRun): number {
  if (pen === undefined) pen = document.createElement('canvas').getContext('2d')
  if (pen) pen.font = `${MEASURED}px ${font}`
  const natural = ((pen?.measureText(text).width ?? 0) / MEASURED) * size
  return natural ? width / natural : 1
}

function withMarks(text: string, marks: readonly (Part & { isCurrent: boolean })[]): ReactNode {
  if (!marks.length) return text
  let at = 0
  const pieces = marks.map(({ from, to, isCurrent }) => {
    const before = text.slice(at, from)
    at = to
    return (
      <Fragment key={from}>
        {before}
        <mark data-current={isCurrent || undefined}>{text.slice(from, to)}</mark>
      </Fragment>
    )
  })
  return [...pieces, text.slice(at)]
}

interface Props {
  runs: readonly PdfRun[]
  size: { width: number; height: number }
  matches: readonly Match[]
  current: Match | undefined
}

export function PdfWords({ runs, size, matches, current }: Props) {
  const marks = matches.flatMap((match) => match.parts.map((part) => ({ ...part, isCurrent: match === current })))
  return (
    <div className={styles.words}>
      {runs.map((run, index) => {
        const style: CSSProperties = {
          left: `${(run.x / size.width) * 100}%`,
          top: `${((run.y - run.size * ASCENT) / size.height) * 100}%`,
          // Each letter is to lie on its own, also within a line.
          fontFamily: run.font,
          fontSize: `${(run.size / size.width) * 100}cqw`,
          transform: `rotate(${run.angle}deg) scaleX(${stretchOf(run)})`,
        }
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are known by their place
          <Fragment key={index}>
            <span className={styles.run} style={style}>
              {withMarks(
                run.text,
                marks.filter((mark) => mark.run === index),
              )}
            </span>
            {run.ends && <br />}
          </Fragment>
        )
      })}
    </div>
  )
}
