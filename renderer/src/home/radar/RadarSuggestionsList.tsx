// "Worth a look": a few things that nobody asked for, each to be opened or put away.
import { useEffect } from 'react'
import { everyMinute } from '../../lib/everyMinute.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './RadarSuggestionsList.module.css'
import { useRadarStore } from './radarStore.ts'
import { RADAR_ICONS, type RadarSuggestion } from './suggestions.ts'

function open(suggestion: RadarSuggestion) {
  const { nav } = suggestion
  const view = useViewStore.getState()
  useRadarStore.getState().accept(suggestion)
  if (nav.view === 'task') openDeskById(nav.taskId)
  else if (nav.view === 'mail') view.goMail(nav.uid)
  else view.goCalendar()
}

export function RadarSuggestionsList() {
  const { suggestions, refresh, dismiss } = useRadarStore()
  useEffect(() => {
    void refresh()
    let minutes = 0
    // Asking the mailbox also announces new mail: a window that nobody looks at must not do that.
    return everyMinute(() => !document.hidden && void refresh(++minutes % 2 === 0))
  }, [refresh])
  if (!suggestions.length) return null
  return (
    <section>
      <SectionLabel>Worth a look</SectionLabel>
      <ul className={styles.list}>
        {suggestions.map((suggestion) => (
          <li key={suggestion.id}>
            <SymbolIcon
              name={RADAR_ICONS[suggestion.kind]}
              size={18}
              style={toneStyle(suggestion.severity === 'warn' ? 'amber' : 'stone')}
            />
            <span>
              {suggestion.title}
              <small>{suggestion.detail}</small>
            </span>
            <Button small onClick={() => open(suggestion)}>
              Open
            </Button>
            <IconButton small icon="close" label="Dismiss" onClick={() => dismiss(suggestion.id)} />
          </li>
        ))}
      </ul>
    </section>
  )
}
