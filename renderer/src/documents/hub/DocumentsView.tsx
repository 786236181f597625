// The Documents screen: begin something, or go on with what was written last.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { DocType, DocumentMeta } from '../../../../shared/records/document.ts'
import { AiMark, RequestSources, tellWhatToCheck, useRequestSources } from '../../aiRuntime/index.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { findProduct } from '../../lib/catalogue/suite.ts'
import { documentEditorOf } from '../../lib/documents/editors.tsx'
import { makeAndOpen } from '../../lib/documents/makeAndOpen.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { VirtualCards } from '../../lib/page/VirtualCards.tsx'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { TemplateCards, templatesOf } from '../office/TemplateCards.tsx'
import { DocumentCard } from './DocumentCard.tsx'
import { DocumentsTrash } from './DocumentsTrash.tsx'
import styles from './DocumentsView.module.css'
import { DOCUMENT_KINDS } from './kinds.ts'
import { chooseOfficeFile, useOfficeDrop } from './useOfficeDrop.ts'

const SUBTITLE = 'Start with AI and get a real first draft, then make it yours. Documents, spreadsheets and slides, all in your workspace.'
const NEEDS_KEY = 'Add your Anthropic API key in Settings → AI to create with AI. You can still start blank.'

/** The kinds whose editor this build has. */
const readyKinds = () => DOCUMENT_KINDS.filter(({ type }) => documentEditorOf(type))

interface DocumentsViewProps {
  kind?: DocType
  app?: string
  /** What was thrown away is unfolded. */
  inTrash?: boolean
}

