// Where AI runs, and with which model: a small button in the composer.
import { useEffect, useRef, useState } from 'react'
import { MODEL_CHOICES, useAiStatusStore, useLocalAiStatusStore, useModelChoice } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { MenuLine, MenuRow, MenuSurface, MenuTitle } from '../../lib/kit/Menu.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './composer.module.css'

const ROUTES = [
  { id: 'local', icon: 'computer', label: 'On this device', text: 'Private and free. Nothing is sent anywhere.' },
  { id: 'byok', icon: 'cloud', label: 'Claude', text: 'Runs at Anthropic with your own key.' },
  { id: 'openai', icon: 'cloud', label: 'ChatGPT', text: 'Runs at OpenAI with your own key.' },
] as const
const ROUTE_OF = { local: 'local', cloud: 'byok', anthropic: 'byok', openai: 'openai' } as const

export function AiRouteChooser() {
  const [open, setOpen] = useState(false)
  const [changing, setChanging] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const mode = useAiStatusStore(({ status }) => status?.provider ?? status?.mode)
  // With AI on this device answers may still go to a saved key: what is shown is where they go.
  const answersAt = useLocalAiStatusStore(({ status }) => status?.effectiveRoutes.assistant)
  const { choice, load, choose } = useModelChoice()
  useEffect(() => {
    void useAiStatusStore.getState().refresh()
    void useLocalAiStatusStore.getState().refresh()
    void load().catch(() => {})
  }, [load])
  if (!mode) return null

  const route = ROUTES.find(({ id }) => id === (answersAt ? ROUTE_OF[answersAt] : mode)) ?? ROUTES[1]
  const model = MODEL_CHOICES.find(({ value }) => value === choice) ?? MODEL_CHOICES[0]
  const usesClaude = route.id === 'byok'
  const shown = usesClaude && choice !== 'auto' ? model?.label : route.label
  const tip =
    route.id === 'local'
      ? 'AI runs on this device. Nothing is sent to an AI service. Click to switch to Claude or ChatGPT.'
      : route.id === 'openai'
        ? 'AI runs on your OpenAI key. Click to switch where it runs.'
        : `Model — ${model?.label}. ${model?.blurb}`

  const setRoute = async (id: string) => {
    setOpen(false)
    setChanging(true)
    try {
      await api.ai.setMode(id)
      // Nothing is sent anywhere, whichever key is saved.
      await api.localAi.setFeatureRoute('assistant', id === 'local' ? 'local' : null)
      await Promise.all([useAiStatusStore.getState().sync(), useLocalAiStatusStore.getState().sync()])
    } catch (error) {
      console.warn('[assistant] where AI runs could not be changed', error)
    } finally {
      setChanging(false)
    }
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.route}
        aria-label={`${shown}. Choose where AI runs, and the model`}
        aria-expanded={open}
        data-tip={tip}
        onClick={() => setOpen(!open)}
      >
        <SymbolIcon name={route.icon} size={14} />
        <span>{shown}</span>
      </button>
      {open && (
        <Popover anchor={button} side="above" align="start" label="Where AI runs" onClose={() => setOpen(false)}>
          <MenuSurface className={styles.routes}>
            <MenuTitle>Where it runs</MenuTitle>
            {ROUTES.map(({ id, icon, label, text }) => (
              <MenuRow
                key={id}
                icon={icon}
                label={label}
                hint={text}
                checked={id === route.id}
                disabled={changing}
                onClick={() => setRoute(id)}
              />
            ))}
            {usesClaude && (
              <>
                <MenuLine />
                <MenuTitle>Claude model</MenuTitle>
                {MODEL_CHOICES.map(({ value, label, blurb, costTier }) => (
                  <MenuRow
                    key={value}
                    icon="auto_awesome"
                    label={label}
                    hint={`${blurb} ${costTier}.`}
                    checked={value === choice}
                    onClick={() => {
                      setOpen(false)
                      choose(value).catch(() => {})
                    }}
                  />
                ))}
              </>
            )}
          </MenuSurface>
        </Popover>
      )}
    </>
  )
}
