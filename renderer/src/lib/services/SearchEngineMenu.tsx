// Which search engine answers.
import { findSearchEngine, SEARCH_ENGINES } from '../../../../shared/webAddress/searchEngines.ts'
import { Button } from '../kit/Button.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { openMenu } from '../menu/openMenu.ts'
import { useWebPanel } from '../stores/webPanel.ts'

const NOTE = {
  label: 'The assistant’s own web answers',
  hint: 'They stay on DuckDuckGo, whatever is chosen here.',
  disabled: true,
  onClick: () => {},
}

/** `compact`: where there is no room for its name. */
export function SearchEngineMenu({ compact }: { compact?: boolean }) {
  const { engine, setEngine } = useWebPanel()
  const { label } = findSearchEngine(engine)
  const rows = SEARCH_ENGINES.map(({ id, label, description }) => ({
    label,
    hint: description,
    checked: id === engine,
    onClick: () => setEngine(id),
  }))
  const open = (button: Element) => openMenu(button, [...rows, { separator: true }, NOTE], { label: 'Search engine' })
  const tip = `Search engine — ${label}`
  if (compact)
    return (
      <IconButton small icon="search" label="Choose search engine" data-tip={tip} onClick={({ currentTarget }) => open(currentTarget)} />
    )
  return (
    <Button
      tone="plain"
      icon="search"
      aria-label={`${label} — choose search engine`}
      data-tip={tip}
      onClick={({ currentTarget }) => open(currentTarget)}
    >
      {label}
    </Button>
  )
}
