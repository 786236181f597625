// A work widget or a document shown live inside another document. It can be edited in place, and removing it here deletes nothing.
import {
  createContext,
  type PointerEvent,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef, isWidgetFileRef, widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'
import type { NaturalShape } from '../../lib/documents/editors.tsx'
import { keepDraft } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { type Presentation, PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../../lib/widgetFrame/WidgetBody.tsx'
import { widgetName } from '../../lib/widgetKinds.ts'
import { EmbedOutput } from './EmbedOutput.tsx'
import { documentIdOfRef, type EmbedDisplay, hasEmbedOutput, isDocumentRef } from './embed.ts'
import { followVisits } from './stepsInWidget.ts'
import styles from './WorkWidgetEmbed.module.css'

/** The documents around an embed: one that holds itself would go on without end. */
const Around = createContext<readonly string[]>([])
export function EmbeddingDocument({ value, children }: { value: readonly string[]; children: ReactNode }) {
  const outer = useContext(Around)
  // An editor may itself stand inside another document.
  const all = useMemo(() => [...outer, ...value.filter((id) => !outer.includes(id))], [outer, value])
  return <Around value={all}>{children}</Around>
}
/** The document in whose editor one is, for what is kept with it. */
export const useDocumentAround = (): string => useContext(Around).at(-1) ?? ''

export interface WorkWidgetEmbedProps {
  widgetId: string
  display: EmbedDisplay
  /** Left out by a host that is read-only, as is `onRemove`. */
  onDisplayChange?: (display: EmbedDisplay) => void
  onRemove?: () => void
  /** "this sheet" */
  hostNoun?: string
  onNaturalShape?: (shape: NaturalShape) => void
}

type Phase = { at: 'loading' | 'missing' } | { at: 'error'; message: string } | { at: 'ready'; widget: Widget; deskTitle: string }

const LOADING: Phase = { at: 'loading' }
const ignore = () => undefined
const holdInside = (event: { stopPropagation: () => void }) => event.stopPropagation()

export function WorkWidgetEmbed(props: WorkWidgetEmbedProps) {
  const { widgetId, display, onDisplayChange, onRemove, hostNoun = 'here', onNaturalShape = ignore } = props
  const around = useContext(Around)
  const [phase, setPhase] = useState<Phase>(LOADING)
  const [editing, setEditing] = useState(false)
  const [size, setSize] = useState<{ width: number; height: number } | null>(null)
  const place = useRef<HTMLDivElement>(null)
  const asked = useRef(0)
  const [latest, setLatest] = useState<Widget>()

  const resolve = useCallback(async () => {
    asked.current++
    const turn = asked.current
    let next: Phase
    try {
      const { resolveWidgetById } = await import('../../files/index.ts')
      const found = await resolveWidgetById(widgetId)
      next = found ? { at: 'ready', ...found } : { at: 'missing' }
    } catch (error) {
      next = { at: 'error', message: error instanceof Error ? error.message : String(error) }
    }
    if (turn !== asked.current) return
    setLatest(undefined)
    setPhase(next)
  }, [widgetId])
  useEffect(() => {
    setPhase(LOADING)
    setEditing(false)
    void resolve()
    const turns = asked
    return () => {
      turns.current++
    }
  }, [resolve])
  const resolved = phase.at === 'ready' ? phase.widget : undefined
  // Of what its desk has forgotten, the file is shown.
  const shownId = resolved?.id ?? widgetId
  const fileId = fromWidgetFileRef(shownId)
  const onDesk = !isWidgetFileRef(widgetId) && !isDocumentRef(widgetId)
  // It is seen here, also while its output stands in place of its fields: taking something back need not open its desk.
  useEffect(() => keepDraft(shownId, () => undefined), [shownId])
  useEffect(() => (onDesk ? api.widgets.onExternalChange(() => void resolve()) : undefined), [onDesk, resolve])

  useEffect(() => (place.current?.parentElement ? followVisits(place.current.parentElement) : undefined), [])
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    const observer = new ResizeObserver(() => setSize({ width: Math.round(own.clientWidth), height: Math.round(own.clientHeight) }))
    observer.observe(own)
    return () => observer.disconnect()
  }, [])

  const live = useWidgetStore((state) => (onDesk ? state.widgets.find(({ id }) => id === widgetId) : undefined))
  const file = useWidgetFileStore((state) => (fileId ? state.files.get(fileId) : undefined))
  // What leaves its desk goes on here as it was last: the old answer would come back over all that was written since.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer takes the place of what was known before
  useEffect(() => live && setLatest(live), [live, phase])
  useEffect(
    () =>
      onWidgetChange((changed, { isOpen }) => {
        if (changed.id === widgetId && !isOpen) setLatest(changed)
        // A file that nobody has opened yet follows what is written on a desk.
        if (fileId && changed.syncGroupId === shownId) setLatest({ ...changed, id: shownId, layout: null })
      }),
    [widgetId, shownId, fileId],
  )
  const widget = useMemo(() => {
    const record = live ?? (file && { ...widgetFromWidgetFile(file), id: shownId }) ?? latest ?? resolved
    return record && size?.width ? { ...record, ...size } : record
  }, [live, file, latest, resolved, shownId, size])

  const asOutput = display === 'data' && !editing
  const presentation = useMemo<Presentation>(
    () => ({ surface: 'embedded', display, editable: editing || display === 'object' }),
    [display, editing],
  )
  const documentId = documentIdOfRef(widgetId)
  const inside = useMemo(() => (documentId ? [...around, documentId] : around), [around, documentId])

  /** Working inside must not drag the host's element along. */
  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    const host = event.currentTarget.closest<HTMLElement>('[draggable=true]')
    if (!host) return
    host.draggable = false
    const giveBack = () => {
      host.draggable = true
      removeEventListener('pointerup', giveBack, true)
      removeEventListener('pointercancel', giveBack, true)
    }
    addEventListener('pointerup', giveBack, true)
    addEventListener('pointercancel', giveBack, true)
  }

  const edit = async () => {
    await resolve()
    setEditing(!editing)
  }
  const said =
    documentId && around.includes(documentId)
      ? 'This item contains itself, so it cannot be shown here.'
      : phase.at === 'missing'
        ? 'This work widget no longer exists'
        : phase.at === 'error'
          ? phase.message
          : null
  const name = widget && widgetName(widget)
  const deskTitle = phase.at === 'ready' ? phase.deskTitle : ''
  return (
    <div
      className={join(styles.embed, editing && styles.editing)}
      title={asOutput && deskTitle ? `${name} — from the desk “${deskTitle}”` : undefined}
      data-testid="work-widget-embed"
    >
      <div ref={place} className={styles.place} onPointerDown={asOutput ? undefined : onPointerDown}>
        {said && (
          <p className={styles.said}>
            <SymbolIcon name="link_off" size={20} />
            {said}
          </p>
        )}
        {!said && phase.at === 'loading' && <p className={styles.said}>Loading work widget…</p>}
        {!said && widget && phase.at === 'ready' && (
          <Around value={inside}>
            {asOutput && hasEmbedOutput(widget) ? (
              <EmbedOutput widget={widget} width={size?.width || 640} onShape={onNaturalShape} />
            ) : (
              <div className={styles.body} inert={asOutput}>
                <PresentationContext value={presentation}>
                  <WidgetBody widget={widget} />
                </PresentationContext>
              </div>
            )}
          </Around>
        )}
      </div>
      <span className={styles.grip} data-drag-handle="" title="Drag to move">
        <SymbolIcon name="drag_indicator" size={16} />
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: pressing its buttons must not reach the host */}
      <div className={styles.controls} onPointerDown={holdInside} onMouseDown={holdInside} onKeyDown={holdInside}>
        {!said && display === 'data' && (
          <Button small title={editing ? 'Done editing: show the output again' : 'Edit this here'} onClick={edit}>
            {editing ? 'Done' : 'Edit'}
          </Button>
        )}
        {!said && onDisplayChange && !editing && (
          <Button
            small
            title={display === 'data' ? 'Show the original object, with its header and tools' : 'Show only the content, without the frame'}
            onClick={() => onDisplayChange(display === 'data' ? 'object' : 'data')}
          >
            {display === 'data' ? 'Original' : 'Data only'}
          </Button>
        )}
        {onRemove && !editing && (
          <Button
            small
            title={`Remove from ${hostNoun}. The original is not deleted.`}
            aria-label={`Remove from ${hostNoun}`}
            onClick={onRemove}
          >
            Remove
          </Button>
        )}
      </div>
    </div>
  )
}
