// Which search engine answers.
import { findSearchEngine, SEARCH_ENGINES } from '../../../../shared/webAddress/searchEngines.ts'
import { Button } from '../kit/Button.tsx'
import { openMenu } from '../menu/openMenu.ts'
import { useWebPanel } from '../stores/webPanel.ts'

const NOTE = { label: 'The assistant’s own web answers stay on DuckDuckGo', disabled: true, onClick: () => {} }

export function SearchEngineMenu() {
  const { engine, setEngine } = useWebPanel()
  const { label } = findSearchEngine(engine)
  const rows = SEARCH_ENGINES.map(({ id, label, description }) => ({
    label,
    hint: description,
    checked: id === engine,
    onClick: () => setEngine(id),
  }))
  return (
    <Button
      tone="plain"
      icon="search"
      aria-label="Choose search engine"
      data-tip={`Search engine — ${label}`}
      onClick={(event) => openMenu(event.currentTarget, [...rows, { separator: true }, NOTE], { label: 'Search engine' })}
    >
      {label}
    </Button>
  )
}
