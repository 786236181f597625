// A text becomes a publication: it is poured in, looked at in every look side by side, and laid out in the chosen one.
import { useEffect, useMemo, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { contentOfDesign } from '../../../../shared/design/describe.ts'
import { adviseLayout, type LayoutPlan } from '../../../../shared/design/plan/advice.ts'
import type { PlannedDesign } from '../../../../shared/design/plan/build.ts'
import { findLook, LAYOUT_STYLES, type LayoutStyle } from '../../../../shared/design/plan/looks.ts'
import { blockPlainText, type DesignText, designTextStats, isStoryEmpty } from '../../../../shared/design/text.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { OfficeDialog, useDocumentAround } from '../../editorKit/index.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { pasteKeys } from '../../lib/computerWords.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { type DesignSession, useDesignSession } from '../editor/session.ts'
import { PageView } from '../page/PageView.tsx'
import { settlePictures } from '../pictures.ts'
import { kindOfDesign } from '../sizeNames.ts'
import { type Copy, copyOf, importWord, NO_COPY, pasteCopy, type Taken, takeDocument, typeCopy } from './copy.ts'
import { isLookOf, type Looks, MOST_PAGES, useLooks } from './looks.ts'
import styles from './redesign.module.css'

const PLACEHOLDER =
  'Paste or type your document here.\n\nThe first short line becomes the headline. Blank lines separate paragraphs.\n# Title   ### Heading   - bullet   1. numbered   > quote'
const PLANNING = 'Planning the layout…'
const SETTLE_MS = 180
const PREVIEW = 118

function summaryOf(content: DesignText): string {
  const { words, paragraphs, headings, lists, images } = designTextStats(content)
  const more = [
    [headings, 'heading'],
    [lists, 'list'],
    [images, 'image'],
  ] as const
  const parts = more.flatMap(([count, word]) => (count ? counted(count, word) : []))
  return [counted(words, 'word'), counted(paragraphs, 'paragraph'), ...parts].join(' · ')
}

/** What was typed and not laid out yet: whoever closes the dialog finds it again, with its pictures while the design is open. */
const drafts = new WeakMap<DesignSession, Copy>()

function useCopy(session: DesignSession) {
  const [typed, setTyped, , spend] = useKeptWords(`text for ${useDocumentAround()}`, '')
  const [copy, setCopy] = useState<Copy>(() => {
    const own = copyOf(contentOfDesign(session.design))
    return drafts.get(session) ?? (typed ? typeCopy(typed, own) : own)
  })
  const [content, setContent] = useState(copy.content)
  useEffect(() => {
    const timer = setTimeout(() => setContent(copy.content), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [copy])
  const change = (next: Copy) => {
    drafts.set(session, next)
    setTyped(next.text)
    setCopy(next)
  }
  /** What comes as a whole is laid out at once. */
  const take = (next: Copy) => {
    change(next)
    setContent(next.content)
  }
  return { copy, content, change, take, spend }
}

export function RedesignDialog({ onClose }: { onClose: () => void }) {
  const session = useDesignSession()
  const { width: w, height: h, category } = session.design
  const size = useMemo(() => ({ w, h, category }), [w, h, category])
  const { copy, content, change, take, spend } = useCopy(session)
  const [busy, setBusy] = useState<string | null>(null)
  const [message, setMessage] = useState('')
  const [aiPlan, setAiPlan] = useState<LayoutPlan | null>(null)
  const [picked, setPicked] = useState<string | null>(null)
  const [documents, setDocuments] = useState<readonly DocumentMeta[] | null>(null)
  const area = useRef<HTMLTextAreaElement>(null)
  const isEmpty = isStoryEmpty(content)
  const plan = useMemo(() => (isEmpty ? null : (aiPlan ?? adviseLayout(content))), [aiPlan, content, isEmpty])
  const looks = useLooks({ content, size, brand: session.kit, plan })
  const recommended = findLook(plan?.styleId)?.id ?? 'editorial'
  const selected = picked ?? recommended
  const chosen = looks.get(selected)
  const isReady = !!chosen && isLookOf(chosen, copy.content)

  const run = async (label: string, work: () => Promise<Taken | null | undefined>) => {
    setBusy(label)
    setMessage('')
    try {
      const taken = await work()
      if (taken?.message) setMessage(taken.message)
      if (!taken?.copy) return
      setAiPlan(null)
      take(taken.copy)
    } catch (fault) {
      console.error('[design] a text could not be taken over', fault)
      setMessage('That could not be read. Please try again.')
    } finally {
      setBusy(null)
    }
  }
  const paste = () =>
    run('Reading the clipboard…', async () => {
      const taken = await pasteCopy()
      if (taken) return taken
      area.current?.focus()
      return { message: `Could not read the clipboard — paste into the box with ${pasteKeys} instead.` }
    })
  const listDocuments = () =>
    run('Reading documents…', async () => {
      const all = await api.documents.list()
      setDocuments(all.filter(({ docType }) => docType === 'doc'))
      return null
    })
  const planning = useRef<AbortController>(null)
  useEffect(() => () => planning.current?.abort(), [])
  const askAi = () =>
    run(PLANNING, async () => {
      const own = new AbortController()
      planning.current = own
      const answer = await stoppable(own.signal, () => planWithAi(content, session.design)).catch((fault: unknown) => {
        if (own.signal.aborted) return null
        throw fault
      })
      if (!answer || own.signal.aborted) return null
      if ('message' in answer) return answer
      setAiPlan(answer)
      setPicked(answer.styleId)
      return null
    })
  const apply = (look: PlannedDesign) => {
    const isDone = layOut(session, look, content)
    if (!isDone) return
    spend()
    drafts.delete(session)
    onClose()
    session.tell(`Laid out on ${counted(look.pages, 'page')}. Double-click the text to write in it.`)
  }

  return (
    <OfficeDialog title="Pour in your text and lay it out" width={748} onClose={onClose}>
      <div className={styles.wizard} data-testid="design-redesign">
        <section aria-label="Your text">
          <header>
            <h3>Your text</h3>
            <Button small icon="content_paste" disabled={!!busy} onClick={() => void paste()}>
              Paste
            </Button>
            <Button small icon="upload_file" disabled={!!busy} onClick={() => void run('Reading document…', importWord)}>
              Import .docx
            </Button>
            <Button small icon="description" disabled={!!busy} aria-expanded={!!documents} onClick={() => void listDocuments()}>
              From a OmbrixWrite document
            </Button>
            {copy.text && (
              <Button small tone="plain" data-tip="Clear the text" onClick={() => take(NO_COPY)}>
                Clear
              </Button>
            )}
          </header>
          {documents && (
            <DocumentList
              documents={documents}
              onClose={() => setDocuments(null)}
              onPick={(document) => {
                setDocuments(null)
                void run('Reading document…', () => takeDocument(document))
              }}
            />
          )}
          <textarea
            ref={area}
            className="zv-field"
            rows={7}
            aria-label="Your text"
            placeholder={PLACEHOLDER}
            value={copy.text}
            onChange={(event) => change(typeCopy(event.target.value, copy))}
          />
          <p className={styles.line}>
            <span>{isEmpty ? 'Nothing to lay out yet.' : summaryOf(content)}</span>
            <span role="status">{busy ?? message}</span>
          </p>
        </section>
        {plan && (
          <section aria-label="Pick a look">
            <header>
              <h3>Pick a look</h3>
              <Button small icon="auto_awesome" disabled={!!busy} onClick={() => void askAi()}>
                Ask AI to choose
              </Button>
              {busy === PLANNING && (
                <Button small onClick={() => planning.current?.abort()}>
                  Stop
                </Button>
              )}
            </header>
            {plan.reason && (
              <p className={styles.reason}>
                <SymbolIcon name={aiPlan ? 'auto_awesome' : 'lightbulb'} size={16} />
                {plan.reason}
              </p>
            )}
            <LookCards looks={looks} selected={selected} recommended={recommended} onPick={setPicked} />
            <p>{findLook(selected)?.blurb}</p>
            {chosen?.overset && (
              <p role="alert" className={styles.warning}>
                This look needs more than {MOST_PAGES} pages for that much copy — trim the text or pick a denser layout.
              </p>
            )}
          </section>
        )}
        <footer>
          <p>Applying replaces the document’s pages. Your text stays editable afterwards in the story editor.</p>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={isEmpty || !isReady || session.readOnly} onClick={() => chosen && apply(chosen)}>
            Lay it out
          </Button>
        </footer>
      </div>
    </OfficeDialog>
  )
}

function layOut(session: DesignSession, { body }: PlannedDesign, sourceContent: DesignText): boolean {
  const isDone = session.changeDesign(
    ({ bleed, swatches }) => ({ ...body, sourceContent, ...(bleed && { bleed }), ...(swatches && { swatches }) }),
    { selected: new Set(), story: null, linking: null },
  )
  if (isDone) void settlePictures(session)
  return isDone
}

async function planWithAi({ blocks }: DesignText, design: DesignBody): Promise<LayoutPlan | { message: string }> {
  const outline = blocks.map((block, i) => {
    const text = blockPlainText(block)
    const preview = block.kind === 'list' ? (block.items[0] ?? '') : text
    return { i, kind: block.kind, words: text.match(/\S+/g)?.length ?? 0, preview: preview.slice(0, 90) }
  })
  const answer = await api.design.planLayout({
    outline,
    styles: LAYOUT_STYLES.map(({ id, name, blurb, columns }) => ({ id, name, blurb, columns })),
    page: { width: design.width, height: design.height, label: kindOfDesign(design) },
  })
  if (answer.ok) return answer.plan
  if (answer.needsApiKey) return { message: 'No AI key configured — using the built-in planner, which works offline.' }
  return { message: answer.error || 'The planner could not run.' }
}

interface LookCardsProps {
  looks: Looks
  selected: string
  recommended: string
  onPick: (id: string) => void
}
const LookCards = ({ looks, selected, recommended, onPick }: LookCardsProps) => (
  <div className={styles.looks}>
    {LAYOUT_STYLES.map((style) => (
      <LookCard
        key={style.id}
        style={style}
        look={looks.get(style.id)}
        isSelected={style.id === selected}
        isRecommended={style.id === recommended}
        onPick={() => onPick(style.id)}
      />
    ))}
  </div>
)

interface LookCardProps {
  style: LayoutStyle
  look: PlannedDesign | undefined
  isSelected: boolean
  isRecommended: boolean
  onPick: () => void
}
function LookCard({ style: { id, name, blurb, columns }, look, isSelected, isRecommended, onPick }: LookCardProps) {
  const count = look?.body.columns?.count ?? columns
  return (
    <button
      type="button"
      className={join(styles.look, isSelected && styles.on)}
      aria-pressed={isSelected}
      aria-label={isRecommended ? `${name}, recommended` : name}
      data-tip={blurb}
      data-testid={`design-look-${id}`}
      onClick={onPick}
    >
      <span className={styles.page}>{look && <PageView design={look.body} index={0} width={PREVIEW} />}</span>
      <b>
        {name}
        {isRecommended && <SymbolIcon name="star" size={14} filled />}
      </b>
      <small>
        {look ? counted(look.pages, 'page') : '…'} · {counted(count, 'col')}
      </small>
    </button>
  )
}

interface DocumentListProps {
  documents: readonly DocumentMeta[]
  onPick: (document: DocumentMeta) => void
  onClose: () => void
}
const DocumentList = ({ documents, onPick, onClose }: DocumentListProps) => (
  <OfficeDialog title="Pull text from a document" onClose={onClose}>
    {!documents.length && <p>You have no documents yet.</p>}
    <div className={styles.documents}>
      {documents.map((document) => (
        <Button key={document.id} tone="plain" icon="description" onClick={() => onPick(document)}>
          {document.title || 'Untitled document'}
        </Button>
      ))}
    </div>
  </OfficeDialog>
)
