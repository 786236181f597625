// Finding and replacing in an open deck or design.
import { useCallback } from 'react'
import type { SearchOptions } from '../../../shared/findText.ts'
import { type FindMatch, type FindRecord, FindReplacePanel, type FindReplacePanelProps } from '../editorKit/index.ts'
import type { ElementSession, ElementState } from './session.ts'

interface ElementFindProps<State extends ElementState, Step> {
  session: ElementSession<State, Step>
  find: { replace: boolean }
  records: readonly FindRecord[]
  /** "Find in this deck". */
  scope: string
  /** Opens the page of what was found, and says on which element it stands. */
  show: (match: FindMatch) => string | undefined
  onReplace: NonNullable<FindReplacePanelProps['onReplace']>
}

export function ElementFind<State extends ElementState, Step>(props: ElementFindProps<State, Step>) {
  const { session, find, records, scope, show, onReplace } = props
  const onSearch = useCallback((query: string, options: SearchOptions) => session.search(query ? { query, options } : null), [session])
  const onGo = (match: FindMatch) => {
    const elementId = show(match)
    session.select([])
    if (elementId) session.selectOnly(elementId)
    session.markFound(`${match.key}|${match.start}`)
  }
  return (
    <FindReplacePanel
      records={records}
      scope={scope}
      replace={find.replace}
      asked={find}
      onGo={onGo}
      onSearch={onSearch}
      {...(!session.readOnly && { onReplace })}
      onClose={() => session.endFind()}
    />
  )
}
