// Finding and replacing in the whole design.
import { useCallback, useMemo } from 'react'
import { designFindRecords, locateFound, replaceDesignHits } from '../../../../shared/design/find.ts'
import type { SearchOptions } from '../../../../shared/findText.ts'
import { type FindMatch, FindReplacePanel } from '../../editorKit/index.ts'
import { useDesign, useDesignSession } from './session.ts'

export function DesignFind() {
  const find = useDesign((state) => state.find)
  return find && <Panel find={find} />
}

function Panel({ find }: { find: { replace: boolean } }) {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const { stories, pages, masters } = design
  // biome-ignore lint/correctness/useExhaustiveDependencies: turning a page changes no text
  const records = useMemo(() => designFindRecords(design), [stories, pages, masters])
  const onSearch = useCallback(
    (query: string, options: SearchOptions) =>
      session.store.setState(({ search }) => ({ search: query ? { query, options, current: search?.current ?? '' } : null })),
    [session],
  )
  const onGo = (match: FindMatch) => {
    const place = locateFound(session.design, match, (id) => session.paragraphsOf(id))
    if (place?.masterId) session.editMaster(place.masterId)
    else if (place) session.goTo(place.pageIndex)
    session.store.setState(({ search }) => ({
      selected: new Set(place ? [place.elementId] : []),
      search: search && { ...search, current: `${match.key}|${match.start}` },
    }))
  }
  return (
    <FindReplacePanel
      records={records}
      scope="Find in this design"
      replace={find.replace}
      asked={find}
      onGo={onGo}
      onSearch={onSearch}
      {...(!session.readOnly && {
        onReplace: (_, matches, replacement) => session.changeDesign((one) => replaceDesignHits(one, matches, replacement)),
      })}
      onClose={() => {
        session.store.setState({ find: null, search: null })
        session.focus()
      }}
    />
  )
}
