// The first screen of an application whose documents begin with a size: sizes and templates by what they are for, and one's own documents.
import { type DragEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import type { DocType } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { VirtualCards } from '../../lib/page/VirtualCards.tsx'
import { writeDocumentDrag } from '../../lib/services/dragTypes.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import documents from './DocumentsView.module.css'
import { EditedAgo } from './EditedAgo.tsx'
import { faceOf } from './kinds.ts'
import styles from './SizesHub.module.css'

interface Beginning {
  id: string
  /** Also the name of the new document. */
  label: string
  w: number
  h: number
  /** The body of the new document; null when it cannot be made. */
  build: (() => unknown) | null
}
export interface HubSize extends Beginning {
  transparent?: boolean
}
export interface HubTemplate extends Beginning {
  /** A picture of it, so wide. */
  preview: (width: number) => ReactNode
}
export interface HubGroup {
  id: string
  label: string
  icon: string
  /** One of the tones of `tokens.css`: "sky". */
  tone: string
  blurb: string
  sizes: readonly HubSize[]
  templates?: readonly HubTemplate[]
}

export interface SizesHubProps {
  docType: DocType
  title: string
  intro: string
  groups: readonly HubGroup[]
  /** Of the list below: "Your artwork", what stands there while it is empty, and what one without a name is called. */
  own: { title: string; none: string; untitled: string }
}

const PAPER = { width: 56, height: 44 }
const SMALL_PAPER = { width: 20, height: 20 }
const SHELF = { width: 540, gap: 18, tallest: 160 }
const FIRST_SIZES = 3
/** What one works on comes before everything that could be begun. */
const LATEST = 4

/** As large as the room allows, in the proportions of the page. */
export function paperIn(room: { width: number; height: number }, { w, h }: { w: number; h: number }): { width: number; height: number } {
  const scale = Math.min(room.width / w, room.height / h)
  return { width: w * scale, height: h * scale }
}

/** Side by side at one height, over the whole shelf. */
export function widthsOnShelf(templates: readonly { w: number; h: number }[]): number[] {
  const aspects = templates.map(({ w, h }) => w / h)
  const room = SHELF.width - SHELF.gap * (templates.length - 1)
  const height = Math.min(SHELF.tallest, room / aspects.reduce((sum, aspect) => sum + aspect, 0))
  return aspects.map((aspect) => Math.floor(aspect * height))
}

export function SizesHub({ docType, title, intro, groups, own }: SizesHubProps) {
  const list = useDocumentsStore((state) => state.list)
  const [busy, setBusy] = useState(false)
  const [fault, setFault] = useState('')
  // The state arrives with the next picture, a second press may come before.
  const isMaking = useRef(false)
  const below = useRef<HTMLElement>(null)
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const [sought, setSought] = useState('')
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch(() => setFault('Your documents could not be read. They are still there; try again in a moment.'))
  }, [])

  const begin = async ({ label, build }: Beginning) => {
    if (isMaking.current || !build) return
    isMaking.current = true
    setBusy(true)
    setFault('')
    try {
      const { id } = await api.documents.create({ docType, title: label, body: build() })
      await useDocumentsStore.getState().refresh()
      useViewStore.getState().goDocument(id)
    } catch (error) {
      console.error('[documents] a document could not be begun from a size', error)
      setFault('The new document could not be saved. Please try again.')
    } finally {
      isMaking.current = false
      setBusy(false)
    }
  }
  const mine = list.filter((document) => document.docType === docType).toSorted((a, b) => b.updatedAt - a.updatedAt)
  const isSought = findWords(sought)
  const found = mine.filter((document) => isSought(document.title || own.untitled))
  return (
    <div ref={setScroller} className={styles.screen} data-testid={`${docType}-hub`}>
      <PageHeader
        title={title}
        subtitle={intro}
        actions={
          mine.length > LATEST && (
            <Button onClick={() => below.current?.scrollIntoView({ block: 'start', behavior: 'smooth' })}>
              {own.title}
              <SymbolIcon name="arrow_downward" size={16} />
            </Button>
          )
        }
      />
      {fault && (
        <p role="alert" className={styles.fault}>
          {fault}
        </p>
      )}
      {mine.length > 0 && (
        <section className={styles.latest} aria-label="Go on with">
          {mine.slice(0, LATEST).map((document) => (
            <OwnCard key={document.id} document={document} name={document.title || own.untitled} onFault={setFault} />
          ))}
        </section>
      )}
      {groups.map((group) => (
        <Group key={group.id} group={group} busy={busy} onBegin={begin} />
      ))}
      <section ref={below} className={styles.own} aria-label={own.title} hidden={mine.length > 0 && mine.length <= LATEST}>
        <header>
          <h2>{own.title}</h2>
          <FindField among={mine.length} label="Search by name" value={sought} onChange={setSought} />
        </header>
        {!mine.length && <p>{own.none}</p>}
        {mine.length > 0 && !found.length && <p>Nothing has these words in its name.</p>}
        <VirtualCards
          items={found}
          keyOf={({ id }) => id}
          scroller={scroller}
          width={260}
          height={60}
          draw={(document) => <OwnCard key={document.id} document={document} name={document.title || own.untitled} onFault={setFault} />}
        />
      </section>
    </div>
  )
}

