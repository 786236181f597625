// Finding and replacing in the whole deck, notes included.
import { useMemo } from 'react'
import { ElementFind } from '../../elements/index.ts'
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
  return (
    <ElementFind
      session={session}
      find={find}
      records={records}
      scope="Find in this deck"
      show={(match) => {
        const { index, elementId } = placeOf(match)
        session.goTo(index)
        return elementId
      }}
      onReplace={(changed, matches, replacement) =>
        session.changeDeck({ ...session.state.deck, slides: replaceFound(session.state.deck.slides, changed, matches, replacement) })
      }
    />
  )
}
