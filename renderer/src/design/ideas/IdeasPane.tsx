// Designs, pictures, words and advice from a description, beside the page.
import { useState } from 'react'
import { designTextDigest, typographyFindings } from '../../../../shared/design/checks/typography.ts'
import { describeDesignForAi } from '../../../../shared/design/describe.ts'
import { isTextFrame, storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { AiRouteNote, RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { AiProgress, answered, useAiRequest, useDocumentAround } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import { sanitizeHtml } from '../../lib/services/sanitizeHtml.ts'
import { chosenOf, type DesignSession, singleOf, useDesign, useDesignSession } from '../editor/session.ts'
import { generateDesign, generatePicture, generateVariations, isAsking, removeBackground, stopAsking } from './actions.ts'
import styles from './ideas.module.css'

export function IdeasPane() {
  const session = useDesignSession()
  const [started, setStarted] = useState(0)
  const start = () => setStarted(Date.now())
  return (
    <div className={styles.pane} data-testid="design-ideas">
      <Generate session={session} onStart={start} />
      <Pictures session={session} />
      <Rewrite session={session} onStart={start} />
      <Advice session={session} onStart={start} />
      <AiRouteNote feature="office" since={started} />
    </div>
  )
}

interface PartProps {
  session: DesignSession
  onStart: () => void
}

function Generate({ session, onStart }: PartProps) {
  const busy = useDesign((state) => state.busy)
  const notice = useDesign((state) => state.notice)
  const [prompt, setPrompt] = useKeptWords(`design for ${useDocumentAround()}`, '')
  const sources = useRequestSources()
  const off = !!busy || !prompt.trim() || session.readOnly
  const run = async (work: (session: DesignSession, prompt: string) => Promise<unknown>) => {
    onStart()
    if ((await work(session, prompt)) === true) setPrompt(spent(prompt, ''))
  }
  return (
    <section aria-label="From a description">
      <h3>From a description</h3>
      <TextArea
        rows={3}
        aria-label="What the design is for"
        data-first-words
        placeholder="A poster for our summer pottery classes, six Thursdays from 26 June"
        value={prompt}
        onChange={setPrompt}
        onKeyDown={(event) => event.stopPropagation()}
      />
      <RequestSources sources={sources} prompt={prompt} disabled={!!busy} />
      <div className={styles.buttons}>
        <Button icon="auto_awesome" disabled={off} onClick={() => void run((own, wanted) => generateDesign(own, wanted, sources.options))}>
          Design this page
        </Button>
        <Button
          icon="view_quilt"
          disabled={off}
          onClick={() => void run((own, wanted) => generateVariations(own, wanted, sources.options))}
        >
          Six variations
        </Button>
        <Button icon="image" disabled={off} onClick={() => void run(generatePicture)}>
          Image
        </Button>
      </div>
      {busy && isAsking(session) ? (
        <AiProgress busy error={null} working={busy} onStop={() => stopAsking(session)} />
      ) : (
        (busy || notice) && <p role="status">{busy ?? notice}</p>
      )}
    </section>
  )
}

function Pictures({ session }: { session: DesignSession }) {
  const busy = useDesign((state) => state.busy)
  const isPicture = useDesign((state) => singleOf(state)?.type === 'image')
  return (
    <section aria-label="Pictures">
      <h3>Pictures</h3>
      <div className={styles.buttons}>
        <Button icon="photo_library" onClick={() => session.state.panels.includes('stock') || session.togglePanel('stock')}>
          Stock photos
        </Button>
        <Button
          icon="auto_awesome"
          disabled={!isPicture || !!busy || session.readOnly}
          data-tip={isPicture ? undefined : 'Select an image first.'}
          onClick={() => void removeBackground(session)}
        >
          Remove background
        </Button>
      </div>
    </section>
  )
}

const wordsOf = (element: DesignElement | undefined): string =>
  isTextFrame(element) && !storyIdOf(element)
    ? element.paragraphs
        .map(({ runs }) => runs.map(({ text }) => text).join(''))
        .join('\n')
        .trim()
    : ''

function plainTextOf(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const block of body.querySelectorAll('p, li, h1, h2, h3, h4, br')) block.append('\n')
  return (body.textContent ?? '').replace(/\n{2,}/g, '\n').trim()
}

interface Rewritten {
  id: string
  pageId: string
  before: string
  text: string
}
/** The words change, their look stays. False when they are no longer those that were rewritten. */
function replaceWords(session: DesignSession, { id, pageId, before, text: words }: Rewritten): boolean {
  const put = (element: SlideElement): SlideElement => {
    if (element.type !== 'text' || wordsOf(element as DesignElement) !== before) return element
    const [first] = element.paragraphs
    const [run] = first?.runs ?? []
    return { ...element, paragraphs: words.split('\n').map((text) => ({ ...first, runs: [{ ...run, text }] })) }
  }
  return session.changeElement(id, put, { pageId })
}

const INSTRUCTIONS = ['Make it shorter', 'Make it warmer', 'Say it plainly'] as const

function Rewrite({ session, onStart }: PartProps) {
  const element = useDesign((state) => chosenOf(state).find((one) => wordsOf(one as DesignElement)))
  const words = wordsOf(element as DesignElement | undefined)
  const { busy, error, run: request, stop } = useAiRequest()
  const [result, setResult] = useState<Rewritten | null>(null)
  const [instruction, setInstruction, , spendInstruction] = useKeptWords(`change for ${useDocumentAround()}`, '')
  const run = async (wanted: string) => {
    if (busy || !wanted.trim() || !element) return
    setResult(null)
    onStart()
    const { pageId } = session
    const text = await request(async () => {
      const { html } = await answered(api.ai.rewriteSelection({ text: words, instruction: wanted }))
      if (!html) throw new Error('The AI returned nothing.')
      return plainTextOf(html)
    })
    if (text === undefined) return
    spendInstruction()
    setResult({ id: element.id, pageId, before: words, text })
  }
  return (
    <section aria-label="Words">
      <h3>Words</h3>
      {!words && <p>Select a text on the page to have it rewritten.</p>}
      {words && (
        <>
          <div className={styles.buttons}>
            {INSTRUCTIONS.map((wanted) => (
              <Button key={wanted} small disabled={busy} onClick={() => void run(wanted)}>
                {wanted}
              </Button>
            ))}
          </div>
          <TextField
            aria-label="How to change the text"
            placeholder="Or say how, then Enter"
            value={instruction}
            onChange={setInstruction}
            onKeyDown={(event) => {
              event.stopPropagation()
              if (event.key === 'Enter') void run(instruction)
            }}
          />
        </>
      )}
      <AiProgress busy={busy} error={error} working="Rewriting…" onStop={stop} />
      {result && (
        <div className={styles.result}>
          <p>{result.text}</p>
          <Button
            small
            disabled={session.readOnly}
            onClick={() => {
              if (replaceWords(session, result)) setResult(null)
              else session.tell('This text has changed since. Ask again.')
            }}
          >
            Replace the text
          </Button>
        </div>
      )}
    </section>
  )
}

function Advice({ session, onStart }: PartProps) {
  const [purpose, setPurpose] = useState('')
  const { busy, error, run, stop } = useAiRequest()
  const [html, setHtml] = useState('')
  const review = async () => {
    if (busy) return
    onStart()
    const { design } = session
    const findings = typographyFindings(design).map(({ severity, title, detail }) => ({ severity, title, detail }))
    const brief = { digest: describeDesignForAi(design), findings, text: designTextDigest(design, 4000), purpose }
    const answer = await run(() => answered(api.ai.designAdvice({ brief })))
    if (answer) setHtml(sanitizeHtml(answer.html))
  }
  return (
    <section aria-label="A second pair of eyes">
      <h3>A second pair of eyes</h3>
      <TextField
        aria-label="What this design is for"
        placeholder="What it is for (optional)"
        value={purpose}
        onChange={setPurpose}
        onKeyDown={(event) => event.stopPropagation()}
      />
      <div className={styles.buttons}>
        <Button icon="fact_check" disabled={busy} onClick={() => void review()}>
          Review this design
        </Button>
      </div>
      <AiProgress busy={busy} error={error} working="Reading the design…" onStop={stop} />
      {html && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned above
        <div className={styles.advice} dangerouslySetInnerHTML={{ __html: html }} />
      )}
    </section>
  )
}
