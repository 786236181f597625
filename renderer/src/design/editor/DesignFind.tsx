// Finding and replacing in the whole design.
import { useMemo } from 'react'
import { designFindRecords, locateFound, replaceDesignHits } from '../../../../shared/design/find.ts'
import { ElementFind } from '../../elements/index.ts'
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
  return (
    <ElementFind
      session={session}
      find={find}
      records={records}
      scope="Find in this design"
      show={(match) => {
        const place = locateFound(session.design, match, (id) => session.paragraphsOf(id))
        if (place?.masterId) session.editMaster(place.masterId)
        else if (place) session.goTo(place.pageIndex)
        return place?.elementId
      }}
      onReplace={(_, matches, replacement) => session.changeDesign((one) => replaceDesignHits(one, matches, replacement))}
    />
  )
}
