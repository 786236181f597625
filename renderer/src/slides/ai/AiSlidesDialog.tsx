// Slides from a description. They are looked at first, and join the deck only when the user says so.
import { useEffect, useState } from 'react'
import { resolveTheme } from '../../../../shared/slides/themes.ts'
import type { SlideDeck } from '../../../../shared/slides/types.ts'
import { AiRouteNote, RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { AiProgress, answered, useAiRequest, useDocumentAround } from '../../editorKit/index.ts'
import { SlideView } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { useSlidesSession } from '../editor/session.ts'
import styles from './ai.module.css'
import { applyGenerated, type DeckMode, slideText } from './slideIdeas.ts'

const MODES: readonly { mode: DeckMode; name: string; placeholder: string }[] = [
  { mode: 'deck', name: 'New deck', placeholder: 'Describe the deck… e.g. "a 6-slide pitch for an AI scheduling app"' },
  { mode: 'append', name: 'Append', placeholder: 'What slides to add…' },
  { mode: 'redesign', name: 'Redesign', placeholder: 'How to redesign this slide…' },
]
const BEAUTIFUL =
  "Redesign this slide with a polished, modern, well-spaced layout that fits the deck's theme. Keep the meaning of the content but improve the visual hierarchy. Content on the slide now:"
const MOST_SHOWN = 12

export function AiSlidesDialog({ onClose }: { onClose: () => void }) {
  const session = useSlidesSession()
  // One saved slide can only be made anew.
  const modes = session.singleSlide ? MODES.filter((one) => one.mode === 'redesign') : MODES
  const [mode, setMode] = useState<DeckMode>(session.singleSlide ? 'redesign' : 'deck')
  const [prompt, setPrompt, forgetPrompt] = useKeptWords(`slides for ${useDocumentAround()}`, '')
  const [made, setMade] = useState<SlideDeck | null>(null)
  const { busy, error, askedAt, run, stop } = useAiRequest()
  const sources = useRequestSources()
  useEffect(() => stop, [stop])
  const own = slideText(session.slide)

  const generate = async (text = prompt) => {
    const wanted = text.trim()
    if (busy || !wanted) return
    setMade(null)
    const answer = await run(() => answered(api.documents.generateSlides({ mode, prompt: wanted, ...sources.options })))
    if (answer) setMade(answer.body)
  }
  const beautify = () => {
    const text = `${BEAUTIFUL}\n${own}`
    setPrompt(text)
    void generate(text)
  }
  const count = made?.slides.length ?? 0
  const applyLabel = { deck: 'Use deck', append: count === 1 ? 'Add 1 slide' : `Add ${count} slides`, redesign: 'Apply redesign' }[mode]
  const theme = made && resolveTheme(made.theme)
  return (
    <Dialog
      title="AI slides"
      width={580}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="slides-ai"
      onClose={onClose}
      actions={
        <>
          {made && <small className={styles.note}>Previewed before it changes your deck.</small>}
          <Button tone={made ? 'normal' : 'primary'} icon="auto_awesome" disabled={busy || !prompt.trim()} onClick={() => void generate()}>
            {made ? 'Regenerate' : 'Generate'}
          </Button>
          {made && (
            <Button
              tone="primary"
              disabled={session.readOnly}
              onClick={() => {
                forgetPrompt()
                onClose()
                applyGenerated(session, mode, made)
              }}
            >
              {applyLabel}
            </Button>
          )}
        </>
      }
    >
      <div className={styles.card}>
        <div role="radiogroup" aria-label="What to make" className={styles.modes}>
          {modes.map((one) => (
            // biome-ignore lint/a11y/useSemanticElements: chips, as everywhere else
            <button key={one.mode} type="button" role="radio" aria-checked={one.mode === mode} onClick={() => setMode(one.mode)}>
              {one.name}
            </button>
          ))}
        </div>
        <TextArea
          rows={2}
          aria-label="Description"
          placeholder={MODES.find((one) => one.mode === mode)?.placeholder}
          value={prompt}
          onChange={setPrompt}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
            event.preventDefault()
            void generate()
          }}
        />
        <RequestSources sources={sources} prompt={prompt} disabled={busy} />
        {mode === 'redesign' && own && (
          <Button tone="plain" icon="auto_fix_high" disabled={busy} onClick={beautify}>
            Make this slide beautiful in the theme
          </Button>
        )}
        <AiProgress busy={busy} error={error} working="Making your slides" onStop={stop} />
        {made && theme && (
          <div className={styles.preview}>
            {made.slides.slice(0, MOST_SHOWN).map((slide) => (
              <SlideView key={slide.id} slide={slide} theme={theme} width={160} />
            ))}
          </div>
        )}
        {count > MOST_SHOWN && <small className={styles.note}>and {count - MOST_SHOWN} more</small>}
        <AiRouteNote feature="office" since={askedAt} />
      </div>
    </Dialog>
  )
}
