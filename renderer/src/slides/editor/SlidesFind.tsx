// Finding and replacing in the whole deck, notes included.
import { useCallback, useMemo } from 'react'
import type { SearchOptions } from '../../../../shared/findText.ts'
import { type FindMatch, FindReplacePanel } from '../../editorKit/index.ts'
import { findRecords, placeOf, replaceFound } from './find.ts'
import { useSlides, useSlidesSession } from './session.ts'

export function SlidesFind() {
  const find = useSlides((state) => state.find)
  return find && <Panel find={find} />
}

function Panel({ find }: { find: { replace: boolean } }) {
  const session = useSlidesSession()
  const slides = useSlides(({ deck }) => deck.slides)
  const records = useMemo(() => findRecords(slides), [slides])
  const onSearch = useCallback(
    (query: string, options: SearchOptions) =>
      session.store.setState(({ search }) => ({ search: query ? { query, options, current: search?.current ?? '' } : null })),
    [session],
  )
  const onGo = (match: FindMatch) => {
    const { index, elementId } = placeOf(match)
    session.goTo(index)
    session.store.setState(({ search }) => ({
      selected: new Set(elementId ? [elementId] : []),
      search: search && { ...search, current: `${match.key}|${match.start}` },
    }))
  }
  return (
    <FindReplacePanel
      records={records}
      scope="Find in this deck"
      replace={find.replace}
      asked={find}
      onGo={onGo}
      onSearch={onSearch}
      {...(!session.readOnly && {
        onReplace: (changed, matches, replacement) =>
          session.changeDeck({ ...session.state.deck, slides: replaceFound(session.state.deck.slides, changed, matches, replacement) }),
      })}
      onClose={() => {
        session.store.setState({ find: null, search: null })
        session.focus()
      }}
    />
  )
}
