// The full page of a work widget that lives in Files. Copies of it on desks show the same, and edits go both ways.
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Widget } from '../../../shared/records/widget.ts'
import { toWidgetFileRef, widgetFromWidgetFile } from '../../../shared/widgetFiles.ts'
import { widgetFileTypeOf } from '../../../shared/widgetFileTypes.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { writeDocumentDrag } from '../lib/services/dragTypes.ts'
import { useWidgetFileStore } from '../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { currentStep, recordUndo } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { type Presentation, PresentationContext } from '../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../lib/widgetFrame/WidgetBody.tsx'
import { findWidgetKind } from '../lib/widgetKinds.ts'
import { confirmTrashWidgetFile } from '../lib/widgetRemoval/removeWidgets.ts'
import { DocFiledInChip } from './DocFiledInChip.tsx'
import { PlaceLinkedCopyMenu } from './PlaceLinkedCopyMenu.tsx'
import { TitleField } from './TitleField.tsx'
import styles from './WidgetFileView.module.css'

const EMBEDDED: Presentation = { surface: 'embedded', display: 'object', editable: true }

async function rename(id: string, title: string) {
  const step = currentStep()
  const { files, rename: put } = useWidgetFileStore.getState()
  const before = files.get(id)?.title
  await put(id, title)
  if (before && before !== title) recordUndo({ label: 'Rename work widget', step, undo: () => put(id, before), redo: () => put(id, title) })
}

export function WidgetFileView({ fileId }: { fileId: string }) {
  const file = useWidgetFileStore((state) => state.files.get(fileId))
  const [missing, setMissing] = useState(false)
  const [instances, setInstances] = useState<readonly Widget[] | null>(null)
  const [size, setSize] = useState({ width: 900, height: 600 })
  const place = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let isCurrent = true
    setMissing(false)
    setInstances(null)
    useWidgetFileStore
      .getState()
      .load(fileId)
      .then(
        (found) => isCurrent && setMissing(!found || found.trashed),
        () => isCurrent && setMissing(true),
      )
    api.widgetFiles.instances(fileId).then(
      (list) => isCurrent && setInstances(list),
      () => undefined,
    )
    const { activeWidgetId, setActive } = useWidgetStore.getState()
    const own = toWidgetFileRef(fileId)
    setActive(own)
    return () => {
      isCurrent = false
      if (useWidgetStore.getState().activeWidgetId === own) setActive(activeWidgetId)
    }
  }, [fileId])

  const shown = !!file && !missing
  useLayoutEffect(() => {
    const own = place.current
    if (!own || !shown) return
    const observer = new ResizeObserver(() => setSize({ width: Math.round(own.clientWidth), height: Math.round(own.clientHeight) }))
    observer.observe(own)
    return () => observer.disconnect()
  }, [shown])
  const widget = useMemo(() => file && widgetFromWidgetFile(file, size), [file, size])

  if (missing) {
    return (
      <EmptyState
        icon="link_off"
        title="This work widget file no longer exists."
        action={<Button onClick={() => useViewStore.getState().goFiles()}>Go to Files</Button>}
      >
        It may be in the Documents trash, or was deleted on another device.
      </EmptyState>
    )
  }
  if (!file || !widget) return null

  const type = widgetFileTypeOf(file.kind)
  const desks = new Set(instances?.map(({ taskId }) => taskId)).size
  const exportFile = async () => {
    try {
      const answer = await api.widgetFiles.export(fileId)
      if (answer.ok) showNotice({ text: [`Exported to ${answer.path}`, answer.note].filter(Boolean).join('. ') }, 8000)
      else if (!('canceled' in answer && answer.canceled)) {
        showNotice({ text: ('error' in answer && answer.error) || 'Export failed.', icon: 'error' }, 8000)
      }
    } catch {
      showNotice({ text: 'Export failed.', icon: 'error' }, 8000)
    }
  }
  const trashTip =
    desks === 0
      ? 'Move to Trash'
      : `Delete: moves it to Trash and removes it from ${desks === 1 ? 'the desk it is on' : `all ${desks} desks it is on`}`
  return (
    <div className={styles.view} data-testid="widget-file-view">
      <header className={styles.head}>
        <Button tone="plain" small icon="folder" data-tip="Back to Files" onClick={() => useViewStore.getState().goFiles()}>
          Files
        </Button>
        <SymbolIcon name="chevron_right" size={16} className={styles.further} />
        <span
          role="img"
          aria-label="Drag onto a desk"
          className={styles.grip}
          data-tip="Drag onto a desk to place a linked copy — edits sync both ways"
          draggable
          onDragStart={(event) => writeDocumentDrag(event.dataTransfer, { documentId: fileId, docType: 'widget', title: file.title })}
        >
          <SymbolIcon name={type?.icon ?? findWidgetKind(file.kind)?.icon ?? 'widgets'} size={18} />
        </span>
        <TitleField key={fileId} title={file.title} placeholder="Untitled" onCommit={(title) => void rename(fileId, title)} />
        <span data-tip={type ? `${type.label} (${type.ext})` : file.kind}>
          <Chip>{type?.label ?? file.kind}</Chip>
        </span>
        <DocFiledInChip documentId={fileId} compact />
        <span className={styles.grow} />
        {desks > 0 && (
          <span className={styles.count}>
            On {desks} {desks === 1 ? 'desk' : 'desks'}
          </span>
        )}
        <PlaceLinkedCopyMenu fileId={fileId} onPlaced={(placed) => setInstances((list) => [...(list ?? []), placed])} />
        <IconButton icon="download" label={type ? `Export as ${type.ext}` : 'Export as a file'} onClick={exportFile} />
        <IconButton icon="delete" label={trashTip} onClick={() => void confirmTrashWidgetFile(fileId)} />
      </header>
      <div ref={place} className={styles.body} data-widget-file={fileId}>
        <PresentationContext value={EMBEDDED}>
          <WidgetBody widget={widget} />
        </PresentationContext>
      </div>
    </div>
  )
}
