// Ideas for the open slide, beside it.
import { lazy, Suspense, useState } from 'react'
import { useStore } from 'zustand'
import { AiProgress, useDocumentAround } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { useSlides, useSlidesSession } from '../editor/session.ts'
import styles from './ai.module.css'
import { type SlideIdeas, slideText } from './slideIdeas.ts'

// The cards of the assistant come with it, and most slides are made without.
const WorkspaceAskCard = lazy(async () => ({ default: (await import('../../assistant/index.ts')).WorkspaceAskCard }))

const TRANSFORMS = [
  [
    'Improve slide',
    'auto_fix_high',
    'Improve this slide content. Tighten the wording and sharpen the message while keeping the meaning. Return formatted HTML only.',
  ],
  [
    'Rewrite content',
    'edit_note',
    'Rewrite this slide content in clearer, more compelling language while keeping the same meaning. Return formatted HTML only.',
  ],
  [
    'Shorten text',
    'short_text',
    'Shorten this slide content to be more concise and punchy while keeping the meaning. Return formatted HTML only.',
  ],
] as const
const APPLY = { notes: 'Insert notes', design: 'Apply theme', transform: 'Apply' }
const COPIED = 1500

export function IdeasPane({ ideas }: { ideas: SlideIdeas }) {
  const session = useSlidesSession()
  const documentId = useDocumentAround()
  const hasText = useSlides(({ deck, index }) => slideText(deck.slides[index]) !== '')
  const { busy, error, result, kind, label, instruction: asked, before } = useStore(ideas.store)
  const [next, setNext] = useState({ asked, text: asked })
  const wanted = next.asked === asked ? next.text : asked
  const [hasMore, setMore] = useState(false)
  const [instruction, setInstruction, , spendInstruction] = useKeptWords(`change for ${documentId}`, '')
  const [isCopied, setCopied] = useState(false)
  const run = () => {
    if (busy || !instruction.trim()) return
    spendInstruction()
    void ideas.freeform(instruction.trim())
  }
  const copy = async (text: string) => {
    await navigator.clipboard.writeText(text).catch(() => {})
    setCopied(true)
    setTimeout(() => setCopied(false), COPIED)
  }
  const idea = (name: string, icon: string, onClick: () => unknown) => (
    <Button key={name} tone="plain" icon={icon} disabled={busy} onClick={onClick}>
      {name}
    </Button>
  )
  return (
    <div className={styles.pane}>
      <Suspense>
        <WorkspaceAskCard keptAs={documentId} />
      </Suspense>
      <h3>
        OmbrixAssist <small>Beta</small>
      </h3>
      <p>Here are some ideas for your slide</p>
      <div className={styles.ideas}>
        {TRANSFORMS.map(([name, icon, text]) => idea(name, icon, () => ideas.transform(text, name)))}
        {idea('Design upgrade', 'palette', ideas.recommendDesign)}
        {idea('Add speaker notes', 'notes', ideas.draftNotes)}
        <Button tone="plain" icon={hasMore ? 'expand_less' : 'expand_more'} aria-expanded={hasMore} onClick={() => setMore(!hasMore)}>
          More ideas
        </Button>
      </div>
      {hasMore && (
        <div className={styles.more}>
          {idea('Generate or redesign a whole deck', 'auto_awesome', () => session.openDialog('ai'))}
          <TextArea
            rows={2}
            aria-label="Instruction"
            placeholder="Tell the assistant what to do with this slide’s content."
            value={instruction}
            onChange={setInstruction}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
              event.preventDefault()
              run()
            }}
          />
          <Button disabled={busy || !instruction.trim()} onClick={run}>
            Run
          </Button>
        </div>
      )}
      {!hasText && <p>This slide has no text yet. Add a text box and the assistant can work on it.</p>}
      <AiProgress busy={busy} error={error} working="Working on it." onStop={ideas.stop} />
      {result !== null && (
        <section className={styles.result}>
          {label && <h4>{label}</h4>}
          {before.trim() && (
            <>
              <span className={styles.hint}>Now</span>
              <p className={styles.before}>{before}</p>
              <span className={styles.hint}>Proposed</span>
            </>
          )}
          <p data-testid="slide-idea">{result}</p>
          <div>
            <Button tone="primary" disabled={session.readOnly} onClick={ideas.apply}>
              {APPLY[kind ?? 'transform']}
            </Button>
            <Button onClick={() => void copy(result)}>{isCopied ? 'Copied' : 'Copy'}</Button>
          </div>
          <TextArea rows={3} aria-label="What was asked" value={wanted} onChange={(text) => setNext({ asked, text })} />
          <Button tone="plain" disabled={busy || !wanted.trim()} onClick={() => void ideas.again(wanted.trim())}>
            Ask again
          </Button>
        </section>
      )}
    </div>
  )
}