/** With an application it is the start page of that: only its kind, and its own documents. */
export default function DocumentsView({ kind: given = 'doc', app, inTrash = false }: DocumentsViewProps) {
  const list = useDocumentsStore((state) => state.list)
  const [loaded, setLoaded] = useState(list.length > 0)
  const [type, setType] = useState<DocType>(given)
  const [prompt, setPrompt] = useKeptWords('document to be made', '')
  const [audience, setAudience] = useKeptWords('its readers', '')
  const [busy, setBusy] = useState(false)
  const [isStoppable, setStoppable] = useState(false)
  const [fault, setFault] = useState('')
  /** Until somebody turns to it, the request to the assistant is one line. */
  const [begun, setBegun] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const [sought, setSought] = useState('')
  const drop = useOfficeDrop()
  const kinds = readyKinds().filter((one) => !app || one.type === given)
  const kind = DOCUMENT_KINDS.find((one) => one.type === type) ?? DOCUMENT_KINDS[0]

  useEffect(() => setType(given), [given])
  // Who begins a document here writes at once, and the first letters need its editor.
  useEffect(
    () =>
      void documentEditorOf(type)
        ?.load()
        .catch(() => {}),
    [type],
  )
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch(() => setFault('Your documents could not be read. They are still there; try again in a moment.'))
      .finally(() => setLoaded(true))
    // Only search and the assistant wait for it.
    Promise.resolve(api.documents.reindex()).catch(() => undefined)
  }, [])

  const open = (id: string) => useViewStore.getState().goDocument(id)
  const attempt = async (run: () => Promise<string | null>, otherwise: string) => {
    setBusy(true)
    setFault('')
    try {
      const error = await run()
      if (error !== null) setFault(error)
    } catch (error) {
      console.error('[documents]', otherwise, error)
      setFault(otherwise)
    } finally {
      setBusy(false)
    }
  }
  const sources = useRequestSources()
  const asking = useRef<AbortController>(null)
  const createWithAI = () =>
    attempt(async () => {
      const request = { docType: type, prompt: prompt.trim(), ...(audience.trim() && { audience: audience.trim() }), ...sources.options }
      const [own, askedAt, ready] = [new AbortController(), Date.now(), openWhenReady()]
      asking.current = own
      setStoppable(true)
      const answer = await stoppable(own.signal, () => useDocumentsStore.getState().createWithAI(request)).finally(() =>
        setStoppable(false),
      )
      if (!answer.ok && own.signal.aborted) return null
      if (!answer.ok) return answer.needsApiKey ? NEEDS_KEY : answer.error || 'Could not create that.'
      setPrompt(spent(prompt, ''))
      setAudience(spent(audience, ''))
      tellWhatToCheck('office', askedAt)
      ready('What you asked the AI to write is in your documents.', () => open(answer.id))
      return null
    }, 'Could not create that.')
  const createBlank = (docType: DocType) =>
    attempt(async () => {
      await makeAndOpen(docType, open)
      return null
    }, 'The new document could not be saved. Please try again.')
  const importVisio = () =>
    attempt(async () => {
      const answer = await useDocumentsStore.getState().importMap()
      if (answer.ok) open(answer.id)
      return 'error' in answer ? answer.error : null
    }, 'That diagram could not be imported.')

  const canCreate = !busy && prompt.trim() !== ''
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || !canCreate) return
    event.preventDefault()
    void createWithAI()
  }
  const isListed = ({ docType }: DocumentMeta) => (app ? docType === given : docType !== 'widget')
  const documents = list.filter(isListed)
  const isSought = findWords(sought)
  const found = documents.filter(({ title }) => isSought(title || 'Untitled'))
  const product = app && findProduct(app)
  const templates = app ? templatesOf(given) : []
  const wanted = app
    ? `Describe the ${kind?.thing} you want. For example: ${kind?.example}`
    : `Describe the ${kind?.noun} you want. For example: a one-page launch plan for our new pricing, with goals, timeline and risks.`
  const trash = <DocumentsTrash startsOpen={inTrash} isListed={isListed} onFault={setFault} />
  // Below hundreds of documents nobody would find it.
  const isLong = documents.length > 20
  return (
    <div ref={setScroller} className={join(styles.screen, drop.over && styles.over)} data-testid="documents-view" {...drop.handlers}>
      <PageHeader title={product ? product.name : 'Documents'} subtitle={product ? product.tagline : SUBTITLE} />
      <section className={join(styles.create, begun && styles.begun)} aria-label="Create">
        <div className={styles.blank}>
          {!app && <span>New:</span>}
          {kinds.map((one) => (
            <Button
              key={one.type}
              icon={app ? 'add' : one.icon}
              tone={app && !begun ? 'primary' : undefined}
              disabled={busy}
              data-testid={`documents-new-${one.type}`}
              onClick={() => createBlank(one.type)}
            >
              {app ? `New ${one.thing}` : one.label}
            </Button>
          ))}
          {(!app || given !== 'map') && (
            <Button
              tone="plain"
              icon="file_open"
              title="Open a Word, Excel, CSV or PowerPoint file as a new document"
              data-testid="documents-open-file"
              disabled={busy}
              onClick={chooseOfficeFile}
            >
              Open a file…
            </Button>
          )}
          {kinds.some(({ type }) => type === 'map') && (
            <Button
              tone="plain"
              icon="upload_file"
              title="Import a Microsoft Visio diagram (.vsdx)"
              data-testid="documents-import-vsdx"
              disabled={busy}
              onClick={importVisio}
            >
              Import Visio
            </Button>
          )}
        </div>
        {!app && (
          <div className={styles.kinds} role="radiogroup" aria-label="What to create">
            {kinds.map((one) => (
              // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold two lines and an icon
              <button
                key={one.type}
                type="button"
                role="radio"
                aria-checked={one.type === type}
                className={join(styles.kind, one.type === type && styles.chosen)}
                onClick={() => setType(one.type)}
              >
                <SymbolIcon name={one.icon} size={20} style={{ color: `var(--tone-${one.tone})` }} />
                <span>
                  {one.label}
                  <small>{one.blurb}</small>
                </span>
              </button>
            ))}
          </div>
        )}
        <textarea
          ref={field}
          className={join('zv-field', styles.prompt)}
          rows={begun ? 3 : 1}
          onFocus={() => setBegun(true)}
          aria-label="What it should say"
          placeholder={wanted}
          value={prompt}
          onChange={(event) => setPrompt(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <div className={styles.line}>
          <input
            className="zv-field"
            aria-label="Who is it for?"
            placeholder="Who is it for? (optional)"
            value={audience}
            onChange={(event) => setAudience(event.target.value)}
          />
          <Button tone="primary" icon="auto_awesome" disabled={!canCreate} onClick={createWithAI}>
            {busy ? 'Creating…' : 'Create with AI'}
          </Button>
          {isStoppable && <Button onClick={() => asking.current?.abort()}>Stop</Button>}
          <AiMark feature="office" />
        </div>
        {begun && <RequestSources sources={sources} prompt={prompt} disabled={busy} />}
        {fault && (
          <p role="alert" className={styles.fault}>
            {fault}
          </p>
        )}
      </section>
      {templates.length > 0 && (
        <>
          <div className={styles.heading}>
            <h2>Begin with</h2>
          </div>
          <TemplateCards docType={given} />
        </>
      )}
      <div className={styles.heading}>
        {(documents.length > 0 || !app) && <h2>Recent</h2>}
        <FindField among={documents.length} label="Search documents" value={sought} onChange={setSought} />
      </div>
      {documents.length > 0 && !found.length && <p className={styles.none}>No document has these words in its name.</p>}
      {loaded && !documents.length && !app && (
        <EmptyState
          icon="description"
          title="No documents yet."
          action={<Button onClick={() => field.current?.focus()}>Start writing</Button>}
        />
      )}
      {isLong && trash}
      <VirtualCards
        items={found}
        keyOf={({ id }) => id}
        scroller={scroller}
        width={420}
        height={60}
        draw={(document, index) => <DocumentCard key={document.id} document={document} index={index} onOpen={open} onFault={setFault} />}
      />
      {!isLong && trash}
    </div>
  )
}
