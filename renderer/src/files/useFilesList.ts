// What the Files screen lists at the moment: a folder, what was searched for, a tag, or a smart folder; in order and filtered.
import { useMemo } from 'react'
import { useFilesViewStore } from './store/filesView.ts'
import { fileTypeFilterOptions, passesTypeFilter, sortFileEntries } from './store/kinds.ts'

export function useFilesList() {
  const search = useFilesViewStore((state) => state.search.trim())
  const activeTag = useFilesViewStore((state) => state.activeTag)
  const activeSmart = useFilesViewStore((state) => state.activeSmart)
  const listed = useFilesViewStore((state) =>
    search ? state.searchResults : activeTag ? state.tagEntries : activeSmart ? state.smartEntries : state.entries,
  )
  const sortKey = useFilesViewStore((state) => state.sortKey)
  const sortDir = useFilesViewStore((state) => state.sortDir)
  const typeFilter = useFilesViewStore((state) => state.typeFilter)
  const options = useMemo(() => {
    const choices = fileTypeFilterOptions(listed)
    const isKnown = choices.some(({ value }) => value === typeFilter)
    return isKnown ? choices : [...choices, { value: typeFilter, label: typeFilter.replace(/^widget:/, '') }]
  }, [listed, typeFilter])
  const visible = useMemo(
    () =>
      sortFileEntries(
        listed.filter((entry) => passesTypeFilter(entry, typeFilter)),
        sortKey,
        sortDir,
      ),
    [listed, typeFilter, sortKey, sortDir],
  )
  /** Where the entries are from is worth a word when they are not all of one folder. */
  return { visible, listed, options, isFolder: !search && !activeTag && !activeSmart }
}
