// What the search has found, marked on the page.
import { frameKey } from '../../../../shared/design/find.ts'
import { isTextFrame, storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { findTextMatches } from '../../../../shared/findText.ts'
import { hasWords, paragraphText } from '../../../../shared/slides/text.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import type { Hit, Marks } from '../../elements/index.ts'
import type { DesignSession, DesignState } from './session.ts'

export function findMarks(session: DesignSession, search: DesignState['search'], element: SlideElement): Marks | undefined {
  const frame = element as DesignElement
  if (!search || !hasWords(frame)) return undefined
  const { query, options, current } = search
  const marks = new Map<number, Hit[]>()
  const hitsIn = (text: string, key: string) =>
    findTextMatches(text, query, options).map(({ start, end }) => ({ start, end, current: current === `${key}|${start}` }))
  const storyId = storyIdOf(frame)
  if (!storyId) {
    for (const [at, paragraph] of frame.paragraphs.entries()) {
      const hits = hitsIn(paragraphText(paragraph), frameKey(session.design.editingMasterId ?? session.design.activePage, frame.id, at))
      if (hits.length) marks.set(at, hits)
    }
    return marks.size ? marks : undefined
  }
  if (!isTextFrame(frame)) return undefined
  const paragraphs = session.paragraphsOf(storyId)
  for (const [at, line] of (frame.flowLines ?? []).entries()) {
    const { source, text } = paragraphs[line.para] ?? {}
    if (!source || !text || line.footnote) continue
    const key = ['s', storyId, source.block, ...(source.item === undefined ? [] : [source.item])].join('|')
    const own = hitsIn(text, key).flatMap((hit) => {
      const [start, end] = [Math.max(0, hit.start - line.start), Math.min(line.text.length, hit.end - line.start)]
      return start < end ? { ...hit, start, end } : []
    })
    if (own.length) marks.set(at, own)
  }
  return marks.size ? marks : undefined
}