interface GroupProps {
  group: HubGroup
  busy: boolean
  onBegin: (beginning: Beginning) => void
}

function Group({ group: { id, label, icon, tone, blurb, sizes, templates = [] }, busy, onBegin }: GroupProps) {
  const [isWhole, setIsWhole] = useState(false)
  const widths = widthsOnShelf(templates)
  const listed = isWhole ? sizes : sizes.slice(0, FIRST_SIZES)
  const more = sizes.length - listed.length
  const sizeWords = ({ w, h }: HubSize) => `${w}×${h}`
  const head = (
    <h2>
      <SymbolIcon name={icon} size={16} style={{ color: `var(--tone-${tone})` }} />
      {label}
    </h2>
  )
  if (!templates.length) {
    return (
      <section className={styles.group} aria-label={label} data-testid={`hub-${id}`}>
        <div>
          {head}
          <p>{blurb}</p>
        </div>
        <div className={styles.papers}>
          {sizes.map((size) => (
            <button key={size.id} type="button" disabled={busy} data-testid={`hub-size-${size.id}`} onClick={() => onBegin(size)}>
              <i>
                <b style={paperIn(PAPER, size)} data-transparent={size.transparent} />
              </i>
              {size.label}
              <small>{sizeWords(size)}</small>
            </button>
          ))}
        </div>
      </section>
    )
  }
  return (
    <section className={styles.group} aria-label={label} data-testid={`hub-${id}`}>
      <div>
        {head}
        <p>{blurb}</p>
        {listed.map((size) => (
          <button
            key={size.id}
            type="button"
            className={styles.size}
            disabled={busy}
            data-testid={`hub-size-${size.id}`}
            onClick={() => onBegin(size)}
          >
            <i>
              <b style={paperIn(SMALL_PAPER, size)} data-transparent={size.transparent} />
            </i>
            <span>{size.label}</span>
            <small>{sizeWords(size)}</small>
          </button>
        ))}
        {more > 0 && (
          <button type="button" className={styles.size} onClick={() => setIsWhole(true)}>
            <i>
              <SymbolIcon name="more_horiz" size={16} />
            </i>
            <span className={styles.more}>
              {more} more size{more === 1 ? '' : 's'}
            </span>
          </button>
        )}
      </div>
      <div className={styles.shelf}>
        {templates.map((template, at) => (
          <button
            key={template.id}
            type="button"
            className={styles.template}
            disabled={busy || !template.build}
            data-testid={`hub-template-${template.id}`}
            onClick={() => onBegin(template)}
          >
            {/* Its words would be the button's name. */}
            <span aria-hidden style={{ width: widths[at], aspectRatio: `${template.w} / ${template.h}` }}>
              {template.preview(widths[at] ?? 0)}
            </span>
            {template.label}
          </button>
        ))}
      </div>
    </section>
  )
}

interface OwnCardProps {
  document: { id: string; docType: DocType; title: string; updatedAt: number }
  name: string
  onFault: (sentence: string) => void
}

function OwnCard({ document: { id, docType, updatedAt }, name, onFault }: OwnCardProps) {
  const { icon, tone } = faceOf(docType)
  const onDragStart = (event: DragEvent) => writeDocumentDrag(event.dataTransfer, { documentId: id, docType, title: name })
  const remove = () =>
    useDocumentsStore
      .getState()
      .remove(id)
      .catch(() => onFault('The document could not be moved to the trash.'))
  return (
    <article className={documents.card} draggable onDragStart={onDragStart} data-testid="hub-own">
      <button type="button" className={documents.open} onClick={() => useViewStore.getState().goDocument(id)}>
        <span className={documents.tile} style={{ color: `var(--tone-${tone})` }}>
          <SymbolIcon name={icon} size={18} />
        </span>
        <span className={documents.words}>
          <b>{name}</b>
          <small>
            Edited <EditedAgo time={updatedAt} />
          </small>
        </span>
      </button>
      <span className={documents.tools}>
        <IconButton icon="delete" label="Delete" aria-label={`Delete ${name}`} small onClick={remove} />
      </span>
    </article>
  )
}
