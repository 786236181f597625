// What can be done with a question while nobody is there to answer it.
import { useEffect } from 'react'
import { rankWidgetsByTitle } from '../../../../shared/webAddress/addressIntents.ts'
import { useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { assistant } from '../../lib/services/assistant.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import styles from './AskNote.module.css'
import { goToTargets, runStartTarget, searchWeb } from './targets.ts'

interface Props {
  question: string
  onDone: () => void
  onCapture: (text: string) => void
}

export function AskNote({ question, onDone, onCapture }: Props) {
  const status = useLocalAiStatusStore((state) => state.status)
  useEffect(() => void useLocalAiStatusStore.getState().refresh(), [])
  const nodes = useNodeStore((state) => state.nodes)
  const places = rankWidgetsByTitle(question, goToTargets(nodes), 2)
  const needsKey = status !== null && status.effectiveRoutes.assistant !== 'local' && !Object.values(status.cloudProviders).some(Boolean)
  const sentence = needsKey
    ? 'Ombrix answers as soon as it has an AI key. Everything else works without one:'
    : assistant()?.begin
      ? 'Ombrix is still answering your last question. Your text stays here. Meanwhile:'
      : 'Ombrix is still starting. Your text stays here. Meanwhile:'
  const then = (run: () => void) => () => {
    run()
    onDone()
  }
  return (
    <div className={styles.note} role="status" data-testid="home-ask-note">
      <p>
        <SymbolIcon name={needsKey ? 'key' : 'info'} size={16} />
        {sentence}
      </p>
      <div>
        {places.map((target) => (
          <Button
            key={target.id}
            small
            icon={target.kind === 'desk' ? 'desk' : 'arrow_forward'}
            onClick={then(() => runStartTarget({ kind: 'goto', target }))}
          >
            Open {target.title}
          </Button>
        ))}
        <Button small icon="travel_explore" onClick={then(() => searchWeb(question))}>
          Search the web
        </Button>
        <Button small icon="check_circle" onClick={then(() => onCapture(question))}>
          Add to Focus
        </Button>
        {needsKey && (
          <Button small tone="plain" onClick={() => openSettings('ai')}>
            Add an AI key
          </Button>
        )}
      </div>
    </div>
  )
}
